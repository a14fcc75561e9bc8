/*
 * Describes a group as it is kept, perhaps without an avatar, and what makes a new one, with its
 * first members by their ids.
 */
import type { AvatarValue } from "./avatar.ts";

export type GroupVisibility = "public" | "private";

export interface GroupRecord {
  readonly id: string;
  readonly name: string;
  readonly avatar: AvatarValue | null;
  readonly visibility: GroupVisibility;
  readonly is_direct: boolean;
}

export interface NewGroup {
  readonly name: string;
  readonly visibility: GroupVisibility;
  readonly agent_ids: readonly string[];
  readonly user_ids: readonly string[];
}

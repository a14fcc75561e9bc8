import type { AvatarValue } from "./avatar.ts";

export type GroupVisibility = "public" | "private";

export interface GroupRecord {
  readonly id: string;
  readonly name: string;
  readonly avatar: AvatarValue | null;
  readonly visibility: GroupVisibility;
  readonly is_direct: boolean;
}

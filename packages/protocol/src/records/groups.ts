import type { AvatarValue, Pictured } from "./avatar.ts";

/** Longer names are cut, so nobody should be let type one. */
export const LONGEST_GROUP_NAME = 100;

export type GroupVisibility = "public" | "private";

/** Only the fields that are present change. */
export interface GroupChanges {
  readonly name?: string;
  readonly standing_instructions?: string;
  readonly visibility?: GroupVisibility;
  /** Where members answer each other: in the open, or each in a thread. */
  readonly reply_mode?: "stream" | "thread";
  readonly avatar?: AvatarValue | null;
}

export interface GroupRecord extends Pictured {
  readonly visibility: GroupVisibility;
  readonly is_direct: boolean;
}

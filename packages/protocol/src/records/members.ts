import type { AgentRecord } from "./agents.ts";
import type { ComputerRecord } from "./computers.ts";
import type { MemberRecord, Role } from "./workspace.ts";

/** A person's page: who they are, and what of theirs works in this workspace. */
export interface MemberView {
  readonly member: MemberRecord;
  readonly agents: readonly AgentRecord[];
  readonly computers: readonly ComputerRecord[];
}

export interface InviteRequest {
  readonly max_uses: number | null;
  readonly expires_in_hours: number | null;
  /** A group that people who join through the link join too. */
  readonly group_id?: string;
}

export interface WorkspaceInvite {
  readonly id: string;
  /** Empty for those outside of the private group that the link leads into. */
  readonly code: string;
  readonly role: Role;
  readonly created_by_name: string;
  readonly group_name: string | null;
  readonly max_uses: number | null;
  readonly used_count: number;
  readonly expires_at: number | null;
  /** Milliseconds by the clock of whoever lets people in. Other clocks may be days away from it. */
  readonly now?: number;
}

/** Why an invitation lets nobody in. */
export type InviteRefusal = "unknown" | "revoked" | "expired" | "used_up";

export interface InviteCheck {
  /** Null when it cannot be told. */
  readonly valid: boolean | null;
  readonly refusal?: InviteRefusal;
  /** The address of the account that it opens, for a link that is no invitation. */
  readonly signs_in?: string;
}

/** Where an invitation leads whoever follows it. */
export interface JoinedPlace {
  readonly workspaceId: string;
  /** The group that it is for. */
  readonly convStreamId?: string;
}

export interface InviteJoin {
  readonly user_id: string;
  readonly invite_id: string;
  readonly inviter_name: string;
  /** The link has been revoked since. */
  readonly revoked: boolean;
}

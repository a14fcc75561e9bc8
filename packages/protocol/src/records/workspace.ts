import type { Pictured } from "./avatar.ts";

export type Role = "owner" | "admin" | "member";

/** What a page needs to know before it shows anything. */
export interface KnownAccount {
  readonly account_key: string;
  readonly origin: string;
  readonly user_id: string;
  readonly name?: string;
  readonly email?: string;
  /** The account belongs to this computer alone, and to no service. */
  readonly here?: boolean;
  /** Those that it belonged to when it was last seen. */
  readonly workspace_ids?: readonly string[];
}

export interface BootstrapData {
  readonly stage: string;
  readonly version: string;
  readonly build: number;
  readonly locale: string;
  readonly theme: string;
  readonly accounts: readonly KnownAccount[];
  /** Accounts at services that signed out and kept the way back. */
  readonly left_accounts: readonly KnownAccount[];
  /** Services from which another computer has signed this one out lately. */
  readonly signed_out_of?: readonly string[];
  readonly active_account_key: string | null;
  readonly shell: WorkspaceShell | null;
  readonly pending_invite_code: string | null;
}

/** What a repair of damaged data could not bring back. */
export interface StoreLoss {
  /** Null when nothing tells how many are missing. */
  readonly messages: number | null;
  /** Where the damaged file was left. */
  readonly path: string;
}

/** What stands around every view: the workspaces, and the person who is signed in. */
export interface WorkspaceShell {
  readonly workspaces: readonly WorkspaceRecord[];
  readonly identity: WorkspaceIdentity;
  readonly active_workspace_id: string;
  readonly online: boolean;
  readonly auth_state: string;
  /** False at a service for those who have no workspace of their own there. */
  readonly can_create_workspaces?: boolean;
  /**
   * The service can't be spoken with: it is older or newer than this application, or unclear, or
   * its certificate isn't trusted.
   */
  readonly service_version?: "older" | "newer" | "unclear" | "untrusted";
  /** What a repair could not bring back. It stands here until the person has read of it. */
  readonly store_loss?: StoreLoss;
}

export const LONGEST_WORKSPACE_NAME = 80;

export interface WorkspaceRecord extends Pictured {
  readonly unread: boolean;
  readonly role: Role;
  readonly member_count: number;
  readonly can: WorkspaceRights;
}

export interface WorkspaceRights {
  readonly invite: boolean;
  readonly create_agent: boolean;
  readonly edit: boolean;
  readonly delete: boolean;
  readonly manage_spending: boolean;
  readonly manage_limits: boolean;
  readonly view_workspace_usage: boolean;
}

export interface WorkspaceIdentity {
  readonly origin: string;
  /** Invitations lead here when only this computer knows the workspaces. */
  readonly join_origin?: string;
  /** The workspaces are kept by a service that the people run themselves. */
  readonly at_service?: boolean;
  readonly account_key: string;
  readonly user_id: string;
  readonly name: string;
  readonly email: string;
  readonly avatar_url: string | null;
  readonly guest: boolean;
}

export interface MemberRecord {
  readonly user_id: string;
  readonly name: string;
  readonly email: string;
  readonly image: string | null;
  readonly role: Role;
  readonly created_at: number;
}

export interface BillingStatus {
  readonly enabled: boolean;
  readonly plan: string;
  /** The balance in millionths of a credit. */
  readonly balance: string | number;
  readonly depleted: boolean;
  readonly renewing?: boolean;
  /** What brings credits back: "payment_method", "plan" or another tier. */
  readonly recovery?: string;
  readonly member_limit?: {
    readonly reached: boolean;
    readonly limit: string;
    /** What is left of this month's limit. Some services don't tell it. */
    readonly left?: string;
    readonly resets_at?: string;
  } | null;
  readonly can?: { readonly manage_billing?: boolean };
}

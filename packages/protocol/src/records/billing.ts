// Amounts are decimal texts of whole millionths of a credit, except the limit
// that is sent, which is in whole credits.

import type { AvatarValue } from "./avatar.ts";
import type { Role } from "./workspace.ts";

export interface BillingMembersPage {
  /** When the period's counts begin anew. */
  readonly period_end: string;
  readonly can: { readonly manage_limits: boolean };
  readonly members: readonly BillingMemberRow[];
}

export interface BillingMemberRow {
  readonly user_id: string;
  readonly name: string;
  readonly email: string;
  readonly role: Role;
  readonly used: string;
  /** Null: no limit; "0": paused. */
  readonly limit: string | null;
}

export type LedgerFilter = "all" | "usage" | "credits";

export interface LedgerPage {
  readonly entries: readonly LedgerEntry[];
  readonly next_cursor: string | null;
  readonly can: { readonly view_workspace_usage: boolean };
}

export interface LedgerEntry {
  readonly id: string;
  readonly kind: string;
  readonly description: string;
  readonly amount: string;
  readonly measured: string | null;
  readonly subscription_debit: string | null;
  readonly balance_after: string;
  readonly created_at: string;
  readonly input_tokens: number | null;
  readonly output_tokens: number | null;
  readonly model_id: string | null;
  readonly agent: { readonly name: string; readonly avatar: AvatarValue | null } | null;
  readonly session_id: string | null;
}

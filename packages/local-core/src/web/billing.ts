/*
 * Answers what the billing pages ask and stores each member's monthly limit. All three handlers
 * first demand the role of owner or admin in the workspace. Limits are kept on the members row in
 * whole credits and sent out in millionths of a credit, so reading converts and writing does not.
 * No usage is counted here: the ledger is empty and everybody has used "0".
 */
import type { BillingMembersPage, LedgerPage } from "@orvane/protocol/records/billing";
import { notFound } from "../failure.ts";
import { wholeNumber } from "../input.ts";
import { leads, requireRole, roleIn } from "../workspace/access.ts";
import { membersOf } from "../workspace/members.ts";
import type { WebHandlers } from "./routes.ts";

const MILLIONTHS_PER_CREDIT = 1_000_000n;

/**
 * Date.UTC carries a month past the end into the next year: in December the month is 11 + 1 = 12,
 * which gives 1 January at midnight UTC.
 */
function nextMonth(now: Date): string {
  return new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + 1, 1)).toISOString();
}

export const billingRoutes = {
  "GET /api/app/billing/ledger": ({ call, workspaceId }): LedgerPage => {
    requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    return { entries: [], next_cursor: null, can: { view_workspace_usage: true } };
  },
  "GET /api/app/billing/members": ({ call, workspaceId }): BillingMembersPage => {
    const role = requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    // membersOf is not asked for limits, so they are read apart and joined by account id.
    const limits = new Map(
      call.store
        .all<{ id: string; credit_limit: number | null }>(
          "SELECT account_id AS id, credit_limit FROM members WHERE workspace_id = ?",
          workspaceId,
        )
        .map(({ id, credit_limit }) => [id, credit_limit]),
    );
    return {
      period_end: nextMonth(new Date()),
      can: { manage_limits: leads(role) },
      members: membersOf(call.store, workspaceId).map(({ user_id, name, email, role: own }) => {
        // A member without an entry and one whose limit is null both come out as null.
        const limit = limits.get(user_id) ?? null;
        // Amounts travel as strings because JSON has no BigInt: a limit of 25 credits becomes
        // "25000000". A limit of 0 stays "0" and is not the same as null.
        return {
          user_id,
          name,
          email,
          role: own,
          used: "0",
          limit: limit === null ? null : String(BigInt(limit) * MILLIONTHS_PER_CREDIT),
        };
      }),
    };
  },
  "PATCH /api/app/billing/members/{userId}": ({ call, workspaceId, params, body, changes }) => {
    requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    const { userId } = params;
    // An UPDATE that matches no row succeeds silently, so a stranger's id has to be caught before
    // it.
    if (!roleIn(call.store, workspaceId, userId)) notFound("The member");
    call.store.run(
      "UPDATE members SET credit_limit = ? WHERE workspace_id = ? AND account_id = ?",
      wholeNumber(body, "monthly_budget_credits"),
      workspaceId,
      userId,
    );
    changes.lists("/api/app/billing/members");
    return {};
  },
} satisfies Partial<WebHandlers>;

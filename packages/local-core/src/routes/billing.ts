/*
 * Answers what a workspace's owners and admins ask about the cost of model use: a paged ledger, a
 * spending summary for each member, and changes to a member's limit. Each route calls
 * `requireRole` before it reads or writes anything. The ledger reads `model_uses` from newest to
 * oldest, and `entryOf` turns each joined row into a protocol record. Amounts leave as strings,
 * and paging rests on the table's rowid, which goes out as the cursor and comes back in the next
 * query.
 */
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { BillingMembersPage, LedgerEntry, LedgerPage } from "@orvane/protocol/records/billing";
import { notFound } from "../failure.ts";
import { wholeNumber } from "../input.ts";
import { parseStored } from "../store/rows.ts";
import { leads, requireRole, roleIn } from "../workspace/access.ts";
import { membersOf } from "../workspace/members.ts";
import { endOfMonth, memberSpending } from "../workspace/spending.ts";
import type { WebHandlers } from "./web-request.ts";

const PAGE_LENGTH = 50;

interface UseRow {
  readonly place: number;
  readonly id: string;
  readonly conversation_id: string | null;
  readonly model: string;
  readonly input_tokens: number;
  readonly output_tokens: number;
  readonly millionths: number;
  readonly created_at: number;
  readonly callsign: string | null;
  readonly avatar: string | null;
  /** Conversations of others are not shown to who leads the workspace. */
  readonly can_open: number;
}

function entryOf(use: UseRow): LedgerEntry {
  const { id, model, millionths, callsign, avatar } = use;
  // A conversation that the caller takes no part in is dropped here, so `session_id` below is
  // null. Otherwise "session:abc" gives "abc", and an id with another prefix gives null too.
  const conversation = use.can_open ? use.conversation_id : null;
  return {
    id,
    kind: "usage",
    description: model,
    amount: String(-millionths),
    measured: String(millionths),
    subscription_debit: null,
    balance_after: "0",
    created_at: new Date(use.created_at).toISOString(),
    input_tokens: use.input_tokens,
    output_tokens: use.output_tokens,
    model_id: model,
    agent: callsign === null ? null : { name: callsign, avatar: parseStored<AvatarValue>(avatar) },
    session_id: conversation?.startsWith("session:") ? conversation.slice(8) : null,
  };
}

export const billingRoutes = {
  "GET /api/app/billing/ledger": ({ call, workspaceId, query }): LedgerPage => {
    requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    const can = { view_workspace_usage: true };
    // Nothing is paid for, so there is only use.
    if (query.filter === "credits") return { entries: [], next_cursor: null, can };
    // A missing or unreadable cursor becomes NaN, and the fallback then starts at the newest row.
    // The bound is exclusive, so the row named by the cursor isn't repeated.
    const before = Number(query.cursor) || Number.MAX_SAFE_INTEGER;
    const rows = call.store.all<UseRow>(
      `SELECT u.rowid AS place, u.*, a.callsign, a.avatar,
         EXISTS (SELECT 1 FROM participants p
           WHERE p.conversation_id = u.conversation_id AND p.account_id = ?) AS can_open
       FROM model_uses u
       LEFT JOIN agents a ON a.id = u.agent_id
       WHERE u.workspace_id = ? AND u.rowid < ? ORDER BY u.rowid DESC LIMIT ?`,
      call.account.id,
      workspaceId,
      before,
      PAGE_LENGTH + 1,
    );
    // One row more than a page was asked for, just to learn whether more follow. With 51 rows, 50
    // are shown and the 50th's rowid is the cursor; with exactly 50, the cursor is null.
    const page = rows.slice(0, PAGE_LENGTH);
    const last = rows.length > page.length ? page.at(-1) : undefined;
    return { entries: page.map(entryOf), next_cursor: last ? String(last.place) : null, can };
  },
  "GET /api/app/billing/members": ({ call, workspaceId }): BillingMembersPage => {
    const role = requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    return {
      period_end: endOfMonth(),
      can: { manage_limits: leads(role) },
      members: membersOf(call.store, workspaceId).map(({ user_id, name, email, role: own }) => {
        const { used, limit } = memberSpending(call.store, workspaceId, user_id);
        return {
          user_id,
          name,
          email,
          role: own,
          used: String(used),
          limit: limit === null ? null : String(limit),
        };
      }),
    };
  },
  "PATCH /api/app/billing/members/{userId}": ({ call, workspaceId, params, body, changes }) => {
    requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    const { userId } = params;
    // For somebody outside the workspace the update would match no row and still look like a
    // success, so membership is checked first.
    if (!roleIn(call.store, workspaceId, userId)) notFound("The member");
    call.store.run(
      "UPDATE members SET credit_limit = ? WHERE workspace_id = ? AND account_id = ?",
      wholeNumber(body, "monthly_budget_credits"),
      workspaceId,
      userId,
    );
    changes.spending(workspaceId, userId);
  },
} satisfies Partial<WebHandlers>;

// What models cost in a month, and the limits that members and agents have for it. Whoever
// reaches one pauses; a limit of 0 pauses at once, whatever the models cost.

import type { Store } from "../store/store.ts";

const MILLIONTHS_PER_CREDIT = 1_000_000n;

/** Months are those of the calendar, in UTC: the same to all members. */
function monthAt(offset: number): number {
  const now = new Date();
  return Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + offset, 1);
}

export const endOfMonth = () => new Date(monthAt(1)).toISOString();

/** Amounts are millionths of a credit. */
export interface Spending {
  readonly used: bigint;
  readonly limit: bigint | null;
  readonly isOver: boolean;
}

function spending(credits: number | null | undefined, used: bigint): Spending {
  const limit = typeof credits === "number" ? BigInt(credits) * MILLIONTHS_PER_CREDIT : null;
  return { used, limit, isOver: limit !== null && used >= limit };
}

function usedThisMonth(
  store: Store,
  column: "agent_id" | "account_id",
  workspaceId: string,
  id: string,
): bigint {
  const sum = store.value<number | null>(
    `SELECT sum(millionths) FROM model_uses
     WHERE workspace_id = ? AND ${column} = ? AND created_at >= ?`,
    workspaceId,
    id,
    monthAt(0),
  );
  return BigInt(sum ?? 0);
}

/** Those who set the limits have none themselves. */
export function memberSpending(store: Store, workspaceId: string, accountId: string): Spending {
  const limit = store.value<number | null>(
    `SELECT credit_limit FROM members
     WHERE workspace_id = ? AND account_id = ? AND role = 'member'`,
    workspaceId,
    accountId,
  );
  return spending(limit, usedThisMonth(store, "account_id", workspaceId, accountId));
}

export type Pause = "agent_limit" | "member_limit";

/** Why an agent answers this person no more; null while it may. */
export function pauseOf(store: Store, agentId: string, personId: string | undefined): Pause | null {
  const agent = store.get<{ workspace_id: string; monthly_budget_credits: number | null }>(
    "SELECT workspace_id, monthly_budget_credits FROM agents WHERE id = ?",
    agentId,
  );
  if (!agent) return null;
  const { workspace_id: workspaceId, monthly_budget_credits: limit } = agent;
  if (spending(limit, usedThisMonth(store, "agent_id", workspaceId, agentId)).isOver)
    return "agent_limit";
  const isOver = personId !== undefined && memberSpending(store, workspaceId, personId).isOver;
  return isOver ? "member_limit" : null;
}

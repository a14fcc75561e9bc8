// What models cost in a month, and the limits that members and agents have for it. Whoever
// reaches one pauses; a limit of 0 pauses at once, whatever the models cost.

import { deferred } from "../deferred.ts";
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

interface RunningUse {
  readonly workspaceId: string;
  readonly agentId: string | null;
  readonly personId: string | undefined;
  readonly millionths: number;
}

/** What models are working on at this moment, and nobody has been charged for yet. */
export class RunningUses {
  readonly #running = new Set<RunningUse>();
  #next = deferred<void>();

  /** Gives what is called at its end. */
  begin(use: RunningUse): () => void {
    this.#running.add(use);
    return () => {
      this.#running.delete(use);
      this.#next.resolve();
      this.#next = deferred();
    };
  }

  /** Settles when one of them has ended. */
  get nextEnd(): Promise<void> {
    return this.#next.promise;
  }

  of(wanted: Partial<RunningUse>): bigint {
    const isMeant = (use: RunningUse) =>
      Object.entries(wanted).every(([name, value]) => use[name as keyof RunningUse] === value);
    const found = [...this.#running].filter(isMeant);
    return BigInt(found.reduce((sum, { millionths }) => sum + millionths, 0));
  }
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
export function memberSpending(
  store: Store,
  workspaceId: string,
  accountId: string,
  running?: RunningUses,
): Spending {
  const limit = store.value<number | null>(
    `SELECT credit_limit FROM members
     WHERE workspace_id = ? AND account_id = ? AND role = 'member'`,
    workspaceId,
    accountId,
  );
  const used = usedThisMonth(store, "account_id", workspaceId, accountId);
  return spending(limit, used + (running?.of({ workspaceId, personId: accountId }) ?? 0n));
}

export type Pause = "agent_limit" | "member_limit";

/**
 * Why an agent answers this person no more; null while it may. `running`: with what may have to be
 * charged soon.
 */
export function pauseOf(
  store: Store,
  agentId: string,
  personId: string | undefined,
  running?: RunningUses,
): Pause | null {
  const agent = store.get<{ workspace_id: string; monthly_budget_credits: number | null }>(
    "SELECT workspace_id, monthly_budget_credits FROM agents WHERE id = ?",
    agentId,
  );
  if (!agent) return null;
  const { workspace_id: workspaceId, monthly_budget_credits: limit } = agent;
  const used = usedThisMonth(store, "agent_id", workspaceId, agentId);
  if (spending(limit, used + (running?.of({ agentId }) ?? 0n)).isOver) return "agent_limit";
  const isOver =
    personId !== undefined && memberSpending(store, workspaceId, personId, running).isOver;
  return isOver ? "member_limit" : null;
}

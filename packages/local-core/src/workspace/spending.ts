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

/** Whose limits the work of a model counts for. */
export interface Payer {
  readonly workspaceId: string;
  /** Null for what people use themselves. */
  readonly agentId: string | null;
  readonly personId: string | undefined;
}

interface Reserved extends Payer {
  readonly millionths: number;
}

/**
 * What the models that are at work may come to. Nobody has been charged for it yet, so that several
 * answers at once could pass a limit together.
 */
export class Reservations {
  readonly #store: Store;
  readonly #reserved = new Set<Reserved>();
  #next = deferred<void>();

  constructor(store: Store) {
    this.#store = store;
  }

  /**
   * Near a limit, one waits for what the other costs: whoever is alone always may. Gives what is
   * called once all is charged, or why there is nothing to spend.
   */
  async take(
    payer: Payer,
    millionths: number,
    stopped: AbortSignal,
  ): Promise<Pause | (() => void)> {
    const lookAgain = () => this.#wake();
    stopped.addEventListener("abort", lookAgain);
    try {
      while (!stopped.aborted && pauseOf(this.#store, payer, this)) {
        const paused = pauseOf(this.#store, payer);
        if (paused) return paused;
        await this.#next.promise;
      }
    } finally {
      // One answer may ask its model dozens of times.
      stopped.removeEventListener("abort", lookAgain);
    }
    const reserved = { ...payer, millionths };
    this.#reserved.add(reserved);
    return () => {
      this.#reserved.delete(reserved);
      this.#wake();
    };
  }

  /** Has all who wait look again. */
  #wake(): void {
    this.#next.resolve();
    this.#next = deferred();
  }

  /** Resolves once all that was at work is charged, or it has taken too long. */
  async settled(mostMs: number): Promise<void> {
    const late = deferred<boolean>();
    const timer = setTimeout(() => late.resolve(true), mostMs);
    const next = () => this.#next.promise.then(() => false);
    while (this.#reserved.size > 0) if (await Promise.race([next(), late.promise])) break;
    clearTimeout(timer);
  }

  of(isMeant: (payer: Payer) => boolean): bigint {
    const found = [...this.#reserved].filter(isMeant);
    return BigInt(found.reduce((sum, { millionths }) => sum + millionths, 0));
  }
}

/** In millionths of a credit. */
export function usedThisMonth(
  store: Store,
  column: "agent_id" | "account_id",
  workspaceId: string,
  id: string,
): bigint {
  const sum = store.value<number | null>(
    `SELECT sum(millionths) FROM model_uses
     WHERE workspace_id = ? AND ${column} = ? AND created_at >= ? AND created_at < ?`,
    workspaceId,
    id,
    monthAt(0),
    monthAt(1),
  );
  return BigInt(sum ?? 0);
}

/** Those who set the limits have none themselves. */
export function memberSpending(
  store: Store,
  workspaceId: string,
  accountId: string,
  reserved = 0n,
): Spending {
  const limit = store.value<number | null>(
    `SELECT credit_limit FROM members
     WHERE workspace_id = ? AND account_id = ? AND role = 'member'`,
    workspaceId,
    accountId,
  );
  return spending(limit, usedThisMonth(store, "account_id", workspaceId, accountId) + reserved);
}

export type Pause = "agent_limit" | "member_limit";

/**
 * Why an agent answers this person no more; null while it may. `reservations`: with what may have
 * to be charged soon.
 */
export function pauseOf(
  store: Store,
  { workspaceId, agentId, personId }: Payer,
  reservations?: Reservations,
): Pause | null {
  if (agentId !== null) {
    const budget = store.value<number | null>(
      "SELECT monthly_budget_credits FROM agents WHERE id = ?",
      agentId,
    );
    const reserved = reservations?.of((payer) => payer.agentId === agentId) ?? 0n;
    const used = usedThisMonth(store, "agent_id", workspaceId, agentId);
    if (spending(budget, used + reserved).isOver) return "agent_limit";
  }
  if (personId === undefined) return null;
  const isTheirs = (payer: Payer) =>
    payer.workspaceId === workspaceId && payer.personId === personId;
  const { isOver } = memberSpending(store, workspaceId, personId, reservations?.of(isTheirs));
  return isOver ? "member_limit" : null;
}

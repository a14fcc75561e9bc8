// Where the user has been in this workspace, for back and forward.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { Page } from "./place.ts";

export type Visited = ConvStreamId | Page;

/**
 * Visits run from the oldest to the newest, and the cursor points at the current one.
 */
export interface History {
  readonly visits: readonly Visited[];
  /** −1 while there are none. */
  readonly cursor: number;
}

export const emptyHistory: History = { visits: [], cursor: -1 };

const VISITS_KEPT = 100;

function isSame(left: Visited | undefined, right: Visited): boolean {
  if (typeof left !== "object" || typeof right !== "object") return left === right;
  // Sorted, so that two pages with the same fields in another order count as one.
  const fields = (page: Page) => JSON.stringify(Object.entries(page).sort());
  return fields(left) === fields(right);
}

export function visit(history: History, visited: Visited): History {
  if (isSame(history.visits[history.cursor], visited)) return history;
  // A new visit drops what lay ahead: at `a` in [a, b, c], visiting d gives [a, d]. Past 100 the
  // oldest goes.
  const visits = [...history.visits.slice(0, history.cursor + 1), visited].slice(-VISITS_KEPT);
  return { visits, cursor: visits.length - 1 };
}

export function forget(history: History, convStreamId: ConvStreamId): History {
  const visits: Visited[] = [];
  let cursor = -1;
  for (const [index, visited] of history.visits.entries()) {
    const last = visits.at(-1);
    // Neighbours that become equal are merged: [a, b, a] without b is [a], and a cursor of 2
    // becomes 0.
    if (visited !== convStreamId && !(last !== undefined && isSame(last, visited)))
      visits.push(visited);
    if (index <= history.cursor) cursor = visits.length - 1;
  }
  return { visits, cursor };
}

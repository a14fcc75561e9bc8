// New messages bring their conversations up. A row that moves away under a hand that is about to
// press it would open another one, and what is written next would go there: rows keep their order
// until the pointer rests.

import { inboxRowKey } from "@orvane/protocol/list-news";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import { useEffect, useReducer, useRef } from "react";

const RESTING_MS = 500;

declare global {
  interface Navigator {
    /** Of Chromium alone. */
    readonly scheduling?: { isInputPending(of: { readonly includeContinuous: boolean }): boolean };
  }
}

/** A busy page hears late that the hand moves, or has pressed. */
const isMoving = () => navigator.scheduling?.isInputPending({ includeContinuous: true }) === true;

/** New ones come last. */
function inOrderOf(before: readonly InboxRow[], rows: readonly InboxRow[]): readonly InboxRow[] {
  const places = new Map(before.map((row, index) => [inboxRowKey(row), index]));
  const placeOf = (row: InboxRow) => places.get(inboxRowKey(row)) ?? before.length;
  return rows.toSorted((one, other) => placeOf(one) - placeOf(other));
}

export function useSteadyOrder(rows: readonly InboxRow[]): readonly InboxRow[] {
  const shown = useRef(rows);
  const movedAt = useRef(Number.NEGATIVE_INFINITY);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const note = () => {
      movedAt.current = performance.now();
    };
    const names = ["pointermove", "pointerdown"] as const;
    for (const name of names) addEventListener(name, note, true);
    return () => {
      for (const name of names) removeEventListener(name, note, true);
    };
  }, []);

  const isAiming = performance.now() - movedAt.current < RESTING_MS || isMoving();
  const steady = isAiming ? inOrderOf(shown.current, rows) : rows;
  const isLate = steady.some((row, index) => row !== rows[index]);
  useEffect(() => {
    shown.current = steady;
    if (!isLate) return undefined;
    const timer = setInterval(drawAgain, RESTING_MS);
    return () => clearInterval(timer);
  });
  return isLate ? steady : rows;
}

// Which unit the reader sees, when some are hidden and many scroll by.

import type { UnitRange } from "./unit-range.ts";

type HiddenTest = (index: number) => boolean;

/** The first shown index in steps from `start`, which itself does not count; `start` without one. */
export function nextVisibleIndex(
  start: number,
  step: 1 | -1,
  isHidden: HiddenTest,
  count: number,
): number {
  for (let index = start + step; index >= 0 && index < count; index += step) {
    if (!isHidden(index)) return index;
  }
  return start;
}

/** The index itself when it is shown, else the next shown one, else the one before. */
export function nearestVisibleIndex(index: number, isHidden: HiddenTest, count: number): number {
  if (count === 0 || !isHidden(index)) return index;
  const next = nextVisibleIndex(index, 1, isHidden, count);
  return next === index ? nextVisibleIndex(index, -1, isHidden, count) : next;
}

export function visibleCount(isHidden: HiddenTest, count: number): number {
  let visible = 0;
  for (let index = 0; index < count; index++) if (!isHidden(index)) visible++;
  return visible;
}

/** Tells the caller which unit is at the top, and only when there is something new to tell. */
export class VisibleIndexNotifier {
  readonly #notify: (topIndex: number, total: number, complete: boolean) => void;
  #topIndex = -1;
  #total = -1;
  #complete: boolean | undefined;

  constructor(notify: (topIndex: number, total: number, complete: boolean) => void) {
    this.#notify = notify;
  }

  publish({ topIndex }: Pick<UnitRange, "topIndex">, total: number, complete: boolean): void {
    const isKnown =
      topIndex === this.#topIndex && total === this.#total && complete === this.#complete;
    if (isKnown) return;
    this.#topIndex = topIndex;
    this.#total = total;
    this.#complete = complete;
    this.#notify(topIndex, total, complete);
  }

  reset(): void {
    this.resetIndex();
    this.#total = -1;
    this.#complete = undefined;
  }

  /** The next notice is delivered even if it names the same unit. */
  resetIndex(): void {
    this.#topIndex = -1;
  }
}

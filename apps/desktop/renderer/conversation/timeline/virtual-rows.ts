// Which rows of a long list are drawn, and where. Heights are measured when a row
// is drawn and kept, so that a conversation opened again is laid out at once.

import { putLast } from "@orvane/protocol/put-last";
import { lastAtMost } from "../artifact/text-rows.ts";

const CONVERSATIONS_KEPT = 24;
/** Rows that are drawn beyond each edge of the window. */
export const OVERSCAN = 8;

const measured = new Map<string, Map<string, number>>();

export function measuredSizeCache(cacheKey: string): Map<string, number> {
  const heights = measured.get(cacheKey) ?? new Map<string, number>();
  putLast(measured, cacheKey, heights, CONVERSATIONS_KEPT);
  return heights;
}

/**
 * Where each row begins; one more entry tells where the last one ends. Rows above the first
 * that has changed stand where they stood.
 */
export function rowStarts(
  count: number,
  heightOf: (index: number) => number,
  before?: { readonly starts: Float64Array; readonly firstChanged: number },
): Float64Array {
  const starts = new Float64Array(count + 1);
  const { firstChanged = 0 } = before ?? {};
  if (before) starts.set(before.starts.subarray(0, firstChanged + 1));
  for (let index = firstChanged; index < count; index += 1)
    starts[index + 1] = (starts[index] ?? 0) + heightOf(index);
  return starts;
}

export function rowAt(starts: Float64Array, offset: number): number {
  return Math.max(0, lastAtMost(starts.subarray(0, -1), offset));
}

export interface RowRange {
  readonly from: number;
  readonly to: number;
}

/**
 * The rows of a window that has the given row at its top or in its middle, or ends with it,
 * and so many beyond its edges.
 */
export function rowsAround(
  starts: Float64Array,
  index: number,
  place: "top" | "middle" | "end",
  viewHeight: number,
  beyond: number,
): RowRange {
  const count = starts.length - 1;
  const start = starts[index] ?? 0;
  const end = starts[index + 1] ?? start;
  const top = { top: start, middle: start - viewHeight / 2, end: end - viewHeight }[place];
  const bottom = { top: end + viewHeight, middle: end + viewHeight / 2, end }[place];
  return {
    from: Math.max(0, rowAt(starts, top) - beyond),
    to: Math.min(count, rowAt(starts, bottom) + 1 + beyond),
  };
}

// Which rows of a long list are drawn, and where. Heights are measured when a row
// is drawn and kept, so that a conversation opened again is laid out at once.

const CONVERSATIONS_KEPT = 24;
export const OVERSCAN = 8;

const measured = new Map<string, Map<string, number>>();

export function measuredSizeCache(cacheKey: string): Map<string, number> {
  const heights = measured.get(cacheKey) ?? new Map<string, number>();
  measured.delete(cacheKey);
  measured.set(cacheKey, heights);
  const [oldest] = measured.keys();
  if (measured.size > CONVERSATIONS_KEPT && oldest !== undefined) measured.delete(oldest);
  return heights;
}

/** Where each row begins; one more entry tells where the last one ends. */
export function rowStarts(count: number, heightOf: (index: number) => number): Float64Array {
  const starts = new Float64Array(count + 1);
  for (let index = 0; index < count; index += 1)
    starts[index + 1] = (starts[index] ?? 0) + heightOf(index);
  return starts;
}

export function rowAt(starts: Float64Array, offset: number): number {
  let low = 0;
  let high = starts.length - 2;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((starts[middle] ?? 0) <= offset) low = middle;
    else high = middle - 1;
  }
  return Math.max(0, low);
}

export interface RowRange {
  readonly from: number;
  readonly to: number;
}

/** The rows of a window that has the given row at its top, in its middle or, for the last, at its end. */
export function rowsAround(
  starts: Float64Array,
  index: number,
  place: "top" | "middle" | "end",
  viewHeight: number,
): RowRange {
  const count = starts.length - 1;
  const start = starts[index] ?? 0;
  const above = { top: 0, middle: viewHeight / 2, end: viewHeight }[place];
  const below = viewHeight - above + ((starts[index + 1] ?? start) - start);
  return {
    from: Math.max(0, rowAt(starts, start - above) - OVERSCAN),
    to: Math.min(count, rowAt(starts, start + below) + 1 + OVERSCAN),
  };
}

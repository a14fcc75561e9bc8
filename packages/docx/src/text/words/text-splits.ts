// Where a text that is wider than its room may be cut: at a break of its own, or in an
// emergency between any two characters.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import type { Breaker } from "../lines/breaker-records.ts";
import { advanceOnLine } from "../lines/character-grid.ts";
import type { TextSegment } from "../segments/segment-records.ts";
import { isNoBreakOffset, sliceSegment } from "../segments/slice-segment.ts";

const TOLERANCE = 1e-9;

/** The longest head that fits; 0 when not even one character does. */
export function emergencyTextSplit(breaker: Breaker, segment: TextSegment, width: number): number {
  const { text } = segment;
  const ends = [...graphemeClusterOffsets(text), text.length].filter(
    (offset) => offset === text.length || !isNoBreakOffset(segment, offset),
  );
  let end = lastFitting(breaker, segment, ends, width);
  while (end > 0 && text[end] === "\u3000") end++;
  return end;
}

/** The last of the text's own breaks that fits; 0 for none. */
export function explicitTextSplit(breaker: Breaker, segment: TextSegment, width: number): number {
  const { seaBreaks, explicitBreaks = [] } = segment;
  return lastFitting(breaker, segment, seaBreaks ?? explicitBreaks, width);
}

export function lastFitting(
  breaker: Breaker,
  segment: TextSegment,
  ends: readonly number[],
  width: number,
): number {
  const fits = (at: number) => advanceOnLine(breaker, segment, ends[at]) <= width + TOLERANCE;
  if (width < 0) return 0;
  // A line holds little of a long text: what is measured grows from the beginning.
  let low = 0;
  let high = 0;
  while (high < ends.length && fits(high)) {
    low = high + 1;
    high = 2 * low;
  }
  high = Math.min(high, ends.length);
  // Below `low` everything fits, from `high` on nothing does.
  while (low < high) {
    const middle = (low + high) >> 1;
    if (fits(middle)) low = middle + 1;
    else high = middle;
  }
  return ends[low - 1] ?? 0;
}

export function queueEmergencyTail({ state }: Breaker, segment: TextSegment, offset: number): void {
  state.queue.unshift(sliceSegment(segment, offset, segment.text.length));
}

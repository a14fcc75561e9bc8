// East Asian marks have a blank half. For one character more, those of a line give up some of
// it: together no more than one of them could.

import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import type { Breaker } from "./breaker-records.ts";
import { cellPitch } from "./character-grid.ts";
import { availW, lineTrailingSpaceWidth } from "./line-widths.ts";

/** What the marks on the line can make room for, with those of the text up to its end on it. */
export function roomOfMarks(
  { state, request }: Breaker,
  segment: TextSegment,
  end: number,
): number {
  if (cellPitch(request.characterGrid) !== undefined) return 0;
  return Math.min(...giveOf([...state.currentLine, segment], segment, end));
}

/** Called at the end of a line, which may hold a little more than it has room for. */
export function narrowMarks(breaker: Breaker): void {
  const { state, request } = breaker;
  const hasCells = cellPitch(request.characterGrid) !== undefined;
  if (hasCells || state.currentWidth <= availW(breaker)) return;
  const [sumPt, mostPt] = giveOf(state.currentLine);
  if (sumPt === 0) return;
  const overflowPt = state.currentWidth - lineTrailingSpaceWidth(breaker) - availW(breaker);
  const share = Math.min(overflowPt, mostPt) / sumPt;
  if (share <= 0) return;
  for (const segment of state.currentLine) {
    const [ownPt] = giveOf([segment]);
    if (segment.kind !== "text" || ownPt === 0) continue;
    segment.punctuationShare = Math.min(1, share);
    segment.measuredWidth -= segment.punctuationShare * ownPt;
    state.currentWidth -= segment.punctuationShare * ownPt;
  }
}

/** What all marks have to give, and the most that one of them has. */
function giveOf(
  segments: readonly MeasuredSegment[],
  last?: TextSegment,
  lastEnd = 0,
): readonly [sumPt: number, mostPt: number] {
  let sumPt = 0;
  let mostPt = 0;
  for (const segment of segments) {
    if (segment.kind !== "text") continue;
    for (const { end, adjustmentPt, isSettled } of segment.punctuationCompressions ?? []) {
      if (segment === last && end > lastEnd) break;
      if (isSettled) continue;
      sumPt -= adjustmentPt;
      mostPt = Math.max(mostPt, -adjustmentPt);
    }
  }
  return [sumPt, mostPt];
}

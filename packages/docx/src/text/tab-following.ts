// What stands behind a tab, up to the next one. An aligned tab is as wide as this text
// leaves it room, and takes the text onto the line along with it.

import { addToLine, textSegmentBox } from "./add-to-line.ts";
import type { Breaker } from "./breaker-records.ts";
import { decimalPlace } from "./decimal-place.ts";
import { fitsLine, isNarrowed, minimalLegalTextWidth } from "./line-widths.ts";
import { addMath, addPicture, measureMath } from "./place-objects.ts";
import type { MeasuredSegment, TabSegment, TextSegment } from "./segment-records.ts";
import type { TabAlignmentClass } from "./tab-stops.ts";
import { isWholeWordSegment } from "./whole-words.ts";

export interface TabCell {
  readonly width: number;
  /** Before the decimal sign of a number, or behind its digits. */
  readonly decimal?: number;
  readonly hasSign: boolean;
  readonly endsAtTab: boolean;
}

/** Of what waits in the queue. */
export function queuedTabCell(breaker: Breaker): TabCell {
  return measureTabCell(breaker, breaker.state.queue, (item) => followWidth(breaker, item));
}

export function measureTabCell(
  { measurer }: Breaker,
  items: Iterable<MeasuredSegment>,
  widthOf: (item: MeasuredSegment) => number,
): TabCell {
  let width = 0;
  let endsAtTab = false;
  const texts: TextSegment[] = [];
  const starts: number[] = [];
  for (const item of items) {
    endsAtTab = item.kind === "tab";
    if (endsAtTab || item.kind === "break") break;
    if (item.kind === "text") {
      texts.push(item);
      starts.push(width);
    }
    width += widthOf(item);
  }
  const place = decimalPlace(texts);
  if (!place) return { width, hasSign: false, endsAtTab };
  let { offset } = place;
  let at = 0;
  while (offset > texts[at]!.text.length) offset -= texts[at++]!.text.length;
  const decimal = starts[at]! + measurer.advance(texts[at]!, 0, offset);
  return { width, decimal, hasSign: place.isSign, endsAtTab };
}

/** How much of the cell stands before the tab's stop. */
export function widthBeforeStop(
  alignment: TabAlignmentClass,
  { width, decimal }: Pick<TabCell, "width" | "decimal">,
): number {
  switch (alignment) {
    case "leading":
      return 0;
    case "center":
      return width / 2;
    case "trailing":
      return width;
    case "decimal":
      return decimal ?? width;
  }
}

function followWidth(breaker: Breaker, segment: MeasuredSegment): number {
  switch (segment.kind) {
    case "text":
      return breaker.measurer.advance(segment);
    case "picture":
      return segment.anchor ? 0 : segment.widthPt;
    case "math":
      measureMath(breaker, segment);
      return segment.measuredWidth;
    default:
      return 0;
  }
}

/** Adds what belongs to the tab, without a look at the room that is left. */
export function absorbUntilTab(breaker: Breaker): void {
  const { queue } = breaker.state;
  for (let next = queue.peek(); next; next = queue.peek()) {
    if (next.kind === "tab" || next.kind === "break") return;
    queue.shift();
    if (next.kind === "text") {
      const box = textSegmentBox(breaker, next);
      addToLine(breaker, next, box.width, box);
    } else if (next.kind === "math") {
      measureMath(breaker, next);
      addMath(breaker, next);
    } else if (!next.anchor) {
      addPicture(breaker, next);
    }
  }
}

/** No tab is left at the end of a line whose next word does not fit behind it. */
export function mustBreakBeforeUnit(breaker: Breaker, gap: number): boolean {
  const { request, state } = breaker;
  if (state.currentLine.length === 0 || request.widthPolicy !== "bounded") return false;
  if (isNarrowed(breaker)) return false;
  const [segment, next] = state.queue;
  if (!segment || !isWholeWordSegment(segment, next, request)) return false;
  return !fitsLine(breaker, gap + minimalLegalTextWidth(breaker, segment));
}

/** Old documents let text behind a tab run on over the float that the line stands beside. */
export function runsOverFloat(breaker: Breaker, tab: TabSegment): boolean {
  const { request, state } = breaker;
  const isTied = !tab.displacedFloatTabFrame || state.gapTransaction?.cursor !== undefined;
  if (isTied || !isNarrowed(breaker)) return false;
  let width = 0;
  for (const item of state.queue) {
    if (item.kind === "break") break;
    width += followWidth(breaker, item);
    if (width > request.maxWidth) return false;
  }
  return true;
}

// What stands behind a tab, up to the next one. An aligned tab is as wide as this text
// leaves it room, and takes the text onto the line along with it.

import { addToLine, textSegmentBox } from "./add-to-line.ts";
import type { Breaker } from "./breaker-records.ts";
import { fitsLine, isNarrowed, minimalLegalTextWidth } from "./line-widths.ts";
import { addMath, addPicture, measureMath } from "./place-objects.ts";
import type { MeasuredSegment, TabSegment } from "./segment-records.ts";
import type { TabAlignmentClass } from "./tab-stops.ts";
import { isWholeWordSegment } from "./whole-words.ts";

export interface TabCell {
  readonly width: number;
  /** Before the point of a number, or behind its digits. */
  readonly decimal?: number;
  readonly hasPoint: boolean;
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
  let point: number | undefined;
  let digitsEnd: number | undefined;
  let endsAtTab = false;
  for (const item of items) {
    endsAtTab = item.kind === "tab";
    if (endsAtTab || item.kind === "break") break;
    if (item.kind === "text" && point === undefined) {
      const at = item.text.indexOf(".");
      const digits = digitsEnd === undefined && /\p{Nd}+/u.exec(item.text);
      if (at >= 0) point = width + measurer.advance(item, 0, at);
      if (digits) {
        digitsEnd = width + measurer.advance(item, 0, digits.index + digits[0].length);
      }
    }
    width += widthOf(item);
  }
  return { width, decimal: point ?? digitsEnd, hasPoint: point !== undefined, endsAtTab };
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

// What stands behind a tab, up to the next one. An aligned tab is as wide as this text
// leaves it room, and takes the text onto the line along with it.

import { DEFAULT_ASCENT_RATIO, DEFAULT_DESCENT_RATIO } from "../line-heights/line-box-defaults.ts";
import { addToLine, textSegmentBox } from "../lines/add-to-line.ts";
import type { Breaker, ItemBox } from "../lines/breaker-records.ts";
import { flush } from "../lines/flush-line.ts";
import { fitsLine, isNarrowed, minimalLegalTextWidth } from "../lines/line-widths.ts";
import { measureTabCell, type TabCell } from "../lines/tab-cell.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TabSegment } from "../segments/segment-records.ts";
import { isWholeWordSegment } from "../words/whole-words.ts";
import { addMath, addPicture } from "./place-objects.ts";

/** The text behind a tab that still waits in the queue. */
export function queuedTabCell(breaker: Breaker): TabCell {
  return measureTabCell(breaker, breaker.state.queue, (item) => followWidth(breaker, item));
}

function followWidth(breaker: Breaker, segment: MeasuredSegment): number {
  switch (segment.kind) {
    case "text":
      return breaker.measurer.advance(segment) + autoSpaceLeading(segment);
    case "picture":
      return segment.widthPt;
    case "math":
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
      addMath(breaker, next);
    } else {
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
  if (state.runsOverFloat) return true;
  const isTied = !tab.displacedFloatTabFrame || state.gapTransaction?.cursor !== undefined;
  if (isTied || !isNarrowed(breaker)) return false;
  let width = 0;
  for (const item of state.queue) {
    if (item.kind === "break") break;
    width += followWidth(breaker, item);
    if (width > request.maxWidth) return false;
  }
  state.runsOverFloat = true;
  return true;
}

function tabBox(breaker: Breaker, { fontSize: height, metricProbe }: TabSegment): ItemBox {
  if (metricProbe) return textSegmentBox(breaker, metricProbe);
  return { height, ascent: height * DEFAULT_ASCENT_RATIO, descent: height * DEFAULT_DESCENT_RATIO };
}

/** False on an empty line, where it would not help. */
export function breakBefore(breaker: Breaker, tab: TabSegment): boolean {
  const { state } = breaker;
  if (state.currentLine.length === 0) return false;
  flush(breaker, { consumedEnd: tab.src });
  state.queue.unshift(tab);
  return true;
}

export function addTab(breaker: Breaker, tab: TabSegment, gap: number): void {
  addToLine(breaker, tab, gap, tabBox(breaker, tab));
}

// A tab moves the pen to its stop. What follows may have to end there or to be centred on
// it, and then belongs to the tab: it is measured first and put on the line along with it.

import { addToLine, textSegmentBox } from "./add-to-line.ts";
import type { Breaker } from "./breaker-records.ts";
import { flush } from "./flush-line.ts";
import { defaultAscentRatio, defaultDescentRatio } from "./line-box-defaults.ts";
import {
  availableLineWidth,
  availW,
  currentFirstIndent,
  fitsMeasuredWidth,
  minimalLegalTextWidth,
} from "./line-widths.ts";
import { addMath, addPicture, measureMath } from "./place-objects.ts";
import type { MeasuredSegment, TabSegment } from "./segment-records.ts";
import { absoluteTabPosition, nextTabStop, tabAlignmentClass } from "./tab-stops.ts";
import { isWholeWordSegment } from "./whole-words.ts";

/**
 * The tab must already be off the queue, since the queue is then read as the text behind it. A tab
 * with a position of its own goes to placeAbsoluteTab and one with a centred, trailing or decimal
 * stop to placeAlignedTab. A leading tab is settled here: it fills the room up to its stop, or
 * ends the line and is met again on the next one.
 */
export function placeTab(breaker: Breaker, tab: TabSegment): void {
  const { request, state } = breaker;
  // A tab put back by breakBefore comes through here again, so what the earlier try noted on it
  // must go first.
  tab.marginAllocation = false;
  tab.alignedGapLimit = undefined;
  const pen = state.lineXOffset + state.currentWidth + currentFirstIndent(breaker);
  if (tab.ptab) {
    placeAbsoluteTab(breaker, tab, tab.ptab, pen);
    return;
  }

  const stop = nextTabStop(pen + request.tabOrigin, request.tabStops, request.defaultTab);
  // Stops count from the tab origin and the pen does not, so the origin is added for the search
  // and taken off again. With an origin of 36, a pen at 50 and a stop at 108, the room is 108 - 36
  // - 50 = 22. Without a stop the tab is left aligned and has no width.
  const room = stop ? stop.pos - request.tabOrigin - pen : 0;
  tab.resolvedAlignment = stop?.alignment ?? "left";
  if (stop?.leader) tab.leader = stop.leader;
  if (tabAlignmentClass(stop?.alignment) !== "leading") {
    placeAlignedTab(breaker, tab, room);
    return;
  }
  let gap = room;
  if (!fits(breaker, gap, availW(breaker))) {
    if (breakBefore(breaker, tab)) return;
    // The line is still empty, so a new one would offer no more. The tab stays here without width.
    gap = 0;
  }
  if (mustBreakBeforeUnit(breaker, gap) && breakBefore(breaker, tab)) return;
  addTab(breaker, tab, gap);
}

/**
 * The text behind the tab decides how wide the tab is. With a room of 100 and a text of 30, the
 * gap is 70 before a trailing stop and 85 before a centred one; a decimal stop with 18 before the
 * point leaves 82.
 */
function placeAlignedTab(breaker: Breaker, tab: TabSegment, room: number): void {
  const { state } = breaker;
  const following = tabFollowingMetrics(breaker);
  const alignment = tabAlignmentClass(tab.resolvedAlignment);
  const before = {
    leading: 0,
    center: following.width / 2,
    trailing: following.width,
    decimal: following.decimalPrefix ?? following.width,
  }[alignment];
  // A text wider than the room begins right at the pen and runs on past the stop.
  let gap = Math.max(0, room - before);
  const available = availableLineWidth(breaker);
  // The line may use its margin extension only if gap and text then fit as a whole. Otherwise the
  // ordinary width is the limit.
  const extended = available + state.lineMarginExtension;
  const reachesMargin = fits(breaker, gap + following.width, extended);
  const limit = reachesMargin ? extended : availW(breaker);
  // Set only where the content really passes the available width, not wherever the extension would
  // have allowed it.
  tab.marginAllocation =
    limit > available && state.currentWidth + gap + following.width > available;
  if (!fits(breaker, gap + following.width, limit)) {
    // A decimal stop without a number has nothing to align. Like a cell that ends at another tab,
    // it keeps its gap though the text behind is too wide, and the line is broken only when the
    // gap alone goes past the limit.
    const lacksPoint = alignment === "decimal" && following.decimalPrefix === undefined;
    if (following.endsAtTab || lacksPoint) {
      if (state.currentWidth + gap > limit) {
        if (breakBefore(breaker, tab)) return;
        gap = 0;
      }
    } else {
      // Here the tab gives up its gap, so that the text can start at the pen and be broken like
      // any other. The width it would have had is kept on the tab, and a gap of zero is noted as
      // undefined.
      tab.alignedGapLimit = gap || undefined;
      gap = 0;
      if (mustBreakBeforeUnit(breaker, 0) && breakBefore(breaker, tab)) return;
    }
  }
  addTab(breaker, tab, gap);
  // Asked after the tab has been added, hence without the gap. Text that does not fit stays in the
  // queue and is not bound to the tab.
  if (fits(breaker, following.width, limit)) absorbUntilTab(breaker);
}

/**
 * The band is that of the margins or of the paragraph, cut down to what floats leave. In a band
 * from 0 to 400, a text of 60 begins at 340 on the right and at 170 in the centre; with the pen at
 * 100 the gaps are 240 and 70.
 */
function placeAbsoluteTab(
  breaker: Breaker,
  tab: TabSegment,
  { alignment, relativeTo }: NonNullable<TabSegment["ptab"]>,
  pen: number,
): void {
  const { request, state } = breaker;
  const following = tabFollowingMetrics(breaker);
  const isMargin = relativeTo === "margin";
  const start = Math.max(isMargin ? -request.tabOrigin : 0, windowStart(breaker));
  const end = Math.min(isMargin ? request.marginRight : request.maxWidth, windowEnd(breaker));
  tab.resolvedAlignment = alignment;
  let gap = absoluteTabPosition(alignment, start, end, following.width) - pen;
  const limit = alignment === "left" ? availW(breaker) : availableLineWidth(breaker);
  // A negative gap means that the pen is already past the place. The next line may still reach it;
  // on an empty line the tab shrinks to nothing.
  if (gap < 0 || !fits(breaker, gap, limit)) {
    if (breakBefore(breaker, tab)) return;
    gap = 0;
  }
  addTab(breaker, tab, gap);
  const fitsBehind = fits(breaker, following.width, limit);
  // Text behind a left tab stays queued, as its width has no say in where the tab ends.
  if (alignment !== "left" && fitsBehind && state.currentLine.length > 0) absorbUntilTab(breaker);
}

/** Floats may leave less than the band of an absolute tab. */
function windowStart({ request, state }: Breaker): number {
  const isDisplaced = state.lineXOffset !== 0 || state.lineMaxWidth !== request.maxWidth;
  // The infinite bound drops out of the maximum, so that on an undisturbed line a margin band may
  // begin left of the line itself.
  return isDisplaced ? state.lineXOffset : -Infinity;
}
function windowEnd({ request, state }: Breaker): number {
  const isDisplaced = state.lineXOffset !== 0 || state.lineMaxWidth !== request.maxWidth;
  return isDisplaced ? state.lineXOffset + state.lineMaxWidth : Infinity;
}

/**
 * The limit is for the whole line, not for what is left of it: the width already used is added
 * here.
 */
function fits(breaker: Breaker, width: number, limit: number): boolean {
  return fitsMeasuredWidth(breaker, breaker.state.currentWidth + width, limit);
}

/** False on an empty line, where it would not help. */
function breakBefore(breaker: Breaker, tab: TabSegment): boolean {
  const { state } = breaker;
  // This also keeps a tab that is too wide from being put back for ever: on an empty line the
  // caller has to place it.
  if (state.currentLine.length === 0) return false;
  flush(breaker, { consumedEnd: tab.src });
  // The tab goes in front of the text that followed it, so the next line reads both in their old
  // order.
  state.queue.unshift(tab);
  return true;
}

/**
 * A tab has no glyphs to measure, so its font size and the default ratios give its share of the
 * line's height.
 */
function addTab(breaker: Breaker, tab: TabSegment, gap: number): void {
  const { fontSize } = tab;
  addToLine(breaker, tab, gap, {
    height: fontSize,
    ascent: fontSize * defaultAscentRatio,
    descent: fontSize * defaultDescentRatio,
  });
}

/** No tab is left at the end of a line whose next word does not fit behind it. */
function mustBreakBeforeUnit(breaker: Breaker, gap: number): boolean {
  const { request, state } = breaker;
  if (state.currentLine.length === 0 || request.widthPolicy !== "bounded") return false;
  // Beside a float the tab may stand at the end of the line.
  if (state.lineXOffset !== 0 || state.lineMaxWidth !== request.maxWidth) return false;
  // Reads two segments ahead without taking them: iterating the queue does not move its cursor.
  const [segment, next] = state.queue;
  if (!segment || !isWholeWordSegment(segment, next, request)) return false;
  // With 140 used, a gap of 20 and a word that needs 50, a line of 200 is too short, and the tab
  // goes along with the word.
  return !fits(breaker, gap + minimalLegalTextWidth(breaker, segment), availW(breaker));
}

interface TabFollowers {
  readonly width: number;
  /** Before the point of a number, or behind its digits. */
  readonly decimalPrefix?: number;
  readonly endsAtTab: boolean;
}

/**
 * Measures up to the next tab or break, or to the end of the queue. The first point found in these
 * texts counts, even behind earlier digits; without one, the end of the first digits does. For
 * "12.50" the prefix is the width of "12", for "Total 45" that of the whole text.
 */
function tabFollowingMetrics(breaker: Breaker): TabFollowers {
  let width = 0;
  let decimalPrefix: number | undefined;
  let digitsEnd: number | undefined;
  for (const segment of breaker.state.queue) {
    if (segment.kind === "tab" || segment.kind === "break") {
      return {
        width,
        decimalPrefix: decimalPrefix ?? digitsEnd,
        endsAtTab: segment.kind === "tab",
      };
    }
    if (segment.kind === "text") {
      const point = segment.text.indexOf(".");
      const digits = /\p{Nd}+/u.exec(segment.text);
      if (point >= 0) decimalPrefix ??= width + breaker.measurer.advance(segment, 0, point);
      if (digits) {
        const end = digits.index + digits[0].length;
        digitsEnd ??= width + breaker.measurer.advance(segment, 0, end);
      }
    }
    width += followWidth(breaker, segment);
  }
  return { width, decimalPrefix: decimalPrefix ?? digitsEnd, endsAtTab: false };
}

function followWidth(breaker: Breaker, segment: MeasuredSegment): number {
  switch (segment.kind) {
    case "text":
      return breaker.measurer.advance(segment);
    case "picture":
      // An anchored picture does not stand in the line and takes no room there.
      return segment.anchor ? 0 : segment.widthPt;
    case "math":
      // Has to come first, as it sets the width that is read next.
      measureMath(breaker, segment);
      return segment.measuredWidth;
    default:
      return 0;
  }
}

/** Adds what belongs to the tab, without a look at the room that is left. */
function absorbUntilTab(breaker: Breaker): void {
  const { queue } = breaker.state;
  // Looks before it takes, so that the closing tab or break stays in the queue for its own turn.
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

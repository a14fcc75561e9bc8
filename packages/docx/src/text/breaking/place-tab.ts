// A tab moves the pen to its stop. What follows may have to end there or to be centred on
// it, and then belongs to the tab: it is measured first and put on the line along with it.

import type { Breaker } from "../lines/breaker-records.ts";
import {
  availableLineWidth,
  availW,
  currentFirstIndent,
  fitsMeasuredWidth,
  hasActiveLineFit,
  isNarrowed,
} from "../lines/line-widths.ts";
import { widthBeforeStop } from "../lines/tab-cell.ts";
import { absoluteTabPosition, movedTabStop, tabAlignmentClass } from "../lines/tab-stops.ts";
import type { TabSegment } from "../segments/segment-records.ts";
import { placeBidiTab } from "./place-bidi-tab.ts";
import {
  absorbUntilTab,
  addTab,
  breakBefore,
  mustBreakBeforeUnit,
  queuedTabCell,
  runsOverFloat,
} from "./tab-following.ts";

/**
 * Sends the tab down one of four paths: right-to-left paragraphs, absolute tabs, aligned stops,
 * and leading stops, which are dealt with here. On each path breakBefore may put the tab back into
 * the queue, and it is then worked out anew on the next line. That is why the two fields below are
 * reset first.
 */
export function placeTab(breaker: Breaker, tab: TabSegment): void {
  const { request, state } = breaker;
  tab.marginAllocation = false;
  tab.alignedGapLimit = undefined;
  if (request.baseRtl) {
    placeBidiTab(breaker, tab);
    return;
  }
  const pen = state.lineXOffset + state.currentWidth + currentFirstIndent(breaker);
  if (tab.ptab) {
    placeAbsoluteTab(breaker, tab, tab.ptab, pen);
    return;
  }

  const { tabOrigin } = request;
  const shift = tab.displacedFloatTabFrame ? state.lineXOffset : 0;
  const stop = movedTabStop(pen + tabOrigin, request, shift);
  // Stops count from the tab origin and the pen from the start of the paragraph's text area, so
  // the origin is added for the search and taken off again here.
  const room = stop ? stop.pos - tabOrigin - pen : 0;
  tab.resolvedAlignment = stop?.alignment ?? "left";
  tab.leader = stop?.leader;
  if (tabAlignmentClass(stop?.alignment) !== "leading") {
    placeAlignedTab(breaker, tab, room);
    return;
  }
  let gap = room;
  if (!fits(breaker, gap, availW(breaker))) {
    if (runsOverFloat(breaker, tab)) {
      // Over a float the tab keeps its full width although it does not fit, and its text follows
      // without a check.
      addTab(breaker, tab, gap);
      absorbUntilTab(breaker);
      return;
    }
    if (isOnlyLeader(breaker, tab)) {
      addTab(breaker, tab, Math.max(0, availW(breaker) - breaker.state.currentWidth));
      return;
    }
    if (breakBefore(breaker, tab)) return;
    // The line is empty, so another one would have no more room. The tab shrinks to nothing, which
    // also keeps it from being put back without end.
    gap = 0;
  }
  // The tab itself fits here, but the word behind it may not.
  if (mustBreakBeforeUnit(breaker, gap) && breakBefore(breaker, tab)) return;
  addTab(breaker, tab, gap);
}

/** Dots behind the last word run to the end of its line: the next one would hold nothing else. */
function isOnlyLeader(breaker: Breaker, { leader = "none" }: TabSegment): boolean {
  if (leader === "none" || breaker.state.currentLine.length === 0) return false;
  const { width, endsAtTab } = queuedTabCell(breaker);
  return width === 0 && !endsAtTab;
}

function placeAlignedTab(breaker: Breaker, tab: TabSegment, room: number): void {
  const { state } = breaker;
  const cell = queuedTabCell(breaker);
  const alignment = tabAlignmentClass(tab.resolvedAlignment);
  // Only the part of the text that stands before the stop shortens the gap: with 75 points of room
  // and 15 before the stop, 60 are left. Text longer than the room gives 0, never a step back.
  let gap = Math.max(0, room - widthBeforeStop(alignment, cell));
  const available = availableLineWidth(breaker);
  const extended = available + state.lineMarginExtension;
  // Text that fits with the margin extension may use it. If even that is too narrow, the usual
  // width is the limit.
  const reachesMargin = fits(breaker, gap + cell.width, extended);
  let limit = reachesMargin ? extended : availW(breaker);
  // Set only when the text really goes past the available width, not merely because the limit
  // would allow it.
  tab.marginAllocation = limit > available && state.currentWidth + gap + cell.width > available;
  if (!fits(breaker, gap + cell.width, limit)) {
    if (gap > 0 && runsOverFloat(breaker, tab)) {
      addTab(breaker, tab, gap);
      absorbUntilTab(breaker);
      return;
    }
    // In these cases the gap stands even though the text is too long for it. Only a gap that
    // itself passes the limit sends the tab on.
    if (cell.endsAtTab || (alignment === "decimal" && !cell.hasSign)) {
      if (state.currentWidth + gap > limit) {
        if (breakBefore(breaker, tab)) return;
        gap = 0;
      }
    } else {
      // The gap that was wanted is kept for later, with zero stored as undefined, while the tab
      // goes onto the line without width.
      tab.alignedGapLimit = gap || undefined;
      gap = 0;
      if (hasActiveLineFit(breaker) && fits(breaker, cell.width, available)) limit = available;
      else if (mustBreakBeforeUnit(breaker, 0) && breakBefore(breaker, tab)) return;
    }
  }
  addTab(breaker, tab, gap);
  // This has to follow addTab, as the current width then includes the gap. Text that does not fit
  // stays in the queue and is broken word by word.
  if (fits(breaker, cell.width, limit)) absorbUntilTab(breaker);
}

function placeAbsoluteTab(
  breaker: Breaker,
  tab: TabSegment,
  { alignment, relativeTo }: NonNullable<TabSegment["ptab"]>,
  pen: number,
): void {
  const { request, state } = breaker;
  const cell = queuedTabCell(breaker);
  const isMargin = relativeTo === "margin";
  let start = isMargin ? -request.tabOrigin : 0;
  let end = isMargin ? request.marginRight : request.maxWidth;
  if (isNarrowed(breaker)) {
    const { lineXOffset, lineMaxWidth } = state;
    // A hanging first line may start left of the window, so a negative indent moves the start
    // outwards. A positive one is left out.
    start = Math.max(start, lineXOffset + Math.min(0, currentFirstIndent(breaker)));
    end = Math.min(end, lineXOffset + lineMaxWidth);
  }
  tab.resolvedAlignment = alignment;
  let gap = absoluteTabPosition(alignment, start, end, cell.width) - pen;
  const ownPt = alignment === "left" ? availW(breaker) : availableLineWidth(breaker);
  // What stands at a margin goes on beyond the paragraph's indent.
  const reachesMargin = isMargin && !isNarrowed(breaker);
  // The line's width counts from its first indent, so the margin is measured from there too.
  const marginWidth = request.marginRight - currentFirstIndent(breaker);
  const limit = reachesMargin ? Math.max(ownPt, marginWidth) : ownPt;
  // A negative gap means that the pen has already passed the place.
  if (gap < 0 || !fits(breaker, gap, limit)) {
    if (breakBefore(breaker, tab)) return;
    gap = 0;
  }
  addTab(breaker, tab, gap);
  if (alignment !== "left" && fits(breaker, cell.width, limit)) absorbUntilTab(breaker);
}

function fits(breaker: Breaker, width: number, limit: number): boolean {
  return fitsMeasuredWidth(breaker, breaker.state.currentWidth + width, limit);
}

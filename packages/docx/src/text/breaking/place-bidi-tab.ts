// Places a tab of a right-to-left paragraph. Only where right-to-left text follows, or a
// float leaves little room, does it get its width at once; other text may still take it.

import {
  absoluteBand,
  type BidiTabFrame,
  bidiTabFrame,
  bidiTabStop,
  settleBidiTabs,
} from "../lines/bidi-tabs.ts";
import type { Breaker } from "../lines/breaker-records.ts";
import { availableLineWidth, fitsMeasuredWidth, hasActiveLineFit } from "../lines/line-widths.ts";
import { absoluteTabPosition, tabAlignmentClass } from "../lines/tab-stops.ts";
import type { TabSegment } from "../segments/segment-records.ts";
import {
  absorbUntilTab,
  addTab,
  breakBefore,
  mustBreakBeforeUnit,
  queuedTabCell,
  runsOverFloat,
} from "./tab-following.ts";

/**
 * A tab leaves this function in one of three ways: with its final width from placeAt, with width
 * zero for now, or back in the queue after breakBefore has closed the line. The results of an
 * earlier attempt are cleared first, because a tab that was put back comes through here again on
 * the next line.
 */
export function placeBidiTab(breaker: Breaker, tab: TabSegment): void {
  const { state } = breaker;
  tab.readingGap = undefined;
  tab.windowOverflow = undefined;
  tab.alignedCell = undefined;
  // This call comes before the frame and the pen are read, so that both go by the line as it
  // leaves it.
  settleBidiTabs(breaker);
  const frame = bidiTabFrame(breaker);
  const pen = frame.startPen + state.currentWidth;
  const next = state.queue.peek();
  const isBeforeRtl = next?.kind === "text" && next.style.rtl === true;
  if (tab.ptab) {
    placeAbsoluteTab(breaker, tab, tab.ptab, frame, pen);
    return;
  }

  const stop = bidiTabStop(breaker, tab, frame, pen);
  tab.resolvedAlignment = stop?.alignment ?? "left";
  const isLeading = tabAlignmentClass(stop?.alignment) === "leading";
  // Without a stop the target is the pen itself, which makes the gap zero.
  const target = stop?.pos ?? pen;
  const fits = target <= frame.fitEnd;
  if (isLeading && (frame.isNarrowed || (isBeforeRtl && fits))) {
    tab.leader = stop?.leader;
    placeAt(breaker, tab, target - pen, fits);
    return;
  }
  // Tabs behind the last stop would pile up there.
  const isBehindTab = state.currentLine.at(-1)?.kind === "tab";
  if (isLeading && !fits && isBehindTab && breakBefore(breaker, tab)) return;
  // Here the tab stays at width zero, and all that follows up to the next tab or break joins the
  // line unmeasured.
  if (runsOverFloat(breaker, tab)) {
    tab.windowOverflow = true;
    addTab(breaker, tab, 0);
    absorbUntilTab(breaker);
    return;
  }
  const cell = queuedTabCell(breaker);
  const keepsCell = !isLeading && fitsWithoutStrokes(breaker, cell.width);
  // A cell that is known to fit needs no test of its first word. The gap is zero in that test
  // because the tab has no width yet.
  if (!keepsCell && mustBreakBeforeUnit(breaker, 0) && breakBefore(breaker, tab)) return;
  if (isBeforeRtl && !cell.endsAtTab) tab.alignedCell = cell;
  addTab(breaker, tab, 0);
  if (keepsCell) absorbUntilTab(breaker);
}

/** The tab has this width at once, and for good. */
function placeAt(breaker: Breaker, tab: TabSegment, gap: number, fits: boolean): void {
  const overflows = !fits && runsOverFloat(breaker, tab);
  if (!fits && !overflows && breakBefore(breaker, tab)) return;
  // A tab that neither fits nor runs over a float gets here only on an empty line, where
  // breakBefore returns false. It then takes no width, so the text starts at the pen.
  const width = fits || overflows ? Math.max(0, gap) : 0;
  if (!tab.ptab && mustBreakBeforeUnit(breaker, width) && breakBefore(breaker, tab)) return;
  tab.readingGap = width;
  addTab(breaker, tab, width);
  if (overflows) absorbUntilTab(breaker);
}

function placeAbsoluteTab(
  breaker: Breaker,
  tab: TabSegment,
  ptab: NonNullable<TabSegment["ptab"]>,
  frame: BidiTabFrame,
  pen: number,
): void {
  const { alignment, relativeTo } = ptab;
  const { width } = queuedTabCell(breaker);
  const [start, end] = absoluteBand(ptab, frame);
  tab.resolvedAlignment = alignment;
  const target = absoluteTabPosition(alignment, start, end, width);
  // The pen has already passed the target. On an empty line no break is possible, and the tab is
  // placed all the same.
  if (target < pen && breakBefore(breaker, tab)) return;

  const isWide = alignment === "left" && relativeTo === "margin" && width > end - start;
  if (alignment === "left" && (frame.isNarrowed || isWide || relativeTo === "indent")) {
    // Text wider than the whole band, on a line that no float narrows, goes by the ordinary tab
    // stops, or stays at the pen where there is none. Otherwise the start of the band is the
    // target.
    const isFree = isWide && !frame.isNarrowed;
    const place = isFree ? (bidiTabStop(breaker, tab, frame, pen)?.pos ?? pen) : start;
    placeAt(breaker, tab, place - pen, place <= frame.fitEnd);
    return;
  }
  const keepsCell = alignment !== "left" && fitsWithoutStrokes(breaker, width);
  addTab(breaker, tab, 0);
  if (keepsCell) absorbUntilTab(breaker);
}

/** Room that is kept for the strokes of Arabic words goes to text behind aligned tabs. */
function fitsWithoutStrokes(breaker: Breaker, width: number): boolean {
  const { currentWidth } = breaker.state;
  // Without an active line fit this is false however much room there is, so the cell stays in the
  // queue to be placed piece by piece.
  return (
    hasActiveLineFit(breaker) &&
    fitsMeasuredWidth(breaker, currentWidth + width, availableLineWidth(breaker))
  );
}

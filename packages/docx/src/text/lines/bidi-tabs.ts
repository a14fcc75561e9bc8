// Tabs of right-to-left paragraphs. Their stops count from the column's right edge, and so
// do the pens here. Most tabs are put on the line without a width: they take what the
// text behind them leaves, which is settled at the next tab and at the line's end.

import type { TabSegment } from "../segments/segment-records.ts";
import type { Breaker } from "./breaker-records.ts";
import { availW, currentFirstIndent, hasActiveLineFit, isNarrowed } from "./line-widths.ts";
import { measureTabCell, type TabCell, widthBeforeStop } from "./tab-cell.ts";
import {
  absoluteTabPosition,
  movedTabStop,
  type TabAlignmentClass,
  tabAlignmentClass,
} from "./tab-stops.ts";

export interface BidiTabFrame {
  /** Where the line's text begins. */
  readonly startPen: number;
  readonly columnEnd: number;
  readonly indentStart: number;
  readonly indentEnd: number;
  /** The window that floats leave. */
  readonly bandStart: number;
  readonly bandEnd: number;
  /** Text fits up to here, before Arabic words get the room that they keep for their strokes. */
  readonly fitEnd: number;
  readonly isNarrowed: boolean;
  /** How far a float moves the line. */
  readonly shift: number;
}

export function bidiTabFrame(breaker: Breaker): BidiTabFrame {
  const { request, state } = breaker;
  const { marginRight, maxWidth, tabOrigin } = request;
  const lineEnd = state.lineXOffset + state.lineMaxWidth;
  const indent = currentFirstIndent(breaker);
  const startPen = marginRight - lineEnd + indent;
  const bandEnd = marginRight - state.lineXOffset;
  return {
    startPen,
    columnEnd: marginRight + tabOrigin,
    indentStart: marginRight - maxWidth,
    indentEnd: marginRight,
    bandStart: marginRight - lineEnd + Math.min(0, indent),
    bandEnd,
    fitEnd: hasActiveLineFit(breaker) ? Math.min(bandEnd, startPen + availW(breaker)) : bandEnd,
    isNarrowed: isNarrowed(breaker),
    shift: maxWidth - lineEnd,
  };
}

export function bidiTabStop(
  { request }: Breaker,
  tab: TabSegment,
  frame: BidiTabFrame,
  pen: number,
) {
  const shift = tab.displacedFloatTabFrame ? frame.shift : 0;
  return movedTabStop(pen, request, shift);
}

/** An absolute tab finds its place between these edges, inside the window that floats leave. */
export function absoluteBand(
  { relativeTo }: NonNullable<TabSegment["ptab"]>,
  frame: BidiTabFrame,
): readonly [start: number, end: number] {
  const [start, end] =
    relativeTo === "indent" ? [frame.indentStart, frame.indentEnd] : [0, frame.columnEnd];
  if (!frame.isNarrowed) return [start, end];
  return [Math.max(start, frame.bandStart), Math.min(end, frame.bandEnd)];
}

/** Gives the line's tabs the widths that they have by now. */
export function settleBidiTabs(breaker: Breaker): void {
  const { request, state } = breaker;
  const { currentLine } = state;
  if (!request.baseRtl || !currentLine.findLast(({ kind }) => kind === "tab")) return;
  const frame = bidiTabFrame(breaker);
  // Those before the last settled one are settled, too.
  let start = currentLine.length;
  let pen = frame.startPen + state.currentWidth;
  for (let item = currentLine[start - 1]; item; item = currentLine[start - 1]) {
    if (item.kind === "tab" && item.readingGap !== undefined) break;
    pen -= item.measuredWidth;
    start -= 1;
  }
  for (let index = start; index < currentLine.length; index++) {
    const item = currentLine[index]!;
    if (item.kind === "tab") {
      const following = itemsFrom(currentLine, index + 1);
      const cell = measureTabCell(breaker, following, ({ measuredWidth }) => measuredWidth);
      const width = settledWidth(breaker, item, frame, pen, cell);
      if (cell.endsAtTab) item.readingGap = width;
      state.currentWidth += width - item.measuredWidth;
      item.measuredWidth = width;
    }
    pen += item.measuredWidth;
  }
}

function* itemsFrom<Item>(items: readonly Item[], start: number): Generator<Item> {
  for (let index = start; index < items.length; index++) yield items[index]!;
}

function settledWidth(
  breaker: Breaker,
  tab: TabSegment,
  frame: BidiTabFrame,
  pen: number,
  cell: TabCell,
): number {
  const { bandEnd, fitEnd, columnEnd } = frame;
  if (tab.ptab) {
    const { alignment } = tab.ptab;
    const target = absoluteTabPosition(alignment, ...absoluteBand(tab.ptab, frame), cell.width);
    const limit = alignment === "left" ? fitEnd : bandEnd;
    return Math.max(0, Math.min(target, limit - cell.width) - pen);
  }
  const stop = bidiTabStop(breaker, tab, frame, pen);
  tab.alignedGapLimit = undefined;
  if (!stop) return 0;
  tab.leader = stop.leader;
  const alignment = tabAlignmentClass(stop.alignment);
  const end = frame.isNarrowed ? bandEnd : Math.min(columnEnd, bandEnd);
  const limit = tab.windowOverflow
    ? Infinity
    : alignment === "leading"
      ? Math.min(end, fitEnd)
      : end;
  const { alignedCell } = tab;
  if (alignedCell && alignment !== "leading") {
    const target = stop.pos - widthReadBeforeStop(alignment, alignedCell);
    const isKnown = alignment !== "decimal" || alignedCell.decimal !== undefined;
    if (isKnown && Math.max(target, pen) + alignedCell.width > limit) {
      tab.alignedGapLimit = target > pen ? target - pen : undefined;
      return 0;
    }
  }
  const target = stop.pos - widthReadBeforeStop(alignment, cell);
  return Math.max(0, Math.min(target, limit - cell.width) - pen);
}

/** Numbers run from left to right all the same: their point is read after what follows it. */
function widthReadBeforeStop(
  alignment: TabAlignmentClass,
  cell: Pick<TabCell, "width" | "decimal">,
): number {
  if (alignment !== "decimal") return widthBeforeStop(alignment, cell);
  return cell.decimal === undefined ? 0 : cell.width - cell.decimal;
}

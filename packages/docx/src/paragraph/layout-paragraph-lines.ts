// Breaks a paragraph into lines and stacks them from a given height down.

import { breakParagraphLines } from "../text/breaking/break-paragraph-lines.ts";
import { skipTopAndBottomWrapBands } from "../text/floats/float-windows.ts";
import type { MeasuredLine } from "../text/lines/line-records.ts";
import type { MeasuredSegment, SourceBoundary } from "../text/segments/segment-records.ts";
import { type AdvancedLine, allocateLineAdvances } from "./line-advances.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import { breakRequest, type LinesRequest, segmentsOf } from "./lines-request.ts";
import { breakWithinReach, isLongText } from "./long-text.ts";
import { layoutMarkLine, withVerticalMarkLine } from "./mark-line.ts";
import { withObjectLineHeights } from "./object-line-heights.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";
import type {
  ParagraphContinuation,
  ParagraphLineLayout,
  ParagraphPlacement,
  PositionedLine,
} from "./paragraph-line-layout.ts";
import { wrapContextOf } from "./paragraph-wrap.ts";

/**
 * Measures, breaks, heightens and then stacks, in that order. Both ways of finding nothing to set,
 * no segments or no lines, end in `layoutMarkLine` at the same start height.
 */
export function layoutParagraphLines(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  placement: ParagraphPlacement,
  environment: LayoutEnvironment,
  continuation?: ParagraphContinuation,
): ParagraphLineLayout {
  const { joinsNextParagraph } = paragraph;
  // A paragraph that joins the next asks for no space on either side, and the zero also goes into
  // the height of its first line.
  const requestedSpaceBeforePt = joinsNextParagraph ? 0 : context.spaceBeforePt;
  const requestedSpaceAfterPt = joinsNextParagraph ? 0 : context.spaceAfterPt;
  const spaces = { requestedSpaceBeforePt, requestedSpaceAfterPt, placement };
  const request = { paragraph, context, placement, environment, continuation };
  const startYPt = firstLineTop(placement, requestedSpaceBeforePt);
  // Undefined stands for long text, which `breakWithinReach` handles further down. The test for an
  // empty list passes it by, so the lines are tested again after breaking.
  const segments = isLongText(request)
    ? undefined
    : withObjectLineHeights(segmentsOf(request), request);
  if (segments?.length === 0) return { ...layoutMarkLine(request, startYPt), ...spaces };

  const wrap = placement.wrap && wrapContextOf(request, placement.wrap, startYPt);
  // Both ways of breaking share this closure, so a part of long text gets the same request and
  // wrap as a whole paragraph.
  const breakLines = (own: readonly MeasuredSegment[], startBoundary?: SourceBoundary) =>
    breakParagraphLines({ ...breakRequest(request, own), startBoundary, wrap });
  const { lines, goesOn = false } = segments
    ? { lines: breakLines(segments, continuation?.boundary) }
    : breakWithinReach(request, breakLines, (own) => endsOf(own, request, startYPt));
  if (lines.length === 0) return { ...layoutMarkLine(request, startYPt), ...spaces };
  // The advances need all lines at once, as ruby makes the highest line set the height of the
  // others. Stacking has to wait for them.
  const { advanced, uniformRubyAdvancePt } = allocateLineAdvances(lines, request);
  const whole = withVerticalMarkLine(advanced, request);
  const positioned = stackLines(whole, startYPt, joinsNextParagraph === true);
  const first = positioned[0]!;
  const last = positioned.at(-1)!;
  // The spare height of a line is split evenly above and below its text. With an advance of 20, an
  // ascent of 10 and a descent of 4, 3 are spare below, and with the descent that makes (20 - 10 +
  // 4) / 2 = 7. A joined paragraph has zeros here and gets 0.
  const { ascent, descent } = last.layout;
  return {
    lines: positioned,
    ...spaces,
    uniformRubyAdvancePt,
    ...(goesOn && { goesOn: true as const }),
    contentStartYPt: first.topYPt,
    contentEndYPt: last.topYPt + last.advancePt,
    lastLineBelowBaselinePt: Math.max(0, (last.advancePt - ascent + descent) / 2),
  };
}

/**
 * Gives `breakWithinReach` the bottom of each line by the same two steps the final layout takes,
 * with full heights. From 100, lines of 12 and 14 end at 112 and 126.
 */
function endsOf(
  lines: readonly MeasuredLine[],
  request: LinesRequest,
  startYPt: number,
): readonly number[] {
  const { advanced } = allocateLineAdvances(lines, request);
  return stackLines(advanced, startYPt, false).map(({ topYPt, advancePt }) => topYPt + advancePt);
}

/**
 * Space before is added first, since it can push the top into a band that has to be skipped. A
 * start of 100 with 6 before tries 106, or 100 where the space is suppressed.
 */
function firstLineTop(placement: ParagraphPlacement, spaceBeforePt: number): number {
  const { startYPt, suppressSpaceBefore, wrap, paragraphXPt, availableWidthPt } = placement;
  const topPt = startYPt + (suppressSpaceBefore ? 0 : spaceBeforePt);
  if (!wrap) return topPt;
  return skipTopAndBottomWrapBands(topPt, wrap.exclusions, paragraphXPt, availableWidthPt);
}

/** Lines of a paragraph that joins the next one take no room. */
function stackLines(
  lines: readonly AdvancedLine[],
  startYPt: number,
  joinsNext: boolean,
): readonly PositionedLine[] {
  let nextYPt = startYPt;
  let previous: PositionedLine | undefined;
  return lines.map(({ layout, advancePt }) => {
    // The pieces of one line, on both sides of a float, stand side by side.
    const isSameRow = previous?.layout.physicalLineIndex === layout.physicalLineIndex;
    // A top that came with the line wins, then the top of its row, then the end of the line
    // before.
    const topYPt = layout.topY ?? (isSameRow && previous ? previous.topYPt : nextYPt);
    // Zero metrics and a zero advance leave `nextYPt` at this line's own top.
    previous = joinsNext
      ? { layout: { ...layout, ascent: 0, descent: 0, intendedSingle: 0 }, topYPt, advancePt: 0 }
      : { layout, topYPt, advancePt };
    nextYPt = topYPt + previous.advancePt;
    return previous;
  });
}

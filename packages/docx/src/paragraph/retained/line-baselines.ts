// Where the baseline lies inside a line's box. What a multiple of the single line adds
// goes below the text, what "at least" adds goes above it, and on a grid the text stands
// in the middle.

import { EXACT_BASELINE_SHARE } from "../../text/line-heights/line-box-height.ts";
import type { MeasuredLine } from "../../text/lines/line-records.ts";
import type { TextEnvironment } from "../../text/runs/text-environment.ts";
import { standsVertically } from "../../text/segments/segment-advance.ts";
import type { MeasuredSegment } from "../../text/segments/segment-records.ts";
import type { PositionedLine } from "../paragraph-line-layout.ts";
import { resolveSpecifiedTextLineBox } from "../specified-line-box.ts";
import type { RetainedLinesRequest } from "./retained-lines-request.ts";

export interface LineAxis {
  /**
   * Counts in the same coordinates as the line's top, not from that top.
   */
  readonly baselinePt: number;
  /** An object hangs from the line's top instead of standing on the baseline. */
  readonly objectsFromTop: boolean;
  /**
   * Holds for object lines that stand directly in their story. A longer source path or a textbox
   * switches it off.
   */
  readonly clipsObjects: boolean;
  readonly clipsCharts: boolean;
}

/**
 * Sorts the line into one of several kinds first, then lets the first kind that fits give the
 * offset from the line's top.
 */
export function lineAxis(line: PositionedLine, request: RetainedLinesRequest): LineAxis {
  const { context, environment, source } = request;
  const { layout, topYPt, advancePt } = line;
  const { lineSpacing, grid } = context;
  const { verticalPageFrame = false, verticalCJK, compat } = environment;
  const isTurned = verticalPageFrame || environment.nonHorizontalContainerFlow === true;

  // An exact height of zero or less becomes 0 here and no longer counts as exact in the tests
  // below.
  const exactPt = lineSpacing?.rule === "exact" && lineSpacing.value > 0 ? lineSpacing.value : 0;
  // A line beside a float or with a formula in it has no exact axis. On a vertical page frame it
  // also takes vertical CJK text and the compatibility switch.
  const hasExactAxis =
    exactPt > 0 &&
    !environment.nonHorizontalContainerFlow &&
    (!verticalPageFrame || (verticalCJK === true && compat.verticalExactLineAxisMode15)) &&
    !layout.wrapAffected &&
    !layout.segments.some(({ kind }) => kind === "math");
  const clipsCharts = hasExactAxis && !verticalPageFrame;
  // Turned text shows its float by a top of its own, upright text by the wrap flag.
  const isBesideFloat = isTurned ? layout.topY !== undefined : layout.wrapAffected === true;
  // A chart makes an object line only where charts are clipped, which is why that flag goes into
  // the test.
  const isObjectLine =
    exactPt > 0 && !isBesideFloat && layout.segments.some((it) => isInlineObject(it, clipsCharts));
  const isPlain = layout.topY === undefined && !grid.linePitchPt && isPlainLine(layout);
  const isPlainExact =
    isPlain && compat.specifiedTextLineBoxMode15 && exactPt >= 12 && exactPt <= 30;

  const { ascent, descent, intendedSingle } = layout;
  // Take ascent 9, descent 3 and an intended single of 14 as the example for what follows: the
  // single line is 14 and the gap on either side of the text is 1.
  const singlePt = Math.max(ascent + descent, intendedSingle);
  const gapPt = (singlePt - ascent - descent) / 2;
  const extraPt = advancePt - singlePt;
  // Compared by identity, so the line has to be the very object from the request's measured lines.
  const isLabelled = line === request.measured.lines[0] && !!request.numbering?.markerText;
  const labelledPt = isLabelled ? ascent + descent : 0;
  const specified = resolveSpecifiedTextLineBox(layout, request, labelledPt);
  // The order of these cases is their priority: exact shares first, then a specified box, then
  // centring, and only then the automatic and "at least" rules.
  const baselineOffset = (): number => {
    if (hasExactAxis || isObjectLine || isPlainExact) return EXACT_BASELINE_SHARE * exactPt;
    if (specified) return specified.baselineOffsetPt;
    // An advance of 20 gives (20 + 9 - 3) / 2 = 13, which leaves 4 above the ascent and 4 below
    // the descent.
    if (grid.linePitchPt || exactPt > 0) return (advancePt + ascent - descent) / 2;
    // Extra room is ignored here and so falls below the text, while a shortage pulls the baseline
    // up. An advance of 20 gives 0 + 1 + 9 = 10, one of 12 gives -2 + 1 + 9 = 8.
    if (lineSpacing?.rule !== "atLeast") return Math.min(0, extraPt) + gapPt + ascent;
    const isMeasuredByText =
      (isPlain && compat.specifiedTextLineBoxMode15) || layout.segments.some(isUprightText);
    // With an advance of 20 the second form gives 6 + 1 + 9 = 16. The first puts the visible
    // descent right on the bottom of the line.
    return isMeasuredByText ? advancePt - layout.visibleDescent : extraPt + gapPt + ascent;
  };
  return {
    baselinePt: topYPt + baselineOffset() + mirroredExtra(line, request),
    objectsFromTop: isObjectLine && verticalPageFrame,
    clipsObjects: isObjectLine && source.story !== "textbox" && source.path.length === 1,
    clipsCharts,
  };
}

export function isInlineObject(segment: MeasuredSegment, countsCharts = true): boolean {
  if (segment.kind !== "picture" || segment.content === "marker") return false;
  return segment.content !== "chart" || countsCharts;
}

function isUprightText(segment: MeasuredSegment): boolean {
  return segment.kind === "text" && standsVertically(segment);
}

/**
 * A line without segments counts as plain too.
 */
function isPlainLine({ segments }: MeasuredLine): boolean {
  return segments.every(
    (segment) =>
      segment.kind === "text" &&
      !segment.rubyGroup &&
      !segment.style.vertAlign &&
      segment.style.position === 0 &&
      !standsVertically(segment),
  );
}

export function isVerticalLrPageFrame({
  verticalPageFrame,
  pageWritingMode,
}: Pick<TextEnvironment, "verticalPageFrame" | "pageWritingMode">): boolean {
  return verticalPageFrame === true && pageWritingMode === "vertical-lr";
}

/** Pages whose lines follow each other from left to right have what is extra on the other side. */
function mirroredExtra(
  { layout, advancePt }: PositionedLine,
  { context: { grid, lineSpacing }, environment }: RetainedLinesRequest,
): number {
  const isMirrored =
    isVerticalLrPageFrame(environment) && !grid.linePitchPt && layout.segments.some(isUprightText);
  // Exact spacing and multiples up to 1 have no extra to move to the other side.
  if (!isMirrored || !lineSpacing || lineSpacing.rule === "exact") return 0;
  if (lineSpacing.rule === "auto" && lineSpacing.value <= 1) return 0;
  const { visibleAscent, visibleDescent, visibleIntendedSingle } = layout;
  const boxPt = Math.max(visibleAscent + visibleDescent, visibleIntendedSingle);
  const extraPt = Math.max(0, advancePt - boxPt);
  // The "at least" extra was put before the text by lineAxis and is taken away again; that of a
  // multiple was left behind the text and is now added before it. An advance of 20 around a box of
  // 14 moves the baseline by 6.
  return lineSpacing.rule === "atLeast" ? -extraPt : extraPt;
}

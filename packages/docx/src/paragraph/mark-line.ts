// The one line of a paragraph without text. It is as high as the paragraph's mark, and
// keeps out of the way of floats like any other.

import { floatLineWindow } from "../text/floats/float-windows.ts";
import {
  EXACT_BASELINE_SHARE,
  isMultiple,
  type LineBoxMetrics,
} from "../text/line-heights/line-box-height.ts";
import { paragraphMarkLineMetrics } from "../text/line-heights/paragraph-mark-metrics.ts";
import type { NumberingFirstLine } from "../text/lines/line-records.ts";
import { pushedLeadingEdge } from "../text/lines/line-window.ts";
import { paragraphFontSize } from "./font-shape-input.ts";
import { type AdvancedLine, pictureBulletHeight } from "./line-advances.ts";
import { type LinesRequest, textBandOf } from "./lines-request.ts";
import { measuresMarkAsEastAsian } from "./object-line-heights.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";
import type { MarkLine, ParagraphLineLayout, ParagraphWrap } from "./paragraph-line-layout.ts";

/**
 * The placement and the requested spaces are left for the caller to add: nothing here works them
 * out.
 */
type MarkLayout = Omit<
  ParagraphLineLayout,
  "placement" | "requestedSpaceBeforePt" | "requestedSpaceAfterPt"
>;

/**
 * The height of the mark comes first, because the search for room beside floats needs it; the
 * window found then decides the top, from which both content edges are counted.
 */
export function layoutMarkLine(request: LinesRequest, startYPt: number): MarkLayout {
  const { paragraph, context, environment, continuation } = request;
  const { lineSpacing: spacing, grid, hasRuby } = context;
  // A picture bullet and a label exclude each other: the label is asked for only where there is no
  // bullet. Whichever there is sets the least ascent of the line. A continued paragraph has
  // neither, so the minimum is 0.
  const bulletPt = continuation ? undefined : pictureBulletHeight(request);
  const labelPt = bulletPt === undefined ? labelAscent(request) : undefined;
  const metrics = markMetrics(request, bulletPt ?? labelPt ?? 0);
  const { ascentPt, descentPt, intendedSinglePt, advancePt: heightPt } = metrics;
  const { gridAfterLeadingPt, multipleLeadingPt } = metrics;
  const { wrap } = request.placement;
  const window = wrap && besideFloats(request, wrap, startYPt, heightPt);
  const topPt = window?.topPt ?? startYPt;
  // Needed only for the picture's baseline, which centres the mark's box within the single line.
  // With ascent 20, descent 4 and an intended single line of 30, the offset is (30 - 24) / 2 + 20
  // = 23.
  const singlePt = Math.max(ascentPt + descentPt, intendedSinglePt);
  const hangsOnBullet =
    bulletPt !== undefined && isMultiple(spacing) && !hasRuby && !grid.linePitchPt;

  // Wrapping alone doesn't count: bounds are set only where a float shifts or narrows the line.
  const isBesideFloat = window?.mark.wrapBounds !== undefined;
  const givesLeading =
    heightPt > 0 &&
    !paragraph.shading &&
    !paragraph.borders &&
    (!isBesideFloat || environment.compat.gridEdgeBesideFloatKeepsRelief);

  // The exact rule goes first, since it fixes the baseline by a share of the height, whatever the
  // label or the mark measures.
  const belowBaseline = (): number => {
    if (spacing?.rule === "exact" && spacing.value > 0)
      return heightPt * (1 - EXACT_BASELINE_SHARE);
    // Without a label the spare height is halved around the mark. A height of 20 with ascent 10
    // and descent 4 leaves 6 spare, so 3 + 4 = 7 lie below the baseline.
    if (labelPt === undefined) return Math.max(0, (heightPt - ascentPt + descentPt) / 2);
    // With a label, "at least" puts the spare height above the baseline, and other rules put all
    // of it below.
    return spacing?.rule === "atLeast"
      ? Math.min(heightPt, descentPt)
      : Math.max(0, heightPt - ascentPt);
  };
  return {
    lines: [],
    mark: {
      ...window?.mark,
      ...(givesLeading && { gridAfterLeadingPt, multipleLeadingPt }),
      ...(hangsOnBullet && {
        pictureBaselineOffsetPt: (singlePt - ascentPt - descentPt) / 2 + ascentPt,
      }),
    },
    uniformRubyAdvancePt: 0,
    contentStartYPt: topPt,
    contentEndYPt: topPt + heightPt,
    lastLineBelowBaselinePt: belowBaseline(),
  };
}

/**
 * Shared by the empty paragraph and the last line of vertical text, so that both measure the mark
 * alike; the latter has no label and passes 0.
 */
function markMetrics(request: LinesRequest, minimumAscentPt: number): LineBoxMetrics {
  const { paragraph, context, environment } = request;
  const { lineSpacing: spacing, grid, hasRuby } = context;
  const { paragraphMarkShapeInput: shapeInput } = paragraph;
  return paragraphMarkLineMetrics(
    {
      paragraph,
      shapeInput,
      spacing,
      grid,
      hasRuby,
      eastAsian: measuresMarkAsEastAsian(request),
      probesLatin: true,
      isVertical: hasVerticalLines(environment),
      minimumAscentPt,
      allocatesGrid: environment.compat.useFeLayout,
    },
    environment.layoutServices.text,
  );
}

function hasVerticalLines({ verticalCJK, verticalFrameLines }: LayoutEnvironment): boolean {
  return verticalCJK === true || !!verticalFrameLines;
}

/** Behind the last break of vertical text only the mark is left, and the line is as high as it. */
export function withVerticalMarkLine(
  lines: readonly AdvancedLine[],
  request: LinesRequest,
): readonly AdvancedLine[] {
  // There must be at least one line. If the last isn't a mark line, the same array is handed back.
  const last = lines.at(-1)!.layout;
  const isMarkLine = lines.length > 1 && last.segments.length === 0 && !last.endsWithBreak;
  if (!isMarkLine || request.placement.wrap || !hasVerticalLines(request.environment)) return lines;
  const { advancePt, ascentPt, descentPt, intendedSinglePt } = markMetrics(request, 0);
  const box = { ascent: ascentPt, descent: descentPt, intendedSingle: intendedSinglePt };
  // Only the last line is copied. Its box and its advance have to change together, as they come
  // from the same metrics.
  return [...lines.slice(0, -1), { layout: { ...last, ...box }, advancePt }];
}

/**
 * Undefined means that the label has no say in the height, and also makes the caller centre the
 * mark. An empty marker text is a picture bullet, which is measured elsewhere.
 */
function labelAscent({ context, environment, continuation }: LinesRequest): number | undefined {
  const { numberingMarkerGeometry: label, grid, hasRuby } = context;
  if (continuation || !label || label.markerText === "" || grid.linePitchPt || hasRuby) return;
  return environment.compat.specifiedTextLineBoxMode15 ? label.lineBox?.ascentPt : undefined;
}

interface MarkWindow {
  readonly topPt: number;
  readonly mark: Pick<MarkLine, "wrapBounds" | "numberingLeadingEdgePt">;
}

/**
 * Looks for room twice: first for the mark, then, at the height found, for the label, which may
 * begin further out.
 */
function besideFloats(
  { paragraph, context, placement, continuation }: LinesRequest,
  { exclusions, frame, numberingFirstLine }: ParagraphWrap,
  startYPt: number,
  heightPt: number,
): MarkWindow {
  const { xPt, widthPt: bandPt } = textBandOf(context, placement);
  const widthPt = Math.max(1, bandPt);
  const column = { columnXPt: placement.paragraphXPt, columnWidthPt: placement.availableWidthPt };
  const windowOf = (topYPt: number, atXPt: number, maximumWidthPt: number, leastPt: number) =>
    floatLineWindow(
      exclusions,
      {
        ...column,
        topYPt,
        probeHeightPt: heightPt,
        minimumStartWidthPt: leastPt,
        paragraphXPt: atXPt,
        maximumWidthPt,
      },
      frame,
    );
  const found = windowOf(startYPt, xPt, widthPt, paragraphFontSize(paragraph));
  const { topYPt: topPt, xOffsetPt, maximumWidthPt } = found;
  // A line that is only pushed down, with its full width left, has no wrap bounds; its new top
  // alone tells of the move.
  const isMoved = xOffsetPt !== 0 || maximumWidthPt !== widthPt;
  const wrapBounds = isMoved
    ? { xPt: xPt + xOffsetPt, yPt: topPt, widthPt: maximumWidthPt, heightPt }
    : undefined;
  const leadingEdge = (first: NumberingFirstLine): number | undefined => {
    // A hanging indent widens the search towards the label: at -18 it starts 18 earlier and is 18
    // wider. A positive indent changes nothing.
    const hangPt = Math.min(0, first.authoredFirstIndentPt);
    const startXPt = context.baseRtl ? xPt : xPt + hangPt;
    const label = windowOf(topPt, startXPt, widthPt - hangPt, 0);
    // Counted from the leading edge of the text band in both directions. With a band of 200, a
    // hang of -18 and no float, right-to-left gives 200 - 0 - 218 = -18, the same as
    // left-to-right.
    const edgePt = context.baseRtl
      ? widthPt - label.xOffsetPt - label.maximumWidthPt
      : hangPt + label.xOffsetPt;
    // If the label finds room only further down, it gets no edge, because the mark's line stays
    // where it is.
    return label.topYPt === topPt ? pushedLeadingEdge(first, edgePt) : undefined;
  };
  const numberingLeadingEdgePt =
    numberingFirstLine && !continuation ? leadingEdge(numberingFirstLine) : undefined;
  return { topPt, mark: { wrapBounds, numberingLeadingEdgePt } };
}

// Breaks a paragraph into lines and stacks them from a given height down.

import { breakParagraphLines } from "../text/break-paragraph-lines.ts";
import { buildSegments } from "../text/build-segments.ts";
import { isClosingPairAdvanceAdmitted } from "../text/closing-pairs.ts";
import { floatLineWindow, skipTopAndBottomWrapBands } from "../text/float-windows.ts";
import { lineBoxHeight } from "../text/line-box-height.ts";
import { kashidaLineFit, kashidaLineFitEligible } from "../text/line-edge-policy.ts";
import type {
  BreakRequest,
  LineBoxFacts,
  MeasuredLine,
  WrapContext,
} from "../text/line-records.ts";
import { paragraphMarkLineMetrics } from "../text/paragraph-mark-metrics.ts";
import type { MeasuredSegment } from "../text/segment-records.ts";
import { paragraphFontSize } from "./font-shape-input.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";
import type {
  ParagraphContinuation,
  ParagraphLineLayout,
  ParagraphPlacement,
  PositionedLine,
} from "./paragraph-line-layout.ts";

/** Of an exact line, below the baseline. */
const EXACT_BELOW = 1 / 5;

export function layoutParagraphLines(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  placement: ParagraphPlacement,
  environment: LayoutEnvironment,
  continuation?: ParagraphContinuation,
): ParagraphLineLayout {
  const { joinsNextParagraph } = paragraph;
  const beforePt = joinsNextParagraph ? 0 : context.spaceBeforePt;
  const afterPt = joinsNextParagraph ? 0 : context.spaceAfterPt;
  const { wrap, paragraphXPt, availableWidthPt } = placement;
  const spacedPt = placement.startYPt + (placement.suppressSpaceBefore ? 0 : beforePt);
  const startYPt = wrap
    ? skipTopAndBottomWrapBands(spacedPt, wrap.exclusions, paragraphXPt, availableWidthPt)
    : spacedPt;
  const segments = buildSegments(paragraph.runs, {
    ...environment,
    ...(context.lineSpacing && { lineSpacing: context.lineSpacing }),
    lineGridActive: context.grid.linePitchPt !== undefined,
    characterGridActive: context.grid.characterPitchPt !== undefined,
    paragraphRtl: context.baseRtl,
    ...(paragraph.autoSpaceDE === false && { autoSpaceDE: false }),
    ...(paragraph.autoSpaceDN === false && { autoSpaceDN: false }),
    characterSpacingKeepsPunctuationCells:
      environment.compat.characterSpacingKeepsPunctuationCells && context.isJustified,
    closingPairAdvanceAdmitted: isClosingPairAdvanceAdmitted(paragraph, context, environment),
  });
  const spaces = { requestedSpaceBeforePt: beforePt, requestedSpaceAfterPt: afterPt, placement };
  const request = breakRequest(paragraph, context, placement, environment, segments);
  const wrapContext = wrap && wrapContextOf(paragraph, context, placement, startYPt);
  const broken = breakParagraphLines({
    ...request,
    ...(continuation && { startBoundary: continuation.boundary, firstIndent: 0 }),
    ...(wrapContext && { wrap: wrapContext }),
  });
  if (broken.length === 0)
    return { ...markOnlyLayout(paragraph, context, environment, startYPt), ...spaces };

  const marker = continuation ? undefined : context.numberingMarkerGeometry?.lineBox;
  const measured = marker ? broken.map((line, at) => withMarker(line, at, marker)) : broken;
  const rubyPt = Math.max(
    continuation?.uniformRubyAdvancePt ?? 0,
    context.hasRuby ? Math.max(...measured.map((line) => advanceOf(line, context))) : 0,
  );
  const lines = stackLines(measured, startYPt, (line) => {
    if (joinsNextParagraph) return 0;
    return rubyPt > 0 ? rubyPt : (line.wrapAdvancePt ?? advanceOf(line, context));
  });
  const last = lines.at(-1)!;
  return {
    lines,
    ...spaces,
    uniformRubyAdvancePt: rubyPt,
    contentStartYPt: lines[0]!.topYPt,
    contentEndYPt: last.topYPt + last.advancePt,
    lastLineBelowBaselinePt: last.layout.visibleDescent,
  };
}

function stackLines(
  lines: readonly MeasuredLine[],
  startYPt: number,
  advanceOfLine: (line: MeasuredLine) => number,
): PositionedLine[] {
  let nextYPt = startYPt;
  let previous: PositionedLine | undefined;
  return lines.map((layout) => {
    // The pieces of one line, on both sides of a float, stand side by side.
    const isSameRow = previous?.layout.physicalLineIndex === layout.physicalLineIndex;
    const topYPt = isSameRow && previous ? previous.topYPt : (layout.topY ?? nextYPt);
    const advancePt = advanceOfLine(layout);
    nextYPt = Math.max(isSameRow ? nextYPt : 0, topYPt + advancePt);
    previous = { layout, topYPt, advancePt };
    return previous;
  });
}

function advanceOf(facts: LineBoxFacts, { lineSpacing, grid }: ParagraphLineContext): number {
  return lineBoxHeight(facts, lineSpacing, grid);
}

/** The label may stand higher than the text beside it. */
function withMarker(
  line: MeasuredLine,
  index: number,
  {
    ascentPt,
    descentPt,
    intendedSinglePt,
  }: { ascentPt: number; descentPt: number; intendedSinglePt: number },
): MeasuredLine {
  if (index > 0) return line;
  return {
    ...line,
    ascent: Math.max(line.ascent, ascentPt),
    descent: Math.max(line.descent, descentPt),
    intendedSingle: Math.max(line.intendedSingle, intendedSinglePt),
  };
}

function breakRequest(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  { availableWidthPt, noWrap }: ParagraphPlacement,
  environment: LayoutEnvironment,
  segments: readonly MeasuredSegment[],
): BreakRequest {
  const { baseRtl, physicalIndentLeftPt, physicalIndentRightPt, grid } = context;
  const maxWidth = Math.max(
    1,
    availableWidthPt -
      physicalIndentLeftPt -
      physicalIndentRightPt -
      rightIndentAdjustment(context, availableWidthPt),
  );
  const [nearPt, farPt] = baseRtl
    ? [physicalIndentRightPt, physicalIndentLeftPt]
    : [physicalIndentLeftPt, physicalIndentRightPt];
  const { compat, layoutServices } = environment;
  const { alignment, wordWrap = true } = paragraph;
  const kashida = { alignment, compat, baseRtl, wordWrap };
  const isHorizontal = environment.pageWritingMode === "horizontal-tb";
  const lineFit = kashidaLineFitEligible(kashida, paragraph, paragraph.runs, isHorizontal)
    ? kashidaLineFit(kashida, farPt)
    : undefined;
  return {
    segments,
    layoutServices,
    widthPolicy: noWrap ? "unwrapped" : "bounded",
    maxWidth,
    firstIndent: context.firstIndentPt,
    tabOrigin: nearPt,
    marginRight: maxWidth + farPt,
    tabStops: context.tabStops,
    defaultTab: context.defaultTabPt,
    ...(grid.characterPitchPt !== undefined && { characterGrid: grid }),
    baseRtl,
    ...(alignment && { alignment }),
    isJustified: context.isJustified,
    stretchLastLine: context.stretchLastLine,
    runDirectionUnauthored: false,
    endsAtHardBreak: context.endsAtHardBreak,
    lineEndJustificationBeforeMode15: compat.lineEndJustificationBeforeMode15,
    doNotExpandShiftReturn: compat.doNotExpandShiftReturn,
    kinsoku: context.kinsoku,
    overflowPunct: context.overflowPunct,
    ...(context.cjkClosingMarkHang && { cjkClosingMarkHang: context.cjkClosingMarkHang }),
    ...(context.isJustified &&
      compat.justifiedInterwordCompression && {
        justifiedCompression: {
          admissionOnly: alignment === "distribute" || alignment === "lowKashida",
          lineEndIdeographicSpaceHangs: wordWrap,
        },
      }),
    ...(lineFit && { lineFit }),
    internalLimitScale: 1,
  };
}

/** On a grid of characters the line holds whole cells only. */
function rightIndentAdjustment(context: ParagraphLineContext, availableWidthPt: number): number {
  const { rightIndentGridPitchPt: pitchPt, physicalIndentLeftPt, physicalIndentRightPt } = context;
  if (!pitchPt) return 0;
  const widthPt = availableWidthPt - physicalIndentLeftPt - physicalIndentRightPt;
  return widthPt > pitchPt ? widthPt - Math.floor(widthPt / pitchPt + 1e-6) * pitchPt : 0;
}

function wrapContextOf(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  { paragraphXPt, availableWidthPt, wrap }: ParagraphPlacement,
  startYPt: number,
): WrapContext | undefined {
  if (!wrap) return undefined;
  return {
    startPageY: startYPt,
    paraX: paragraphXPt + context.physicalIndentLeftPt,
    columnXPt: paragraphXPt,
    columnWidthPt: availableWidthPt,
    paragraphMarkLineStartWidth: paragraphFontSize(paragraph),
    preservePre15AnchorLine: false,
    lineWindow: (request) => floatLineWindow(wrap.exclusions, request, wrap.frame),
    resolveLineAdvances: (lines) => lines.map((line) => advanceOf(line, context)),
    lineBoxH: (line) => advanceOf(line, context),
  };
}

function markOnlyLayout(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  environment: LayoutEnvironment,
  startYPt: number,
) {
  const { joinsNextParagraph, paragraphMarkShapeInput: shapeInput, numbering } = paragraph;
  const { lineSpacing: spacing, grid, hasRuby, numberingMarkerGeometry: label } = context;
  const pictureHeightPt = numbering?.picBulletImagePath ? numbering.picBulletHeightPt : undefined;
  const mark = paragraphMarkLineMetrics(
    {
      paragraph,
      ...(shapeInput && { shapeInput }),
      ...(spacing && { spacing }),
      grid,
      hasRuby,
      eastAsian: environment.documentHasEastAsianText,
      minimumAscentPt: pictureHeightPt ?? label?.lineBox?.ascentPt ?? 0,
    },
    environment.layoutServices.text,
  );
  const advancePt = joinsNextParagraph ? 0 : mark.advancePt;
  const isExact = spacing?.rule === "exact" && spacing.value > 0;
  const singlePt = Math.max(mark.ascentPt + mark.descentPt, mark.intendedSinglePt);
  const belowPt = (singlePt - mark.ascentPt - mark.descentPt) / 2 + mark.descentPt;
  return {
    lines: [],
    mark: { gridAfterLeadingPt: mark.gridAfterLeadingPt },
    uniformRubyAdvancePt: 0,
    contentStartYPt: startYPt,
    contentEndYPt: startYPt + advancePt,
    lastLineBelowBaselinePt: isExact
      ? advancePt * EXACT_BELOW
      : belowPt + Math.max(0, advancePt - singlePt),
  };
}

// One paragraph at one place, and what the line breaker is told about it.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { kashidaLineFit, kashidaLineFitEligible } from "../text/lines/line-edge-policy.ts";
import type { BreakRequest, JustifiedCompression } from "../text/lines/line-records.ts";
import { textStops } from "../text/lines/tab-stops.ts";
import type { ParagraphTextRun } from "../text/runs/paragraph-run.ts";
import { buildSegments } from "../text/segments/build-segments.ts";
import { isClosingPairAdvanceAdmitted } from "../text/segments/closing-pairs.ts";
import { DEFAULT_FONT_SIZE_PT } from "../text/segments/run-format.ts";
import type { MeasuredSegment, RunSpan } from "../text/segments/segment-records.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";
import type { ParagraphContinuation, ParagraphPlacement } from "./paragraph-line-layout.ts";

/** What every step of laying out a paragraph's lines reads. */
export interface LinesRequest {
  /**
   * These five stay the same while the lines are laid out. Segments travel separately, because
   * long text is broken from parts of them.
   */
  readonly paragraph: ParagraphAcquisitionInput;
  readonly context: ParagraphLineContext;
  readonly placement: ParagraphPlacement;
  readonly environment: LayoutEnvironment;
  readonly continuation?: ParagraphContinuation;
}

/**
 * The lines have the room between the indents. On a grid of characters it holds whole cells
 * only.
 */
export function textBandOf(
  context: Pick<
    ParagraphLineContext,
    "physicalIndentLeftPt" | "physicalIndentRightPt" | "rightIndentGridPitchPt"
  >,
  { paragraphXPt, availableWidthPt }: Pick<ParagraphPlacement, "paragraphXPt" | "availableWidthPt">,
): { readonly xPt: number; readonly widthPt: number } {
  // Width is rounded down to whole cells, but a band no wider than one cell keeps its width
  // instead of shrinking to nothing. With a pitch of 10.5, a width of 100 holds 9 cells and
  // becomes 94.5. The small addend keeps a width of exactly whole cells from losing one to
  // floating-point division.
  const { rightIndentGridPitchPt: pitchPt, physicalIndentLeftPt, physicalIndentRightPt } = context;
  const widthPt = availableWidthPt - physicalIndentLeftPt - physicalIndentRightPt;
  const isOnGrid = pitchPt !== undefined && widthPt > pitchPt;
  return {
    xPt: paragraphXPt + physicalIndentLeftPt,
    widthPt: isOnGrid ? Math.floor(widthPt / pitchPt + 1e-6) * pitchPt : widthPt,
  };
}

/** Cuts all runs, or some that nothing joins to the others. */
export function segmentsOf(
  { paragraph, context, environment }: LinesRequest,
  part?: RunSpan,
): MeasuredSegment[] {
  // Paragraph values are spread after the environment and so override it. The two auto-space
  // settings are written just when they are explicitly false; otherwise nothing is overridden.
  const { compat } = environment;
  const settings = {
    ...environment,
    lineSpacing: context.lineSpacing,
    lineGridActive: context.grid.linePitchPt !== undefined,
    characterGridActive: context.grid.characterPitchPt !== undefined,
    paragraphRtl: context.baseRtl,
    paragraphMark: markRunOf(paragraph),
    ...(paragraph.autoSpaceDE === false && { autoSpaceDE: false }),
    ...(paragraph.autoSpaceDN === false && { autoSpaceDN: false }),
    characterSpacingKeepsPunctuationCells:
      compat.characterSpacingKeepsPunctuationCells && !context.isJustified,
    closingPairAdvanceAdmitted: isClosingPairAdvanceAdmitted(paragraph, context, environment),
  };
  // The settings come from the whole paragraph even when `part` picks some runs, so a part is cut
  // under the same rules as the whole.
  return buildSegments(paragraph.runs, settings, part);
}

/**
 * Stands for the paragraph mark as a run without text that carries its format. The size falls back
 * from the mark to the paragraph's default and then to the general one; a missing font family is
 * left out altogether.
 */
function markRunOf(paragraph: ParagraphAcquisitionInput): ParagraphTextRun {
  const { paragraphMarkShapeInput: mark, defaultFontSize, defaultFontFamily } = paragraph;
  const fontFamily = mark?.fonts.ascii ?? defaultFontFamily;
  return {
    type: "text",
    text: "",
    fontSize: mark?.fontSizePt ?? defaultFontSize ?? DEFAULT_FONT_SIZE_PT,
    ...(fontFamily && { fontFamily }),
  };
}

/**
 * Everything the breaker needs except where to start and what to flow around, which
 * `layoutParagraphLines` adds.
 */
export function breakRequest(
  request: LinesRequest,
  segments: readonly MeasuredSegment[],
): Omit<BreakRequest, "startBoundary" | "wrap"> {
  const { paragraph, context, placement, environment, continuation } = request;
  const { baseRtl, physicalIndentLeftPt, grid } = context;
  const { compat, layoutServices } = environment;
  const { alignment, wordWrap = true } = paragraph;
  const { widthPt } = textBandOf(context, placement);
  // Indents can use up more than the available width: 40 with indents of 30 and 20 leaves -10. The
  // breaker then gets 1.
  const maxWidth = Math.max(1, widthPt);
  // Measured from the left indent to the far edge of the available width, so the right indent is
  // still inside it. Tabs and the far indent below rely on that.
  const marginRight = placement.availableWidthPt - physicalIndentLeftPt;
  const kashida = { alignment, compat, baseRtl, wordWrap };
  const isHorizontal = environment.pageWritingMode === "horizontal-tb";
  // In left-to-right text this is the right indent plus what whole cells left over. With 200
  // available and indents of 20 and 30, it is 180 - 150 = 30; cells of 14 narrow the text to 140
  // and make it 40.
  const farIndentPt = baseRtl ? physicalIndentLeftPt : marginRight - maxWidth;
  const ownFit = kashidaLineFit(kashida, farIndentPt);
  // An eligible paragraph keeps its fit but loses the visible prefix for right-to-left text. Where
  // the run direction is unauthored, the fit stays as it came.
  const lineFit =
    ownFit &&
    !context.runDirectionUnauthored &&
    kashidaLineFitEligible(kashida, paragraph, paragraph.runs, isHorizontal)
      ? { ...ownFit, rtlVisiblePrefix: false }
      : ownFit;
  const justifiedCompression = compressionOf(request, segments);
  // The first line of a continuation is not the paragraph's first line, so it has no first indent.
  // That also keeps `startsBehindLabel` unset for it.
  const firstIndent = continuation ? 0 : context.firstIndentPt;
  const isLabelled = context.numberingMarkerGeometry !== undefined;
  return {
    segments,
    layoutServices,
    widthPolicy: placement.noWrap ? "unwrapped" : "bounded",
    maxWidth,
    firstIndent,
    ...(isLabelled && firstIndent > 0 && { startsBehindLabel: true as const }),
    tabOrigin: physicalIndentLeftPt,
    marginRight,
    tabStops: textStops(context.tabStops),
    defaultTab: context.defaultTabPt,
    ...(grid.characterPitchPt !== undefined && { characterGrid: grid }),
    baseRtl,
    isJustified: context.isJustified,
    ...(!wordWrap && { breaksWords: true }),
    kinsoku: context.kinsoku,
    overflowPunct: context.overflowPunct,
    cjkClosingMarkHang: context.cjkClosingMarkHang,
    justifiedCompression,
    lineFit,
  };
}

/** Justified lines take one more word when their spaces can make room for it. */
function compressionOf(
  { paragraph, context, environment }: LinesRequest,
  segments: readonly MeasuredSegment[],
): JustifiedCompression | undefined {
  // `both` and `justify` get the full compression, `distribute` and `lowKashida` the one for
  // admission alone. Other alignments, vertical CJK text and a switched-off compat option get
  // none.
  const { alignment, wordWrap = true } = paragraph;
  const admissionOnly = alignment === "distribute" || alignment === "lowKashida";
  const isCompressed = admissionOnly || alignment === "both" || alignment === "justify";
  if (!isCompressed || !environment.compat.justifiedInterwordCompression) return undefined;
  if (environment.verticalCJK) return undefined;
  const isRtl = (segment: MeasuredSegment) =>
    segment.kind === "text" && (segment.style.rtl || hasRtlText(segment.text));
  // Right-to-left text rules out admission alone, whether it shows in the paragraph, a run's style
  // or the characters. `both` and `justify` are not affected by it.
  if (admissionOnly && (context.baseRtl || segments.some(isRtl))) return undefined;
  return { admissionOnly, lineEndIdeographicSpaceHangs: wordWrap };
}

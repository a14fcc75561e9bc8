// Breaks a paragraph into lines and stacks them from a given height down.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { breakParagraphLines } from "../text/breaking/break-paragraph-lines.ts";
import { skipTopAndBottomWrapBands } from "../text/floats/float-windows.ts";
import { kashidaLineFit, kashidaLineFitEligible } from "../text/lines/line-edge-policy.ts";
import type {
  BreakRequest,
  JustifiedCompression,
  MeasuredLine,
} from "../text/lines/line-records.ts";
import type { ParagraphTextRun } from "../text/runs/paragraph-run.ts";
import { buildSegments } from "../text/segments/build-segments.ts";
import { isClosingPairAdvanceAdmitted } from "../text/segments/closing-pairs.ts";
import { defaultFontSizePt } from "../text/segments/run-format.ts";
import type { MeasuredSegment, RunSpan, SourceBoundary } from "../text/segments/segment-records.ts";
import { type AdvancedLine, allocateLineAdvances } from "./line-advances.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import { breakWithinReach, isLongText } from "./long-text.ts";
import { layoutMarkLine } from "./mark-line.ts";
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

/** One paragraph at one place: what every step of laying out its lines reads. */
export interface LinesRequest {
  readonly paragraph: ParagraphAcquisitionInput;
  readonly context: ParagraphLineContext;
  readonly placement: ParagraphPlacement;
  readonly environment: LayoutEnvironment;
  readonly continuation?: ParagraphContinuation;
}

/**
 * The result comes from one of two ways: short text is segmented and broken as a whole, long text
 * only as far as the page needs. Either way, a paragraph that yields no lines falls back to the
 * line of its mark.
 */
export function layoutParagraphLines(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  placement: ParagraphPlacement,
  environment: LayoutEnvironment,
  continuation?: ParagraphContinuation,
): ParagraphLineLayout {
  const { joinsNextParagraph } = paragraph;
  const requestedSpaceBeforePt = joinsNextParagraph ? 0 : context.spaceBeforePt;
  const requestedSpaceAfterPt = joinsNextParagraph ? 0 : context.spaceAfterPt;
  // Spread into whichever result is returned. The requested spaces stay as the paragraph set them,
  // even where the placement suppresses the space before the first line.
  const spaces = { requestedSpaceBeforePt, requestedSpaceAfterPt, placement };
  const request = {
    ...{ paragraph, context, placement, environment },
    ...(continuation && { continuation }),
  };
  const startYPt = firstLineTop(placement, requestedSpaceBeforePt);
  // Undefined stands for long text, which is cut into segments later, part by part. An empty array
  // means something else: the paragraph was segmented and had nothing to show.
  const segments = isLongText(request)
    ? undefined
    : withObjectLineHeights(segmentsOf(request), request);
  if (segments?.length === 0) return { ...layoutMarkLine(request, startYPt, true), ...spaces };

  const wrap = placement.wrap && wrapContextOf(request, placement.wrap, startYPt);
  // The boundary given here replaces the one that breakRequest takes from the continuation,
  // because it is spread later. Long text needs this: its segments may begin in the middle of the
  // paragraph, so the boundary has to count from the first segment passed in.
  const breakLines = (own: readonly MeasuredSegment[], startBoundary?: SourceBoundary) =>
    breakParagraphLines({
      ...breakRequest(request, own),
      ...(startBoundary && { startBoundary }),
      ...(wrap && { wrap }),
    });
  // Short text leaves goesOn unset, hence the default. Long text measures its own progress with
  // endOf to decide whether the window of segments reached far enough down.
  const { lines, goesOn = false } = segments
    ? { lines: breakLines(segments, continuation?.boundary) }
    : breakWithinReach(request, breakLines, (own) => endOf(own, request, startYPt));
  if (lines.length === 0) {
    // An anchored picture makes segments without making a line, so such a paragraph is not passed
    // on as empty. For long text segments is undefined, and the paragraph counts as empty.
    const isEmpty = !segments?.some((segment) => segment.kind === "picture" && segment.anchor);
    return { ...layoutMarkLine(request, startYPt, isEmpty), ...spaces };
  }
  const { advanced, uniformRubyAdvancePt } = allocateLineAdvances(lines, request);
  const positioned = stackLines(advanced, startYPt, joinsNextParagraph === true);
  const first = positioned[0]!;
  const last = positioned.at(-1)!;
  // Half of the room that a line has beyond its ascent and descent goes below it. With an advance
  // of 20, an ascent of 10 and a descent of 4, that is 3 + 4 = 7, the same as (20 - 10 + 4) / 2.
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
 * Gives long text the height its lines would lead to, without placing them. No lines lead nowhere,
 * so the start comes back unchanged.
 */
function endOf(lines: readonly MeasuredLine[], request: LinesRequest, startYPt: number): number {
  if (lines.length === 0) return startYPt;
  const { advanced } = allocateLineAdvances(lines, request);
  // A line that was given a top further down moves the end there first; a top higher up cannot
  // pull it back. From an end of 100, a top of 130 and an advance of 12 lead to 142.
  return advanced.reduce(
    (endPt, { layout, advancePt }) => Math.max(endPt, layout.topY ?? endPt) + advancePt,
    startYPt,
  );
}

function firstLineTop(placement: ParagraphPlacement, spaceBeforePt: number): number {
  const { startYPt, suppressSpaceBefore, wrap, paragraphXPt, availableWidthPt } = placement;
  // The space before is added ahead of the search for wrap bands, so the bands are tested against
  // the place where the text would really start.
  const topPt = startYPt + (suppressSpaceBefore ? 0 : spaceBeforePt);
  if (!wrap) return topPt;
  return skipTopAndBottomWrapBands(topPt, wrap.exclusions, paragraphXPt, availableWidthPt);
}

/** Between the indents; on a grid of characters it holds whole cells only. */
export function textBandOf(
  context: Pick<
    ParagraphLineContext,
    "physicalIndentLeftPt" | "physicalIndentRightPt" | "rightIndentGridPitchPt"
  >,
  { paragraphXPt, availableWidthPt }: Pick<ParagraphPlacement, "paragraphXPt" | "availableWidthPt">,
): { readonly xPt: number; readonly widthPt: number } {
  const { rightIndentGridPitchPt: pitchPt, physicalIndentLeftPt, physicalIndentRightPt } = context;
  const widthPt = availableWidthPt - physicalIndentLeftPt - physicalIndentRightPt;
  // A band no wider than one cell keeps its width, since rounding down could leave it with none.
  // Otherwise 100 pt at a pitch of 10.5 holds 9 cells, or 94.5 pt. The small addend keeps a width
  // that is a whole number of cells from losing one to floating-point error.
  const isOnGrid = pitchPt !== undefined && widthPt > pitchPt;
  return {
    xPt: paragraphXPt + physicalIndentLeftPt,
    widthPt: isOnGrid ? Math.floor(widthPt / pitchPt + 1e-6) * pitchPt : widthPt,
  };
}

/** Of all runs, or of some that nothing joins to the others. */
export function segmentsOf(
  { paragraph, context, environment }: LinesRequest,
  part?: RunSpan,
): MeasuredSegment[] {
  const { compat } = environment;
  // The environment comes first so that the paragraph's own settings win over it. Automatic
  // spacing is passed on only when it is switched off, which leaves an unset value to the default
  // of buildSegments.
  const settings = {
    ...environment,
    ...(context.lineSpacing && { lineSpacing: context.lineSpacing }),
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
  return buildSegments(paragraph.runs, settings, part);
}

/**
 * A run without text that carries the font and size of the paragraph mark. Each falls back on its
 * own: first to the mark, then to the paragraph's default, and for the size to the general
 * default.
 */
function markRunOf(paragraph: ParagraphAcquisitionInput): ParagraphTextRun {
  const { paragraphMarkShapeInput: mark, defaultFontSize, defaultFontFamily } = paragraph;
  const fontFamily = mark?.fonts.ascii ?? defaultFontFamily;
  return {
    type: "text",
    text: "",
    fontSize: mark?.fontSizePt ?? defaultFontSize ?? defaultFontSizePt,
    ...(fontFamily && { fontFamily }),
  };
}

/**
 * The wrap is left out because the caller adds it, together with the boundary where breaking
 * starts.
 */
export function breakRequest(
  request: LinesRequest,
  segments: readonly MeasuredSegment[],
): Omit<BreakRequest, "wrap"> {
  const { paragraph, context, placement, environment, continuation } = request;
  const { baseRtl, physicalIndentLeftPt, grid } = context;
  const { compat, layoutServices } = environment;
  const { alignment, wordWrap = true } = paragraph;
  const { widthPt } = textBandOf(context, placement);
  // Indents may take up the whole width or more; the breaker still gets a positive width.
  const maxWidth = Math.max(1, widthPt);
  // Counted from the left indent to the far edge of the paragraph's area, without taking off the
  // right indent.
  const marginRight = placement.availableWidthPt - physicalIndentLeftPt;
  const kashida = { alignment, compat, baseRtl, wordWrap };
  const isHorizontal = environment.pageWritingMode === "horizontal-tb";
  // From left to right this is the right indent plus what the character grid left over. With 400
  // available and indents of 20 and 30, marginRight is 380, maxWidth is 350 and the far indent is
  // 30.
  const farIndentPt = baseRtl ? physicalIndentLeftPt : marginRight - maxWidth;
  const ownFit = kashidaLineFit(kashida, farIndentPt);
  // The visible prefix is switched off only if the runs state their direction and the paragraph is
  // eligible; in other cases the fit stays as it was computed.
  const lineFit =
    ownFit &&
    !context.runDirectionUnauthored &&
    kashidaLineFitEligible(kashida, paragraph, paragraph.runs, isHorizontal)
      ? { ...ownFit, rtlVisiblePrefix: false }
      : ownFit;
  const justifiedCompression = compressionOf(request, segments);
  // A continued paragraph gets no first-line indent, because its first line is already on an
  // earlier page. Optional settings are left out rather than passed as undefined.
  return {
    segments,
    layoutServices,
    widthPolicy: placement.noWrap ? "unwrapped" : "bounded",
    maxWidth,
    firstIndent: continuation ? 0 : context.firstIndentPt,
    ...(continuation && { startBoundary: continuation.boundary }),
    tabOrigin: physicalIndentLeftPt,
    marginRight,
    tabStops: context.tabStops,
    defaultTab: context.defaultTabPt,
    ...(grid.characterPitchPt !== undefined && { characterGrid: grid }),
    baseRtl,
    ...(alignment && { alignment }),
    isJustified: context.isJustified,
    stretchLastLine: context.stretchLastLine,
    runDirectionUnauthored: context.runDirectionUnauthored,
    ...(!wordWrap && { breaksWords: true }),
    endsAtHardBreak: context.endsAtHardBreak,
    lineEndJustificationBeforeMode15: compat.lineEndJustificationBeforeMode15,
    doNotExpandShiftReturn: compat.doNotExpandShiftReturn,
    kinsoku: context.kinsoku,
    overflowPunct: context.overflowPunct,
    ...(context.cjkClosingMarkHang && { cjkClosingMarkHang: context.cjkClosingMarkHang }),
    ...(justifiedCompression && { justifiedCompression }),
    ...(lineFit && { lineFit }),
  };
}

/** Justified lines take one more word when their spaces can make room for it. */
function compressionOf(
  { paragraph, context, environment }: LinesRequest,
  segments: readonly MeasuredSegment[],
): JustifiedCompression | undefined {
  const { alignment, wordWrap = true } = paragraph;
  // These two alignments admit the extra word under stricter terms: the check below refuses them
  // when the paragraph or a segment runs from right to left, while "both" and "justify" are not
  // tested for direction.
  const admissionOnly = alignment === "distribute" || alignment === "lowKashida";
  const isCompressed = admissionOnly || alignment === "both" || alignment === "justify";
  if (!isCompressed || !environment.compat.justifiedInterwordCompression) return undefined;
  if (environment.verticalCJK) return undefined;
  const isRtl = (segment: MeasuredSegment) =>
    segment.kind === "text" && (segment.style.rtl || hasRtlText(segment.text));
  if (admissionOnly && (context.baseRtl || segments.some(isRtl))) return undefined;
  return { admissionOnly, lineEndIdeographicSpaceHangs: wordWrap };
}

/** Lines of a paragraph that joins the next one take no room. */
function stackLines(
  lines: readonly AdvancedLine[],
  startYPt: number,
  joinsNext: boolean,
): readonly PositionedLine[] {
  // Carried from line to line by the callback below, so the lines have to be visited in order.
  let nextYPt = startYPt;
  let previous: PositionedLine | undefined;
  return lines.map(({ layout, advancePt }) => {
    // The pieces of one line, on both sides of a float, stand side by side.
    const isSameRow = previous?.layout.physicalLineIndex === layout.physicalLineIndex;
    // A top set by the breaker comes first, then the top of the piece beside it, then the running
    // height. From 100, two pieces of one row with an advance of 14 both get 100, and the next row
    // gets 114.
    const topYPt = layout.topY ?? (isSameRow && previous ? previous.topYPt : nextYPt);
    // Height and advance are both set to zero, so the joined paragraph starts where this one did
    // and its lines do not grow from this one's metrics.
    previous = joinsNext
      ? { layout: { ...layout, ascent: 0, descent: 0, intendedSingle: 0 }, topYPt, advancePt: 0 }
      : { layout, topYPt, advancePt };
    nextYPt = topYPt + previous.advancePt;
    return previous;
  });
}

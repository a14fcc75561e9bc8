// A list label on the first line of its paragraph, and the box that borders and shading
// draw about text and label. Points.

import { hasCharacterGrid } from "../text/lines/character-grid.ts";
import type { NumberingFirstLine } from "../text/lines/line-records.ts";
import { planDecorationLines } from "../text/placement/decoration-lines.ts";
import { moveClusters } from "../text/placement/move-clusters.ts";
import type {
  DecorationLine,
  RetainedLine,
  TextColor,
  TextPaintOp,
  TextPlacement,
} from "../text/placement/placement-records.ts";
import {
  cssColor,
  ownColorOf,
  textColorOf,
  underlineColorOf,
} from "../text/placement/text-colors.ts";
import { objectsOn } from "../text/placement/text-line.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import { hasUprightLines, type TextEnvironment } from "../text/runs/text-environment.ts";
import { effectiveFontSize } from "../text/segments/segment-advance.ts";
import type { ShapedCluster, ShapedText, TextRange } from "../text/shaping/shaping-records.ts";
import { isArabicOnlyText } from "../text/shaping/text-classes.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type { NumberingMarkerGeometry } from "./numbering-marker-geometry.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { ParagraphLayoutRequest } from "./paragraph-layout-request.ts";
import { baselineShift } from "./retained/retained-clusters.ts";
import { verticalPaintOps } from "./retained/vertical-text-ops.ts";

/**
 * Text edge and width matter only when floats push the line. Without `leadingEdgePt` the label is
 * placed from the bounds of the line itself.
 */
interface MarkerBand {
  readonly textXPt: number;
  readonly availableWidthPt: number;
  /** Where floats let the first line begin, from the text's leading edge. */
  readonly leadingEdgePt?: number;
}

/**
 * Gives one placement for each shaped span of the label, laid side by side from
 * `numberingMarkerStartX`. A label without a shape or text gives none.
 */
export function numberingMarkerPlacements(
  geometry: NumberingMarkerGeometry,
  paragraph: ParagraphAcquisitionInput,
  { baseRtl }: Pick<ParagraphLineContext, "baseRtl">,
  firstLine: RetainedLine,
  band: MarkerBand,
  environment: TextEnvironment,
): TextPlacement[] {
  const { shape, clusters = [], markerText } = geometry;
  if (!shape || markerText === "") return [];
  const { numberingMarkerShapeInput: input } = paragraph;
  const color = markerColor(paragraph);
  const direction = baseRtl ? "rtl" : "ltr";
  const isUpright = hasUprightLines(environment);
  const startPt = numberingMarkerStartX(geometry, paragraph, baseRtl, firstLine, band);
  const { highlight, background, vertAlign, position, charScale } =
    paragraph.numbering?.format ?? {};
  const style = { fontSize: input?.fontSizePt ?? 0, vertAlign };
  // A raised or lowered label shifts against the baseline of the line. The decoration lines get
  // the shift in their origin and the bounds in their top, while `origin` below stays on the
  // unshifted baseline and the paint op carries the shift as its offset. Adding it to `origin` too
  // would count it twice.
  const shiftPt = baselineShift({ style, lineRelativePosition: position });
  const labelOrigin = { xPt: startPt, yPt: firstLine.baselinePt + shiftPt };
  const lines = isUpright ? [] : markerLines(paragraph, shape, labelOrigin, color, environment);
  let xPt = startPt;
  return shape.spans.map((span, index): TextPlacement => {
    const { text, start, end, ascentPt, descentPt, advancePt, font, fontRoute, fontSizePt } = span;
    const { letterSpacingPt } = span;
    const { weight: fontWeight, style: fontStyle } = font;
    const heightPt = ascentPt + descentPt;
    const origin = { xPt, yPt: firstLine.baselinePt };
    // Upright text is centred on the baseline, other text stands on it. With an ascent of 9, a
    // descent of 3 and no shift, the box begins 6 above the baseline when upright and 9 above it
    // otherwise.
    const yPt = origin.yPt + shiftPt - (isUpright ? heightPt / 2 : ascentPt);
    const bounds = { xPt, yPt, widthPt: advancePt, heightPt };
    // This comes after origin and bounds are taken, so that the next span starts where this one
    // ends.
    xPt += advancePt;
    const own = clustersWithin(clusters, span);
    // The op counts its range in the text of its own span, from 0, unlike the range of the
    // placement. Arabic-only text is kerned even if the label's font input doesn't ask for it.
    const op: TextPaintOp = {
      text,
      range: { start: 0, end: text.length },
      offset: { xPt: 0, yPt: shiftPt },
      direction,
      letterSpacingPt,
      kerning: input?.kerning || isArabicOnlyText(text) ? "normal" : "none",
      scaleX: charScale ?? 1,
      writingMode: "horizontal-tb",
    };
    const face = { fontRoute, fontSizePt, weight: fontWeight, style: fontStyle };
    const vertical = { text, ...face, letterSpacingPt };
    // For the label "1." with the span 0 to 2 the range becomes -2 to 0, so it can't be mistaken
    // for letters of the paragraph. The decoration lines are measured over the whole label, so
    // only the first span carries them; on each span they would be drawn repeatedly.
    return {
      kind: "text",
      role: "numbering-marker",
      text,
      // The label lies before the paragraph's text.
      range: { start: start - markerText.length, end: end - markerText.length },
      origin,
      bounds,
      highlightBounds: bounds,
      advancePt,
      clusters: own,
      paintOps: isUpright
        ? verticalPaintOps(vertical, own, op, environment.layoutServices.verticalGlyphMeasurement)
        : [op],
      color,
      fontRoute,
      fontSizePt,
      fontWeight,
      fontStyle,
      direction,
      highlight: cssColor(highlight),
      background: cssColor(background),
      decorations: index === 0 ? lines : [],
    };
  });
}

/** They run under and through the whole label. */
function markerLines(
  { numbering, numberingMarkerShapeInput: input }: ParagraphAcquisitionInput,
  base: ShapedText,
  origin: PointPt,
  textColor: TextColor,
  { layoutServices }: TextEnvironment,
): readonly DecorationLine[] {
  // Without a format or a font input there is nothing to measure the lines with, and the label
  // gets none.
  const { format } = numbering ?? {};
  if (!format || !input) return [];
  const style = { fontSize: input.fontSizePt, vertAlign: format.vertAlign };
  const fontSizePt = effectiveFontSize({ style });
  // The characters "_", "-" and "=" are shaped in the label's own font at its effective size, and
  // the line planner gets these shapes to work from. Each is shaped only when its line is asked
  // for.
  const probe = (text: string) => layoutServices.text.shape({ ...input, fontSizePt, text });
  const { underlineStyle: authoredStyle, doubleStrikethrough } = format;
  const color = ownColorOf(textColor);
  // Double strikethrough counts as struck by itself, even if the plain flag is absent.
  const isStruck = format.strikethrough || doubleStrikethrough;
  return planDecorationLines({
    origin,
    advancePt: base.advancePt,
    color,
    base,
    underline: format.underline
      ? { authoredStyle, color: underlineColorOf(format, textColor), probe: probe("_") }
      : undefined,
    strike: isStruck
      ? { color, probe: probe("-"), doubleProbe: doubleStrikethrough ? probe("=") : undefined }
      : undefined,
  });
}

/**
 * Keeps the clusters that lie wholly within the span and counts them from its start. For a span 2
 * to 4 whose clusters sit at 12 and 18 points, the shifts are -2 letters and -12 points, which
 * leaves them at 0 and 6. A span without clusters gives an empty list.
 */
function clustersWithin(
  clusters: readonly ShapedCluster[],
  { start, end }: TextRange,
): ShapedCluster[] {
  const own = clusters.filter(({ range }) => range.start >= start && range.end <= end);
  return moveClusters(own, -start, -(own[0]?.offsetPt ?? 0));
}

/**
 * A colour of the numbering, automatic included, wins over that of the paragraph mark.
 */
function markerColor({ numbering, paragraphMarkColor }: ParagraphAcquisitionInput): TextColor {
  const isOwn = numbering?.color || numbering?.colorAuto;
  return textColorOf(isOwn ? numbering : { color: paragraphMarkColor });
}

/** The label's left edge, at the first indent of a line that starts at the aligned edge. */
export function numberingMarkerStartX(
  { bodyOffsetPt, markerShiftPt, markerWidthPt }: NumberingMarkerGeometry,
  { indentFirst = 0 }: Pick<ParagraphAcquisitionInput, "indentFirst">,
  baseRtl: boolean,
  { bounds }: RetainedLine,
  { textXPt, availableWidthPt, leadingEdgePt }: MarkerBand,
): number {
  // A negative first indent lets the label hang outside the text edge, so the inset may be
  // negative.
  const inset = indentFirst + markerShiftPt;
  // The test is against undefined because a leading edge of 0 is a valid place and must count as
  // pushed.
  const isPushed = leadingEdgePt !== undefined;
  // The indent is taken off here and comes back with `inset`, so a pushed label starts at the
  // leading edge plus its own shift. With text at 72, an indent of -18, a leading edge of 40 and
  // no shift, the push is 58 and the label starts at 72 + 58 - 18 = 112.
  const pushPt = isPushed ? leadingEdgePt - indentFirst : 0;
  // Right-to-left lines measure from the right edge. The label's width comes off last, since the
  // result is still its left edge.
  if (baseRtl) {
    const edge = isPushed
      ? textXPt + availableWidthPt - pushPt
      : bounds.xPt + bounds.widthPt + bodyOffsetPt;
    return edge - inset - markerWidthPt;
  }
  return (isPushed ? textXPt + pushPt : bounds.xPt - bodyOffsetPt) + inset;
}

interface BorderedBand {
  readonly xPt: number;
  readonly widthPt: number;
  readonly topPt: number;
  readonly heightPt: number;
  readonly extendAbovePt: number;
  readonly extendBelowPt: number;
  readonly extendLeftPt: number;
  readonly extendRightPt: number;
}

/**
 * Widens the band to take in labels and picture bullets that hang outside it. Only the horizontal
 * extent grows with them; top and height come from the band alone.
 */
export function paragraphBorderBox(
  lines: readonly RetainedLine[],
  { xPt, widthPt, topPt, heightPt, ...extend }: BorderedBand,
): RectPt {
  let left = xPt;
  let right = xPt + widthPt;
  for (const line of lines) {
    for (const placement of objectsOn(line)) {
      const isLabel =
        placement.kind === "text"
          ? placement.role === "numbering-marker"
          : placement.kind === "resource" && placement.resourceKind === "picture-bullet";
      if (!isLabel) continue;
      left = Math.min(left, placement.bounds.xPt);
      right = Math.max(right, placement.bounds.xPt + placement.bounds.widthPt);
    }
  }
  // The extensions come after the labels, so that the border keeps its distance from a label as
  // well. For a band from 72 to 472, a label at 54 and 5 on each side, the box runs from 49 to
  // 477.
  left -= extend.extendLeftPt;
  right += extend.extendRightPt;
  return {
    xPt: left,
    yPt: topPt - extend.extendAbovePt,
    widthPt: right - left,
    heightPt: heightPt + extend.extendAbovePt + extend.extendBelowPt,
  };
}

/**
 * How a first line finds its start when floats push it in. The label is laid out anew for
 * each place that is tried.
 */
export function planNumberingFirstLine(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  bodyOffsetAt: (leadingEdgePt: number, suffixFrameOriginPt: number | undefined) => number,
  ownFloatsAreUnknown: boolean,
): NumberingFirstLine | undefined {
  const { numbering, numberingMarkerShapeInput, indentFirst = 0 } = paragraph;
  const { context } = request;
  if (!numbering || !numberingMarkerShapeInput) return undefined;
  if (numbering.text === "" && !numbering.picBulletImagePath) return undefined;
  // An absent suffix counts as a tab. Right-to-left paragraphs get a plan only when their label
  // hangs and a tab follows it.
  const hangsByTab = (numbering.suff ?? "tab") === "tab" && indentFirst < 0;
  if (context.baseRtl && !hangsByTab) return undefined;

  // Counting from the column takes both an unsettled set of own floats and a plain paragraph;
  // otherwise the two values that depend on it stay undefined.
  const countsFromColumn = ownFloatsAreUnknown && isPlainNumberedParagraph(paragraph, request);
  return {
    authoredFirstIndentPt: indentFirst,
    labelReachPt: -(context.numberingMarkerGeometry?.markerShiftPt ?? 0),
    columnOriginInsetPt: countsFromColumn ? context.physicalIndentLeftPt : undefined,
    // Called for each leading edge tried. The second argument is the same push as in
    // `numberingMarkerStartX`: an edge of 40 with an indent of -18 gives 58.
    bodyIndentAt: (leadingEdgePt) =>
      bodyOffsetAt(leadingEdgePt, countsFromColumn ? leadingEdgePt - indentFirst : undefined),
  };
}

function isPlainNumberedParagraph(
  {
    numbering,
    indentFirst = 0,
    alignment = "left",
    tabStops = [],
    runs,
  }: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
): boolean {
  // All of these must hold. An empty list of tab stops passes, but a paragraph without visible
  // text fails. The first line may not reach left of the column: a left indent of 36 with a first
  // indent of -18 passes, one of 10 with -18 doesn't.
  const { context, environment } = request;
  return (
    !context.hasEastAsianText &&
    !context.baseRtl &&
    isPlainBodyParagraph(request) &&
    !environment.verticalCJK &&
    !environment.verticalPageFrame &&
    environment.compat.numberedWindowFrame &&
    (alignment === "left" || alignment === "start") &&
    (numbering?.jc ?? "left") === "left" &&
    (numbering?.suff ?? "tab") === "tab" &&
    !numbering?.picBulletImagePath &&
    indentFirst <= 0 &&
    context.physicalIndentLeftPt + indentFirst >= 0 &&
    tabStops.every((stop) => stop.alignment === "left") &&
    runs.some((run) => run.type === "text" && run.text.trim() !== "")
  );
}

/**
 * Accepts only paragraphs that stand directly in the body flow, outside cells, with neither a line
 * pitch nor a character grid. A pitch of 0 counts as none.
 */
function isPlainBodyParagraph(request: ParagraphLayoutRequest): boolean {
  const { source, ordinaryFlow, cell, context } = request;
  const { story, storyInstance, path } = source;
  const isTopLevel = story === "body" && storyInstance === "body" && path.length === 1;
  const hasGrid = context.grid.linePitchPt || hasCharacterGrid(context.grid);
  return isTopLevel && ordinaryFlow && !cell && !hasGrid;
}

// The label of a list paragraph: what is drawn, how wide it is, and where the text of the
// first line begins behind it.

import { familyOfSigns } from "@orvane/core/fonts/stand-in-fonts";
import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { Numbering, TabStop } from "@orvane/core/models/word-text";
import { hasJoinedLetters } from "@orvane/core/text/joined-letters";
import { greatest } from "../text/extremes.ts";
import { roundVerticalLength } from "../text/line-heights/line-box-height.ts";
import { nextTabStop, textStops } from "../text/lines/tab-stops.ts";
import { moveClusters } from "../text/placement/move-clusters.ts";
import { capitalPieces } from "../text/runs/capitals.ts";
import { hasUprightLines, type TextEnvironment } from "../text/runs/text-environment.ts";
import { effectiveFontSize } from "../text/segments/segment-advance.ts";
import type { FontShapeInput } from "../text/shaping/layout-services.ts";
import { segmentLineMetric } from "../text/shaping/route-line-metrics.ts";
import { inFamily } from "../text/shaping/shape-request.ts";
import type {
  ShapedCluster,
  ShapedText,
  ShapeRequest,
  TextLayoutService,
} from "../text/shaping/shaping-records.ts";
import { countPitchScalars, hasEastAsianCharacter } from "../text/shaping/text-classes.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type {
  MarkerLineBox,
  NumberingMarkerGeometry,
  ShapedLabel,
} from "./numbering-marker-geometry.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";

/**
 * The variation selector that asks for a sign's text form. A label that holds it doesn't count as
 * made of signs alone.
 */
const textPresentation = "\ufe0e";
const plainFont = inFamily("Arial");
/**
 * Symbol fonts keep their signs at such codes; a label with one doesn't have its space measured in
 * the plain font.
 */
const privateUse = /[\ue000-\uf8ff]/;

/** The context of a list paragraph with its label, behind which the first line starts. */
export function withNumberingMarker(
  paragraph: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  environment: TextEnvironment,
): ParagraphLineContext {
  const { numbering, numberingMarkerShapeInput: input } = paragraph;
  // Without a label the same context comes back. One that already has its geometry is kept too, so
  // a second call doesn't lay the label out again.
  if (!numbering || !input || context.numberingMarkerGeometry) return context;
  const { text, picBulletImagePath } = numbering;
  if (text === "" && !picBulletImagePath) return context;
  const numberingMarkerGeometry = layoutNumberingMarker(paragraph, context, environment);
  if (!numberingMarkerGeometry) return context;
  const { bodyOffsetPt: firstIndentPt } = numberingMarkerGeometry;
  // The first indent is now where the text starts, not where the label does. The label's own start
  // is read from the paragraph, which keeps the authored indent.
  return { ...context, firstIndentPt, numberingMarkerGeometry };
}

/** Where a float moves the first line, the label begins at another indent than its own. */
export function layoutNumberingMarker(
  { numbering, numberingMarkerShapeInput: input, indentFirst = 0 }: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  environment: TextEnvironment,
  firstIndentPt = indentFirst,
  /** Tab stops are counted from here instead of the column's edge. */
  frameOriginPt?: number,
): NumberingMarkerGeometry | undefined {
  if (!numbering || !input) return undefined;
  const { compat, layoutServices } = environment;
  const { text: service } = layoutServices;
  const { picBulletImagePath, picBulletWidthPt, jc = "left", suff = "tab" } = numbering;
  // A picture wins over text: the label is then neither shaped nor given a line box, and its width
  // is the picture's or, failing that, the font size.
  const label = picBulletImagePath ? undefined : markerLabel(numbering, input, service);
  const drawn = label && label.text !== "" ? shapeLabel(label, numbering, service) : undefined;
  const { shape, markerText = "" } = drawn ?? {};
  const markerWidthPt = picBulletImagePath
    ? (picBulletWidthPt ?? input.fontSizePt)
    : (shape?.advancePt ?? 0);
  // The indent is the point that the label is aligned to. At indent 0, a label 12 wide ends at 0
  // if right-aligned, at 6 if centred and at 12 otherwise.
  const markerShiftPt = jc === "right" ? -markerWidthPt : jc === "center" ? -markerWidthPt / 2 : 0;
  const endPt = firstIndentPt + markerShiftPt + markerWidthPt;
  // Whether the space behind the label is as wide as one in Arial. It takes the compatibility mode
  // and an upright, left-to-right label of normal weight whose text no symbol font has changed.
  const isPlain =
    compat.numberingSpaceSuffixArialMode &&
    !context.baseRtl &&
    input.weight <= 400 &&
    input.style === "normal" &&
    !input.complexScript &&
    label?.text === numbering.text &&
    !privateUse.test(markerText);
  const spaceInput = isPlain ? { ...input, ...plainFont } : input;
  const bodyPt =
    suff === "space"
      ? endPt + service.shape({ ...spaceInput, text: " " }).advancePt
      : suff === "tab"
        ? tabOffset(endPt, context, frameOriginPt)
        : endPt;
  // The text can't start before the column's edge: with an indent of 36 it may reach back to -36.
  // With a negative indent, or right to left, it may not go back at all.
  const overhangPt = context.baseRtl ? 0 : -Math.max(0, context.physicalIndentLeftPt);
  const lineBox = shape && markerLineBox(shape, input.fontSizePt, numbering, environment);
  return {
    bodyOffsetPt: Math.max(bodyPt, overhangPt),
    markerText,
    markerWidthPt,
    markerShiftPt,
    ...drawn,
    lineBox,
  };
}

/**
 * Small capitals cut the label into pieces of two sizes, each shaped by itself. Spans and clusters
 * are then joined so that their ranges count through the whole label.
 */
function shapeLabel(
  label: ShapeRequest,
  { allCaps, smallCaps, format }: Numbering,
  service: TextLayoutService,
): Required<Pick<NumberingMarkerGeometry, "markerText" | "shape" | "clusters">> | undefined {
  const { vertAlign, charScale = 1, charSpacing = 0 } = format ?? {};
  const style = { fontSize: label.fontSizePt, vertAlign };
  // Letters that are written in one stroke can't be moved apart.
  const letterSpacingPt = hasJoinedLetters(label.text) ? 0 : charSpacing;
  // Scaling applies to the letters but not to the spacing: 20pt at scale 2, with four spaced
  // characters at 2pt, make 20 * 2 + 4 * 2 = 48.
  const widthOf = (text: string, ownPt: number) =>
    ownPt * charScale + countPitchScalars(text).pitchBearing * letterSpacingPt;
  const spans: ShapedLabel["spans"][number][] = [];
  const clusters: ShapedCluster[] = [];
  let first: ShapedText | undefined;
  let markerText = "";
  let advancePt = 0;
  const capitals = { allCaps, smallCaps, lang: label.language };
  for (const { text, isReduced } of capitalPieces(label.text, capitals)) {
    const fontSizePt = effectiveFontSize({ style, smallCaps: isReduced });
    const request = { ...label, text, fontSizePt };
    const shape = service.shape(request);
    // Taken before this piece is added to the text, as the ranges of its spans and clusters start
    // again at 0.
    const from = markerText.length;
    for (const span of shape.spans) {
      const range = { start: span.start + from, end: span.end + from };
      const ownPt = widthOf(span.text, span.advancePt);
      spans.push({ ...span, ...range, advancePt: ownPt, fontSizePt, letterSpacingPt });
    }
    // Offsets are summed anew from the scaled and spaced widths; those of the shaper would no
    // longer fit.
    let offsetPt = 0;
    const spaced = service.clusters(request).map((cluster) => {
      const { start, end } = cluster.range;
      const own = {
        ...cluster,
        offsetPt,
        advancePt: widthOf(text.slice(start, end), cluster.advancePt),
      };
      offsetPt += own.advancePt;
      return own;
    });
    // Must come before the text and the advance grow: both still tell where this piece begins.
    clusters.push(...moveClusters(spaced, from, advancePt));
    first ??= shape;
    markerText += text;
    advancePt += widthOf(text, shape.advancePt);
  }
  // What the spans don't hold is taken from the first piece, while the advance is that of all. A
  // label without pieces has no shape.
  return first && { markerText, shape: { ...first, advancePt, spans }, clusters };
}

/** A hanging label ends before the text; one that is too long pushes it to the next stop. */
function tabOffset(
  endPt: number,
  {
    physicalIndentLeftPt,
    physicalIndentRightPt,
    baseRtl,
    tabStops,
    defaultTabPt,
  }: ParagraphLineContext,
  frameOriginPt?: number,
): number {
  // A label that ends within the hanging indent leaves the text at the indent itself: one 10 wide
  // that starts at -18 ends at -8, and the text starts at 0.
  if (endPt <= 0) return 0;
  const indentPt = baseRtl ? physicalIndentRightPt : physicalIndentLeftPt;
  const originPt = frameOriginPt ?? 0;
  // Beside a float the paragraph's indent serves as a stop as well. If it lies before the origin,
  // it is moved there, so that its position isn't negative.
  const ownStop: TabStop = { pos: Math.max(indentPt, originPt) - originPt, alignment: "num" };
  const stops = textStops(frameOriginPt === undefined ? tabStops : [...tabStops, ownStop]);
  const stop = nextTabStop(indentPt + endPt - originPt, stops, defaultTabPt);
  // Stops are counted from the origin, but the result from the indent. With indent 36, a label
  // ending at 5 and origin 0, the search starts at 41; a stop at 72 gives 72 - 36 = 36. Without a
  // stop the text follows the label directly.
  return stop ? stop.pos + originPt - indentPt : endPt;
}

/**
 * Picks the font along with the text. If all of a label is mapped from a symbol font, it is drawn
 * with ordinary characters in a family that has them; otherwise it keeps its own fonts.
 */
function markerLabel(
  { text, fontFamily }: Numbering,
  input: FontShapeInput,
  service: TextLayoutService,
) {
  const own = { ...labelFonts(fontFamily ?? input.fonts.ascii, input), text };
  const pieces = service.symbolText(own);
  const drawn = pieces.map((piece) => piece.text).join("");
  // The length is checked because "every" holds for an empty list, which would make an empty label
  // count as mapped.
  const isMapped = pieces.length > 0 && pieces.every(({ mapped }) => mapped);
  if (!isMapped) return { ...own, text: drawn };
  const signFamily = familyOfSigns(drawn);
  if (signFamily) return { ...own, ...inFamily(signFamily), text: drawn };
  // Signs that no plain text font has are left to what stands in for the symbol font.
  const isSign = Array.from(drawn).every((sign) => sign > "\u00ff" && sign !== textPresentation);
  return isSign ? { ...input, text: drawn } : { ...own, ...inFamily(), text: drawn };
}

/** A symbol font draws the whole label; others only the letters that are theirs. */
function labelFonts(family: string | null | undefined, input: FontShapeInput): FontShapeInput {
  // Another family named by the numbering is ignored here, and the fonts of the input stay.
  return family && isSymbolFont(family) ? { ...input, ...inFamily(family) } : input;
}

/**
 * The label has the same box as the text beside it: in vertical lines, as much on one side
 * as on the other.
 */
function markerLineBox(
  { spans }: ShapedText,
  ownSizePt: number,
  { format }: Numbering,
  environment: TextEnvironment,
): MarkerLineBox {
  const { vertAlign, position = 0 } = format ?? {};
  // Small capitals are left out on purpose of the size: the box is that of the full label, even
  // where its letters are drawn smaller.
  const fontSizePt = effectiveFontSize({ style: { fontSize: ownSizePt, vertAlign } });
  const { fontMetrics } = environment.layoutServices.text;
  const isUpright = hasUprightLines(environment);
  const boxes = spans.map(({ text, font, script, ascentPt, descentPt }): MarkerLineBox => {
    const metric = segmentLineMetric(fontMetrics, font, text);
    // Where the font has no metrics, the shaped span's own ascent and descent are used, and the
    // intended single height is 0.
    const ascent = metric ? metric.designAscentRatio * fontSizePt : ascentPt;
    const descent = metric ? metric.designDescentRatio * fontSizePt : descentPt;
    const ownRatio = script === "eastAsia" ? metric?.eastAsianLineHeightRatio : undefined;
    const singlePt = fontSizePt * (ownRatio ?? metric?.lineHeightRatio ?? 0);
    if (!isUpright) {
      // Raising adds only above and lowering only below: at position 5 the ascent grows by 5 and
      // the descent stays.
      return {
        ascentPt: ascent + Math.max(0, position),
        descentPt: descent + Math.max(0, -position),
        intendedSinglePt: singlePt,
      };
    }
    const isFarEast = metric?.farEastCodePage ?? (!metric && hasEastAsianCharacter(text));
    const lengthOf = (length: number) => roundVerticalLength(length, fontSizePt, isFarEast);
    const halfPt = lengthOf(ascent + descent) / 2;
    const intendedSinglePt = singlePt && lengthOf(singlePt);
    // In upright lines the position shifts the box without making it larger: a half of 8 at
    // position 2 gives 10 and 6, still 16 together.
    return { ascentPt: halfPt + position, descentPt: halfPt - position, intendedSinglePt };
  });
  // Each greatest value is taken by itself, so ascent and descent may come from different spans.
  return {
    ascentPt: greatest(boxes.map((box) => box.ascentPt)),
    descentPt: greatest(boxes.map((box) => box.descentPt)),
    intendedSinglePt: greatest(boxes.map((box) => box.intendedSinglePt)),
  };
}

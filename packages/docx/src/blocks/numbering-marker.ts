// The label of a list paragraph: what is drawn, how wide it is, and where the text of the
// first line begins behind it.

import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { Numbering } from "@orvane/core/models/word-text";
import type { CompatSwitches } from "../text/compat-switches.ts";
import type { FontShapeInput } from "../text/layout-services.ts";
import { segmentLineMetric } from "../text/route-line-metrics.ts";
import type { ShapedText, TextLayoutService } from "../text/shaping-records.ts";
import { nextTabStop } from "../text/tab-stops.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type { MarkerLineBox, NumberingMarkerGeometry } from "./numbering-marker-geometry.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";

/**
 * Names no family, for symbols that were mapped to characters any font can draw.
 */
const noFonts = { ascii: null, highAnsi: null, eastAsia: null, complexScript: null };
const plainFonts = { ascii: "Arial", highAnsi: "Arial", eastAsia: "Arial", complexScript: "Arial" };

/** Undefined for a paragraph without a label, or one whose label makes its own room. */
export function numberingMarkerOf(
  { numbering, numberingMarkerShapeInput: input, indentFirst = 0 }: ParagraphAcquisitionInput,
  context: ParagraphLineContext,
  compat: CompatSwitches,
  service: TextLayoutService,
): NumberingMarkerGeometry | undefined {
  // Labels without text still count if they have a picture. From right to left, only a hanging
  // label followed by a tab is handled here.
  if (!numbering || !input) return undefined;
  const { text, picBulletImagePath, suff = "tab" } = numbering;
  if (text === "" && !picBulletImagePath) return undefined;
  if (context.baseRtl && !(suff === "tab" && indentFirst < 0)) return undefined;
  return layoutNumberingMarker(numbering, input, indentFirst, context, compat, service);
}

/**
 * Offsets are measured from the left indent, so a hanging label starts at a negative one. The
 * checks of numberingMarkerOf are not repeated for direct callers.
 */
export function layoutNumberingMarker(
  numbering: Numbering,
  input: FontShapeInput,
  firstIndentPt: number,
  context: ParagraphLineContext,
  compat: CompatSwitches,
  service: TextLayoutService,
): NumberingMarkerGeometry {
  const { picBulletImagePath, picBulletWidthPt, jc = "left", suff = "tab" } = numbering;
  const label = picBulletImagePath ? undefined : markerLabel(numbering, input, service);
  const shape = label && label.text !== "" ? service.shape(label) : undefined;
  const markerText = label?.text ?? "";
  // A picture without a width is taken to be as wide as the font size.
  const markerWidthPt = picBulletImagePath
    ? (picBulletWidthPt ?? input.fontSizePt)
    : (shape?.advancePt ?? 0);
  // Alignment moves the label around the first indent. With an indent of -18 and a width of 12, a
  // left label ends at -6, a centred one at -12 and a right one at -18.
  const markerShiftPt = jc === "right" ? -markerWidthPt : jc === "center" ? -markerWidthPt / 2 : 0;
  const endPt = firstIndentPt + markerShiftPt + markerWidthPt;
  const isPlain =
    compat.numberingSpaceSuffixArialMode &&
    !context.baseRtl &&
    input.weight <= 400 &&
    input.style === "normal" &&
    !input.complexScript &&
    markerText === numbering.text;
  // Arial measures only the space behind the label; the label itself was shaped with its own
  // fonts. A label whose symbols were changed to other text does not qualify.
  const spaceInput = isPlain ? { ...input, fonts: plainFonts } : input;
  const bodyPt =
    suff === "space"
      ? endPt + service.shape({ ...spaceInput, text: " " }).advancePt
      : suff === "tab"
        ? tabOffset(endPt, context)
        : endPt;
  // Keeps the text from starting left of the paragraph's edge: with a left indent of 36, an offset
  // of -50 becomes -36. From right to left the limit is 0.
  const overhangPt = context.baseRtl ? 0 : -Math.max(0, context.physicalIndentLeftPt);
  const lineBox = shape && markerLineBox(shape, input.fontSizePt, service);
  return {
    bodyOffsetPt: Math.max(bodyPt, overhangPt),
    markerText,
    markerWidthPt,
    markerShiftPt,
    ...(shape && { shape }),
    ...(lineBox && { lineBox }),
  };
}

/** A hanging label ends before the text; one that is too long pushes it to the next stop. */
function tabOffset(endPt: number, context: ParagraphLineContext): number {
  // The label ends at or before the indent, so the tab leads to the indent itself.
  if (endPt <= 0) return 0;
  const { physicalIndentLeftPt, tabStops, defaultTabPt } = context;
  // Tab stops count from the paragraph's edge, so the indent is added for the search and taken off
  // again. With an indent of 36 and a label ending at 6, the search starts at 42, and a stop at 72
  // gives 36. Without a stop the text follows the label directly.
  const stop = nextTabStop(physicalIndentLeftPt + endPt, tabStops, defaultTabPt);
  return stop ? stop.pos - physicalIndentLeftPt : endPt;
}

function markerLabel(
  { text, fontFamily }: Numbering,
  input: FontShapeInput,
  service: TextLayoutService,
) {
  const family = fontFamily ?? input.fonts.ascii;
  if (!family || !isSymbolFont(family)) return { ...input, text };
  const fonts = { ascii: family, highAnsi: family, eastAsia: family, complexScript: family };
  // Theme fonts are cleared so that the label's own family applies to all four scripts.
  const own = { ...input, fonts, themeFonts: undefined, themeFontPresence: undefined, text };
  const pieces = service.symbolText(own);
  const drawn = pieces.map((piece) => piece.text).join("");
  // What the symbol font would have drawn, any other font draws.
  const isMapped = pieces.length > 0 && pieces.every(({ mapped }) => mapped);
  // One unmapped piece is enough to keep the symbol font for the whole label.
  return isMapped ? { ...own, fonts: noFonts, text: drawn } : { ...own, text: drawn };
}

function markerLineBox(
  shape: ShapedText,
  fontSizePt: number,
  service: TextLayoutService,
): MarkerLineBox {
  // The tallest span decides. A ratio of 1.2 at 10 pt gives 12, and a span without metrics adds
  // nothing.
  let intendedSinglePt = 0;
  for (const { text, font } of shape.spans) {
    const ratio = segmentLineMetric(service.fontMetrics, font, text)?.lineHeightRatio ?? 0;
    intendedSinglePt = Math.max(intendedSinglePt, ratio * fontSizePt);
  }
  return { ascentPt: shape.ascentPt, descentPt: shape.descentPt, intendedSinglePt };
}

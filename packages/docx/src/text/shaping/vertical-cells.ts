// Characters in vertical lines. A vertical line is laid out as a horizontal one that is
// then turned a quarter: Latin text lies in it as usual, while ideographs must be turned
// back to stand upright. Each cell says where along the line its glyph is drawn, and how
// far it is moved from the middle of the line.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { MEASURING_SIZE_PX } from "@orvane/core/fonts/measuring-size";
import { createProbeContext } from "@orvane/core/fonts/probe-context";
import { inFullCells } from "@orvane/core/text/full-cells";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { verticalOrientationOf } from "@orvane/core/text/unicode/character-properties";
import { verticalFormOf } from "@orvane/core/text/unicode/vertical-forms";
import type {
  VerticalCell,
  VerticalGlyphMeasurement,
  VerticalRunRequest,
} from "./layout-services.ts";
import { countPitchScalars } from "./text-classes.ts";

const RULERS_KEPT = 64;

/** The canvas is only asked for another one of its kind. Without it sizes are estimates. */
export function createVerticalGlyphMeasurement(owner?: Context2d): VerticalGlyphMeasurement {
  const context = owner && createProbeContext(owner, undefined, 1);
  const rulers = new Map<string, Ruler>();
  let active: Ruler | undefined;
  const rulerFor = (format: RulerFormat): Ruler => {
    if (!context) return estimatingRuler(format);
    const key = `${format.font}|${format.lang}|${format.fontKerning}`;
    const known = rulers.get(key);
    if (known) return known;
    if (rulers.size >= RULERS_KEPT) rulers.clear();
    const ruler = canvasRuler(context, sizeOf(format), () => {
      if (active === ruler) return;
      setFormat(context, format);
      active = ruler;
    });
    rulers.set(key, ruler);
    return ruler;
  };
  return {
    fingerprint: owner ? "canvas" : "estimate",
    planRun: (request) => planVerticalRun(request, rulerFor(request)),
    measureRunInkExtra({ text, ...format }) {
      const ruler = rulerFor(format);
      let vertical = 0;
      for (const piece of piecesOf(text)) vertical += naturalExtent(piece, ruler).width;
      return vertical - ruler.width(text);
    },
  };
}

type RulerFormat = Pick<VerticalRunRequest, "font" | "lang" | "fontKerning">;

interface Ink {
  readonly left: number;
  readonly right: number;
  readonly ascent: number;
  readonly descent: number;
}
interface Ruler {
  width(text: string): number;
  /** About the pen on the baseline. */
  ink(text: string): Ink | undefined;
  /** About the middle of the text, as upright and turned glyphs are drawn. */
  centredInk(text: string): Ink | undefined;
  /** The distance from the middle of the face down to its baseline. */
  baselineDrop(text: string): number;
}

const sizeInFont = /\d+(?:\.\d+)?(?=px)/;
const sizeOf = ({ font }: RulerFormat) => Number(sizeInFont.exec(font)?.[0] ?? 0);

function setFormat(context: Context2d, { font, lang, fontKerning }: RulerFormat): void {
  context.textRendering = "geometricPrecision";
  const languageContext: { lang?: string } = context;
  if (languageContext.lang !== undefined) languageContext.lang = lang ?? "inherit";
  context.font = font.replace(sizeInFont, String(MEASURING_SIZE_PX));
  context.fontKerning = fontKerning;
}

/** `prepare` gives the context the ruler's format, which others may have changed. */
function canvasRuler(context: Context2d, size: number, prepare: () => void): Ruler {
  const scale = size / MEASURING_SIZE_PX;
  const measure = (text: string, align: CanvasTextAlign, baseline: CanvasTextBaseline) => {
    prepare();
    context.textAlign = align;
    context.textBaseline = baseline;
    return context.measureText(inFullCells(text));
  };
  const inkOf = (text: string, align: CanvasTextAlign, baseline: CanvasTextBaseline): Ink => {
    const metrics = measure(text, align, baseline);
    return {
      left: metrics.actualBoundingBoxLeft * scale,
      right: metrics.actualBoundingBoxRight * scale,
      ascent: metrics.actualBoundingBoxAscent * scale,
      descent: metrics.actualBoundingBoxDescent * scale,
    };
  };
  return {
    width: rememberShort((text) => measure(text, "left", "alphabetic").width * scale),
    ink: rememberShort((text) => inkOf(text, "left", "alphabetic")),
    centredInk: rememberShort((text) => inkOf(text, "center", "middle")),
    baselineDrop: rememberShort((text) => {
      const metrics = measure(text, "left", "alphabetic");
      const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = metrics;
      return ((ascent - descent) / 2) * scale;
    }),
  };
}

const [shortText, textsKept] = [8, 8000];

/** A page repeats most of its characters. */
function rememberShort<Value>(measure: (text: string) => Value): (text: string) => Value {
  const known = new Map<string, Value>();
  return (text) => {
    if (text.length > shortText) return measure(text);
    let value = known.get(text);
    if (value === undefined) {
      value = measure(text);
      if (known.size >= textsKept) known.clear();
      known.set(text, value);
    }
    return value;
  };
}

function estimatingRuler(format: RulerFormat): Ruler {
  const size = sizeOf(format);
  return {
    width: (text) => Array.from(text).length * size * 0.5,
    ink: () => undefined,
    centredInk: () => undefined,
    baselineDrop: () => size * 0.3,
  };
}

type Orientation = VerticalCell["orientation"];

/** Text that is drawn as one: a stretch of sideways text, or any other grapheme. */
interface Piece {
  readonly start: number;
  text: string;
  readonly orientation: Orientation;
}

function piecesOf(text: string): Piece[] {
  if (text === "") return [];
  const pieces: Piece[] = [];
  const offsets = graphemeClusterOffsets(text);
  for (const [index, start] of [0, ...offsets].entries()) {
    const grapheme = text.slice(start, offsets[index]);
    const orientation = orientationOf(grapheme.codePointAt(0)!);
    const last = pieces.at(-1);
    if (orientation === "sideways" && last?.orientation === "sideways") last.text += grapheme;
    else pieces.push({ start, text: grapheme, orientation });
  }
  return pieces;
}

/** Marks with a vertical form of their own stand upright in it. */
function orientationOf(codePoint: number): Orientation {
  switch (verticalOrientationOf(codePoint)) {
    case "U":
    case "Tu":
      return "upright";
    case "Tr":
      return verticalFormOf(codePoint) ? "upright" : "rotate";
    case "R":
      return "sideways";
  }
}

/** Along the line. The ink of turned marks may be longer than their advance. */
function naturalExtent(
  { text, orientation }: Piece,
  ruler: Ruler,
): { readonly width: number; readonly shift: number } {
  const width = ruler.width(text);
  const ink = orientation === "rotate" && ruler.centredInk(text);
  return ink && ink.left + ink.right > width
    ? { width: ink.left + ink.right, shift: (ink.left - ink.right) / 2 }
    : { width, shift: 0 };
}

function planVerticalRun(request: VerticalRunRequest, ruler: Ruler): VerticalCell[] {
  const { text, charScale, letterSpacingPt, characterGridDeltaPt = 0 } = request;
  const isCondensed = letterSpacingPt < 0 || characterGridDeltaPt < 0;
  const baselineDrop = ruler.baselineDrop(text);
  const centring = centringShift(ruler);
  let penPt = 0;

  return piecesOf(text).map((piece): VerticalCell => {
    const { start, orientation } = piece;
    const range = { start, end: start + piece.text.length };
    const { width, shift } = naturalExtent(piece, ruler);
    const { scalars, pitchBearing } = countPitchScalars(piece.text);
    const spacing =
      pitchBearing * letterSpacingPt + (scalars - pitchBearing) * characterGridDeltaPt;
    const cellPt = Math.max(0, width * charScale + spacing);
    const compressionPt =
      (isCondensed && request.characterAdjustmentPt?.(range.start, range.end)) || 0;
    const advancePt = Math.max(0, width * charScale + spacing + compressionPt);
    const isFloored = isCondensed && advancePt === 0;
    const middlePt = penPt + (isFloored ? 0 : cellPt / 2);
    const common = { range, orientation, advancePt, ...(isFloored && { floored: true as const }) };
    const startPt = penPt;
    penPt += advancePt;

    if (orientation === "sideways") {
      const ink = ruler.ink(piece.text);
      return {
        ...common,
        text: piece.text,
        originPt: startPt,
        drawOffsetPt: { xPt: 0, yPt: baselineDrop },
        blockAxisInkBounds: ink && acrossTurned(ink, baselineDrop),
      };
    }
    if (orientation === "rotate") {
      const ink = ruler.centredInk(piece.text);
      return {
        ...common,
        text: piece.text,
        originPt: middlePt + shift * charScale,
        drawOffsetPt: { xPt: 0, yPt: 0 },
        verticalFeature: true,
        blockAxisInkBounds: ink && acrossTurned(ink, 0),
      };
    }
    const drawn = inVerticalForm(piece.text, ruler);
    const ink = ruler.centredInk(drawn);
    return {
      ...common,
      text: drawn,
      originPt: middlePt,
      drawOffsetPt: { xPt: 0, yPt: centring },
      verticalFeature: hasVerticalGlyph(piece.text, drawn) || undefined,
      blockAxisInkBounds: ink && { startPt: -ink.right, endPt: ink.left },
    };
  });
}

function acrossTurned({ ascent, descent }: Ink, offset: number) {
  return { startPt: offset - ascent, endPt: offset + descent };
}

/** A face's middle need not be that of its ideographs, which fill their cells. */
function centringShift(ruler: Ruler): number {
  const ink = ruler.centredInk("\u56fd");
  return ink ? (ink.ascent - ink.descent) / 2 : 0;
}

/** Fonts keep it to themselves: no character stands for it. */
function hasVerticalGlyph(grapheme: string, drawn: string): boolean {
  return verticalOrientationOf(grapheme.codePointAt(0)!) === "Tu" && drawn === grapheme;
}

/**
 * Vertical forms of ! and ? are made for Chinese, and stand beside the middle of the line. Fonts
 * for Taiwan and Hong Kong have their commas there, well above the baseline.
 */
function isInTheMiddle(grapheme: string, ruler: Ruler): boolean {
  if (!"，、。".includes(grapheme)) return "！？".includes(grapheme);
  return (ruler.ink(grapheme)?.descent ?? 0) < -0.06 * ruler.width(grapheme);
}

function inVerticalForm(grapheme: string, ruler: Ruler): string {
  const codePoint = grapheme.codePointAt(0)!;
  const form = isInTheMiddle(grapheme, ruler) ? undefined : verticalFormOf(codePoint);
  if (!form) return grapheme;
  return String.fromCodePoint(form) + grapheme.slice(codePoint > 0xffff ? 2 : 1);
}

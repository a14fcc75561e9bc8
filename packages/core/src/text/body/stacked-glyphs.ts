// How characters stand in stacked vertical text: upright, in a vertical form of their
// own, or turned a quarter.

import type { Context2d } from "../../canvas/context-2d.ts";
import { graphemeClusterOffsets } from "../grapheme-clusters.ts";
import { verticalFormOf, verticalShiftOf } from "../unicode/vertical-forms.ts";
import type { LineBox } from "./body-geometry.ts";
import { metricProfileForFace } from "./profile-line-metrics.ts";

/** The cell of an upright glyph, as a part of its face's line height. */
export const UPRIGHT_CELL_RATIO = 7 / 6;

export type StackedGlyphKind = "upright" | "verticalGlyph" | "rotated";

export interface OrientedGlyph {
  readonly text: string;
  readonly kind: StackedGlyphKind;
  readonly advance: number;
  /** The face itself supplies the vertical form of the plain character. */
  readonly nominal?: boolean;
}

export interface StackedFace {
  readonly family: string;
  readonly bold: boolean;
  readonly italic: boolean;
}

export interface StackedAdvances {
  readonly upright: number;
  readonly verticalGlyph: number;
  readonly rotated: (text: string) => number;
}

/** The characters that can change their shape in stacked text. */
const changing = new Set(
  "()<>[]{}…‥‐←→↑↓―∥、。ー～＝＿￣｜（）〔〕［］｛｝〈〉《》「」『』【】〖〗",
);

export function hasVerticalForm(codePoint: number): boolean {
  return changing.has(String.fromCodePoint(codePoint));
}

/** Turned, they would stand in the wrong corner of their cell. */
const cornerMarks = "、。";

/**
 * "vert": the face draws a vertical form; "nominal": only through its vrt2 feature. A face that
 * nobody has looked into has those that Unicode knows of marks that can't be turned.
 */
export function verticalGlyphKind(
  family: string,
  codePoint: number,
  bold: boolean,
  italic: boolean,
): "vert" | "nominal" | undefined {
  if (!hasVerticalForm(codePoint)) return undefined;
  const profile = metricProfileForFace(family, bold, italic);
  const character = String.fromCodePoint(codePoint);
  if ((profile?.stackedVerticalGlyphs ?? cornerMarks).includes(character)) return "vert";
  const isNominal = codePoint >= 128 && profile?.stackedVrt2OnlyGlyphs?.includes(character);
  return isNominal ? "nominal" : undefined;
}

export function orientStackedGlyphs(
  text: string,
  { family, bold, italic }: StackedFace,
  { upright, verticalGlyph, rotated }: StackedAdvances,
  forceUpright = false,
): OrientedGlyph[] {
  if (text === "") return [];
  const offsets = graphemeClusterOffsets(text);
  return [0, ...offsets].map((start, index): OrientedGlyph => {
    const cluster = text.slice(start, offsets[index]);
    const codePoint = cluster.codePointAt(0)!;
    if (forceUpright || !hasVerticalForm(codePoint)) {
      return { text: cluster, kind: "upright", advance: upright };
    }
    const form = verticalGlyphKind(family, codePoint, bold, italic);
    if (!form) return { text: cluster, kind: "rotated", advance: rotated(cluster) };
    const glyph = { text: cluster, kind: "verticalGlyph", advance: verticalGlyph } as const;
    return form === "nominal" ? { ...glyph, nominal: true } : glyph;
  });
}

/** Where a glyph stands in its column, and the face that it is drawn in. */
export interface GlyphPlace {
  /** The column's centre line. */
  readonly axisX: number;
  /** Where the glyph's cell begins. */
  readonly top: number;
  /** The height of an upright glyph's cell. */
  readonly cell: number;
  readonly box: LineBox;
  readonly size: number;
}

/** Called where the text is about to be drawn, for a line behind it. */
export type BeforeDraw = (x: number, y: number) => void;

/** The context has the font and the colour. */
export function drawStackedGlyph(
  context: Context2d,
  glyph: Pick<OrientedGlyph, "text" | "kind" | "nominal">,
  { axisX, top, cell, box, size }: GlyphPlace,
  beforeDraw?: BeforeDraw,
): void {
  const { text, kind } = glyph;
  context.textAlign = "left";
  context.textBaseline = "alphabetic";
  if (kind === "upright") {
    const baseline = uprightBaseline(top, cell, box, size);
    const x = axisX - context.measureText(text).width / 2;
    beforeDraw?.(x, baseline);
    const shift = verticalShiftOf(context, text) * size;
    context.fillText(text, x + shift, baseline - shift);
    return;
  }
  const form = kind === "verticalGlyph" ? verticalGlyphText(glyph) : undefined;
  const drawForm = form === undefined ? drawRotatedGlyph : drawVerticalFormGlyph;
  drawForm(context, form ?? text, axisX, top, box, size, beforeDraw);
}

/** The text to draw for a glyph in its vertical form; nothing when it must be turned. */
export function verticalGlyphText({
  text,
  nominal,
}: Pick<OrientedGlyph, "text" | "nominal">): string | undefined {
  if (nominal) return text;
  const [character, ...others] = text;
  const form = character && others.length === 0 && verticalFormOf(character.codePointAt(0)!);
  return form ? String.fromCodePoint(form) : undefined;
}

/** The baseline of an upright glyph whose cell begins at `top`. */
function uprightBaseline(top: number, cell: number, box: LineBox, size: number): number {
  return top + cell - box.descent * size;
}

function drawVerticalFormGlyph(
  context: Context2d,
  text: string,
  axisX: number,
  top: number,
  box: LineBox,
  size: number,
  beforeDraw?: BeforeDraw,
): void {
  // It fills a square, however far apart the face keeps its lines.
  const x = axisX - size / 2;
  const y = top + ((1 + box.ascent - box.descent) * size) / 2;
  beforeDraw?.(x, y);
  context.fillText(text, x, y);
}

/** Turned a quarter clockwise, so that the text runs down the column. */
function drawRotatedGlyph(
  context: Context2d,
  text: string,
  axisX: number,
  top: number,
  box: LineBox,
  size: number,
  beforeDraw?: BeforeDraw,
): void {
  context.save();
  try {
    context.translate(axisX - ((box.ascent - box.descent) * size) / 2, top);
    context.rotate(Math.PI / 2);
    beforeDraw?.(0, 0);
    context.fillText(text, 0, 0);
  } finally {
    context.restore();
  }
}

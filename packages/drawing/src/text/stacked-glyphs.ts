// The glyphs of stacked text: each stands in a cell of its own, one below the other.

import type { LineBox } from "@orvane/core/text/body/body-geometry";
import { profileLineMetrics } from "@orvane/core/text/body/profile-line-metrics";
import type { StackedGlyph } from "@orvane/core/text/body/stacked-columns";
import {
  type OrientedGlyph,
  orientStackedGlyphs,
  UPRIGHT_CELL_RATIO,
} from "@orvane/core/text/body/stacked-glyphs";
import type { EquationBox } from "./slide-equations.ts";
import type { TextRuler } from "./text-ruler.ts";
import type { TextStyle } from "./text-style.ts";

export interface StackedTextGlyph extends StackedGlyph, OrientedGlyph {
  readonly style: TextStyle;
  readonly cell: StackedCell;
  readonly equation?: EquationBox | undefined;
}

/** The room of an upright character in one style. */
interface StackedCell {
  /**
   * How far an upright character reaches down the column; `thickness` goes across it.
   */
  readonly height: number;
  readonly thickness: number;
  /** The box of the face, in multiples of the font size. */
  readonly box: LineBox;
}

export type GlyphSource = (
  text: string,
  style: TextStyle,
  isMarker?: boolean,
) => readonly StackedTextGlyph[];

/**
 * Cells are kept by the identity of the style object for as long as the returned function lives.
 * Equal styles in two objects are measured twice, and a style must not change after its first use,
 * or its cell would no longer fit.
 */
export function stackedGlyphSource(ruler: TextRuler): GlyphSource {
  const cells = new Map<TextStyle, StackedCell>();
  return (text, style, isMarker = false) => {
    let cell = cells.get(style);
    if (!cell) {
      cell = measureCell(style, ruler);
      cells.set(style, cell);
    }
    const { font, drawSizePx, letterSpacingPx = 0, faceFamily } = style;
    const { height, thickness } = cell;
    // The way down the column depends on how a glyph stands: an upright one takes the height of
    // its cell, a vertical form one font size, and a rotated one the width that it has in a
    // horizontal line.
    const advances = {
      upright: height,
      verticalGlyph: drawSizePx,
      rotated: (cluster: string) => ruler.width(cluster, font),
    };
    const face = { family: faceFamily, ...faceLook(font) };
    // Letter spacing lengthens the step after each glyph, the last one included.
    return orientStackedGlyphs(text, face, advances, isMarker).map((glyph) => ({
      ...glyph,
      advance: glyph.advance + letterSpacingPx,
      thickness,
      space: glyph.text === " ",
      style,
      cell,
    }));
  };
}

/**
 * Reads weight and slant back from the CSS font string. The word boundaries keep "semibold" from
 * counting as bold.
 */
function faceLook(font: string): { bold: boolean; italic: boolean } {
  return { bold: /\bbold\b/.test(font), italic: /\bitalic\b/.test(font) };
}

function measureCell(style: TextStyle, ruler: TextRuler): StackedCell {
  const { font, drawSizePx, faceFamily, faceFamilyLatin, lineMetric, lineMetricLatin } = style;
  const { bold, italic } = faceLook(font);
  const box =
    lineMetric?.glyph ??
    profileLineMetrics(faceFamily, bold, italic) ??
    measureBox(font, drawSizePx, ruler);
  // Without metrics of its own, the Latin face takes the box of the other face instead of being
  // measured.
  const latinBox =
    faceFamilyLatin === faceFamily
      ? box
      : (lineMetricLatin?.glyph ?? profileLineMetrics(faceFamilyLatin, bold, italic) ?? box);
  const heightOf = ({ ascent, descent }: LineBox) =>
    UPRIGHT_CELL_RATIO * (ascent + descent) * drawSizePx;
  const height = heightOf(box);
  // The Latin face widens the column but does not lengthen the step. With boxes of 1 and 1.2 em at
  // 20 px, the height is the ratio times 20 and the thickness the ratio times 24.
  return { height, thickness: Math.max(height, heightOf(latinBox)), box };
}

function measureBox(font: string, sizePx: number, ruler: TextRuler): LineBox {
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = ruler.measure("M", font);
  // Dividing by the size gives ems: 18 px at a size of 20 are 0.9. A size of 0 counts as 1, so
  // that nothing is divided by zero.
  const size = sizePx || 1;
  return { ascent: fontBoundingBoxAscent / size, descent: fontBoundingBoxDescent / size };
}

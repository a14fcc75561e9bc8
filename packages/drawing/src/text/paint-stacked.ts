// Paints columns of stacked text: first the lines beside the characters, then the
// characters themselves. A gradient or picture runs along its whole column, so what it fills is
// drawn as a mask for it.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { PlacedColumn, PlacedGlyph } from "@orvane/core/text/body/stacked-columns";
import { drawStackedGlyph } from "@orvane/core/text/body/stacked-glyphs";
import { type DecorationFrame, paintStrike, paintUnderline } from "./decorations.ts";
import type { LinePainting } from "./paint-line.ts";
import { drawEquation } from "./slide-equations.ts";
import type { StackedTextGlyph } from "./stacked-glyphs.ts";
import type { StackedBody, StackedMarker } from "./stacked-text.ts";
import { textFillStyle } from "./text-fill.ts";
import { compositeThroughMask } from "./text-layer.ts";
import { sameTextStyle } from "./text-style.ts";

type Glyph = PlacedGlyph<StackedTextGlyph>;

/**
 * Letters are left out because the glyphs here are drawn by drawStackedGlyph.
 */
export type StackedPainting = Omit<LinePainting, "letters">;

export function paintStackedText(body: StackedBody, painting: StackedPainting): void {
  const { context } = painting;
  // One pass sorts the glyphs into a list per column, so each glyph's column is read once. The
  // lists keep the order of body.glyphs, on which the runs of underlines and the length of a
  // column rest. A column outside body.columns would throw here.
  const glyphsByColumn = body.columns.map((): Glyph[] => []);
  for (const glyph of body.glyphs) glyphsByColumn[glyph.column]!.push(glyph);
  context.save();
  for (const [index, column] of body.columns.entries()) {
    const glyphs = glyphsByColumn[index]!;
    const { marker } = body.paragraphs[column.paragraph]!;
    // A marker is placed only in a column that has a prefixTop; the other columns of its paragraph
    // go without.
    const markers =
      marker && column.prefixTop !== undefined
        ? placeMarkers(marker, column, column.prefixTop, index)
        : [];
    // Underlines come first, so that the characters lie on top of them.
    paintUnderlines(glyphs, column, painting);
    paintGlyphs(markers, glyphs, column, painting);
    if (marker?.picture && column.prefixTop !== undefined) {
      const { image, sizePx, widthPx } = marker.picture;
      const left = column.axisX - widthPx / 2;
      if (image) context.drawImage(image, left, column.prefixTop, widthPx, sizePx);
    }
    for (const glyph of glyphs) {
      if (glyph.equation) continue;
      // Without a report the arguments aren't evaluated, so no glyph is copied or measured for it.
      // Markers and equations are never reported.
      painting.report?.({ ...glyph, paragraphIndex: column.paragraph }, letterBox(context, glyph));
    }
  }
  context.restore();
}

function glyphBox({ axisX, cellTop, thickness, advance }: Glyph): Rect {
  return { x: axisX - thickness / 2, y: cellTop, w: thickness, h: advance };
}

/** Letters that stand upright are narrower than their column. */
function letterBox(context: Context2d, glyph: Glyph): Rect {
  const box = glyphBox(glyph);
  if (glyph.kind !== "upright") return box;
  // The font must be set before measuring. It stays changed until the restore at the end of
  // paintStackedText.
  context.font = glyph.style.font;
  const { width } = context.measureText(glyph.text);
  return { ...box, x: glyph.axisX - width / 2, w: width };
}

function placeMarkers(
  { glyphs }: StackedMarker,
  { axisX }: PlacedColumn,
  top: number,
  column: number,
): Glyph[] {
  // Each marker glyph starts where the one before it ended: from a top of 10, advances of 12 and 8
  // give cell tops of 10 and 22.
  let cellTop = top;
  return glyphs.map((glyph) => {
    const placed = { ...glyph, axisX, cellTop, column };
    cellTop += glyph.advance;
    return placed;
  });
}

/** Underlines run down the left side of their column. */
function paintUnderlines(
  glyphs: readonly Glyph[],
  { axisX, thickness }: PlacedColumn,
  { context, scale, dpr }: StackedPainting,
): void {
  // The deepest descent of the whole column counts, so that all its underlines stand on one line
  // even where sizes differ. The 0 covers a column without glyphs, for which Math.max would give
  // -Infinity.
  const descent = Math.max(
    0,
    ...glyphs.map(({ cell, style }) => cell.box.descent * style.drawSizePx),
  );
  // Neighbours of the same style share one unbroken underline. The start moves on before the check
  // that may skip a run, or the loop would never end.
  for (let start = 0; start < glyphs.length; ) {
    const { style, equation, cellTop } = glyphs[start]!;
    let end = start + 1;
    while (end < glyphs.length && sameTextStyle(style, glyphs[end]!.style)) end += 1;
    const last = glyphs[end - 1]!;
    start = end;
    if (equation || !style.underline) continue;
    context.save();
    // After the quarter turn x runs down the page and what is below a baseline points left. With
    // an axis at 100, a thickness of 40 and a descent of 6, the baseline stands at 86, which
    // leaves 6 pixels to the column's left edge.
    context.translate(axisX - thickness / 2 + descent, cellTop);
    context.rotate(Math.PI / 2);
    const stretch = { x: 0, baseline: 0, width: last.cellTop + last.advance - cellTop };
    paintUnderline(context, style, stretch, style.color, { scale, dpr });
    context.restore();
  }
}

function paintGlyphs(
  markers: readonly Glyph[],
  glyphs: readonly Glyph[],
  { axisX, thickness }: PlacedColumn,
  { context, scale, dpr, pictures }: StackedPainting,
): void {
  const all = [...markers, ...glyphs];
  const pxPerPt = scale * EMU_PER_POINT;
  const isMarker = new Set(markers);
  // A spread fill runs from the first marker, if there is one, to the end of the last glyph: a top
  // of 10 and a last cell at 90 with an advance of 20 give a length of 100.
  const top = all[0]?.cellTop ?? 0;
  const last = all.at(-1);
  const length = last ? last.cellTop + last.advance - top : 0;
  for (const glyph of all) {
    const { style, equation } = glyph;
    if (equation) {
      drawEquation(context, equation, style, axisX - equation.width / 2, glyph.cellTop);
      continue;
    }
    if (style.noFill) continue;
    // Markers are never struck through, even where their style asks for it.
    const strikeFrame = isMarker.has(glyph) ? undefined : { scale, dpr };
    const draw = (target: Context2d) => drawGlyph(target, glyph, strikeFrame);
    const { spreadFill } = style;
    if (!spreadFill) {
      context.fillStyle = textFillStyle(context, style, { pxPerPt });
      draw(context);
      continue;
    }
    // Turns the fill with the column: its x runs down from the top, its y from the right edge to
    // the left. That is why the spread box has the column's length as its width.
    const inColumn = (target: Context2d) => {
      target.translate(axisX + thickness / 2, top);
      target.rotate(Math.PI / 2);
    };
    const spreadBox = { x: 0, y: 0, w: length, h: thickness };
    const fill = textFillStyle(context, style, { pxPerPt, spreadBox, pictures });
    compositeThroughMask(context, glyphBox(glyph), fill, draw, inColumn);
  }
}

function drawGlyph(context: Context2d, glyph: Glyph, strikeFrame: DecorationFrame | undefined) {
  const { text, axisX, cellTop, cell, style } = glyph;
  const { drawSizePx: size, font } = style;
  context.font = font;
  // Reads the fill style only when it is called, so the line takes the colour of whichever canvas
  // the glyph is being drawn on, a mask included.
  const strike = (x: number, baseline: number) => {
    if (!strikeFrame || !style.strikethrough) return;
    const { width } = context.measureText(text);
    paintStrike(context, style, { x, baseline, width }, context.fillStyle, strikeFrame);
  };
  const place = { axisX, top: cellTop, cell: cell.height, box: cell.box, size };
  drawStackedGlyph(context, glyph, place, strike);
}

// Draws letters under a bend of the plane. Where text runs along a path, its characters stay
// whole instead.

import { determinant } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { type Bend, type BentPlane, paintBySlices } from "@orvane/core/drawingml/bent-plane";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { grownRect } from "@orvane/core/drawingml/rect-bounds";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { measureText } from "@orvane/core/text/shown-texts";
import { joinsToNext } from "@orvane/core/text/unicode/character-properties";
import type { DrawMode, LetterDrawing } from "./draw-text.ts";
import type { PlacedText } from "./line-placement.ts";

export interface BentText extends BentPlane {
  /** Characters are turned, but not bent themselves. */
  readonly keepsCharacters: boolean;
}

/** `box` holds the bent text. */
export function warpedLetters(
  box: Rect,
  unbent: LetterDrawing,
  bentTextOf: (piece: PlacedText) => BentText | undefined,
): LetterDrawing {
  const margin = Math.max(box.w, box.h) / 4;
  const room = grownRect(box, margin);
  return {
    mask: { roomOf: () => room, always: true },
    ink: box,
    draw(context, piece, mode, isMask = false) {
      const bent = bentTextOf(piece);
      if (!bent) return;
      context.font = piece.style.font;
      for (const part of charactersOf(context, piece)) {
        if (bent.keepsCharacters) drawWhole(context, part, mode, bent.bend, unbent);
        else drawBySlice(context, part, mode, bent, isMask, unbent);
      }
    },
  };
}

function drawBySlice(
  context: Context2d,
  piece: PlacedText,
  mode: DrawMode,
  bent: BentText,
  isMask: boolean,
  { cell, draw }: LetterDrawing,
): void {
  const ink = measureText(context, piece.shown);
  const before = cell ? 0 : ink.actualBoundingBoxLeft;
  const after = cell ? piece.width : ink.actualBoundingBoxRight;
  const stretch = Math.sqrt(Math.abs(determinant(bent.bend(piece.x + piece.width / 2)))) || 1;
  // The line around letters is as wide as ever, however far they are stretched.
  const lineWidth = context.lineWidth / stretch;
  const margin = mode === "stroke" ? lineWidth : 1;
  const paint = (slice: Context2d) => {
    slice.lineWidth = lineWidth;
    draw(slice, piece, mode);
  };
  const width = before + after + 2 * margin;
  paintBySlices(context, bent, piece.x - before - margin, width, paint, isMask);
}

function drawWhole(
  context: Context2d,
  piece: PlacedText,
  mode: DrawMode,
  bend: Bend,
  unbent: LetterDrawing,
): void {
  context.save();
  const { a, b, c, d, e, f } = bend(piece.x + piece.width / 2);
  context.transform(a, b, c, d, e, f);
  unbent.draw(context, piece, mode);
  context.restore();
}

/** Small pieces are drawn faster; only letters that join must stay together. */
function charactersOf(context: Context2d, piece: PlacedText): PlacedText[] {
  const { text, x, width, isRtl } = piece;
  if (Array.from(text).some((character) => joinsToNext(character.codePointAt(0)!))) return [piece];
  const offsets = graphemeClusterOffsets(text);
  const stretch = width / (context.measureText(text).width || 1);
  const widthOf = (part: string) => stretch * context.measureText(part).width;
  let pen = x;
  const characters = [0, ...offsets].map((start, index) => {
    const cluster = text.slice(start, offsets[index]);
    const character = { ...piece, text: cluster, shown: cluster, x: pen, width: widthOf(cluster) };
    const next = index < offsets.length ? text.slice(offsets[index], offsets[index + 1]) : "";
    // The letter is measured together with the next one, so that kerning counts.
    pen += widthOf(cluster + next) - widthOf(next);
    return character;
  });
  if (!isRtl) return characters;
  return characters.map((own) => ({ ...own, x: 2 * x + width - own.x - own.width }));
}

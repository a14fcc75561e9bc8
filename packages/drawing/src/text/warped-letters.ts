// Draws letters under a bend of the plane. Where text runs along a path, its characters stay
// whole instead.

import { applyTransform, type Context2d } from "@orvane/core/canvas/context-2d";
import {
  type Bend,
  type BentPlane,
  bentEdges,
  paintBySlices,
} from "@orvane/core/drawingml/bent-plane";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { strokeGlyphContours } from "@orvane/core/drawingml/glyph-contours";
import { boundsOf, grownRect } from "@orvane/core/drawingml/rect-bounds";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { measureText } from "@orvane/core/text/shown-texts";
import { joinsToNext } from "@orvane/core/text/unicode/character-properties";
import type { LetterDrawing } from "./draw-text.ts";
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
      const fill = (layer: Context2d, isOwnMask: boolean) => {
        for (const part of charactersOf(layer, piece)) {
          if (bent.keepsCharacters) fillWhole(layer, part, bent.bend, unbent);
          else fillBySlices(layer, part, bent, isOwnMask, unbent);
        }
      };
      if (mode === "fill") fill(context, isMask);
      else strokeGlyphContours(context, roomOfPiece(piece, bent), (layer) => fill(layer, true));
    },
  };
}

/** To trace letters takes as long as their room is large, and a text may have many pieces. */
function roomOfPiece({ x, width, style }: PlacedText, bent: BentText): Rect {
  const { a, b, c, d } = bent.bend(x + width / 2);
  // Letters may lean out of their place, by less than half of their size.
  const reach = (style.drawSizePx / 2) * Math.max(Math.hypot(a, b), Math.hypot(c, d));
  return grownRect(boundsOf(bentEdges(bent, x, width)), reach);
}

function fillBySlices(
  context: Context2d,
  piece: PlacedText,
  bent: BentText,
  isMask: boolean,
  { cell, draw }: LetterDrawing,
): void {
  const ink = measureText(context, piece.shown);
  const before = cell ? 0 : ink.actualBoundingBoxLeft;
  const after = cell ? piece.width : ink.actualBoundingBoxRight;
  const paint = (slice: Context2d) => draw(slice, piece, "fill");
  paintBySlices(context, bent, piece.x - before - 1, before + after + 2, paint, isMask);
}

function fillWhole(context: Context2d, piece: PlacedText, bend: Bend, unbent: LetterDrawing): void {
  context.save();
  applyTransform(context, bend(piece.x + piece.width / 2));
  unbent.draw(context, piece, "fill");
  context.restore();
}

/** Small pieces are drawn faster; only letters that join must stay together. */
function charactersOf(context: Context2d, piece: PlacedText): PlacedText[] {
  const { text, style, x, width, isRtl } = piece;
  context.font = style.font;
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

// Text that is bent into a shape. It is laid out as ever, only without wrapping; what was
// laid out is the plane that the shape then bends.

import type { Bend } from "@orvane/core/drawingml/bent-plane";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { TextWarp } from "@orvane/core/drawingml/text-warp";
import { bendAlongPath, bendIntoBand } from "@orvane/core/drawingml/warp-bends";
import type { TextAlignment } from "@orvane/core/text/body/body-geometry";
import type { LetterDrawing } from "./draw-text.ts";
import type { PlacedLine, PlacedText } from "./line-placement.ts";
import type { TextRuler } from "./text-ruler.ts";
import { type BentText, warpedLetters } from "./warped-letters.ts";

/** Draws the texts of `lines`, which `unbent` draws in a line, as they look bent into the box. */
export function bendText(
  warp: TextWarp,
  lines: readonly PlacedLine[],
  box: Rect,
  alignment: TextAlignment | undefined,
  ruler: TextRuler,
  unbent: LetterDrawing,
  growsWithShape?: boolean,
): LetterDrawing {
  const bentTexts = new Map<PlacedText, BentText>();
  const texts = lines.map(({ pieces }) => pieces.filter((piece) => piece.kind === "text"));
  const bend = (own: readonly PlacedText[], ink: Rect, how: Bend) => {
    const keepsCharacters = warp.kind === "paths";
    const bent = { bend: how, top: ink.y, bottom: ink.y + ink.h, keepsCharacters };
    for (const text of own) bentTexts.set(text, bent);
  };
  if (warp.kind === "bands") {
    for (const [band, group] of shareOut(texts, warp.bands)) {
      const ink = inkOf(group.flat(), ruler, unbent);
      if (ink) bend(group.flat(), ink, bendIntoBand(band, ink, box));
    }
  } else {
    for (const [path, group] of shareOut(texts, warp.paths)) {
      const all = inkOf(group.flat(), ruler, unbent);
      for (const own of group) {
        const ink = inkOf(own, ruler, unbent);
        if (!all || !ink) continue;
        bend(own, ink, bendAlongPath(path, ink, all, box, alignment, growsWithShape));
      }
    }
  }
  return warpedLetters(box, unbent, (piece) => bentTexts.get(piece));
}

/** A line for each of the shapes, and all that are left for the last one. */
function shareOut<Shape, Line>(
  lines: readonly Line[],
  shapes: readonly Shape[],
): [Shape, readonly Line[]][] {
  return shapes.map((shape, index) => [
    shape,
    lines.slice(index, index < shapes.length - 1 ? index + 1 : undefined),
  ]);
}

/** The ink reaches from the first letter to the last, and from the highest to the lowest. */
function inkOf(
  texts: readonly PlacedText[],
  ruler: TextRuler,
  { cell }: LetterDrawing,
): Rect | undefined {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { shown, style, x, width, baseline } of texts) {
    const { actualBoundingBoxAscent, actualBoundingBoxDescent } = ruler.measure(shown, style.font);
    const above = cell ? cell.above * style.drawSizePx : actualBoundingBoxAscent;
    const below = cell ? cell.below * style.drawSizePx : actualBoundingBoxDescent;
    left = Math.min(left, x);
    right = Math.max(right, x + width);
    top = Math.min(top, baseline - above);
    bottom = Math.max(bottom, baseline + below);
  }
  const [w, h] = [right - left, bottom - top];
  return w > 0 && h > 0 ? { x: left, y: top, w, h } : undefined;
}

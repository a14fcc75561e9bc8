// Texts beside an axis that their author, or a lack of room, has turned. They end or begin at
// the place on the axis that they name.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { radians } from "../../../radians.ts";
import type { TextTurn } from "../../axis-model.ts";
import { writeLines } from "../texts/label-lines.ts";
import { paintStackedText, stackText } from "../texts/stacked-text.ts";
import { textWidth } from "../texts/text-width.ts";
import type { Outward } from "./tick-marks.ts";

export function turnedSize(w: number, h: number, degrees: number) {
  const [cos, sin] = [Math.abs(Math.cos(radians(degrees))), Math.abs(Math.sin(radians(degrees)))];
  return { w: w * cos + h * sin, h: w * sin + h * cos };
}

/** The room that a text takes which is as long and as high as this before it turns. */
export function sizeOfTurned(text: string, lineHeight: number, font: string, turn: TextTurn) {
  return typeof turn === "number"
    ? turnedSize(textWidth(text, font), lineHeight, turn)
    : stackText([{ text, font, color: "" }], turn);
}

/**
 * Texts beside an upright axis that are steeper than this stand with their middle at their
 * place.
 */
const STEEP = 60;

/** Away from a point, in the context's font and colour. */
export function writeTurned(
  context: Context2d,
  text: string,
  x: number,
  y: number,
  { dx, dy }: Outward,
  lineHeight: number,
  turn: TextTurn,
): void {
  if (typeof turn === "string") {
    const color = String(context.fillStyle);
    const stacked = stackText([{ text, font: context.font, color }], turn);
    const [left, top] = [(stacked.w * (dx - 1)) / 2, (stacked.h * (dy - 1)) / 2];
    paintStackedText(context, stacked, x + left, y + top);
    return;
  }
  const line = turnedSize(0, lineHeight, turn);
  const isSteep = dx !== 0 && Math.abs(turn) > STEEP;
  const endsHere = dx === 0 ? turn < 0 === dy > 0 : dx < 0;
  context.save();
  context.textBaseline = "middle";
  context.textAlign = isSteep ? "center" : endsHere ? "right" : "left";
  context.translate(x + (isSteep ? (dx * line.w) / 2 : 0), y + (dy * line.h) / 2);
  context.rotate(radians(turn));
  writeLines(context, [text], 0, 0);
  context.restore();
}

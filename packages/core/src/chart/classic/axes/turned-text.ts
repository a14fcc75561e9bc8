// Texts beside an axis that their author, or a lack of room, has turned. They end or begin at
// the place on the axis that they name.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { radians } from "../../../radians.ts";
import { writeLines } from "../texts/label-lines.ts";
import type { Outward } from "./tick-marks.ts";

export function turnedSize(w: number, h: number, degrees: number) {
  const [cos, sin] = [Math.abs(Math.cos(radians(degrees))), Math.abs(Math.sin(radians(degrees)))];
  return { w: w * cos + h * sin, h: w * sin + h * cos };
}

/**
 * Texts beside an upright axis that are steeper than this stand with their middle at their
 * place.
 */
const STEEP = 60;

/** Away from a point, clockwise by `degrees`. */
export function writeTurned(
  context: Context2d,
  text: string,
  x: number,
  y: number,
  { dx, dy }: Outward,
  lineHeight: number,
  degrees: number,
): void {
  const line = turnedSize(0, lineHeight, degrees);
  const isSteep = dx !== 0 && Math.abs(degrees) > STEEP;
  const endsHere = dx === 0 ? degrees < 0 === dy > 0 : dx < 0;
  context.save();
  context.textBaseline = "middle";
  context.textAlign = isSteep ? "center" : endsHere ? "right" : "left";
  context.translate(x + (isSteep ? (dx * line.w) / 2 : 0), y + (dy * line.h) / 2);
  context.rotate(radians(degrees));
  writeLines(context, [text], 0, 0);
  context.restore();
}

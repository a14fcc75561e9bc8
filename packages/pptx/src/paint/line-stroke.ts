// The lines of slides: their width, dashes and colours on the context, and straight ones
// that consist of several lines side by side.

import type { Point } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { compoundLines } from "@orvane/core/drawingml/compound-lines";
import { applyShapeStrokeStyle } from "@orvane/core/drawingml/draw-shape";
import type { Line, Rect } from "@orvane/core/drawingml/drawing-records";
import { resolveStroke } from "@orvane/core/drawingml/stroke";
import { alignLineToPixels } from "@orvane/core/drawingml/underline";
import { emuPerPoint } from "../text/text-setting.ts";

/** The colours of the line are laid over the box, which is turned by so many degrees. */
export function applyStroke(
  context: Context2d,
  line: Line,
  scale: number,
  box: Rect,
  rotation = 0,
): void {
  const stroke = resolveStroke(line, scale);
  applyShapeStrokeStyle(context, line, stroke, box, rotation, emuPerPoint * scale);
}

/** As the context is set to stroke. With a `dpr`, level and upright lines cover whole pixels. */
export function strokeStraightLine(
  context: Context2d,
  from: Point,
  to: Point,
  { cmpd = "sng" }: Line,
  dpr?: number,
): void {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const length = Math.hypot(dx, dy);
  if (length === 0) return;
  const across = { x: -dy / length, y: dx / length };
  const whole = context.lineWidth;
  for (const [start, share] of compoundLines[cmpd]) {
    const width = whole * share;
    const offset = (start + share / 2 - 0.5) * whole;
    let [x, y] = [across.x * offset, across.y * offset];
    if (dpr && dx === 0) x += alignLineToPixels(from.x + x, width, dpr);
    if (dpr && dy === 0) y += alignLineToPixels(from.y + y, width, dpr);
    context.lineWidth = width;
    context.beginPath();
    context.moveTo(from.x + x, from.y + y);
    context.lineTo(to.x + x, to.y + y);
    context.stroke();
  }
  context.lineWidth = whole;
}

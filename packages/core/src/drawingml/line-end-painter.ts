// Paints the ends of lines. An end is built at its tip, but its gradient or pattern
// lies where the line's own does, so that the colours run on into the arrowhead.

import { type Affine, type Point, transformPoint } from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import type { Line, LineEnd, Rect } from "./drawing-records.ts";
import { type Brush, type FillPlace, fillBrush } from "./fill-brush.ts";
import { type LineEndBounds, type LineEndGeometry, lineEndBounds } from "./line-ends.ts";
import { isRectOrShapeRadialGradient } from "./path-gradient.ts";
import { replayRetainedPath } from "./retained-path.ts";
import { applyResolvedStroke, lineColor } from "./stroke.ts";

export interface LineTip extends Point {
  /** Where it points, in radians. */
  readonly angle: number;
}

export function paintLineEnd(
  context: Context2d,
  { x, y, angle }: LineTip,
  { path, paint, stroke }: LineEndGeometry,
  brush: Brush,
): void {
  context.save();
  context.translate(x, y);
  context.rotate(angle);
  context.beginPath();
  replayRetainedPath(context, path);
  // The path stays where it was built; the brush is laid where the context is again.
  context.restore();
  context.save();
  if (paint === "fill") {
    context.fillStyle = brush;
    context.fill();
  } else {
    context.strokeStyle = brush;
    applyResolvedStroke(context, stroke);
    context.stroke();
  }
  context.restore();
}

export interface PaintedLineEnd {
  readonly line: Line;
  readonly end: LineEnd;
  readonly tip: LineTip;
  /** Turns the line's width into the context's units. */
  readonly scale: number;
}

/** The place is that of the line's own fill. */
export function lineEndBrush(
  context: Context2d,
  { line, end, tip, scale }: PaintedLineEnd,
  place: FillPlace,
): Brush {
  const { fill } = line;
  const bounds = fill && lineEndBounds(end, line, scale, 1);
  if (!bounds) return lineColor(line);
  const transform = currentTransform(context);
  const isBounded = transform && isRectOrShapeRadialGradient(fill);
  const enclosure = isBounded ? deviceReach(transform, end, tip, bounds) : undefined;
  return fillBrush(fill, context, { ...place, enclosure }) ?? lineColor(line);
}

/** Such a gradient is computed no farther than the end reaches on the device. */
function deviceReach(
  transform: Affine,
  end: LineEnd,
  { angle, ...place }: LineTip,
  bounds: LineEndBounds,
): Rect {
  const { a, b, c, d } = transform;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const along = { x: a * cos + c * sin, y: b * cos + d * sin };
  const across = { x: c * cos - a * sin, y: d * cos - b * sin };
  const tip = transformPoint(transform, place);
  const middle = (bounds.x0 + bounds.x1) / 2;
  const halfLength = (bounds.x1 - bounds.x0) / 2;
  const reach = (alongSide: number, acrossSide: number) =>
    end.type === "oval"
      ? Math.hypot(alongSide * halfLength, acrossSide * bounds.halfY)
      : Math.abs(alongSide) * halfLength + Math.abs(acrossSide) * bounds.halfY;
  const [reachX, reachY] = [reach(along.x, across.x), reach(along.y, across.y)];
  return {
    x: tip.x + along.x * middle - reachX,
    y: tip.y + along.y * middle - reachY,
    w: 2 * reachX,
    h: 2 * reachY,
  };
}

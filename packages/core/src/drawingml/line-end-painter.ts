// Paints the ends of lines. An end is built at its tip, but its gradient or pattern
// lies where the line's own does, so that the colours run on into the arrowhead.

import { type Affine, transformPoint } from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import type { Line, LineEnd, Rect } from "./drawing-records.ts";
import { type Brush, fillBrush } from "./fill-brush.ts";
import { type LineEndGeometry, lineEndBounds } from "./line-ends.ts";
import { isRectOrShapeRadialGradient } from "./path-gradient.ts";
import { replayRetainedPath } from "./retained-path.ts";
import { applyResolvedStroke, lineColor } from "./stroke.ts";

/** Without a brush the end has the line's colour. `angle` is where it points, in radians. */
export function paintLineEnd(
  context: Context2d,
  tipX: number,
  tipY: number,
  angle: number,
  { path, paint, stroke }: LineEndGeometry,
  line: Line,
  brush: Brush = lineColor(line),
): void {
  context.save();
  context.translate(tipX, tipY);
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

/**
 * Nothing where the line's colour will do. The rectangle and its rotation in degrees
 * are those that the line's own fill is laid over.
 */
export function lineEndFillBrush(
  context: Context2d,
  line: Line,
  scale: number,
  unitsPerPoint: number,
  tipX: number,
  tipY: number,
  angle: number,
  end: LineEnd,
  { x, y, w, h }: Rect,
  rotation: number,
  patternScale: number,
  patternTransform?: Affine,
): Brush | undefined {
  const { fill } = line;
  const bounds = fill && lineEndBounds(end, line, scale, unitsPerPoint);
  if (!bounds) return undefined;
  const transform = currentTransform(context);
  if (!transform || !isRectOrShapeRadialGradient(fill)) {
    return fillBrush(fill, context, x, y, w, h, rotation, patternScale, patternTransform);
  }
  // The gradient is computed no farther than the end reaches on the device.
  const { a, b, c, d } = transform;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const along = { x: a * cos + c * sin, y: b * cos + d * sin };
  const across = { x: c * cos - a * sin, y: d * cos - b * sin };
  const tip = transformPoint(transform, { x: tipX, y: tipY });
  const middle = (bounds.x0 + bounds.x1) / 2;
  const halfLength = (bounds.x1 - bounds.x0) / 2;
  const reach = (alongSide: number, acrossSide: number) =>
    end.type === "oval"
      ? Math.hypot(alongSide * halfLength, acrossSide * bounds.halfY)
      : Math.abs(alongSide) * halfLength + Math.abs(acrossSide) * bounds.halfY;
  const [reachX, reachY] = [reach(along.x, across.x), reach(along.y, across.y)];
  return fillBrush(fill, context, x, y, w, h, rotation, patternScale, undefined, undefined, {
    x: tip.x + along.x * middle - reachX,
    y: tip.y + along.y * middle - reachY,
    w: 2 * reachX,
    h: 2 * reachY,
  });
}

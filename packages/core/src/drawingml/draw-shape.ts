// Paints a whole shape: fill, line and arrowheads, turned and mirrored with its frame.

import type { Context2d } from "../canvas/context-2d.ts";
import type { Line, Rect } from "./drawing-records.ts";
import { fillBrush } from "./fill-brush.ts";
import { lineEndFillBrush, paintLineEnd } from "./line-end-painter.ts";
import { isRectOrShapeRadialGradient } from "./path-gradient.ts";
import { pathFillShade } from "./preset-geometry.ts";
import { contextEnclosureBox, enclosureRecordingContext } from "./recording-context.ts";
import { acquireRetainedGeometry } from "./retained-geometry.ts";
import { type PathSink, replayRetainedPath } from "./retained-path.ts";
import {
  type DrawingmlShape,
  type ResolvedShapeGeometry,
  resolveShapeGeometry,
  shapeTransform,
} from "./shape-geometry.ts";
import { applyResolvedStroke, lineColor, type ResolvedStroke } from "./stroke.ts";
import { strokeSideBySide } from "./stroke-side-by-side.ts";

/** `scale` turns the line's width into the units that the context draws in. */
export function drawShape(context: Context2d, shape: DrawingmlShape, scale: number): void {
  const geometry = geometryOf(shape, scale);
  const { rect, transform, fill, stroke: line } = shape;
  const { x, y, w, h } = rect;
  const [dx, dy] = [x - geometry.originX, y - geometry.originY];
  const target = contextForLine(context, line);
  applyShapeTransform(target, shape, () => {
    const { rotationDeg } = transform;
    const drawSilhouette = (sink: PathSink) =>
      replayRetainedPath(sink, geometry.fillSilhouette, dx, dy);
    const brush = fillBrush(fill, target, x, y, w, h, rotationDeg, 1, undefined, drawSilhouette);
    for (const { path, fill: pathFill, fillRule, stroke } of geometry.paths) {
      target.beginPath();
      replayRetainedPath(target, path, dx, dy);
      if (brush && pathFill !== "none") {
        target.fillStyle = brush;
        target.fill(fillRule);
        const shade = pathFillShade(pathFill);
        if (shade) {
          target.fillStyle = shade;
          target.fill(fillRule);
        }
      }
      if (!line || !stroke) continue;
      const prepare = (pen: Context2d) =>
        applyShapeStrokeStyle(pen, line, stroke, rect, rotationDeg);
      // What encloses nothing has no outer side.
      const isSided = line.cmpd === "thickThin" || line.cmpd === "thinThick";
      const lines = isSided && pathFill === "none" ? "dbl" : (line.cmpd ?? "sng");
      const isPainted =
        lines !== "sng" && strokeSideBySide(target, { lines, path, dx, dy, stroke, prepare });
      if (isPainted) continue;
      prepare(target);
      if (line.align === "in" && pathFill !== "none") strokeInside(target, fillRule);
      else target.stroke();
    }
    if (!line) return;
    for (const { tipX, tipY, angle, end, geometry: endGeometry } of geometry.arrows) {
      const [tx, ty] = [dx + tipX, dy + tipY];
      const brush = lineEndFillBrush(
        target,
        line,
        scale,
        1,
        tx,
        ty,
        angle,
        end,
        rect,
        rotationDeg,
        1,
      );
      paintLineEnd(target, tx, ty, angle, endGeometry, line, brush);
    }
  });
}

/** Of a line twice as wide, the inner half. */
function strokeInside(context: Context2d, fillRule: CanvasFillRule): void {
  context.save();
  context.clip(fillRule);
  context.lineWidth *= 2;
  context.stroke();
  context.restore();
}

function geometryOf(shape: DrawingmlShape, scale: number): ResolvedShapeGeometry {
  return shape.resolvedGeometry
    ? acquireRetainedGeometry(shape, scale)
    : resolveShapeGeometry(shape, scale);
}

export function applyShapeTransform(
  context: Context2d,
  shape: Pick<DrawingmlShape, "rect" | "transform">,
  paint: () => void,
): void {
  const { a, b, c, d, e, f } = shapeTransform(shape);
  context.save();
  try {
    context.transform(a, b, c, d, e, f);
    paint();
  } finally {
    context.restore();
  }
}

/** A line whose colours follow its outline has to know how far it reaches. */
export function contextForLine(context: Context2d, line: Line | null | undefined): Context2d {
  return line?.fill && isRectOrShapeRadialGradient(line.fill)
    ? enclosureRecordingContext(context)
    : context;
}

/** The line is the context's path, which comes from `contextForLine`. */
export function applyShapeStrokeStyle(
  context: Context2d,
  line: Line,
  stroke: ResolvedStroke,
  { x, y, w, h }: Rect,
  rotation: number,
  patternScale = 1,
): void {
  context.strokeStyle = lineColor(line);
  applyResolvedStroke(context, stroke);
  if (!line.fill) return;
  const enclosure = contextEnclosureBox(context);
  const brush = fillBrush(
    line.fill,
    context,
    x,
    y,
    w,
    h,
    rotation,
    patternScale,
    undefined,
    undefined,
    enclosure,
  );
  if (brush) context.strokeStyle = brush;
}

/** Adds the outline of what the shape fills to the context's path, with the frame's corner at (x, y). */
export function addShapeSilhouette(
  sink: PathSink,
  shape: DrawingmlShape,
  x: number,
  y: number,
  w: number,
  h: number,
): void {
  const geometry = geometryOf(shape, shape.resolvedGeometry?.scale ?? 1);
  if (w !== geometry.width || h !== geometry.height) {
    throw new RangeError("Retained DrawingML silhouette frame mismatch");
  }
  replayRetainedPath(sink, geometry.fillSilhouette, x - geometry.originX, y - geometry.originY);
}

export function clipToShapeSilhouette(context: Context2d, shape: DrawingmlShape): void {
  const { x, y, w, h } = shape.rect;
  context.beginPath();
  addShapeSilhouette(context, shape, x, y, w, h);
  context.clip();
}

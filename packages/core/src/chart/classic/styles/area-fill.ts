// Fills areas of a chart: boxes, slices, bars, markers. The path is traced by the
// caller; gradients, patterns and pictures span the rectangle around it.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Fill, Rect } from "../../../drawingml/drawing-records.ts";
import { fillBrush } from "../../../drawingml/fill-brush.ts";
import type { ChartSurface } from "../chart-painting.ts";
import { paintPictureFillRect } from "../pictures/picture-fill.ts";

/** What a part of a chart is filled with that has this colour by itself. */
export function fillOrColor(fill: Fill | undefined, color: string): Fill {
  if (!fill) return { fillType: "solid", color };
  return fill.fillType === "image" ? { ...fill, colorWithout: color } : fill;
}

/** False when the fill gives nothing to paint with. */
export function fillArea(
  surface: ChartSurface,
  fill: Fill,
  rect: Rect,
  tracePath: () => void,
): boolean {
  const { context, scale, rotation } = surface;
  if (fill.fillType === "image") {
    context.save();
    tracePath();
    context.clip();
    const isPainted = paintPictureFillRect(context, fill, rect, scale, rotation);
    context.restore();
    const { colorWithout } = fill;
    if (isPainted || !colorWithout) return isPainted;
    return fillArea(surface, fillOrColor(undefined, colorWithout), rect, tracePath);
  }
  const brush = fillBrush(fill, context, { rect, rotation, patternScale: scale });
  if (!brush) return false;
  context.fillStyle = brush;
  tracePath();
  context.fill();
  return true;
}

export function traceRect(context: Context2d, { x, y, w, h }: Rect): void {
  context.beginPath();
  context.rect(x, y, w, h);
}

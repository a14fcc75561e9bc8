// Text that has to be coloured, faded or mirrored as a whole is drawn on a surface of its
// own first. The surface lies on the device, pixel on pixel, under the transform that
// the text has on the canvas.

import { type Affine, identity, invert, transformPoint } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import { releaseSurface, type Surface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { effectArea, paintLayer } from "@orvane/core/drawingml/effect-layer";
import type { Brush } from "@orvane/core/drawingml/fill-brush";

const largestSide = 32_767;
const largestArea = 2 ** 24;

export function boundsUnder(transform: Affine, { x, y, w, h }: Rect): Rect {
  const corners = [
    { x, y },
    { x: x + w, y },
    { x, y: y + h },
    { x: x + w, y: y + h },
  ].map((corner) => transformPoint(transform, corner));
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { x: left, y: top, w: Math.max(...xs) - left, h: Math.max(...ys) - top };
}

export interface TextLayer extends Surface {
  /** Where it lies on the device. */
  readonly area: Rect;
}

/** `box` is in the context's own units; the caller releases the surface. */
export function drawTextLayer(
  context: Context2d,
  box: Rect,
  draw: (layer: Context2d) => void,
): TextLayer | undefined {
  const transform = currentTransform(context) ?? identity;
  const { width, height } = context.canvas;
  const area = effectArea(boundsUnder(transform, box), 0, width, height);
  if (!area || Math.max(area.w, area.h) > largestSide || area.w * area.h > largestArea) {
    return undefined;
  }
  const { textAlign, textBaseline, lineWidth, lineJoin } = context;
  context.save();
  context.resetTransform();
  const surface = paintLayer(context, area, (layer) => {
    const { a, b, c, d, e, f } = transform;
    layer.transform(a, b, c, d, e, f);
    Object.assign(layer, { textAlign, textBaseline, lineWidth, lineJoin });
    draw(layer);
  });
  context.restore();
  return surface && { ...surface, area };
}

/** Gives what is drawn in one frame a fill that belongs to another, which `enterFillFrame` enters. */
export function compositeThroughMask(
  context: Context2d,
  box: Rect,
  fill: Brush,
  draw: (target: Context2d, isMask: boolean) => void,
  enterFillFrame?: (layer: Context2d) => void,
): void {
  const layer = drawTextLayer(context, box, (target) => {
    draw(target, true);
    enterFillFrame?.(target);
    recolourLayer(target, fill);
  });
  if (!layer) {
    context.fillStyle = fill;
    context.strokeStyle = fill;
    draw(context, false);
    return;
  }
  context.save();
  context.resetTransform();
  context.drawImage(layer.canvas, layer.area.x, layer.area.y);
  context.restore();
  releaseSurface(layer);
}

/** Everything that is drawn so far takes the fill, as dense as it is. */
function recolourLayer(layer: Context2d, fill: Brush): void {
  const { width, height } = layer.canvas;
  const deviceToUser = invert(currentTransform(layer) ?? identity);
  if (!deviceToUser) return;
  const { x, y, w, h } = boundsUnder(deviceToUser, { x: 0, y: 0, w: width, h: height });
  layer.globalCompositeOperation = "source-in";
  layer.fillStyle = fill;
  layer.fillRect(x, y, w, h);
}

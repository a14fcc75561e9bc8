// Text that has to be coloured, faded or mirrored as a whole is drawn on a surface of its
// own first. The surface lies on the device, pixel on pixel, under the transform that
// the text has on the canvas.

import { identity, invert } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import {
  boundsUnder,
  drawPlacedLayer,
  type PlacedLayer,
  paintPlacedLayer,
} from "@orvane/core/drawingml/effect-layer";
import type { Brush } from "@orvane/core/drawingml/fill-brush";

/** `box` is in the context's own units; the caller releases the surface. */
export function drawTextLayer(
  context: Context2d,
  box: Rect,
  draw: (layer: Context2d) => void,
): PlacedLayer | undefined {
  const { textAlign, textBaseline, lineWidth, lineJoin, lineCap } = context;
  return paintPlacedLayer(context, box, (layer) => {
    Object.assign(layer, { textAlign, textBaseline, lineWidth, lineJoin, lineCap });
    layer.setLineDash(context.getLineDash());
    draw(layer);
  });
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
  drawPlacedLayer(context, layer);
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

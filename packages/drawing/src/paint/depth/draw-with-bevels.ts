// Draws a shape that the reader sees from the front, with light on its bevelled edges. It is
// painted as it is turned, pixel on pixel, and only where it can be seen.

import { identity, multiply, translation } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform, pixelsToUnit } from "@orvane/core/canvas/context-2d";
import { paintWithPatternFrame } from "@orvane/core/canvas/pattern-frame";
import { createSurface, releaseSurface } from "@orvane/core/canvas/surfaces";
import { boundsUnder, effectArea, type LayerPainter } from "@orvane/core/drawingml/effect-layer";
import { paintBevelPass } from "./bevel-pass.ts";
import type { SolidContent } from "./solid-content.ts";

/** False when nothing was drawn. */
export function drawWithBevels(
  context: Context2d,
  { measureInk, scale, paint, paintEdges, bevel, allowance }: SolidContent,
): boolean {
  if (!bevel) return false;
  const toDevice = currentTransform(context) ?? identity;
  const size = pixelsToUnit(context);
  const [widthPx, heightPx] = [bevel.w * scale * size, bevel.h * scale * size];
  const { width, height } = context.canvas;
  const bounds = boundsUnder(toDevice, measureInk());
  const reach = Math.min(widthPx, Math.max(bounds.w, bounds.h)) + 2;
  const area = effectArea(bounds, reach, width, height);
  if (!area) return true;
  const surface =
    allowance.take(area.w, area.h) && createSurface(area.w, area.h, { willReadFrequently: true });
  if (!surface) return false;
  const layer = surface.context;
  const toLayer = translation(-area.x, -area.y);
  const paintOn = (painter: LayerPainter) => {
    const { a, b, c, d, e, f } = multiply(toLayer, toDevice);
    layer.save();
    layer.setTransform(a, b, c, d, e, f);
    paintWithPatternFrame(context, layer, toLayer, () => painter(layer));
    layer.restore();
  };
  paintOn(paint);
  // The light is turned with the shape.
  const level = { x: toDevice.a / size, y: toDevice.b / size };
  paintBevelPass(surface, { widthPx, heightPx, prst: bevel.prst }, { looks: bevel.looks, level });
  if (paintEdges) paintOn(paintEdges);
  context.save();
  context.resetTransform();
  context.drawImage(surface.canvas, area.x, area.y);
  context.restore();
  releaseSurface(surface);
  return true;
}

// Pictures inside an outline. A clip alone would leave jagged edges on every canvas that
// is not part of a page, which are all that effects are worked out on.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { drawPlacedLayer, paintPlacedLayer } from "@orvane/core/drawingml/effect-layer";
import type { PathSink } from "@orvane/core/drawingml/retained-path";

/** Keeps to the box, too. */
export function paintInside(
  context: Context2d,
  box: Rect,
  addOutline: (sink: PathSink) => void,
  paint: (context: Context2d) => void,
  fillRule?: CanvasFillRule,
): void {
  const layer = paintPlacedLayer(context, box, (target) => {
    paint(target);
    target.globalCompositeOperation = "destination-in";
    target.beginPath();
    addOutline(target);
    target.fill(fillRule);
  });
  if (layer) {
    drawPlacedLayer(context, layer);
    return;
  }
  context.save();
  context.beginPath();
  addOutline(context);
  context.clip(fillRule);
  paint(context);
  context.restore();
}

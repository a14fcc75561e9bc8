// The mirror image below a piece of text, which fades with the distance. It turns with
// the text, so everything happens in the frame in which the text is drawn.

import { determinant, identity, invert } from "@orvane/core/canvas/affine";
import { type Context2d, clipToRect, currentTransform } from "@orvane/core/canvas/context-2d";
import { releaseSurface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { blurFilter } from "@orvane/core/drawingml/effect-layer";
import type { Reflection } from "@orvane/core/drawingml/effect-records";
import { grownRect } from "@orvane/core/drawingml/rect-bounds";
import { radians } from "@orvane/core/radians";
import { drawTextLayer } from "./text-layer.ts";

/** `ink` is the text's own box; `scale` pixels to an EMU. */
export function paintRunReflection(
  context: Context2d,
  ink: Rect,
  reflection: Reflection,
  scale: number,
  draw: (layer: Context2d) => void,
): void {
  const { blur, dist, dir, sx, sy } = reflection;
  const transform = currentTransform(context) ?? identity;
  const deviceToText = invert(transform);
  if (!deviceToText) return;
  const blurPx = Math.max(0, blur * scale);
  const bottom = ink.y + ink.h;
  const grown = grownRect(ink, blurPx);
  const layer = drawTextLayer(context, grown, (target) => {
    draw(target);
    target.globalCompositeOperation = "destination-in";
    target.fillStyle = fadeOut(target, ink, reflection);
    target.fillRect(grown.x, grown.y, grown.w, grown.h);
  });
  if (!layer) return;

  const angle = radians(dir);
  context.save();
  context.translate(
    ink.x + Math.cos(angle) * dist * scale,
    bottom + Math.sin(angle) * dist * scale,
  );
  context.scale(sx, sy);
  context.translate(-ink.x, -bottom);
  // The layer lies on the device, from where it goes back into the text's own frame.
  const { a, b, c, d, e, f } = deviceToText;
  context.transform(a, b, c, d, e, f);
  const { x, y, w, h } = layer.area;
  // A filter without bounds goes over the whole canvas, which takes ten times as long.
  clipToRect(context, x, y, w, h);
  context.filter = blurFilter(blurPx * Math.sqrt(Math.abs(determinant(transform))));
  context.drawImage(layer.canvas, x, y);
  context.restore();
  releaseSurface(layer);
}

function fadeOut(context: Context2d, { y, h }: Rect, reflection: Reflection): CanvasGradient {
  const { stA, endA, stPos, endPos } = reflection;
  const gradient = context.createLinearGradient(0, y + h, 0, y);
  const stop = (position: number, alpha: number) =>
    gradient.addColorStop(Math.min(1, Math.max(0, position)), `rgba(0, 0, 0, ${alpha})`);
  stop(stPos, stA);
  stop(Math.max(stPos, endPos), endA);
  return gradient;
}

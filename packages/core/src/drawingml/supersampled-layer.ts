// Flat layers that stand at an angle: faces of a scene, turned pictures. They are
// drawn larger than they are shown, which keeps their edges smooth.

import {
  type Affine,
  multiply,
  type Point,
  scaling,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { createSurface, releaseSurface } from "../canvas/surfaces.ts";

const factor = 2;

/**
 * Shows the part of a layer inside `corners`, which are in the layer's coordinates;
 * `toDevice` leads from there to the target's pixels, and the painter draws under it.
 * False when nothing was drawn.
 */
export function drawSupersampledLayer(
  target: Context2d,
  corners: readonly [Point, Point, Point, Point],
  toDevice: Affine,
  paintLayer: (context: Context2d, toSurface: Affine) => void,
): boolean {
  const mapped = corners.map((corner) => transformPoint(toDevice, corner));
  const [xs, ys] = [mapped.map(({ x }) => x), mapped.map(({ y }) => y)];
  const [left, right] = [Math.min(...xs), Math.max(...xs)];
  const [top, bottom] = [Math.min(...ys), Math.max(...ys)];
  if (!(right > left && bottom > top)) return false;
  const [x, y] = [Math.floor(left) - 1, Math.floor(top) - 1];
  const [w, h] = [Math.ceil(right) + 1 - x, Math.ceil(bottom) + 1 - y];
  const surface = createSurface(w * factor, h * factor);
  if (!surface) return false;

  const { canvas, context } = surface;
  const toSurface = multiply(scaling(factor, factor), multiply(translation(-x, -y), toDevice));
  context.setTransform(toSurface);
  context.beginPath();
  for (const corner of corners) context.lineTo(corner.x, corner.y);
  context.clip();
  paintLayer(context, toSurface);

  target.save();
  target.resetTransform();
  target.imageSmoothingEnabled = true;
  target.imageSmoothingQuality = "high";
  target.drawImage(canvas, x, y, w, h);
  target.restore();
  releaseSurface(surface);
  return true;
}

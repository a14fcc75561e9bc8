// Pictures laid on a plane that leads away from the reader. What is as far away is as small,
// so they are cut into slices across the way, each drawn by a plain transform.

import { type Affine, multiply, type Point, transformPoint } from "../canvas/affine.ts";
import { applyTransform, type Context2d } from "../canvas/context-2d.ts";
import { type Projection, projectPoint, tangentAt } from "../canvas/projection.ts";
import { paintBySlices } from "./bent-plane.ts";
import type { Rect } from "./drawing-records.ts";
import { boundsUnder, paintAsOne } from "./effect-layer.ts";
import { boundsOf, cornersOf } from "./rect-bounds.ts";

/** Farther away a plane would come to its horizon, where it is endless. */
const LEAST_DEPTH = 0.05;

/** `box` is where the whole image lies on the plane. */
export function drawProjectedImage(
  context: Context2d,
  image: CanvasImageSource,
  box: Rect,
  projection: Projection,
): void {
  const steepness = Math.hypot(projection.g, projection.h);
  if (steepness === 0) {
    context.save();
    applyTransform(context, tangentAt(projection, { x: 0, y: 0 }));
    context.drawImage(image, box.x, box.y, box.w, box.h);
    context.restore();
    return;
  }
  const [cos, sin] = [projection.g / steepness, projection.h / steepness];
  const toPlane: Affine = { a: cos, b: sin, c: -sin, d: cos, e: 0, f: 0 };
  const fromPlane: Affine = { a: cos, b: -sin, c: sin, d: cos, e: 0, f: 0 };
  const { x, y, w, h } = boundsUnder(fromPlane, box);
  const from = Math.max(x, (LEAST_DEPTH - projection.i) / steepness);
  const width = x + w - from;
  if (!(width > 0 && h > 0)) return;
  const placeOf = (along: number, across: number): Point =>
    transformPoint(toPlane, { x: along, y: across });
  const bend = (along: number) =>
    multiply(tangentAt(projection, placeOf(along, y + h / 2)), toPlane);
  const seen = [from, from + width].flatMap((along) =>
    [y, y + h].flatMap((across) => projectPoint(projection, placeOf(along, across)) ?? []),
  );
  const paint = (slice: Context2d) => {
    applyTransform(slice, fromPlane);
    // Two slices may lay claim to a pixel between them.
    slice.globalCompositeOperation = "copy";
    slice.drawImage(image, box.x, box.y, box.w, box.h);
  };
  paintAsOne(context, boundsOf(seen), (layer) =>
    paintBySlices(layer, { bend, top: y, bottom: y + h }, from, width, paint),
  );
}

/** The bounds of a box as it is seen on any of the planes. */
export function projectedBounds(planes: readonly Projection[], box: Rect): Rect {
  return boundsOf(
    planes.flatMap((plane) =>
      cornersOf(box).flatMap((corner) => projectPoint(plane, corner) ?? []),
    ),
  );
}

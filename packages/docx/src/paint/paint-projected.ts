// Shadows that lie on the ground behind a shape. What casts them is painted once; where they
// grow smaller with the distance, it is laid down slice by slice.

import {
  type Affine,
  determinant,
  identity,
  multiply,
  type Point,
  transformPoint,
  translation,
} from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import { createSurface, releaseSurface } from "@orvane/core/canvas/surfaces";
import { type Bend, paintBySlices } from "@orvane/core/drawingml/bent-plane";
import type { Rect as Box } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder, paintAsOne } from "@orvane/core/drawingml/effect-layer";
import type { Projection } from "../anchors/drawing-command.ts";

const emuPerPoint = 12_700;
const largestCaster = 2048;
/** Farther away a shadow would come to the horizon, where it is endless. */
const leastDepth = 0.05;

/** `host` is the shape's frame, `ink` holds all that `paint` draws. */
export function paintProjected(
  context: Context2d,
  { linear, vanishing, absolutePerspective, origin, offset }: Projection,
  host: Box,
  ink: Box,
  paint: (context: Context2d) => void,
): void {
  const foot = { x: host.x + host.w * (0.5 + origin[0]), y: host.y + host.h * (0.5 + origin[1]) };
  const flat: Affine = {
    ...linear,
    e: offset.xPt + offset.xFraction * host.w,
    f: offset.yPt + offset.yFraction * host.h,
  };
  const unit = absolutePerspective
    ? { x: emuPerPoint, y: emuPerPoint }
    : { x: 1 / (host.w || 1), y: 1 / (host.h || 1) };
  const away = { x: vanishing[0] * unit.x, y: vanishing[1] * unit.y };
  const steepness = Math.hypot(away.x, away.y);
  if (steepness > 0) {
    const ground = { flat, foot, steepness, angle: Math.atan2(away.y, away.x) };
    paintVanishing(context, ground, ink, paint);
    return;
  }
  enter(context, multiply(translation(foot.x, foot.y), flat));
  context.translate(-foot.x, -foot.y);
  paint(context);
}

interface Ground {
  readonly flat: Affine;
  readonly foot: Point;
  /** How much smaller things get with each point of distance. */
  readonly steepness: number;
  /** In which direction. */
  readonly angle: number;
}

function paintVanishing(
  context: Context2d,
  { flat, foot, steepness, angle }: Ground,
  ink: Box,
  paint: (context: Context2d) => void,
): void {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // In a frame whose first axis leads away from the reader, what is as far away is as small.
  const fromPage = multiply(
    { a: cos, b: -sin, c: sin, d: cos, e: 0, f: 0 },
    translation(-foot.x, -foot.y),
  );
  const { x, y, w, h } = boundsUnder(fromPage, ink);
  const from = Math.max(x, (leastDepth - 1) / steepness);
  const width = x + w - from;
  if (!(width > 0 && h > 0)) return;
  const turned = multiply(flat, { a: cos, b: sin, c: -sin, d: cos, e: 0, f: 0 });
  const place = (along: number, across: number): Point => {
    const point = transformPoint(turned, { x: along, y: across });
    const depth = 1 + steepness * along;
    return { x: point.x / depth, y: point.y / depth };
  };
  const middle = y + h / 2;
  const bend: Bend = (along) => {
    const depth = 1 + steepness * along;
    const at = place(along, middle);
    const [a, b] = [(turned.a - steepness * at.x) / depth, (turned.b - steepness * at.y) / depth];
    const [c, d] = [turned.c / depth, turned.d / depth];
    const e = foot.x + at.x - a * along - c * middle;
    const f = foot.y + at.y - b * along - d * middle;
    return { a, b, c, d, e, f };
  };
  const corners = [from, from + width].flatMap((along) =>
    [y, y + h].map((across) => place(along, across)),
  );
  const [xs, ys] = [corners.map((one) => foot.x + one.x), corners.map((one) => foot.y + one.y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  const box = { x: left, y: top, w: Math.max(...xs) - left, h: Math.max(...ys) - top };
  const caster = paintCaster(context, ink, paint);
  if (!caster) return;
  paintAsOne(context, box, (layer) =>
    paintBySlices(
      layer,
      { bend, top: y, bottom: y + h },
      from,
      width,
      (slice) => {
        enter(slice, fromPage);
        slice.drawImage(caster.canvas, ink.x, ink.y, ink.w, ink.h);
      },
      true,
    ),
  );
  releaseSurface(caster);
}

/** As dense as the context is, within limits. */
function paintCaster(context: Context2d, { x, y, w, h }: Box, paint: (context: Context2d) => void) {
  const density = Math.min(
    Math.sqrt(Math.abs(determinant(currentTransform(context) ?? identity))),
    largestCaster / Math.max(w, h),
  );
  const surface = createSurface(Math.ceil(w * density), Math.ceil(h * density));
  if (!surface) return undefined;
  surface.context.scale(surface.canvas.width / w, surface.canvas.height / h);
  surface.context.translate(-x, -y);
  paint(surface.context);
  return surface;
}

function enter(context: Context2d, { a, b, c, d, e, f }: Affine): void {
  context.transform(a, b, c, d, e, f);
}

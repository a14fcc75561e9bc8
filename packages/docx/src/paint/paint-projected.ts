// Shadows that lie on the ground behind a shape. Where they grow smaller with the distance,
// what casts them is painted once and laid down as a picture.

import { determinant, identity, translation } from "@orvane/core/canvas/affine";
import { applyTransform, type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import { chain, flat, type Projection as PlaneProjection } from "@orvane/core/canvas/projection";
import { createSurface, releaseSurface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { drawProjectedImage } from "@orvane/core/drawingml/projected-image";
import type { Projection } from "../anchors/drawing-command.ts";

const LARGEST_CASTER = 2048;

/** `host` is the shape's frame, `ink` holds all that `paint` draws. */
export function paintProjected(
  context: Context2d,
  { linear, vanishing, absolutePerspective, origin, offset }: Projection,
  host: Rect,
  ink: Rect,
  paint: (context: Context2d) => void,
): void {
  const foot = { x: host.x + host.w * (0.5 + origin[0]), y: host.y + host.h * (0.5 + origin[1]) };
  const unit = absolutePerspective
    ? { x: EMU_PER_POINT, y: EMU_PER_POINT }
    : { x: 1 / (host.w || 1), y: 1 / (host.h || 1) };
  const cast: PlaneProjection = {
    ...linear,
    e: offset.xPt + offset.xFraction * host.w,
    f: offset.yPt + offset.yFraction * host.h,
    g: vanishing[0] * unit.x,
    h: vanishing[1] * unit.y,
    i: 1,
  };
  const projection = chain(
    { ...translation(foot.x, foot.y), ...flat },
    chain(cast, { ...translation(-foot.x, -foot.y), ...flat }),
  );
  if (cast.g === 0 && cast.h === 0) {
    applyTransform(context, projection);
    paint(context);
    return;
  }
  const caster = paintCaster(context, ink, paint);
  if (!caster) return;
  drawProjectedImage(context, caster.canvas, ink, projection);
  releaseSurface(caster);
}

/** The drawing is as dense as the context is, within limits. */
function paintCaster(
  context: Context2d,
  { x, y, w, h }: Rect,
  paint: (context: Context2d) => void,
) {
  const density = Math.min(
    Math.sqrt(Math.abs(determinant(currentTransform(context) ?? identity))),
    LARGEST_CASTER / Math.max(w, h),
  );
  const surface = createSurface(Math.ceil(w * density), Math.ceil(h * density));
  if (!surface) return undefined;
  surface.context.scale(surface.canvas.width / w, surface.canvas.height / h);
  surface.context.translate(-x, -y);
  paint(surface.context);
  return surface;
}

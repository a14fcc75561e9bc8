// Something that is painted out of sight, level and with a clear margin all around, for whoever
// wants to know its pixels.

import { createSurface, type Surface } from "../canvas/surfaces.ts";
import type { Rect } from "./drawing-records.ts";
import type { LayerPainter } from "./effect-layer.ts";

export interface FlatPicture extends Surface {
  /** Where the whole surface lies, in the units of the painter. */
  readonly box: Rect;
}

const MARGIN = 1;

/** Whoever paints much of this may have only so many pixels. */
interface Allowance {
  take(width: number, height: number): boolean;
}

/**
 * `density` is pixels to a unit. The caller releases the surface; there is none when the
 * platform refuses it, or no pixels are left.
 */
export function paintFlatPicture(
  { x, y, w, h }: Rect,
  density: number,
  paint: LayerPainter,
  allowance?: Allowance,
): FlatPicture | undefined {
  const width = Math.ceil(w * density) + 2 * MARGIN;
  const height = Math.ceil(h * density) + 2 * MARGIN;
  if (allowance?.take(width, height) === false) return undefined;
  const surface = createSurface(width, height, { willReadFrequently: true });
  if (!surface) return undefined;
  const box = {
    x: x - MARGIN / density,
    y: y - MARGIN / density,
    w: width / density,
    h: height / density,
  };
  const picture = { ...surface, box };
  paintOnPicture(picture, paint);
  return picture;
}

export function paintOnPicture({ canvas, context, box }: FlatPicture, paint: LayerPainter): void {
  context.save();
  context.scale(canvas.width / box.w, canvas.height / box.h);
  context.translate(-box.x, -box.y);
  paint(context);
  context.restore();
}

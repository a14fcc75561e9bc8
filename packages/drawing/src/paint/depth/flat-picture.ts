// A face as it is painted before light and camera change it, with a clear margin all around.

import { createSurface, type Surface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { LayerPainter } from "@orvane/core/drawingml/effect-layer";
import type { PixelAllowance } from "./pixel-allowance.ts";

export interface FlatPicture extends Surface {
  /** Where the whole surface lies, in the units of the painter. */
  readonly box: Rect;
}

const MARGIN = 1;

/**
 * `density` is pixels to a unit. The caller releases the surface; there is none when the
 * platform refuses it, or the slide has no pixels left.
 */
export function paintFlatPicture(
  { x, y, w, h }: Rect,
  density: number,
  allowance: PixelAllowance,
  paint: LayerPainter,
): FlatPicture | undefined {
  const width = Math.ceil(w * density) + 2 * MARGIN;
  const height = Math.ceil(h * density) + 2 * MARGIN;
  const surface =
    allowance.take(width, height) && createSurface(width, height, { willReadFrequently: true });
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

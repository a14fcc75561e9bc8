// Fills a rectangle with a picture, stretched or tiled. The picture is there already,
// or it is not painted.

import { type Context2d, clipToRect } from "../../../canvas/context-2d.ts";
import type { ImageFill, Rect } from "../../../drawingml/drawing-records.ts";
import { OoxmlError } from "../../../errors/coded-errors.ts";
import { paintPictureFill } from "../../../image/picture-fill.ts";
import { currentFillLookup } from "./fill-lookup.ts";
import { chartFillRenderedSize } from "./picture-keys.ts";

/** False leaves the rectangle to its ordinary fill. */
export function paintPictureFillRect(
  context: Context2d,
  fill: ImageFill,
  rect: Rect,
  scale: number,
  rotation = 0,
): boolean {
  const { x, y, w, h } = rect;
  const isValid = [x, y, w, h, scale, rotation].every(Number.isFinite) && w >= 0 && h >= 0;
  if (!isValid) throw new OoxmlError("unsupported-image-effect", "Invalid chart picture fill");
  if (w === 0 || h === 0) return false;
  const image = currentFillLookup()?.(fill, chartFillRenderedSize(fill, w / scale, h / scale));
  if (!image || (rotation !== 0 && fill.rotWithShape === undefined)) return false;

  const turn = { rotationDeg: rotation, flipH: false, flipV: false };
  const frame = { box: rect, unitsPerPoint: scale, turn };
  context.save();
  clipToRect(context, x, y, w, h);
  const isPainted = paintPictureFill(context, fill, image, frame);
  context.restore();
  return isPainted;
}

// Fills a rectangle with a picture, stretched or tiled. The picture is there already,
// or it is not painted.

import { rotationAbout } from "../../../canvas/affine.ts";
import type { Context2d } from "../../../canvas/context-2d.ts";
import type { ImageFill, Rect } from "../../../drawingml/drawing-records.ts";
import { OoxmlError } from "../../../errors/coded-errors.ts";
import type { DrawableImage } from "../../../image/content-frame.ts";
import { drawCroppedImage } from "../../../image/draw-cropped-image.ts";
import { paintPictureTiles, tilePadding } from "../../../image/paint-picture-tiles.ts";
import { planPictureTiles } from "../../../image/picture-tiles.ts";
import { clamp } from "../chart-units.ts";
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

  context.save();
  context.beginPath();
  context.rect(x, y, w, h);
  context.clip();
  if (fill.rotWithShape === false && rotation !== 0) {
    const { a, b, c, d, e, f } = rotationAbout(
      { x: x + w / 2, y: y + h / 2 },
      (-rotation * Math.PI) / 180,
    );
    context.transform(a, b, c, d, e, f);
  }
  context.globalAlpha *= clamp(fill.alpha ?? 1, 0, 1);
  const isPainted = fill.tile
    ? tilePicture(context, fill, image, rect, scale)
    : stretchPicture(context, fill, image, rect);
  context.restore();
  return isPainted;
}

function stretchPicture(
  context: Context2d,
  { fillRect: { l = 0, t = 0, r = 0, b = 0 } = {}, srcRect }: ImageFill,
  image: DrawableImage,
  { x, y, w, h }: Rect,
): boolean {
  const [width, height] = [w * (1 - l - r), h * (1 - t - b)];
  if (!(width > 0 && height > 0)) return false;
  drawCroppedImage(context, image, srcRect, x + l * w, y + t * h, width, height);
  return true;
}

function tilePicture(
  context: Context2d,
  fill: ImageFill,
  image: DrawableImage,
  { x, y, w, h }: Rect,
  scale: number,
): boolean {
  const box = { width: w, height: h };
  const padding = tilePadding(image, fill.srcRect);
  const tiles = planPictureTiles(fill, image, box, scale, undefined, padding);
  return tiles !== undefined && paintPictureTiles(context, image, fill.srcRect, tiles, x, y);
}

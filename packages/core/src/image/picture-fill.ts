// Fills a box with a picture, stretched over it or repeated. A picture that stays upright
// in a turned box reaches beyond it, so the caller cuts off what lies outside.

import { rotationAbout } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import type { ImageFill, Rect } from "../drawingml/drawing-records.ts";
import { centreOf, insetRect, turnedBounds } from "../drawingml/rect-bounds.ts";
import type { ShapeTransform } from "../drawingml/shape-geometry.ts";
import { radians } from "../radians.ts";
import { contentFrameOf, type DrawableImage } from "./content-frame.ts";
import { drawCroppedImage } from "./draw-cropped-image.ts";
import type { Size } from "./image-limits.ts";
import { paintPictureTiles } from "./paint-picture-tiles.ts";
import { planPictureTiles } from "./picture-tiles.ts";

export interface PictureFillFrame {
  readonly box: Rect;
  /** So many units of the context make a point. */
  readonly unitsPerPoint: number;
  /** The context is turned like this, together with the shape that is filled. */
  readonly turn?: ShapeTransform | undefined;
  /** The picture's pixels, where its bitmap has fewer or more. */
  readonly ownSize?: Size | undefined;
}

/** False when nothing of the picture lies in the box. */
export function paintPictureFill(
  context: Context2d,
  fill: ImageFill,
  image: DrawableImage,
  frame: PictureFillFrame,
): boolean {
  const { box, turn } = frame;
  const turnBack = fill.rotWithShape === false && turn ? turnBackOf(turn) : 0;
  context.save();
  context.globalAlpha *= Math.min(1, Math.max(0, fill.alpha ?? 1));
  if (turnBack !== 0) {
    const centre = centreOf(box);
    const { a, b, c, d, e, f } = rotationAbout(centre, radians(-turnBack));
    context.transform(a, b, c, d, e, f);
  }
  const covered = turnedBounds(box, turnBack);
  const isPainted = fill.tile
    ? tilePicture(context, fill, image, frame, covered)
    : stretchPicture(context, fill, image, covered);
  context.restore();
  return isPainted;
}

/** Degrees. In a mirrored shape a turn back runs the other way. */
function turnBackOf({ rotationDeg, flipH, flipV }: ShapeTransform): number {
  return flipH === flipV ? rotationDeg : -rotationDeg;
}

function stretchPicture(
  context: Context2d,
  { fillRect, srcRect }: ImageFill,
  image: DrawableImage,
  box: Rect,
): boolean {
  const { x, y, w, h } = insetRect(box, fillRect);
  if (!(w > 0 && h > 0)) return false;
  drawCroppedImage(context, image, srcRect, x, y, w, h);
  return true;
}

function tilePicture(
  context: Context2d,
  fill: ImageFill,
  image: DrawableImage,
  { box, unitsPerPoint, ownSize = contentFrameOf(image) ?? image }: PictureFillFrame,
  covered: Rect,
): boolean {
  const { x, y, w, h } = box;
  const tiles = planPictureTiles(fill, ownSize, { width: w, height: h }, unitsPerPoint, {
    ...covered,
    x: covered.x - x,
    y: covered.y - y,
  });
  return tiles !== undefined && paintPictureTiles(context, image, fill.srcRect, tiles, x, y);
}

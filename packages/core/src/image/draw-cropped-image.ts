// Draws a decoded picture into a rectangle as its document crops, turns and
// mirrors it. What effects added around the picture falls outside the rectangle.

import type { Context2d } from "../canvas/context-2d.ts";
import type { Crop } from "../drawingml/drawing-records.ts";
import { OoxmlError } from "../errors/coded-errors.ts";
import { radians } from "../radians.ts";
import { type ContentFrame, contentFrameOf, type DrawableImage } from "./content-frame.ts";
import type { Size } from "./image-limits.ts";
import { resolveSourceCrop, type SourceCrop } from "./source-crop.ts";

/** How the shape that shows a picture lies on the page; it turns about the rectangle's centre. */
export interface HostTransform {
  /** Degrees, clockwise. */
  readonly rotation?: number;
  readonly flipH?: boolean;
  readonly flipV?: boolean;
  /** Comes on top of the context's own. */
  readonly alpha?: number;
}

export interface ImagePaintOptions {
  readonly transform?: HostTransform;
}

export function drawCroppedImage(
  context: Context2d,
  image: DrawableImage,
  srcRect: Crop | undefined,
  x: number,
  y: number,
  width: number,
  height: number,
  { transform }: ImagePaintOptions = {},
): void {
  const frame = contentFrameOf(image);
  const content = frame ?? { x: 0, y: 0, width: image.width, height: image.height };
  const crop = resolveSourceCrop(srcRect);
  const visible = crop ?? wholeBitmap(image, content);
  const source = {
    x: content.x + visible.sourceX * content.width,
    y: content.y + visible.sourceY * content.height,
    width: visible.sourceWidth * content.width,
    height: visible.sourceHeight * content.height,
  };
  const target = {
    x: x + visible.dxFraction * width,
    y: y + visible.dyFraction * height,
    width: visible.dwFraction * width,
    height: visible.dhFraction * height,
  };
  if (frame) {
    checkFinite(source, "Unrepresentable image effect crop");
    checkFinite(target, "Unrepresentable image effect paint projection");
  }
  if (!(source.width > 0 && source.height > 0)) return;

  context.save();
  if (transform) applyHostTransform(context, transform, x + width / 2, y + height / 2);
  // The smoother way, for pictures shown much smaller than they are, would mix in what
  // the crop hides.
  context.imageSmoothingQuality = crop ? "low" : "medium";
  context.drawImage(
    image,
    source.x,
    source.y,
    source.width,
    source.height,
    target.x,
    target.y,
    target.width,
    target.height,
  );
  context.restore();
}

/** If there is no crop, what lies around the picture shows around its rectangle. */
function wholeBitmap(image: Size, content: ContentFrame): SourceCrop {
  const [x, y] = [-content.x / content.width, -content.y / content.height];
  const [width, height] = [image.width / content.width, image.height / content.height];
  return {
    sourceX: x,
    sourceY: y,
    sourceWidth: width,
    sourceHeight: height,
    dxFraction: x,
    dyFraction: y,
    dwFraction: width,
    dhFraction: height,
  };
}

export function applyHostTransform(
  context: Context2d,
  { rotation = 0, flipH = false, flipV = false, alpha = 1 }: HostTransform,
  centerX: number,
  centerY: number,
): void {
  context.globalAlpha *= alpha;
  if (rotation === 0 && !flipH && !flipV) return;
  context.translate(centerX, centerY);
  context.rotate(radians(rotation));
  context.scale(flipH ? -1 : 1, flipV ? -1 : 1);
  context.translate(-centerX, -centerY);
}

function checkFinite(rectangle: Readonly<Record<string, number>>, message: string): void {
  if (!Object.values(rectangle).every(Number.isFinite)) {
    throw new OoxmlError("unsupported-image-effect", message);
  }
}

// Decodes a picture at the size at which a page shows it. Vector drawings are preferred to
// the pixels that stand beside them.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import { isImageLimitOrEffectError } from "@orvane/core/errors/coded-errors";
import type { FindFaceNames } from "@orvane/core/fonts/face-names";
import { acquireDecodedImage, probeImageHeader } from "@orvane/core/image/acquire-image";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { drawCroppedImage } from "@orvane/core/image/draw-cropped-image";
import { acquirePictureImage } from "@orvane/core/image/effect-image";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import {
  effectFrameSize,
  hasSvgAlternative,
  imageTargetSize,
  pictureDecodeSize,
} from "@orvane/core/image/image-targets";
import { pictureChange } from "@orvane/core/image/picture-change";
import { paintPictureFill } from "@orvane/core/image/picture-fill";
import { svgMimeType } from "@orvane/core/image/svg-picture";
import type { PaintResource } from "../layout/paint-resources.ts";
import type { Rect } from "../text/rects.ts";
import { placeBrush } from "./place-brush.ts";

export type PictureResource = Exclude<PaintResource, { kind: "chart" | "math" }>;

export interface PictureLoader {
  readonly fetchImage: ImageLoader;
  readonly tiff?: TiffCodec;
  readonly faceNames?: FindFaceNames;
}

export async function preparePicture(
  resource: PictureResource,
  shown: Rect,
  pixelsPerPt: number,
  loader: PictureLoader,
): Promise<(rect: Rect, context: Context2d, turn?: ShapeTransform) => void> {
  const image = await decode(resource, shown, pixelsPerPt, loader);
  if (!image) return () => {};
  if (resource.kind === "fill") {
    const { picture } = resource;
    const { imagePath, mimeType } = picture;
    // The size and resolution of the file decide how large a tile is.
    const header =
      picture.tile || picture.vml
        ? await probeImageHeader(imagePath, mimeType, loader.fetchImage)
        : undefined;
    const dpi = picture.dpi || header?.resolution?.dpiX;
    const authored = dpi ? { ...picture, dpi } : picture;
    return ({ xPt: x, yPt: y, widthPt: w, heightPt: h }, context, turn) => {
      const rotation = turn && (turn.flipH === turn.flipV ? turn.rotationDeg : -turn.rotationDeg);
      const fill = placeBrush(authored, { w, h }, header?.dimensions ?? image);
      paintPictureFill(context, fill, image, {
        box: { x, y, w, h },
        unitsPerPoint: 1,
        turnBack: picture.rotWithShape === false ? rotation : 0,
        ownSize: header?.dimensions,
      });
    };
  }
  const picture = resource.kind === "image" ? resource.picture : undefined;
  const { srcRect, alpha = 1, rotation = 0, flipH = false, flipV = false } = picture ?? {};
  return ({ xPt, yPt, widthPt, heightPt }, context, turn) =>
    drawCroppedImage(context, image, srcRect, xPt, yPt, widthPt, heightPt, {
      transform: turn
        ? { rotation: turn.rotationDeg, flipH: turn.flipH, flipV: turn.flipV, alpha }
        : { rotation, flipH, flipV, alpha },
    });
}

async function decode(
  resource: PictureResource,
  { widthPt, heightPt }: Rect,
  pixelsPerPt: number,
  { fetchImage, tiff, faceNames }: PictureLoader,
): Promise<ImageBitmap | undefined> {
  const { imagePath, mimeType } = resource.kind === "bullet" ? resource : resource.picture;
  const picture = resource.kind === "bullet" ? undefined : resource.picture;
  const isTiled = resource.kind === "fill" && resource.picture.tile !== undefined;
  const { srcRect, svgImagePath } = picture ?? {};
  const host = resource.kind === "image" ? resource.picture : {};
  const change = picture && pictureChange(picture, host);
  const target = isTiled
    ? undefined
    : imageTargetSize(widthPt * pixelsPerPt, heightPt * pixelsPerPt, srcRect);
  const options = { ...target, faceNames, ...(tiff && { tiff }) };
  if (svgImagePath && !change && hasSvgAlternative({ svgImagePath, ...(srcRect && { srcRect }) })) {
    try {
      const image = await acquireDecodedImage(svgImagePath, svgMimeType, fetchImage, options);
      if (image) return image;
    } catch (error) {
      if (isImageLimitOrEffectError(error)) throw error;
    }
  }
  // Effects are measured on the whole picture, with what the crop hides.
  const whole = effectFrameSize(widthPt, heightPt, srcRect);
  const size = change
    ? { widthPt: whole.width, heightPt: whole.height }
    : pictureDecodeSize(mimeType, srcRect, widthPt, heightPt);
  return (
    size && acquirePictureImage(imagePath, mimeType, change, fetchImage, { ...options, ...size })
  );
}

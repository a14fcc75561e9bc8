// Decodes a picture at the size at which a page shows it. Vector drawings are preferred to
// the pixels that stand beside them.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { PicturePainter } from "@orvane/core/drawingml/draw-shape";
import type { ImageFill } from "@orvane/core/drawingml/drawing-records";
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
import { type PictureHost, pictureChange } from "@orvane/core/image/picture-change";
import { paintPictureFill } from "@orvane/core/image/picture-fill";
import { svgMimeType } from "@orvane/core/image/svg-picture";
import type { ImageRun } from "@orvane/core/models/word-drawings";
import type { Rect } from "../text/rects.ts";
import { placeBrush } from "./place-brush.ts";

export interface PictureLoader {
  readonly fetchImage: ImageLoader;
  readonly tiff?: TiffCodec;
  readonly faceNames?: FindFaceNames;
}

/** Nothing for a picture without content. */
export async function preparePictureFill(
  fill: ImageFill,
  shown: Rect,
  pixelsPerPt: number,
  loader: PictureLoader,
): Promise<PicturePainter | undefined> {
  const { imagePath, mimeType, tile, vml } = fill;
  // A tile is decoded without a density, because `shown` is the area that it repeats over and not
  // the size of one tile.
  const image = await decode(fill, {}, shown, tile ? undefined : pixelsPerPt, loader);
  if (!image) return undefined;
  // The size and resolution of the file decide how large a tile is.
  const header =
    tile || vml ? await probeImageHeader(imagePath, mimeType, loader.fetchImage) : undefined;
  // A resolution of 0 counts as none stated, and that of the file is taken instead.
  const dpi = fill.dpi || header?.resolution?.dpiX;
  const authored = dpi ? { ...fill, dpi } : fill;
  return (context, box, turn) => {
    // The size in the file's header goes before that of the decoded image, which may have been
    // scaled for the page: a picture 2000 pixels wide and decoded at 500 would otherwise be laid
    // out at a quarter of its size. The brush is placed anew at each painting, since it depends on
    // the box.
    const placed = placeBrush(authored, box, header?.dimensions ?? image);
    const ownSize = header?.dimensions;
    paintPictureFill(context, placed, image, { box, unitsPerPoint: 1, turn, ownSize });
  };
}

/**
 * Unlike a fill, a picture without content still gets a painter, one that draws nothing, so the
 * caller need not ask. A `turn` given at painting replaces the picture's own rotation and flips
 * and is not added to them; the opacity is kept either way.
 */
export async function preparePicture(
  picture: Pick<ImageRun, "imagePath" | "mimeType"> & Partial<ImageRun>,
  shown: Rect,
  pixelsPerPt: number,
  loader: PictureLoader,
): Promise<(rect: Rect, context: Context2d, turn?: ShapeTransform) => void> {
  // The picture is passed twice, as what is decoded and as the host whose properties may call for
  // a change of its pixels.
  const image = await decode(picture, picture, shown, pixelsPerPt, loader);
  if (!image) return () => {};
  const { srcRect, alpha = 1, rotation = 0, flipH = false, flipV = false } = picture;
  return ({ xPt, yPt, widthPt, heightPt }, context, turn) =>
    drawCroppedImage(context, image, srcRect, xPt, yPt, widthPt, heightPt, {
      transform: turn
        ? { rotation: turn.rotationDeg, flipH: turn.flipH, flipV: turn.flipV, alpha }
        : { rotation, flipH, flipV, alpha },
    });
}

/** Without `pixelsPerPt` as large as the file has it. */
async function decode(
  picture: Pick<ImageFill, "imagePath" | "mimeType"> & Partial<ImageFill | ImageRun>,
  host: PictureHost,
  { widthPt, heightPt }: Rect,
  pixelsPerPt: number | undefined,
  { fetchImage, tiff, faceNames }: PictureLoader,
): Promise<ImageBitmap | undefined> {
  const { imagePath, mimeType, srcRect, svgImagePath } = picture;
  const change = pictureChange(picture, host);
  // Without a density there is no target, and spreading it below adds nothing.
  const target =
    pixelsPerPt && imageTargetSize(widthPt * pixelsPerPt, heightPt * pixelsPerPt, srcRect);
  const options = { ...target, faceNames, ...(tiff && { tiff }) };
  // The vector drawing is used only when no pixels have to be changed, as this way of decoding is
  // not handed the change.
  if (svgImagePath && !change && hasSvgAlternative({ svgImagePath, ...(srcRect && { srcRect }) })) {
    try {
      const image = await acquireDecodedImage(svgImagePath, svgMimeType, fetchImage, options);
      if (image) return image;
    } catch (error) {
      // A drawing that fails or comes back empty gives way to the pixels beside it. Errors about
      // limits or effects are passed on, so that the fallback does not hide them.
      if (isImageLimitOrEffectError(error)) throw error;
    }
  }
  // Effects are measured on the whole picture, with what the crop hides.
  const whole = effectFrameSize(widthPt, heightPt, srcRect);
  const size = change
    ? { widthPt: whole.width, heightPt: whole.height }
    : pictureDecodeSize(mimeType, srcRect, widthPt, heightPt);
  // Where no size comes out, nothing is fetched and the caller gets undefined, as for a picture
  // without content.
  return (
    size && acquirePictureImage(imagePath, mimeType, change, fetchImage, { ...options, ...size })
  );
}

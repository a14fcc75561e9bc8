// Turns the bytes of a picture into a bitmap. The header has told its size before:
// nothing is decoded that would break the limits.

import {
  isOoxmlDecodedImageLimitError,
  isTiffDecodeError,
  TiffDecodeError,
} from "../errors/coded-errors.ts";
import { reducePicture } from "./effects/apply-effects.ts";
import { type ImageHeader, readImageHeader } from "./image-headers.ts";
import { checkRetainedSize, checkSourceSize, retainedPixelLimit } from "./image-limits.ts";
import { type DecodeTarget, retainedSize } from "./image-targets.ts";
import { type MetafileOptions, playMetafile } from "./metafile-picture.ts";
import { openPart } from "./part-reader.ts";
import { ImageFormatUnavailableError } from "./unavailable-picture.ts";

/**
 * Metafiles get these options whole, while a TIFF codec is handed only the target and the resolved
 * pixel limit.
 */
export interface DecodeOptions extends MetafileOptions, Partial<DecodeTarget> {
  readonly tiff?: TiffCodec;
  /** Lowers the limit of the engine. */
  readonly maxRetainedPixels?: number;
}

/** TIFF pictures are unavailable if there is no codec for them. */
export interface TiffCodec {
  /**
   * Undefined counts as a failure. Limit errors and TIFF decode errors reach the caller unchanged;
   * others are wrapped.
   */
  render(
    part: Uint8Array,
    options: Partial<DecodeTarget> & { readonly maxRetainedPixels: number },
  ): Promise<ImageBitmap | undefined>;
}

/**
 * A header that the caller has read already saves reading it again. Sizes are checked as early as
 * they are known, and the finished bitmap once more.
 */
export async function decodeImageBlob(
  part: Blob,
  options: DecodeOptions = {},
  header?: ImageHeader,
): Promise<ImageBitmap | undefined> {
  const { format, dimensions } = header ?? (await readImageHeader(openPart(part)));
  const pixelLimit = retainedPixelLimit(options.maxRetainedPixels);
  // Missing dimensions are no failure yet, as metafiles are played without them; other formats
  // fail further down.
  if (dimensions) checkSourceSize(dimensions);
  if (format === "wmf" || format === "emf") {
    return closeBeyondLimit(await playMetafile(format, part, options), pixelLimit);
  }
  // Where the header tells no format, the blob's type decides, so that a TIFF without a codec is
  // reported as unavailable and not as unreadable.
  const isTiff = format ? format === "tiff" : /^image\/tiff?$/i.test(part.type);
  if (isTiff && !options.tiff) throw new ImageFormatUnavailableError("tiff");
  if (!format || !dimensions) throw new Error("The picture's format or size cannot be read");
  const kept = retainedSize(dimensions, options, pixelLimit);
  // Fails before any pixels are decoded.
  checkRetainedSize(kept, pixelLimit);
  const bitmap =
    options.tiff && isTiff
      ? await decodeTiff(part, options.tiff, options, pixelLimit)
      : await reducePicture({ picture: part, ...dimensions }, kept);
  // The codec chooses its own output size, so the check of the planned size doesn't cover it.
  return closeBeyondLimit(bitmap, pixelLimit);
}

async function decodeTiff(
  part: Blob,
  codec: TiffCodec,
  { targetWidthPx, targetHeightPx }: DecodeOptions,
  maxRetainedPixels: number,
): Promise<ImageBitmap> {
  const message = "TIFF codec failed to decode the image";
  const bytes = new Uint8Array(await part.arrayBuffer());
  // Both sides or neither: a width of 200 without a height gives no target at all.
  const target = targetWidthPx && targetHeightPx ? { targetWidthPx, targetHeightPx } : {};
  let bitmap: ImageBitmap | undefined;
  try {
    bitmap = await codec.render(bytes, { ...target, maxRetainedPixels });
  } catch (error) {
    // These errors tell callers what went wrong, which a wrapper would hide.
    if (isOoxmlDecodedImageLimitError(error) || isTiffDecodeError(error)) throw error;
    throw new TiffDecodeError(message, { cause: error });
  }
  if (!bitmap) throw new TiffDecodeError(message);
  return bitmap;
}

/** A bitmap beyond the limits is not handed out. */
export function closeBeyondLimit<Bitmap extends ImageBitmap | undefined>(
  bitmap: Bitmap,
  pixelLimit: number,
): Bitmap {
  try {
    if (bitmap) checkRetainedSize(bitmap, pixelLimit);
    return bitmap;
  } catch (error) {
    // Nobody else gets this bitmap, so its memory must be freed here before the error goes on.
    bitmap?.close();
    throw error;
  }
}

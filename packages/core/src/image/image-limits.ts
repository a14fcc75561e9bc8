// How large pictures may be. The limits are fixed: no option of a viewer scales them.

import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** One bitmap that is kept has at most so many pixels: 128 MiB. */
export const MAX_RETAINED_PIXELS = 2 ** 25;
export const MAX_IMAGE_SIDE = 32_767;
/**
 * A picture in its file may have more, and is then kept at a reduced size: a scan of the largest
 * sheet that office machines take, with 600 dots to an inch. All of it is in the memory before:
 * half as many pixels more would end the viewer of their document.
 */
const MAX_SOURCE_PIXELS = 72_000_000;

/** A caller may only lower the limit. */
export function retainedPixelLimit(wanted?: number): number {
  return wanted !== undefined && Number.isSafeInteger(wanted) && wanted > 0
    ? Math.min(wanted, MAX_RETAINED_PIXELS)
    : MAX_RETAINED_PIXELS;
}

/** While it is decoded, all of it is in the memory. */
export function checkSourceSize({ width, height }: Size, pixelLimit = MAX_SOURCE_PIXELS): void {
  if (width * height > pixelLimit) {
    throw new OoxmlDecodedImageLimitError("image-pixels", pixelLimit, width * height);
  }
}

export function checkSides({ width, height }: Size): void {
  const side = Math.max(width, height);
  if (side > MAX_IMAGE_SIDE) {
    throw new OoxmlDecodedImageLimitError("image-dimension", MAX_IMAGE_SIDE, side);
  }
}

export function checkRetainedSize(size: Size, pixelLimit = MAX_RETAINED_PIXELS): void {
  checkSides(size);
  checkSourceSize(size, pixelLimit);
}

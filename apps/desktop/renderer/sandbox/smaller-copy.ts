// Pictures that are larger than their place. Browsers would hold all of each in the memory.

import { createSurface } from "@orvane/core/canvas/surfaces";
import { readImageHeader } from "@orvane/core/image/image-headers";
import { checkSourceSize, MAX_IMAGE_SIDE } from "@orvane/core/image/image-limits";
import { fitWithinLimits, resizing } from "@orvane/core/image/image-targets";
import { openPart } from "@orvane/core/image/part-reader";

/** Enough to fill a screen. */
const KEPT_PIXELS = 2 ** 22;
/** While it is made smaller, all of it is in the memory: at most a gigabyte. */
const SOURCE_PIXELS = 2 ** 28;

interface SmallerPicture {
  readonly canvas: OffscreenCanvas;
  /** Photos have no clear parts, and are written ten times as fast like this. */
  readonly type: "image/jpeg" | "image/webp";
}

/** Fails for what is no picture. One that moves is still from then on. */
export async function smallerPicture(
  file: Blob,
  mostWidth = MAX_IMAGE_SIDE,
): Promise<SmallerPicture> {
  const { dimensions, format } = await readImageHeader(openPart(file));
  if (!dimensions) throw new Error("This is no picture");
  checkSourceSize(dimensions, SOURCE_PIXELS);
  const { width, height } = dimensions;
  const scale = Math.min(1, mostWidth / width);
  const kept = fitWithinLimits({ width: width * scale, height: height * scale }, KEPT_PIXELS);
  const picture = await createImageBitmap(file, resizing(dimensions, kept));
  const surface = createSurface(kept.width, kept.height, { willReadFrequently: true });
  // Handed over without being drawn, a photo would lie on its side again.
  surface?.context.drawImage(picture, 0, 0);
  picture.close();
  if (!surface) throw new Error("There is no surface to draw a picture on");
  return { canvas: surface.canvas, type: format === "jpeg" ? "image/jpeg" : "image/webp" };
}

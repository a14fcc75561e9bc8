// Photographs are larger than models can be told. They see a smaller copy; people keep the
// original.

import { createJimp } from "@jimp/core";
import bmp from "@jimp/js-bmp";
import gif from "@jimp/js-gif";
import jpeg from "@jimp/js-jpeg";
import png from "@jimp/js-png";
import tiff from "@jimp/js-tiff";
import { methods as resize } from "@jimp/plugin-resize";
import { imageHeaderOf } from "@orvane/core/image/image-headers";
import { checkSourceSize } from "@orvane/core/image/image-limits";

/** Models look at no more dots than these. */
const LONGEST_SIDE = 2000;
const QUALITY = 82;
/** More than any camera's. While a picture is made smaller, all of it is in the memory. */
const MOST_PIXELS = 2 ** 27;

const Picture = createJimp({ formats: [bmp, gif, jpeg, png, tiff], plugins: [resize] });

/** A JPEG that stands upright, however the camera was held. */
export async function smallerPicture(bytes: Uint8Array): Promise<Uint8Array> {
  const { dimensions } = imageHeaderOf(bytes);
  if (dimensions) checkSourceSize(dimensions, MOST_PIXELS);
  const picture = await Picture.fromBuffer(Buffer.from(bytes));
  if (Math.max(picture.width, picture.height) > LONGEST_SIDE)
    picture.scaleToFit({ w: LONGEST_SIDE, h: LONGEST_SIDE });
  return picture.getBuffer("image/jpeg", { quality: QUALITY });
}

// Reads TIFF pictures, which browsers cannot. What does is fetched when a document has one.

import type { TiffCodec } from "./decode-image.ts";
import { fitWithinLimits } from "./image-targets.ts";

export const tiffCodec: TiffCodec = {
  async render(part, { targetWidthPx, targetHeightPx, maxRetainedPixels }) {
    const { decode, decodeImage, toRGBA8 } = await import("utif2");
    const file = part.slice().buffer;
    const [picture] = decode(file);
    if (!picture) return undefined;
    decodeImage(file, picture);
    const { width, height } = picture;
    const pixels = new ImageData(new Uint8ClampedArray(toRGBA8(picture)), width, height);
    const size = fitWithinLimits(
      { width: targetWidthPx ?? width, height: targetHeightPx ?? height },
      maxRetainedPixels,
    );
    return createImageBitmap(pixels, {
      resizeWidth: size.width,
      resizeHeight: size.height,
      resizeQuality: "high",
    });
  },
};

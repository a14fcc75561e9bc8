// SVG pictures. They are drawn through an image element, where they can neither run
// scripts nor load anything, and never become part of the page; always at the size
// at which they are shown, never at the one that they claim.

import { createSurface } from "../canvas/surfaces.ts";
import { type DecodeTarget, fitWithinLimits } from "./image-targets.ts";

export type SvgDecoder = (
  part: Blob,
  target: Partial<DecodeTarget> & { readonly maxRetainedPixels?: number },
) => Promise<ImageBitmap>;

export const svgMimeType = "image/svg+xml";

export function isSvgType(mimeType: string): boolean {
  return mimeType.toLowerCase() === svgMimeType;
}

/** The decoder needs a page: there are no image elements in workers. */
export const defaultSvgDecoder: SvgDecoder = async (
  part,
  { targetWidthPx = 0, targetHeightPx = 0, maxRetainedPixels },
) => {
  const address = URL.createObjectURL(new Blob([part], { type: svgMimeType }));
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    const { naturalWidth, naturalHeight } = image;
    if (!naturalWidth || !naturalHeight) throw new Error("The SVG picture has no size");
    // Large enough both ways, in the picture's own proportions.
    const scale = Math.max(targetWidthPx / naturalWidth, targetHeightPx / naturalHeight) || 1;
    const { width, height } = fitWithinLimits(
      { width: naturalWidth * scale, height: naturalHeight * scale },
      maxRetainedPixels,
    );
    const surface = createSurface(width, height);
    if (!surface) throw new Error("There is no surface to draw an SVG picture on");
    surface.context.drawImage(image, 0, 0, width, height);
    return surface.canvas.transferToImageBitmap();
  } finally {
    URL.revokeObjectURL(address);
  }
};

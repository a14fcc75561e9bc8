// What is common to whoever meets SVG pictures, and whoever draws them.

import type { DecodeTarget } from "./image-targets.ts";

export type SvgDecoder = (
  part: Blob,
  target: Partial<DecodeTarget> & { readonly maxRetainedPixels?: number },
) => Promise<ImageBitmap>;

export const svgMimeType = "image/svg+xml";

export function isSvgType(mimeType: string): boolean {
  return mimeType.toLowerCase() === svgMimeType;
}

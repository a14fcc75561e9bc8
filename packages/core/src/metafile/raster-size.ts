// Metafiles are played once, at twice the resolution of their frame in points, so
// that they stay sharp when the page is enlarged a little.

import type { Size } from "../image/image-limits.ts";

const PIXELS_PER_POINT = 2;
const USUAL_SIDE_PT = 300;
const LONGEST_SIDE_PX = 2000;

/** A side of the frame that is not known is 0. */
export function metafileRasterSize(widthPt: number, heightPt: number): Size {
  return { width: rasterSide(widthPt), height: rasterSide(heightPt) };
}

function rasterSide(sidePt: number): number {
  const pixels = Math.round((sidePt > 0 ? sidePt : USUAL_SIDE_PT) * PIXELS_PER_POINT);
  return Math.min(Math.max(pixels, 1), LONGEST_SIDE_PX);
}

import type { Size } from "../image/image-limits.ts";

/** 100 MB. Three or four such canvases are on the page at once. */
const mostPixels = 25_000_000;
/** Browsers refuse canvases that are much larger. */
const longestSide = 16_384;

/** The device pixels for a size in CSS pixels; fewer where the zoom would fill the memory. */
export function canvasSize({ width, height }: Size, dpr: number): Size {
  const area = width * height * dpr * dpr;
  const shrink = Math.min(
    1,
    longestSide / (Math.max(width, height) * dpr),
    Math.sqrt(mostPixels / area),
  );
  const pixels = (length: number) => Math.max(1, Math.round(length * dpr * shrink));
  return { width: pixels(width), height: pixels(height) };
}

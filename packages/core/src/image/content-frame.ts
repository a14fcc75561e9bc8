// Effects such as a shadow make a picture's bitmap larger than the picture. The
// content frame tells where in the bitmap the picture itself is, in pixels.

import type { Size } from "./image-limits.ts";

export type DrawableImage = ImageBitmap | OffscreenCanvas | HTMLCanvasElement;

export interface ContentFrame extends Size {
  readonly x: number;
  readonly y: number;
}

const frames = new WeakMap<Size, ContentFrame>();

export function setContentFrame(image: Size, frame: ContentFrame): void {
  frames.set(image, frame);
}

/** Undefined when the picture fills its bitmap. */
export function contentFrameOf(image: Size): ContentFrame | undefined {
  return frames.get(image);
}

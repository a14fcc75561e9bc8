// Draws a decoded bitmap between two corners of the canvas. Corners that stand the
// other way round mirror it. Large pictures come in strips that touch each other, so
// the corners go to whole pixels: else a seam would show between the strips. Icons come as
// a mask and a picture, which mix with what is below; where nothing is, it counts as white.

import type { Point } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { createSurface, releaseSurface } from "../canvas/surfaces.ts";
import type { DeviceBitmap } from "./device-bitmap.ts";
import { bitmapMix } from "./mix.ts";

/** Lengths are pixels of the bitmap, from its upper left corner. */
export interface BitmapPart {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface BitmapPlace {
  readonly from: Point;
  readonly to: Point;
  /** The whole bitmap counts where it does not hold this part. */
  readonly part?: BitmapPart | undefined;
  readonly operation?: number | undefined;
  readonly opacity?: number | undefined;
}

/** Whether it could be drawn. */
export function paintDeviceBitmap(
  context: Context2d,
  { width, height, data }: DeviceBitmap,
  { from, to, part, operation, opacity = 1 }: BitmapPlace,
): boolean {
  // Operations without a counterpart replace what is below.
  const { composite, inverts } = (operation !== undefined && bitmapMix(operation)) || {};
  const pixels = inverts ? data.map((value, at) => (at % 4 === 3 ? value : 255 - value)) : data;
  const neutral = composite === "multiply" ? 255 : 0;
  if (composite && pixels.every((value, at) => at % 4 === 3 || value === neutral)) return true;
  const across = span(from.x, to.x);
  const down = span(from.y, to.y);
  if (!across || !down) return false;
  const isInside =
    part &&
    Math.min(part.left, part.top) >= 0 &&
    Math.min(part.width, part.height) > 0 &&
    part.left + part.width <= width &&
    part.top + part.height <= height;
  const shown = isInside ? part : { left: 0, top: 0, width, height };
  const surface = createSurface(shown.width, shown.height);
  if (!surface) return false;
  surface.context.putImageData(new ImageData(pixels, width, height), -shown.left, -shown.top);
  context.save();
  context.translate(across.start, down.start);
  context.scale(across.direction, down.direction);
  context.imageSmoothingQuality = "medium";
  context.globalAlpha = opacity;
  if (composite) {
    context.globalCompositeOperation = "destination-over";
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, across.length, down.length);
    context.globalCompositeOperation = composite;
  }
  context.drawImage(surface.canvas, 0, 0, across.length, down.length);
  context.restore();
  releaseSurface(surface);
  return true;
}

function span(from: number, to: number) {
  if (!Number.isFinite(from) || !Number.isFinite(to) || from === to) return undefined;
  const start = Math.round(from);
  return {
    start,
    length: Math.max(1, Math.abs(Math.round(to) - start)),
    direction: to < from ? -1 : 1,
  };
}

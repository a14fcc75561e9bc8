// Draws a decoded bitmap between two corners of the target. Corners that stand the
// other way round mirror it. Large pictures come in strips that touch each other, so
// the corners go to whole pixels: else a seam would show between the strips. Icons come as
// a mask and a picture, which mix with what is below; where nothing is, it counts as white.

import type { Point } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { createSurface, releaseSurface } from "../canvas/surfaces.ts";
import type { DeviceBitmap } from "./device-bitmap.ts";

interface Mix {
  readonly composite: GlobalCompositeOperation;
  /** Pixels of this colour change nothing: 0 for black, 255 for white. */
  readonly neutral: number;
}

/** By raster operation; all others replace what is below. */
const mixes: ReadonlyMap<number, Mix> = new Map([
  [0x0088_00c6, { composite: "multiply", neutral: 255 }],
  [0x00ee_0086, { composite: "screen", neutral: 0 }],
  [0x0066_0046, { composite: "difference", neutral: 0 }],
]);

/** Whether it could be drawn. */
export function paintDeviceBitmap(
  context: Context2d,
  { width, height, data }: DeviceBitmap,
  from: Point,
  to: Point,
  operation?: number,
): boolean {
  const mix = operation === undefined ? undefined : mixes.get(operation);
  if (mix && data.every((value, at) => at % 4 === 3 || value === mix.neutral)) return true;
  const across = span(from.x, to.x);
  const down = span(from.y, to.y);
  if (!across || !down) return false;
  const surface = createSurface(width, height);
  if (!surface) return false;
  surface.context.putImageData(new ImageData(data, width, height), 0, 0);
  context.save();
  context.translate(across.start, down.start);
  context.scale(across.direction, down.direction);
  context.imageSmoothingQuality = "medium";
  if (mix) {
    context.globalCompositeOperation = "destination-over";
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, across.length, down.length);
    context.globalCompositeOperation = mix.composite;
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

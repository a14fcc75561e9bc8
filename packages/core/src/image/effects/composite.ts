// Effects make pictures of different extents. The frame of each tells where the picture
// itself lies in it: frames on top of each other, everything lines up. Outside of an
// image everything is transparent.

import type { BlendMode } from "../../drawingml/effect-records.ts";
import type { ContentFrame } from "../content-frame.ts";
import { checkSides, type Size } from "../image-limits.ts";
import type { Pixels } from "../pixel-pass.ts";

export interface EffectGeometry extends Size {
  readonly frame: ContentFrame;
}

export interface EffectImage extends Pixels, EffectGeometry {
  readonly frame: ContentFrame;
}

export function pixelCount({ width, height }: Size): number {
  return width * height;
}

/** The frame of a picture that nothing was added to. */
export function wholeFrame({ width, height }: Size): ContentFrame {
  return { x: 0, y: 0, width, height };
}

export function transparentImage({ width, height, frame }: EffectGeometry): EffectImage {
  return { data: new Uint8ClampedArray(width * height * 4), width, height, frame };
}

/** What holds both, with the frame where the picture is in it. */
export function unionGeometry(one: EffectGeometry, other: EffectGeometry): EffectGeometry {
  const x = Math.max(one.frame.x, other.frame.x);
  const y = Math.max(one.frame.y, other.frame.y);
  const right = Math.max(one.width - one.frame.x, other.width - other.frame.x);
  const bottom = Math.max(one.height - one.frame.y, other.height - other.frame.y);
  const union = {
    width: x + right,
    height: y + bottom,
    frame: { x, y, width: one.frame.width, height: one.frame.height },
  };
  checkSides(union);
  return union;
}

export function isSameExtent(one: EffectGeometry, other: EffectGeometry): boolean {
  return (
    one.width === other.width &&
    one.height === other.height &&
    one.frame.x === other.frame.x &&
    one.frame.y === other.frame.y
  );
}

/** The image cut off or continued transparently to the extent of another. */
export function withExtent(image: EffectImage, geometry: EffectGeometry): EffectImage {
  if (isSameExtent(image, geometry)) return image;
  const result = transparentImage(geometry);
  const shiftX = image.frame.x - geometry.frame.x;
  const shiftY = image.frame.y - geometry.frame.y;
  const left = Math.max(0, -shiftX);
  const right = Math.min(image.width - shiftX, geometry.width);
  const bottom = Math.min(image.height - shiftY, geometry.height);
  if (left >= right) return result;
  for (let y = Math.max(0, -shiftY); y < bottom; y++) {
    const from = (y + shiftY) * image.width + shiftX;
    const row = image.data.subarray((from + left) * 4, (from + right) * 4);
    result.data.set(row, (y * geometry.width + left) * 4);
  }
  return result;
}

/** Lays the source over the backdrop, whose own pixels change unless the source sticks out. */
export function compositeImages(
  backdrop: EffectImage,
  source: EffectImage,
  blend: BlendMode,
): EffectImage {
  const result = withExtent(backdrop, unionGeometry(backdrop, source));
  const left = result.frame.x - source.frame.x;
  const top = result.frame.y - source.frame.y;
  const rowBytes = source.width * 4;
  for (let y = 0; y < source.height; y++) {
    const target = ((top + y) * result.width + left) * 4;
    blendPixels(result.data, target, source.data, y * rowBytes, rowBytes, blend);
  }
  return result;
}

/** Channels from 0 to 1. */
const mixes: { readonly [Mode in BlendMode]: (backdrop: number, source: number) => number } = {
  over: (_backdrop, source) => source,
  mult: (backdrop, source) => backdrop * source,
  screen: (backdrop, source) => backdrop + source - backdrop * source,
  darken: Math.min,
  lighten: Math.max,
};

export function blendPixels(
  backdrop: Uint8ClampedArray,
  backdropStart: number,
  source: Uint8ClampedArray,
  sourceStart: number,
  length: number,
  blend: BlendMode,
): void {
  const mix = mixes[blend];
  for (let offset = 0; offset < length; offset += 4) {
    const from = sourceStart + offset;
    const sourceAlpha = source[from + 3]! / 255;
    if (sourceAlpha === 0) continue;
    const at = backdropStart + offset;
    const backdropAlpha = backdrop[at + 3]! / 255;
    const alpha = sourceAlpha + backdropAlpha * (1 - sourceAlpha);
    const onlySource = ((1 - backdropAlpha) * sourceAlpha) / alpha;
    const onlyBackdrop = ((1 - sourceAlpha) * backdropAlpha) / alpha;
    const both = (sourceAlpha * backdropAlpha) / alpha;
    for (let channel = 0; channel < 3; channel++) {
      const under = backdrop[at + channel]!;
      const over = source[from + channel]!;
      const mixed = both * 255 * mix(under / 255, over / 255);
      backdrop[at + channel] = onlyBackdrop * under + onlySource * over + mixed;
    }
    backdrop[at + 3] = 255 * alpha;
  }
}

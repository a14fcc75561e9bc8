// Runs a function over the pixels of a decoded picture, and recolours with it.

import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import { parseColor } from "../drawingml/colours.ts";
import { type ContentFrame, contentFrameOf, setContentFrame } from "./content-frame.ts";
import { type DecodeTarget, resizing, retainedSize } from "./image-targets.ts";

/** 8-bit RGBA, row by row; colours are not multiplied by their alpha. */
export interface Pixels {
  readonly data: Uint8ClampedArray<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
  /** Where the picture is, when the pixels reach beyond it. */
  readonly frame?: ContentFrame;
}

/** Changes the pixels in place, or gives back others. */
export type PixelFunction = (pixels: Pixels) => Pixels | undefined | Promise<Pixels | undefined>;

export interface PixelPassOptions extends Partial<DecodeTarget> {
  /** Fail rather than hand back the picture as it came when its pixels cannot be read. */
  readonly strict?: boolean;
}

/** Gives back the picture itself when there is nothing to read its pixels with. */
export async function transformImagePixels(
  image: ImageBitmap,
  change: PixelFunction,
  options: PixelPassOptions = {},
): Promise<ImageBitmap> {
  const pixels = readPixels(image, options.strict ?? false);
  if (!pixels) return image;
  const result = (await change(pixels)) ?? pixels;
  const surface = createSurface(result.width, result.height);
  if (!surface) throw new Error("ImageData allocation is unavailable");
  try {
    surface.context.putImageData(new ImageData(result.data, result.width, result.height), 0, 0);
    return await takeBitmap(surface, result, options);
  } finally {
    releaseSurface(surface);
  }
}

function readPixels(image: ImageBitmap, strict: boolean): Pixels | undefined {
  const { width, height } = image;
  if (!(width > 0 && height > 0)) return undefined;
  const surface = createSurface(width, height, { willReadFrequently: true });
  if (!surface) return undefined;
  try {
    surface.context.drawImage(image, 0, 0);
    const { data } = surface.context.getImageData(0, 0, width, height);
    return { data, width, height, frame: contentFrameOf(image) };
  } catch (error) {
    if (strict) throw error;
    return undefined;
  } finally {
    releaseSurface(surface);
  }
}

async function takeBitmap(
  { canvas }: Surface,
  { width, height, frame }: Pixels,
  target: Partial<DecodeTarget>,
): Promise<ImageBitmap> {
  const size = { width, height };
  const kept = retainedSize(size, target);
  const bitmap =
    kept === size
      ? canvas.transferToImageBitmap()
      : await createImageBitmap(canvas, resizing(size, kept));
  if (frame) {
    const [scaleX, scaleY] = [kept.width / width, kept.height / height];
    setContentFrame(bitmap, {
      x: frame.x * scaleX,
      y: frame.y * scaleY,
      width: frame.width * scaleX,
      height: frame.height * scaleY,
    });
  }
  return bitmap;
}

const hexColor = /^(?:[0-9a-f]{6}|[0-9a-f]{8})$/i;

/** Dark pixels take `clr1`, light ones `clr2`, with the colours' own transparency. */
export function applyDuotone<Image extends Pick<Pixels, "data">>(
  pixels: Image,
  clr1: string,
  clr2: string,
): Image {
  if (!hexColor.test(clr1) || !hexColor.test(clr2)) return pixels;
  const [dark, light] = [parseColor(clr1), parseColor(clr2)];
  const { data } = pixels;
  for (let at = 0; at < data.length; at += 4) {
    const y = luminance(data[at]!, data[at + 1]!, data[at + 2]!);
    data[at] = dark.r + (light.r - dark.r) * y;
    data[at + 1] = dark.g + (light.g - dark.g) * y;
    data[at + 2] = dark.b + (light.b - dark.b) * y;
    data[at + 3] = data[at + 3]! * (dark.alpha + (light.alpha - dark.alpha) * y);
  }
  return pixels;
}

/** The channels of the colour reach up to 255. The answer lies between 0 and 1. */
export function luminance(r: number, g: number, b: number): number {
  return (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;
}

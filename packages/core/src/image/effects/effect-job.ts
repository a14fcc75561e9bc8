// All that it takes to reduce one picture or to apply effects to it, as one message: large
// pictures are done in a worker, which gets the bitmaps for its own and hands back another.

import type { ImageFill } from "../../drawingml/drawing-records.ts";
import { type ContentFrame, contentFrameOf, setContentFrame } from "../content-frame.ts";
import type { Size } from "../image-limits.ts";
import { type DecodeTarget, resizing } from "../image-targets.ts";
import { type Pixels, transformImagePixels } from "../pixel-pass.ts";
import type { ImageEffectRecipe } from "./recipe.ts";
import { unsupportedEffect } from "./work-budget.ts";

export interface EffectJob {
  /** A picture without a recipe is only reduced. */
  readonly recipe?: ImageEffectRecipe;
  readonly source: EffectSource;
  /** The picture is reduced to this size before the effects run. */
  readonly size: Size;
  readonly fills: ReadonlyMap<ImageFill, FramedBitmap>;
  /** The outcome may be reduced to this size. */
  readonly target: Partial<DecodeTarget>;
}

export interface EffectSource extends Size {
  /** Bytes that any thread can decode, or a bitmap that nobody else needs. */
  readonly picture: Blob | ImageBitmap;
}

/** A bitmap loses its content frame between threads. */
export interface FramedBitmap {
  readonly bitmap: ImageBitmap;
  readonly frame?: ContentFrame;
}

export function withFrame(bitmap: ImageBitmap): FramedBitmap {
  return { bitmap, frame: contentFrameOf(bitmap) };
}

export function restoreFrame({ bitmap, frame }: FramedBitmap): ImageBitmap {
  if (frame) setContentFrame(bitmap, frame);
  return bitmap;
}

export function bitmapsOf({ source: { picture }, fills }: EffectJob): ImageBitmap[] {
  const bitmaps = [...fills.values()].map(({ bitmap }) => bitmap);
  return picture instanceof Blob ? bitmaps : [...bitmaps, picture];
}

/** Closes the bitmaps that it was given. */
export async function runEffectJob(job: EffectJob): Promise<ImageBitmap> {
  const { recipe, source, size, fills, target } = job;
  const images = new Map([...fills].map(([fill, framed]) => [fill, restoreFrame(framed)]));
  const picture = await createImageBitmap(source.picture, resizing(source, size));
  if (!recipe) return picture;
  try {
    const { runImageEffects } = await import("./run.ts");
    const change = (pixels: Pixels) => runImageEffects(pixels, recipe, images);
    const result = await transformImagePixels(picture, change, { ...target, strict: true });
    if (result === picture) throw unsupportedEffect("Image effects unavailable");
    return result;
  } finally {
    for (const bitmap of [picture, ...bitmapsOf(job)]) bitmap.close();
  }
}

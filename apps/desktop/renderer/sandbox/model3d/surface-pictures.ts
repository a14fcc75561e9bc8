// The pictures on a model's surfaces. A few bytes can hold pictures that fill the memory:
// so each has its share of what all may keep, and they are decoded one after the other. A
// model goes without those that are too large, or of an unknown kind.

import { readImageHeader } from "@orvane/core/image/image-headers";
import { checkSourceSize } from "@orvane/core/image/image-limits";
import { fitWithinLimits, resizing } from "@orvane/core/image/image-targets";
import { openPart } from "@orvane/core/image/part-reader";
import { ImageBitmapLoader, type LoadingManager } from "three";

/** Eight pictures of 2048 × 2048. */
const KEPT_PIXELS = 2 ** 25;
/**
 * One picture may have so many pixels in its file: 8192 × 8192, which takes 256 MB until it
 * is made smaller.
 */
const SOURCE_PIXELS = 2 ** 26;

export class SurfacePictures extends ImageBitmapLoader {
  #last: Promise<unknown> = Promise.resolve();

  /** How many the model has. */
  readonly #count: number;

  constructor(manager: LoadingManager, count: number) {
    super(manager);
    this.#count = count;
  }

  override load(
    ...[url, onLoad, , onError]: Parameters<ImageBitmapLoader["load"]>
  ): ReturnType<ImageBitmapLoader["load"]> {
    const decoded = this.#last.then(() => this.#decode(this.manager.resolveURL(url)));
    this.#last = decoded.catch(() => undefined);
    decoded.then(onLoad, onError);
  }

  async #decode(url: string): Promise<ImageBitmap> {
    const file = await (await fetch(url)).blob();
    const { dimensions } = await readImageHeader(await openPart(file));
    if (!dimensions) throw new Error("A picture without a size");
    checkSourceSize(dimensions, SOURCE_PIXELS);
    const kept = fitWithinLimits(dimensions, Math.floor(KEPT_PIXELS / this.#count));
    return createImageBitmap(file, {
      premultiplyAlpha: "none",
      colorSpaceConversion: "none",
      ...resizing(dimensions, kept),
    });
  }
}

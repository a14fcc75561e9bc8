import { readImageHeader } from "@orvane/core/image/image-headers";
import { checkSourceSize } from "@orvane/core/image/image-limits";
import { fitWithinLimits, resizing } from "@orvane/core/image/image-targets";
import { openPart } from "@orvane/core/image/part-reader";

/** Enough to fill a screen. */
const KEPT_PIXELS = 2 ** 22;
/** While it is made smaller, all of it is in the memory: at most a gigabyte. */
const SOURCE_PIXELS = 2 ** 28;

async function smaller(file: Blob): Promise<Blob | undefined> {
  const { dimensions } = await readImageHeader(openPart(file));
  if (!dimensions) return undefined;
  checkSourceSize(dimensions, SOURCE_PIXELS);
  const kept = fitWithinLimits(dimensions, KEPT_PIXELS);
  const picture = await createImageBitmap(file, resizing(dimensions, kept));
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
  return canvas.convertToBlob({ type: "image/webp", quality: 0.9 });
}

addEventListener("message", async ({ data }: MessageEvent<Blob>) => {
  postMessage(await smaller(data).catch(() => undefined));
});

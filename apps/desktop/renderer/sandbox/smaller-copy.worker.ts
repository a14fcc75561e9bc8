/*
 * Answers each picture it is sent with a smaller WebP, or with undefined after a failure, so that
 * the sender hears either way.
 */
import { smallerPicture } from "./smaller-copy.ts";

interface Order {
  readonly file: Blob;
  readonly mostWidth?: number;
}

async function smaller({ file, mostWidth }: Order): Promise<Blob> {
  const { canvas } = await smallerPicture(file, mostWidth);
  return canvas.convertToBlob({ type: "image/webp", quality: 0.9 });
}

addEventListener("message", async ({ data }: MessageEvent<Order>) => {
  postMessage(await smaller(data).catch(() => undefined));
});

import { smallerPicture } from "./smaller-copy.ts";

async function smaller(file: Blob): Promise<Blob> {
  const { canvas } = await smallerPicture(file);
  return canvas.convertToBlob({ type: "image/webp", quality: 0.9 });
}

addEventListener("message", async ({ data }: MessageEvent<Blob>) => {
  postMessage(await smaller(data).catch(() => undefined));
});

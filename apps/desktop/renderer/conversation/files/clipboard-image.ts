/**
 * Fetches a picture, turns it into PNG and writes it to the clipboard. A PNG passes through asPng
 * untouched, and another type is redrawn on a canvas of its own size. Without a 2d context there
 * is no PNG, and the copy answers false.
 */
async function asPng(image: Blob): Promise<Blob | null> {
  if (image.type === "image/png") return image;
  const bitmap = await createImageBitmap(image);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext("2d");
  context?.drawImage(bitmap, 0, 0);
  return context ? canvas.convertToBlob({ type: "image/png" }) : null;
}

/** Clipboards take PNG only. Answers whether the picture is on it. */
export async function copyImageToClipboard(url: string): Promise<boolean> {
  if (!navigator.clipboard || typeof ClipboardItem === "undefined") return false;
  // A request that gets no response rejects, as does a refused write below. The caller has to
  // expect that besides false.
  const response = await fetch(url);
  if (!response.ok) return false;
  const png = await asPng(await response.blob());
  if (!png) return false;
  await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
  return true;
}

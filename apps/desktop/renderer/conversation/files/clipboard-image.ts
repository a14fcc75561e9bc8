async function asPng(image: Blob): Promise<Blob | null> {
  if (image.type === "image/png") return image;
  const bitmap = await createImageBitmap(image);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext("2d");
  context?.drawImage(bitmap, 0, 0);
  return context ? canvas.convertToBlob({ type: "image/png" }) : null;
}

/** Undefined when it is gone. */
export async function fetchImage(url: string): Promise<Blob | undefined> {
  const response = await fetch(url).catch(() => undefined);
  return response?.ok ? response.blob().catch(() => undefined) : undefined;
}

/** Clipboards take PNG only. Answers whether the picture is on it. */
export async function copyImageToClipboard(image: Blob): Promise<boolean> {
  if (!navigator.clipboard || typeof ClipboardItem === "undefined") return false;
  const png = await asPng(image);
  if (!png) return false;
  await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
  return true;
}

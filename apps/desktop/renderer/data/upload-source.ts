import type { UploadSource } from "@orvane/protocol/records/drafts";

/** The browser encodes beside the page, where people go on typing. */
function base64Of(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ""));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

/** Files on disk are named by a handle; what the page made itself travels as bytes. */
export async function toUploadSource(file: File): Promise<UploadSource> {
  const source = { name: file.name, mimeType: file.type || "application/octet-stream" };
  const fileHandle = await globalThis.window?.orvane?.registerFile(file);
  return fileHandle ? { ...source, fileHandle } : { ...source, data: await base64Of(file) };
}

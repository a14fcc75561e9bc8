import type { UploadSource } from "@orvane/protocol/records/drafts";

const PIECE = 0x8000;

async function base64Of(file: File): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  let text = "";
  for (let at = 0; at < bytes.length; at += PIECE)
    text += String.fromCharCode(...bytes.subarray(at, at + PIECE));
  return btoa(text);
}

/** Files on disk are named by a handle; what the page made itself travels as bytes. */
export async function toUploadSource(file: File): Promise<UploadSource> {
  const source = { name: file.name, mimeType: file.type || "application/octet-stream" };
  const fileHandle = await globalThis.window?.orvane?.registerFile(file);
  return fileHandle ? { ...source, fileHandle } : { ...source, data: await base64Of(file) };
}

// Fetches a picture's bytes, as decoders want them. Some metafiles are stored compressed,
// as .emz and .wmz, and some programs leave out the end of their PNG files.

import { inspectJpegHeader } from "./jpeg-header.ts";
import { inspectPart, openPart } from "./part-reader.ts";

/**
 * Yields the bytes of a document's picture. Everything that is remembered about the
 * pictures hangs on this function: a document hands out one for its whole life.
 */
export type ImageLoader = (path: string, mimeType: string) => Promise<Blob>;

/** A part of a document may by default be as large. */
const MAX_INFLATED_BYTES = 128 * 1024 * 1024;

export async function fetchPicture(
  path: string,
  mimeType: string,
  load: ImageLoader,
): Promise<Blob> {
  const part = await load(path, mimeType);
  const [first, second] = new Uint8Array(await part.slice(0, 2).arrayBuffer());
  if (first === 0x1f && second === 0x8b) return inflate(part);
  if (first === 0xff && second === 0xd8) return unturnedPhoto(part);
  return first === 0x89 && second === 0x50 ? completePng(part) : part;
}

/**
 * Where the camera was turned, documents turn the frame of the photo. Browsers would turn the
 * photo once more.
 */
async function unturnedPhoto(photo: Blob): Promise<Blob> {
  const { turn } = await inspectPart(inspectJpegHeader(), openPart(photo));
  if (!turn) return photo;
  const pieces = [photo.slice(0, turn.at), new Uint8Array(2), photo.slice(turn.at + 2)];
  return new Blob(pieces, { type: photo.type });
}

/** The chunk that ends a PNG: no data, its name, its checksum. */
const pngEnd = Uint8Array.of(0, 0, 0, 0, 0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82);

async function completePng(part: Blob): Promise<Blob> {
  const last = new Uint8Array(await part.slice(-pngEnd.length).arrayBuffer());
  const isComplete = last.every((byte, at) => byte === pngEnd[at]);
  return isComplete ? part : new Blob([part, pngEnd], { type: part.type });
}

async function inflate(part: Blob): Promise<Blob> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let bytes = 0;
  for await (const piece of part.stream().pipeThrough(new DecompressionStream("gzip"))) {
    bytes += piece.byteLength;
    if (bytes > MAX_INFLATED_BYTES) throw new Error("A compressed picture inflates beyond 128 MiB");
    pieces.push(piece);
  }
  return new Blob(pieces, { type: part.type });
}

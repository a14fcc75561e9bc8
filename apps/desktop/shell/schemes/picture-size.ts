// How large a picture is that a page is about to draw. Browsers hold all of it in the memory
// and let the page wait meanwhile, and a few kilobytes can unfold to gigabytes.

import { type ImageHeader, imageHeaderOf, readImageHeader } from "@orvane/core/image/image-headers";
import type { PartReader } from "@orvane/core/image/part-reader";

type Body = Uint8Array | ReadableStream<Uint8Array>;

/** No more of the body is read than tells its size. The one in the answer has all that a page can draw. */
export async function withSize(body: Body): Promise<ImageHeader & { readonly body: Body }> {
  if (body instanceof Uint8Array) return { ...imageHeaderOf(body), body };
  const [start, whole] = body.tee();
  const reader = start.getReader();
  const header = await readImageHeader(partsOf(reader));
  // It is done once nobody reads the other one either.
  reader.cancel().catch(() => undefined);
  return { ...header, body: withFewSteps(whole, header.format) };
}

/**
 * Each takes a few bytes, and may let a page pass over all that came before: it gets no thousands.
 * `bits` are the same in all; with `other` as its second byte, one is an end or a remark.
 */
const repeated = new Map(
  Object.entries({
    // Scans: programs write some ten. Of a photo with more, people see what the first ones tell.
    jpeg: { start: 0xffda0008, bits: ~6, most: 30, other: 0xd9 },
    // Frames: a quarter of an hour. A block ends before each; not all have one that is theirs.
    gif: { start: 0x002c0000, bits: ~0xffff, most: 10_000, other: 0x3b },
    png: { start: 0x6663544c, bits: ~0, most: 10_000, other: 0x64 },
  }),
);

function withFewSteps(picture: ReadableStream<Uint8Array>, format = ""): typeof picture {
  const step = repeated.get(format);
  if (!step) return picture;
  const { start, bits, most, other } = step;
  let steps = 0;
  let latest = 0;
  const passing = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      // Iterators would take ten times as long.
      for (let at = 0; at < piece.length; at++) {
        latest = (latest << 8) | (piece[at] ?? 0);
        if ((latest & bits) === (start | 0)) steps++;
        if (steps >= most && (latest & 0xffff) === start >>> 16) piece[at] = other;
      }
      controller.enqueue(piece);
    },
  });
  return picture.pipeThrough(passing);
}

function partsOf(reader: ReadableStreamDefaultReader<Uint8Array>): PartReader {
  const pieces: { readonly from: number; readonly bytes: Uint8Array }[] = [];
  let read = 0;
  return async (offset, length) => {
    const end = offset + length;
    while (read < end) {
      const { value: bytes } = await reader.read();
      if (!bytes) break;
      pieces.push({ from: read, bytes });
      read += bytes.length;
    }
    const parts = pieces
      .filter(({ from, bytes }) => from < end && from + bytes.length > offset)
      .map(({ from, bytes }) => bytes.subarray(Math.max(0, offset - from), end - from));
    const { buffer, byteOffset, byteLength } = Buffer.concat(parts);
    return new DataView(buffer, byteOffset, byteLength);
  };
}

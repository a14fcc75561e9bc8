// How large a picture is that a page is about to draw. Browsers hold all of it in the memory
// and let the page wait meanwhile, and a few kilobytes can unfold to gigabytes.

import { type ImageHeader, imageHeaderOf, readImageHeader } from "@orvane/core/image/image-headers";
import type { PartReader } from "@orvane/core/image/part-reader";

type Body = Uint8Array | ReadableStream<Uint8Array>;

/** No more of the body is read than tells its size. The one in the answer has all of it. */
export async function withSize(body: Body): Promise<ImageHeader & { readonly body: Body }> {
  if (body instanceof Uint8Array) return { ...imageHeaderOf(body), body };
  const [start, whole] = body.tee();
  const reader = start.getReader();
  const header = await readImageHeader(partsOf(reader));
  // It is done once nobody reads the other one either.
  reader.cancel().catch(() => undefined);
  return { ...header, body: header.format === "jpeg" ? whole.pipeThrough(firstScans()) : whole };
}

/** Programs write some ten. Of a photo with more than these, people see what these tell. */
const MOST_SCANS = 30;
/** How each begins: its marker and length, without the bits that tell how many colours it has. */
const SCAN = 0xffda0008 | 0;

/** A scan of a few bytes lets a page pass over the whole photo: it ends before there are thousands. */
function firstScans(): TransformStream<Uint8Array, Uint8Array> {
  let scans = 0;
  let latest = 0;
  return new TransformStream({
    transform(piece, controller) {
      // Iterators would take ten times as long.
      for (let at = 0; at < piece.length; at++) {
        latest = (latest << 8) | (piece[at] ?? 0);
        if ((latest & ~6) === SCAN) scans++;
        if (scans >= MOST_SCANS && (latest & 0xffff) === 0xffda) piece[at] = 0xd9;
      }
      controller.enqueue(piece);
    },
  });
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

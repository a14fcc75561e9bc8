// Reads single pieces of a picture's bytes, to learn about it before it is decoded.
// Headers lie close together, mostly at its beginning.

/** Up to `length` bytes from `offset`; fewer where the part ends. */
export type PartReader = (offset: number, length: number) => Promise<DataView>;

/** A block is fetched whole, and kept until another one is wanted. */
const BLOCK_BYTES = 262_144;

export function openPart(part: Blob): PartReader {
  let start = 0;
  let block = new ArrayBuffer(0);
  return async (offset, length) => {
    const from = Math.min(offset, part.size);
    const end = Math.min(offset + length, part.size);
    if (from < start || end > start + block.byteLength) {
      block = await part.slice(from, Math.max(end, from + BLOCK_BYTES)).arrayBuffer();
      start = from;
    }
    return new DataView(block, from - start, end - from);
  };
}

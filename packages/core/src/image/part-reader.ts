// Reads single pieces of a picture's bytes, to learn about it before it is decoded.
// Its beginning, where headers are, is fetched once.

/** Up to `length` bytes from `offset`; fewer where the part ends. */
export type PartReader = (offset: number, length: number) => Promise<DataView>;

const headBytes = 65_536;

export async function openPart(part: Blob): Promise<PartReader> {
  const head = await part.slice(0, headBytes).arrayBuffer();
  return async (offset, length) => {
    const end = Math.min(offset + length, part.size);
    const start = Math.min(offset, end);
    if (end <= head.byteLength) return new DataView(head, start, end - start);
    return new DataView(await part.slice(start, end).arrayBuffer());
  };
}

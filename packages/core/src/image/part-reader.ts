// Reads single pieces of a picture's bytes, to learn about it before it is decoded.
// Headers lie close together, mostly at its beginning.

/** Up to `length` bytes from `offset`; fewer where the part ends. */
export type PartReader = (offset: number, length: number) => Promise<DataView>;

/** What is learnt from a few pieces, wherever the bytes are: it asks for each piece in turn. */
export type Inspection<Result> = Generator<
  { readonly offset: number; readonly length: number },
  Result,
  DataView
>;

export function* read(offset: number, length: number): Inspection<DataView> {
  return yield { offset, length };
}

export async function inspectPart<Result>(
  inspection: Inspection<Result>,
  reader: PartReader,
): Promise<Result> {
  let step = inspection.next();
  while (!step.done) step = inspection.next(await reader(step.value.offset, step.value.length));
  return step.value;
}

export function inspectBytes<Result>(inspection: Inspection<Result>, bytes: Uint8Array): Result {
  let step = inspection.next();
  while (!step.done) {
    const { offset, length } = step.value;
    const { buffer, byteOffset, byteLength } = bytes.subarray(offset, offset + length);
    step = inspection.next(new DataView(buffer, byteOffset, byteLength));
  }
  return step.value;
}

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

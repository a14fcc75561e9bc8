// The record stream of an enhanced metafile: each record gives its type and its size in
// bytes, a multiple of 4. One that does not fit is reported and ends the stream.

import { recordHeaderBytes } from "./record-cursor.ts";

export interface EmfRecord {
  readonly type: number;
  readonly start: number;
  readonly end: number;
}

const endOfFile = 14;

export function* emfRecords(
  bytes: Uint8Array,
  unsupported: Set<string>,
): Generator<EmfRecord, void> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let start = 0; start + recordHeaderBytes <= view.byteLength; ) {
    const type = view.getUint32(start, true);
    const size = view.getUint32(start + 4, true);
    const end = start + size;
    if (size < recordHeaderBytes || size % 4 !== 0 || end > view.byteLength) {
      unsupported.add("EMF record stream (truncated or invalid record size)");
      return;
    }
    if (type === endOfFile) return;
    yield { type, start, end };
    start = end;
  }
}

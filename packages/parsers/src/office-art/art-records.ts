// Drawings of the older office formats: a tree of records. Each has a header of eight
// bytes, and either data of its own or further records. What lies behind the end of the
// bytes is cut off; nothing here fails on damage.

import { viewOf } from "../compound/byte-view.ts";

export interface ArtRecord {
  readonly type: number;
  /** 12 bits, whose meaning depends on the type. */
  readonly instance: number;
  readonly version: number;
  readonly data: Uint8Array;
}

export const artType = {
  drawingGroup: 0xf000,
  pictureStore: 0xf001,
  drawing: 0xf002,
  shapeGroup: 0xf003,
  shape: 0xf004,
  pictureEntry: 0xf007,
  groupSpace: 0xf009,
  shapeFacts: 0xf00a,
  properties: 0xf00b,
  text: 0xf00d,
  childAnchor: 0xf00f,
  clientAnchor: 0xf010,
  clientData: 0xf011,
  secondProperties: 0xf121,
  thirdProperties: 0xf122,
} as const;

const HEADER_BYTES = 8;

/** The records that lie side by side in these bytes. */
export function* artRecords(bytes: Uint8Array): Generator<ArtRecord, void> {
  const view = viewOf(bytes);
  for (let at = 0; at + HEADER_BYTES <= bytes.length; ) {
    const kind = view.getUint16(at, true);
    const start = at + HEADER_BYTES;
    const size = view.getUint32(at + 4, true);
    yield {
      type: view.getUint16(at + 2, true),
      instance: kind >> 4,
      version: kind & 0xf,
      data: bytes.subarray(start, start + size),
    };
    at = start + size;
  }
}

/** Along a path of types, the first record of each. */
export function findArtRecord(
  bytes: Uint8Array | undefined,
  ...types: readonly number[]
): ArtRecord | undefined {
  let found: ArtRecord | undefined;
  let inside = bytes;
  for (const type of types) {
    found = undefined;
    for (const record of inside ? artRecords(inside) : []) {
      if (record.type !== type) continue;
      found = record;
      break;
    }
    inside = found?.data;
  }
  return found;
}

// Newer programs store the exact colours of a cell format beside it, as its palette can only
// come near to them. They hold as long as no older program has changed the formats since,
// which a checksum of these tells.

import type { CellColors } from "../xlsx/cell-colors.ts";
import { storedColor } from "./xls-colors.ts";
import { NEWER_HEADER_BYTES, RecordReader, type XlsRecord } from "./xls-records.ts";

/** Parts of a format by their numbers in the file. */
const parts = {
  4: "front",
  5: "back",
  7: "top",
  8: "bottom",
  9: "left",
  10: "right",
  11: "diagonal",
  13: "text",
} as const;

export type ExactColors = { readonly [Part in (typeof parts)[keyof typeof parts]]?: string };

/** A part begins with its kind and its length, in two bytes each. Its colour follows. */
const PART_HEADER_BYTES = 4;

/** Colours go by the places of the formats. */
export function readExactColors(
  formats: readonly XlsRecord[],
  extensions: readonly XlsRecord[],
  checksum: RecordReader | undefined,
  colors: CellColors,
): ReadonlyMap<number, ExactColors> {
  checksum?.skip(NEWER_HEADER_BYTES + 4);
  if (!checksum || checksum.u32() !== checksumOf(formats)) return new Map();
  return new Map(
    extensions.map((record) => {
      const reader = new RecordReader(record);
      reader.skip(NEWER_HEADER_BYTES + 2);
      const place = reader.u16();
      reader.skip(2);
      const found: Record<string, string> = {};
      for (let left = reader.u16(); left > 0 && !reader.isAtEnd; left--) {
        const kind = reader.u16();
        const content = reader.bytes(reader.u16() - PART_HEADER_BYTES);
        const color = storedColor(new RecordReader({ data: content, rest: [] }), colors);
        const part = parts[kind as keyof typeof parts];
        if (part && color) found[part] = color;
      }
      return [place, found];
    }),
  );
}

const POLYNOMIAL = 0xaf;

/** What each value of a byte leaves in the sum. */
const remainders = Uint32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte << 24;
  for (let bit = 0; bit < 8; bit += 1) rest = rest < 0 ? (rest << 1) ^ POLYNOMIAL : rest << 1;
  return rest & 0xffff;
});

function checksumOf(records: readonly XlsRecord[]): number {
  let sum = 0;
  for (const { data } of records) {
    for (const byte of data) sum = (sum << 8) ^ remainders[(sum >>> 24) ^ byte]!;
  }
  return sum >>> 0;
}

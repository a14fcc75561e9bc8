// Builds small Windows metafiles, record by record.

import { WmfRecordType } from "./records.ts";

type RecordName = keyof typeof WmfRecordType;

/** Parameters are 16-bit words; bytes stand as they are and must be even in number. */
export type WmfRecordSource = readonly [RecordName | number, ...(number | Uint8Array)[]];

/**
 * Adds the closing EOF record itself, so callers leave it out.
 */
export function wmfFile(...records: readonly WmfRecordSource[]): Uint8Array<ArrayBuffer> {
  const words: number[] = [1, 9, 0x300, 0, 0, 0, 0, 0, 0];
  for (const [type, ...parameters] of [...records, ["EOF"] as const]) {
    // `slice` copies the bytes into a buffer of their own. The buffer of a view could hold more
    // than the view shows. An odd number of bytes throws here.
    const content = parameters.flatMap((part) =>
      typeof part === "number" ? part : Array.from(new Uint16Array(part.slice().buffer)),
    );
    // Counts words, with the record's own three: two for the size, low word first, and one for the
    // type. Two parameters make 5.
    const size = content.length + 3;
    const code = typeof type === "number" ? type : WmfRecordType[type];
    words.push(size & 0xffff, size >>> 16, code);
    for (const word of content) words.push(word);
  }
  return new Uint8Array(Uint16Array.from(words).buffer);
}

/**
 * Pads to an even length, so "abc" gives 4 bytes. A length taken from the result counts the
 * padding.
 */
export function latin(text: string): Uint8Array {
  const padded = text.length % 2 === 0 ? text : `${text}\0`;
  return Uint8Array.from(padded, (letter) => letter.charCodeAt(0));
}

/** A ColorRef as two words. */
function color(red: number, green: number, blue: number): [number, number] {
  // Red is the low byte: 0x12 and 0x34 give 0x3412.
  return [red | (green << 8), blue];
}

export const brush = (...rgb: [number, number, number]): WmfRecordSource => [
  "CREATEBRUSHINDIRECT",
  0,
  ...color(...rgb),
  0,
];

export const pen = (style: number, width: number, ...rgb: [number, number, number]) =>
  ["CREATEPENINDIRECT", style, width, 0, ...color(...rgb)] as const;

export interface FontSource {
  readonly height?: number;
  readonly width?: number;
  readonly escapement?: number;
  readonly charset?: number;
  readonly face?: string;
}

/**
 * Fields that aren't set stay 0. The face starts at byte 18 and has room for 32 letters; a longer
 * name throws.
 */
export function logFont({
  height = -20,
  width = 0,
  escapement = 0,
  charset = 0,
  face = "Arial",
}: FontSource = {}): Uint8Array {
  const bytes = new Uint8Array(18 + 32);
  const view = new DataView(bytes.buffer);
  view.setInt16(0, height, true);
  view.setInt16(2, width, true);
  view.setInt16(4, escapement, true);
  view.setInt16(8, 400, true);
  bytes[13] = charset;
  bytes.set(
    Array.from(face, (letter) => letter.charCodeAt(0)),
    18,
  );
  return bytes;
}

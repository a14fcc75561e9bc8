// Texts in records. The newer edition stores the letters of all languages; the older one
// those of one code page, which the workbook names.

import type { CellFont, RichText } from "@orvane/core/models/workbook";
import type { RecordReader } from "./xls-records.ts";

export interface TextEdition {
  readonly isOlder: boolean;
  /** Letters of the older edition. */
  readonly decode: (letters: Uint8Array) => string;
}

/** Where not all of a text looks alike: from which letter on it has which font. */
export interface FontChange {
  readonly at: number;
  readonly font: number;
}

export interface StoredText {
  readonly text: string;
  readonly changes: readonly FontChange[];
}

const IS_WIDE = 0x1;
const HAS_PHONETICS = 0x4;
const HAS_CHANGES = 0x8;

export function readText(
  reader: RecordReader,
  { isOlder, decode }: TextEdition,
  lengthBytes: 1 | 2,
): StoredText {
  const length = lengthBytes === 1 ? reader.u8() : reader.u16();
  if (isOlder) return { text: decode(reader.bytes(length)), changes: [] };
  const flags = reader.u8();
  const changeCount = flags & HAS_CHANGES ? reader.u16() : 0;
  const phoneticBytes = flags & HAS_PHONETICS ? reader.u32() : 0;
  const text = reader.letters(length, (flags & IS_WIDE) !== 0);
  const changes = readFontChanges(reader, changeCount, 2);
  reader.skip(phoneticBytes);
  return { text, changes };
}

export function readFontChanges(
  reader: RecordReader,
  count: number,
  size: 1 | 2,
): readonly FontChange[] {
  const changes: FontChange[] = [];
  const next = () => (size === 1 ? reader.u8() : reader.u16());
  while (changes.length < count && !reader.isAtEnd) changes.push({ at: next(), font: next() });
  return changes;
}

export function richText(
  { text, changes }: StoredText,
  fontOf: (index: number) => CellFont | undefined,
): RichText {
  const inside = changes.filter(({ at }) => at < text.length);
  if (inside.length === 0) return { text };
  const runs = inside.map(({ at, font }, index) => {
    const own = fontOf(font);
    return { text: text.slice(at, inside[index + 1]?.at), ...(own && { font: own }) };
  });
  const plain = text.slice(0, inside[0]?.at);
  return { text, runs: plain ? [{ text: plain }, ...runs] : runs };
}

// Formulas are stored as they are calculated: operands first. Nothing is calculated here;
// what is read are constants, and the cells that charts name.

import type { CellRange } from "@orvane/core/models/workbook";
import type { XlsGlobals } from "./xls-globals.ts";
import { RecordReader } from "./xls-records.ts";
import { readText, type TextEdition } from "./xls-text.ts";

const token = {
  /** In three classes, which differ by their upper bits. */
  ownCell: 0x04,
  nearCell: 0x0c,
  union: 0x10,
  minus: 0x13,
  brackets: 0x15,
  text: 0x17,
  boolean: 0x1d,
  wholeNumber: 0x1e,
  number: 0x1f,
  memory: 0x29,
  cell: 0x3a,
  area: 0x3b,
} as const;

/** Undefined for a formula that would have to be calculated. */
export function readConstant(
  formula: Uint8Array,
  edition: TextEdition,
): number | string | undefined {
  const reader = new RecordReader({ data: formula, rest: [] });
  let value: number | string | undefined;
  while (!reader.isAtEnd) {
    const kind = reader.u8();
    if (kind === token.minus && typeof value === "number") value = -value;
    else if (value !== undefined) return undefined;
    else if (kind === token.text) value = readText(reader, edition, 1).text;
    else if (kind === token.boolean) value = reader.u8();
    else if (kind === token.wholeNumber) value = reader.u16();
    else if (kind === token.number) value = reader.float();
    else return undefined;
  }
  return value;
}

/** Of a formula that looks for a text, perhaps in the cell that it names before. */
export function firstText(formula: Uint8Array, edition: TextEdition): string | undefined {
  const reader = new RecordReader({ data: formula, rest: [] });
  let kind = reader.u8();
  if ((kind & 0x1f) === token.ownCell || (kind & 0x1f) === token.nearCell) {
    reader.skip(4);
    kind = reader.u8();
  }
  return kind === token.text ? readText(reader, edition, 1).text : undefined;
}

export interface NamedArea extends CellRange {
  /** Counts from 0, among all that the workbook lists; none for a sheet of another workbook. */
  readonly sheet: number | undefined;
}

/** The cells that a formula is a list of; empty for any other formula. */
export function readAreas(
  formula: Uint8Array,
  { edition: { isOlder }, namedSheets }: Pick<XlsGlobals, "edition" | "namedSheets">,
): readonly NamedArea[] {
  const reader = new RecordReader({ data: formula, rest: [] });
  const row = () => (reader.u16() & (isOlder ? 0x3fff : 0xffff)) + 1;
  const column = () => (isOlder ? reader.u8() : reader.u16() & 0xff) + 1;
  const areas: NamedArea[] = [];
  while (!reader.isAtEnd) {
    const kind = reader.u8();
    // References come in three classes, which tell how a function takes them.
    const reference = kind < 0x20 ? kind : (kind & 0x1f) | 0x20;
    if (reference === token.memory) reader.skip(2);
    else if (reference === token.cell || reference === token.area) {
      const isCell = reference === token.cell;
      const sheet = isOlder ? readOlderSheet(reader) : namedSheets[reader.u16()];
      const startRow = row();
      const endRow = isCell ? startRow : row();
      const startCol = column();
      const endCol = isCell ? startCol : column();
      areas.push({ sheet, startRow, endRow, startCol, endCol });
    } else if (reference !== token.union && reference !== token.brackets) return [];
  }
  return areas;
}

/** References named the sheets themselves, and those of other workbooks by a number from 0 on. */
function readOlderSheet(reader: RecordReader): number | undefined {
  const isOwn = (reader.u16() & 0x8000) !== 0;
  reader.skip(8);
  const first = reader.u16();
  reader.skip(2);
  return isOwn ? first : undefined;
}

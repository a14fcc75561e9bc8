// The cells that charts name, out of the formulas that name them.

import type { CellRange } from "@orvane/core/models/workbook";
import type { XlsGlobals } from "./xls-globals.ts";
import { RecordReader } from "./xls-records.ts";

const token = {
  union: 0x10,
  brackets: 0x15,
  ownCell: 0x24,
  ownArea: 0x25,
  memory: 0x29,
  cell: 0x3a,
  area: 0x3b,
} as const;

export interface NamedArea extends CellRange {
  /** Counts from 0, among all that the workbook lists; none for a sheet of another workbook. */
  readonly sheet: number | undefined;
}

/** The cells that a formula is a list of; empty for any other formula. */
export function readAreas(
  formula: Uint8Array,
  { edition: { isOlder }, namedSheets }: Pick<XlsGlobals, "edition" | "namedSheets">,
  /** The sheet around the formula; without it, cells must name theirs. */
  own?: number,
): readonly NamedArea[] {
  const reader = new RecordReader({ data: formula, rest: [] });
  const row = () => (reader.u16() & (isOlder ? 0x3fff : 0xffff)) + 1;
  const column = () => (isOlder ? reader.u8() : reader.u16() & 0xff) + 1;
  const areas: NamedArea[] = [];
  while (!reader.isAtEnd) {
    const kind = reader.u8();
    // References come in three classes, which tell how a function takes them.
    const reference = kind < 0x20 ? kind : (kind & 0x1f) | 0x20;
    const isOwn = reference === token.ownCell || reference === token.ownArea;
    if (reference === token.memory) reader.skip(2);
    else if (reference === token.cell || reference === token.area || (isOwn && own !== undefined)) {
      const isCell = reference === token.cell || reference === token.ownCell;
      const named = () => (isOlder ? readOlderSheet(reader) : namedSheets[reader.u16()]);
      const sheet = isOwn ? own : named();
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

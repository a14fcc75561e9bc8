// Ranges of cells in records: both rows, then both columns. They count from 0 there, and the
// last ones belong to the range.

import type { CellRange } from "@orvane/core/models/workbook";
import type { RecordReader } from "./xls-records.ts";

export function readRange(reader: RecordReader): CellRange {
  const [startRow, endRow] = [reader.u16() + 1, reader.u16() + 1];
  const [startCol, endCol] = [reader.u16() + 1, reader.u16() + 1];
  return { startRow, startCol, endRow, endCol };
}

/** Reads a list that begins with its length. */
export function readRanges(reader: RecordReader): CellRange[] {
  const ranges: CellRange[] = [];
  for (let left = reader.u16(); left > 0 && !reader.isAtEnd; left--) {
    const range = readRange(reader);
    if (range.startRow <= range.endRow && range.startCol <= range.endCol) ranges.push(range);
  }
  return ranges;
}

/*
 * Turns the text of cell addresses and ranges into rows and columns that count from 1, and gives
 * undefined for text that doesn't fit. A range is split at its colon, and both ends go through the
 * reader of single cells, which walks over the letters and then the digits once.
 */
import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import type { CellRange } from "@orvane/core/models/workbook";

export interface CellAddress {
  readonly row: number;
  readonly col: number;
}

const DOLLAR = 36;

/** "B3" and "$B$3" are row 3, column 2. Every cell of a sheet has one, so no pattern is tried. */
export function readCellPlace(text: string | undefined): CellAddress | undefined {
  if (text === undefined) return undefined;
  let [at, col, row] = [0, 0, 0];
  if (text.charCodeAt(at) === DOLLAR) at += 1;
  for (let letter = letterAt(text, at); letter > 0; letter = letterAt(text, at)) {
    // Letters work as digits of base 26 without a zero: "AB" is 1 * 26 + 2 = 28.
    col = col * 26 + letter;
    if (col > LAST_COLUMN) return undefined;
    at += 1;
  }
  if (text.charCodeAt(at) === DOLLAR) at += 1;
  const digits = text.length - at;
  for (; at < text.length; at += 1) {
    const digit = text.charCodeAt(at) - 48;
    if (!(digit >= 0 && digit <= 9)) return undefined;
    row = row * 10 + digit;
  }
  // The limit on digits also refuses numbers padded with many zeros, such as "A00000001".
  return col > 0 && row > 0 && row <= LAST_ROW && digits <= 7 ? { row, col } : undefined;
}

/** "A" and "a" are 1. 0 stands for any other sign. */
function letterAt(text: string, at: number): number {
  // Setting bit 32 makes capitals small. Past the end of the text, NaN becomes 32, and 32 - 96 is
  // below 1, so the loop over the letters ends.
  const place = (text.charCodeAt(at) | 32) - 96;
  return place > 0 && place <= 26 ? place : 0;
}

export function readCellRange(text: string | undefined): CellRange | undefined {
  // Text without a colon is a range of one cell.
  const [first, last = first] = text?.split(":") ?? [];
  const start = readCellPlace(first);
  const end = readCellPlace(last);
  if (!start || !end) return undefined;
  // Corners may come in any order: "C1:A3" becomes rows 1 to 3, columns 1 to 3.
  return {
    startRow: Math.min(start.row, end.row),
    startCol: Math.min(start.col, end.col),
    endRow: Math.max(start.row, end.row),
    endCol: Math.max(start.col, end.col),
  };
}

import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import type { CellRange } from "@orvane/core/models/workbook";

export interface CellPlace {
  readonly row: number;
  readonly col: number;
}

/** "B3" and "$B$3" are row 3, column 2. */
export function readCellPlace(text: string | undefined): CellPlace | undefined {
  const [, letters = "", digits] = /^\$?([a-z]{1,3})\$?(\d{1,7})$/i.exec(text ?? "") ?? [];
  if (!digits) return undefined;
  let col = 0;
  for (const letter of letters.toUpperCase()) col = col * 26 + letter.charCodeAt(0) - 64;
  const row = Number(digits);
  return row >= 1 && row <= LAST_ROW && col <= LAST_COLUMN ? { row, col } : undefined;
}

export function readCellRange(text: string | undefined): CellRange | undefined {
  const [first, last = first] = text?.split(":") ?? [];
  const start = readCellPlace(first);
  const end = readCellPlace(last);
  if (!start || !end) return undefined;
  return {
    startRow: Math.min(start.row, end.row),
    startCol: Math.min(start.col, end.col),
    endRow: Math.max(start.row, end.row),
    endCol: Math.max(start.col, end.col),
  };
}

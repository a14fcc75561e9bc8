import { LAST_COLUMN } from "@orvane/core/formulas/formula-tree";
import { getOrMake } from "@orvane/core/get-or-make";
import type { SheetCell, SheetRow } from "@orvane/core/models/workbook";

/** Rows in sight are asked again and again, and are fewer than this. */
const MOST_ROWS = 5000;
const cellsOfRows = new Map<SheetRow, ReadonlyMap<number, SheetCell>>();
const noCells: ReadonlyMap<number, SheetCell> = new Map();

export function cellsByColumn(row: SheetRow | undefined): ReadonlyMap<number, SheetCell> {
  if (!row) return noCells;
  const make = () => new Map(row.cells.map((cell) => [cell.col, cell]));
  return getOrMake(cellsOfRows, row, make, MOST_ROWS);
}

/** One number for a place, which maps find faster than a text. */
export const placeKey = (row: number, column: number): number => row * (LAST_COLUMN + 1) + column;

import { LAST_COLUMN } from "@orvane/core/formulas/formula-tree";
import type { SheetCell, SheetRow } from "@orvane/core/models/workbook";

const cellsOfRows = new WeakMap<SheetRow, ReadonlyMap<number, SheetCell>>();
const noCells: ReadonlyMap<number, SheetCell> = new Map();

export function cellsByColumn(row: SheetRow | undefined): ReadonlyMap<number, SheetCell> {
  if (!row) return noCells;
  const known = cellsOfRows.get(row);
  if (known) return known;
  const cells = new Map(row.cells.map((cell) => [cell.col, cell]));
  cellsOfRows.set(row, cells);
  return cells;
}

/** One number for a place, which maps find faster than a text. */
export const placeKey = (row: number, column: number): number => row * (LAST_COLUMN + 1) + column;

// Where cells lie, in CSS pixels at zoom 1 from the corner of the first one.

import type { CellRange, SheetCell } from "@orvane/core/models/workbook";
import { mergeAt, type OpenSheet } from "./open-sheet.ts";

export interface CellArea {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** All of a cell: several places where it is merged. */
export function wholeCell(
  sheet: OpenSheet,
  { row, col }: Pick<SheetCell, "row" | "col">,
): CellRange {
  return mergeAt(sheet, row, col) ?? { startRow: row, endRow: row, startCol: col, endCol: col };
}

export function areaOfCells(
  { columns, rows }: OpenSheet,
  { startRow, startCol, endRow, endCol }: CellRange,
): CellArea {
  const [start, end] = [columns.start(startCol), columns.start(endCol + 1)];
  const y = rows.start(startRow);
  const height = rows.start(endRow + 1) - y;
  return { x: columns.onScreen(start, end), y, width: end - start, height };
}

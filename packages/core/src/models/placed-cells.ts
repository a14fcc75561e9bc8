// Rows name no columns: each of their cells begins where the one before it ends.

import type { Table, TableCell, TableRow } from "./word-tables.ts";

export interface PlacedCell {
  readonly cell: TableCell;
  /** Counted from 0. */
  readonly columnStart: number;
  readonly columnSpan: number;
}

/** `above` is the one that stands in the same column of the row before. */
export function isMergedInto(above: PlacedCell | undefined, place: PlacedCell): boolean {
  return (
    place.cell.vMerge === false &&
    above?.columnStart === place.columnStart &&
    above.columnSpan === place.columnSpan &&
    above.cell.vMerge !== undefined
  );
}

export function placedCells(
  { colWidths }: Table,
  { cells, gridBefore = 0 }: TableRow,
): PlacedCell[] {
  // Some writers skip columns that the table does not have.
  let next = colWidths.length > 0 && gridBefore > colWidths.length ? 0 : gridBefore;
  return cells.map((cell) => {
    const columnStart = next;
    const columnSpan = Math.max(1, cell.colSpan ?? 1);
    next += columnSpan;
    return { cell, columnStart, columnSpan };
  });
}

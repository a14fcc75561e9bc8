import type { CellRange } from "./workbook.ts";

export function covers(
  { startRow, endRow, startCol, endCol }: CellRange,
  row: number,
  col: number,
): boolean {
  return startRow <= row && row <= endRow && startCol <= col && col <= endCol;
}

/** The cell for which the formulas of a rule are written. There may be 100,000 ranges. */
export function firstPlace(ranges: readonly CellRange[]): { row: number; column: number } {
  if (ranges.length === 0) return { row: 1, column: 1 };
  let [row, column] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const { startRow, startCol } of ranges) {
    row = Math.min(row, startRow);
    column = Math.min(column, startCol);
  }
  return { row, column };
}

import type { CellRange } from "./workbook.ts";

export function covers(
  { startRow, endRow, startCol, endCol }: CellRange,
  row: number,
  col: number,
): boolean {
  return startRow <= row && row <= endRow && startCol <= col && col <= endCol;
}

// The cells of a sheet that lie in any of many ranges, each of them once. There may be 100,000
// ranges, all over each other, so the rows are gone through a single time for all of them.

import { LAST_COLUMN } from "@orvane/core/formulas/formula-tree";
import type { CellRange, SheetCell, SheetRow } from "@orvane/core/models/workbook";

export function* rangedCells(
  rows: readonly SheetRow[],
  ranges: readonly CellRange[],
): Generator<SheetCell> {
  const starting = ranges.toSorted((one, other) => other.startRow - one.startRow);
  const ending = ranges.toSorted((one, other) => other.endRow - one.endRow);
  /** By how many ranges more a column is covered than the one before it. */
  const steps = new Int32Array(LAST_COLUMN + 2);
  const add = ({ startCol, endCol }: CellRange, count: 1 | -1) => {
    steps[startCol]! += count;
    steps[endCol + 1]! -= count;
  };
  for (const { index, cells } of rows.toSorted((one, other) => one.index - other.index)) {
    while (starting.length > 0 && starting.at(-1)!.startRow <= index) add(starting.pop()!, 1);
    while (ending.length > 0 && ending.at(-1)!.endRow < index) add(ending.pop()!, -1);
    if (starting.length === ending.length) continue;
    let [column, covering] = [0, 0];
    for (const cell of cells.toSorted((one, other) => one.col - other.col)) {
      for (; column < cell.col; column += 1) covering += steps[column + 1] ?? 0;
      if (covering > 0) yield cell;
    }
  }
}

// Array formulas of newer programs fill as many cells as their results have. Files that leave
// results to whoever opens them can't say how many, and name the first cell alone.

import type { FormulaCell } from "@orvane/core/formulas/calculation";
import { type CellPlace, LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { cellError, type Grid, widthOf } from "@orvane/core/formulas/values";
import type { CellRange } from "@orvane/core/models/workbook";
import { cellKey } from "./sheet-results.ts";

/** Puts results into the cells below and beside their formulas; tells which these are. */
export function growArrays(
  cells: FormulaCell[][],
  places: readonly CellPlace[],
  gridFor: (place: CellPlace) => Grid | undefined,
): ReadonlyMap<string, CellRange> {
  const grown = new Map<string, CellRange>();
  for (const place of places) {
    const grid = gridFor(place);
    if (!grid) continue;
    const [top, left] = [place.row - 1, place.column - 1];
    const [endRow, endCol] = [top + grid.length, left + widthOf(grid)];
    const isFree = grid.every((values, down) =>
      values.every((_, along) => {
        const isOwn = down + along === 0;
        return isOwn || (cells[top + down]?.[left + along] ?? null) === null;
      }),
    );
    if (!isFree || endRow > LAST_ROW || endCol > LAST_COLUMN) {
      cells[top]![left] = cellError("#SPILL!");
      continue;
    }
    for (const [down, values] of grid.entries()) {
      const row = cells[top + down] ?? [];
      cells[top + down] = row;
      for (const [along, value] of values.entries())
        if (down + along > 0) row[left + along] = value;
    }
    grown.set(cellKey(place), { startRow: place.row, startCol: place.column, endRow, endCol });
  }
  return grown;
}

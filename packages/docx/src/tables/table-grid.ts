// Which cell stands where: spans and vertical merges resolved to columns and rows.

import { isMergedInto, type PlacedCell, placedCells } from "@orvane/core/models/placed-cells";
import type { Table, TableCell } from "@orvane/core/models/word-tables";
import type { Steps } from "../flow/steps.ts";

export interface GridCell extends PlacedCell {
  readonly cellIndex: number;
  readonly rowIndex: number;
  /** 0 for a cell that a merge from above covers. */
  readonly rowSpan: number;
  /** The cell that covers this one. */
  readonly mergedInto?: GridCell;
  /** The lowest of those that this one covers. */
  readonly lastCovered?: TableCell;
}

type OpenCell = { -readonly [Key in keyof GridCell]: GridCell[Key] };

const STEP_ROWS = 1000;

export function* tableGrid(table: Table): Steps<readonly (readonly GridCell[])[]> {
  const grid: (readonly GridCell[])[] = [];
  for (const [rowIndex, row] of table.rows.entries()) {
    const above = grid.at(-1) ?? [];
    let aboveAt = 0;
    const placed = placedCells(table, row).map(
      ({ cell, columnStart, columnSpan }, cellIndex): GridCell => {
        const place: OpenCell = { cell, cellIndex, rowIndex, columnStart, columnSpan, rowSpan: 1 };
        if (cell.vMerge !== false) return place;
        while ((above[aboveAt]?.columnStart ?? columnStart) < columnStart) aboveAt += 1;
        const covering = above[aboveAt];
        if (!covering || !isMergedInto(covering, place)) return place;
        const opener: OpenCell = covering.mergedInto ?? covering;
        opener.rowSpan += 1;
        opener.lastCovered = cell;
        return { ...place, rowSpan: 0, mergedInto: opener };
      },
    );
    grid.push(placed);
    if (grid.length % STEP_ROWS === 0) yield;
  }
  return grid;
}

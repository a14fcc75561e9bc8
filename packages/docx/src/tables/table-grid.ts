// Which cell stands where: spans and vertical merges resolved to columns and rows.

import type { Table, TableCell } from "@orvane/core/models/word-tables";

export interface GridCell {
  readonly cell: TableCell;
  readonly cellIndex: number;
  readonly rowIndex: number;
  readonly columnStart: number;
  readonly columnSpan: number;
  /** 0 for a cell that a merge from above covers. */
  readonly rowSpan: number;
}

export function tableGrid({ rows, colWidths }: Table): readonly (readonly GridCell[])[] {
  const grid = rows.map(({ cells, gridBefore = 0 }, rowIndex) => {
    // Some writers skip columns that the table does not have.
    let columnStart = colWidths.length > 0 && gridBefore > colWidths.length ? 0 : gridBefore;
    return cells.map((cell, cellIndex) => {
      const columnSpan = Math.max(1, cell.colSpan ?? 1);
      const place = { cell, cellIndex, rowIndex, columnStart, columnSpan };
      columnStart += columnSpan;
      return place;
    });
  });
  const continues = (rowIndex: number, columnStart: number, columnSpan: number) =>
    grid[rowIndex]?.some(
      (other) =>
        other.cell.vMerge === false &&
        other.columnStart === columnStart &&
        other.columnSpan === columnSpan,
    ) === true;
  return grid.map((cells) =>
    cells.map((place): GridCell => {
      const { cell, rowIndex, columnStart, columnSpan } = place;
      const isBelowMerge =
        cell.vMerge === false &&
        grid[rowIndex - 1]?.some(
          (above) =>
            above.cell.vMerge !== undefined &&
            above.columnStart === columnStart &&
            above.columnSpan === columnSpan,
        );
      if (isBelowMerge) return { ...place, rowSpan: 0 };
      let rowSpan = 1;
      if (cell.vMerge !== undefined)
        while (continues(rowIndex + rowSpan, columnStart, columnSpan)) rowSpan += 1;
      return { ...place, rowSpan };
    }),
  );
}

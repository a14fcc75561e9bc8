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
  /** The cell that covers this one. */
  readonly mergedInto?: GridCell;
}

export function tableGrid({ rows, colWidths }: Table): readonly (readonly GridCell[])[] {
  const grid: GridCell[][] = [];
  for (const [rowIndex, { cells, gridBefore = 0 }] of rows.entries()) {
    // Some writers skip columns that the table does not have.
    let columnStart = colWidths.length > 0 && gridBefore > colWidths.length ? 0 : gridBefore;
    const above = new Map((grid.at(-1) ?? []).map((cell) => [cell.columnStart, cell]));
    const placed = cells.map((cell, cellIndex): GridCell => {
      const columnSpan = Math.max(1, cell.colSpan ?? 1);
      const place = { cell, cellIndex, rowIndex, columnStart, columnSpan };
      columnStart += columnSpan;
      const opener = cell.vMerge === false ? mergeAbove(above, place) : undefined;
      return opener ? { ...place, rowSpan: 0, mergedInto: opener } : { ...place, rowSpan: 1 };
    });
    grid.push(placed);
  }
  return withRowSpans(grid);
}

function mergeAbove(
  above: ReadonlyMap<number, GridCell>,
  { columnStart, columnSpan }: Pick<GridCell, "columnStart" | "columnSpan">,
): GridCell | undefined {
  const cell = above.get(columnStart);
  if (cell?.cell.vMerge === undefined || cell.columnSpan !== columnSpan) return undefined;
  return cell.mergedInto ?? cell;
}

function withRowSpans(grid: readonly (readonly GridCell[])[]): readonly (readonly GridCell[])[] {
  const openers = new Map<GridCell, { -readonly [Key in keyof GridCell]: GridCell[Key] }>();
  return grid.map((cells) =>
    cells.map((cell): GridCell => {
      const { mergedInto } = cell;
      if (!mergedInto) {
        const own = { ...cell };
        openers.set(cell, own);
        return own;
      }
      const opener = openers.get(mergedInto);
      if (!opener) return cell;
      opener.rowSpan += 1;
      return { ...cell, mergedInto: opener };
    }),
  );
}

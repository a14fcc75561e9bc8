// An array formula stands in the first of the cells that it fills. Programs that leave results
// to whoever opens the file often leave the other cells out, so they are added here.

import type { CellRange, SheetCell, SheetRow } from "@orvane/core/models/workbook";

/** The arrays of a sheet fill no more together. One that is too large has its first cell alone. */
const MOST_CELLS = 200_000;

export class ArrayCells {
  /** Those that reach further down. */
  #open: { readonly range: CellRange; readonly isAdded: boolean }[] = [];
  #room = MOST_CELLS;
  #lastRow = 0;

  /** The cells that are not stored are added to an array without a result. */
  begin(range: CellRange, isAdded: boolean): void {
    const size = (range.endRow - range.startRow + 1) * (range.endCol - range.startCol + 1);
    // Nearly all fill nothing but the cell in which they stand.
    if (size === 1 || size > this.#room) return;
    if (!this.areOpen) this.#lastRow = range.startRow;
    this.#room -= size;
    this.#open.push({ range, isAdded });
  }

  /** Most sheets have none: what follows costs their rows nothing. */
  get areOpen(): boolean {
    return this.#open.length > 0;
  }

  /** The rows before the given one that only arrays fill. */
  *rowsBefore(index: number): Generator<SheetRow> {
    for (let row = this.#lastRow + 1; row < index && this.areOpen; row += 1) {
      const cells = this.addTo([], row);
      if (cells.length > 0) yield { index: row, height: null, cells };
    }
    this.#lastRow = Math.max(this.#lastRow, index);
  }

  addTo(cells: readonly SheetCell[], row: number, styleIndex?: number): readonly SheetCell[] {
    if (!this.areOpen) return cells;
    const byColumn = new Map(cells.map((cell) => [cell.col, cell]));
    for (const { range, isAdded } of this.#open) {
      for (let col = range.startCol; col <= range.endCol; col += 1) {
        const stored = byColumn.get(col);
        if (stored ? stored.formula !== undefined : !isAdded) continue;
        const cell: SheetCell = stored ?? {
          row,
          col,
          value: { type: "empty" },
          ...(styleIndex && { styleIndex }),
        };
        byColumn.set(col, { ...cell, arrayRange: range });
      }
    }
    this.#open = this.#open.filter(({ range }) => range.endRow > row);
    return [...byColumn.values()].sort((one, other) => one.col - other.col);
  }
}

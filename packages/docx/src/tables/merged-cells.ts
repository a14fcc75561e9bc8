// Cells that reach over several rows, while their table is cut into pages. Their content
// flows through the rows that stand on a page, and goes on where the merge goes on.

import type { AcquiredCell, AcquiredRow, AcquiredTable } from "./acquire-table.ts";
import { type CellFit, cellStart, endless, fitCell } from "./fit-cell.ts";
import type { CellCursor, MergeCursor, TableCursor } from "./table-cursor.ts";

/** A cell that takes part in a row's height. */
export interface CellPart {
  readonly cell: AcquiredCell;
  readonly start: CellCursor;
  /** The room for its content that the rows above offer. */
  readonly abovePt: number;
}

/** As it stands on the page. */
export interface MergedCell {
  readonly cell: AcquiredCell;
  readonly pieceStart: number;
  readonly pieceEnd: number;
  readonly fit: CellFit;
}

interface OpenMerge extends CellPart {
  readonly pieceStart: number;
}

interface MergeEnd {
  readonly lastGrowingRow: number;
  /** The height of the rows behind it. */
  readonly belowPt: number;
}

export class MergedCells {
  readonly placed: MergedCell[] = [];
  readonly #table: AcquiredTable;
  readonly #cursors: readonly MergeCursor[];
  readonly #ends = new Map<AcquiredCell, MergeEnd>();
  #open: readonly OpenMerge[] = [];

  constructor(table: AcquiredTable, cursor: TableCursor | undefined) {
    this.#table = table;
    this.#cursors = cursor?.merges ?? [];
  }

  /** The merged cell that ends in the row, or in rows below it that can't grow. */
  endingAt(cell: AcquiredCell, rowIndex: number, topRulePt: number): CellPart | undefined {
    const opener = this.#openerOf(cell);
    if (opener.rowSpan < 2) return undefined;
    const { lastGrowingRow, belowPt } = this.#endOf(opener);
    if (rowIndex < lastGrowingRow) return undefined;
    const merge =
      this.#open.find((one) => one.cell === opener) ?? this.#begin(opener, topRulePt, 0);
    return rowIndex > lastGrowingRow ? merge : { ...merge, abovePt: merge.abovePt + belowPt };
  }

  /** Rows of an exact height can't make room for what the merge lacks: the one above them does. */
  #endOf(opener: AcquiredCell): MergeEnd {
    const known = this.#ends.get(opener);
    if (known) return known;
    const { rows } = this.#table.table;
    let lastGrowingRow = opener.rowIndex + opener.rowSpan - 1;
    let belowPt = 0;
    while (lastGrowingRow > opener.rowIndex && rows[lastGrowingRow]?.heightRule === "exact") {
      belowPt += rows[lastGrowingRow]?.height ?? 0;
      lastGrowingRow -= 1;
    }
    const end = { lastGrowingRow, belowPt };
    this.#ends.set(opener, end);
    return end;
  }

  /** A row, or a part of it, goes to the page. */
  advance(
    { cells, topRulePt }: AcquiredRow,
    pieceIndex: number,
    heightPt: number,
    fits: readonly CellFit[],
    isRowComplete: boolean,
  ): void {
    const rowIndex = cells[0]?.rowIndex ?? 0;
    const open: OpenMerge[] = [];
    for (const [index, cell] of cells.entries()) {
      const opener = this.#openerOf(cell);
      if (opener.rowSpan < 2) continue;
      const merge =
        this.#open.find((one) => one.cell === opener) ?? this.#begin(opener, topRulePt, pieceIndex);
      const isEnd = isRowComplete && rowIndex === opener.rowIndex + opener.rowSpan - 1;
      const fit = fits[index];
      if (isEnd && fit) this.#place(merge, pieceIndex + 1, fit);
      else open.push({ ...merge, abovePt: merge.abovePt + heightPt });
    }
    this.#open = open;
  }

  /** What is still open takes what fits, and tells where it goes on. */
  close(pieceEnd: number): readonly MergeCursor[] {
    const cursors = this.#open.map((merge): MergeCursor => {
      const { cell, start, abovePt } = merge;
      const { margins, rowIndex, cellIndex, content } = cell;
      const heightPt = abovePt - margins.top - margins.bottom;
      const fit = fitCell(cell, start, { ...endless, heightPt, mustTake: false });
      this.#place(merge, pieceEnd, fit);
      const end: CellCursor = { ...cellStart, blockIndex: content.blocks.length };
      return { ...(fit.next ?? end), rowIndex, cellIndex };
    });
    this.#open = [];
    return cursors;
  }

  #openerOf(cell: AcquiredCell): AcquiredCell {
    const { mergedInto } = cell;
    if (!mergedInto) return cell;
    return this.#table.row(mergedInto.rowIndex).cells[mergedInto.cellIndex] ?? cell;
  }

  #begin(cell: AcquiredCell, topRulePt: number, pieceStart: number): OpenMerge {
    const start =
      this.#cursors.find(
        ({ rowIndex, cellIndex }) => rowIndex === cell.rowIndex && cellIndex === cell.cellIndex,
      ) ?? cellStart;
    return { cell, start, abovePt: -topRulePt, pieceStart };
  }

  #place({ cell, pieceStart }: OpenMerge, pieceEnd: number, fit: CellFit): void {
    this.placed.push({ cell, pieceStart, pieceEnd, fit });
  }
}

// Cells that reach over several rows, while their table is cut into pages. Their content
// flows through the rows that stand on a page, and goes on where the merge goes on.

import { getOrMake } from "@orvane/core/get-or-make";
import {
  type FlowCursor,
  type FlowPart,
  flowStart,
  type MergeCursor,
  type TableCursor,
} from "../flow/flow-cursor.ts";
import type { AcquiredCell, AcquiredRow, AcquiredTable } from "./acquire-table.ts";

/** A cell that takes part in a row's height. */
export interface CellPart {
  readonly cell: AcquiredCell;
  readonly start: FlowCursor;
  /** The room for its content that the rows above offer. */
  readonly abovePt: number;
}

/** A merged cell as it stands on the page. */
export interface MergedCell {
  readonly cell: AcquiredCell;
  readonly pieceStart: number;
  readonly pieceEnd: number;
  readonly fit: FlowPart;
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
  readonly #freshHeightPt: number;
  #open: readonly OpenMerge[] = [];
  /** Merges that end in the row that is cut. */
  readonly #cut: MergeCursor[] = [];

  constructor(table: AcquiredTable, freshHeightPt: number, cursor?: TableCursor) {
    this.#table = table;
    this.#freshHeightPt = freshHeightPt;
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
    return getOrMake(this.#ends, opener, () => {
      const { rows } = this.#table.table;
      let lastGrowingRow = opener.rowIndex + opener.rowSpan - 1;
      let belowPt = 0;
      while (lastGrowingRow > opener.rowIndex && rows[lastGrowingRow]?.heightRule === "exact") {
        belowPt += rows[lastGrowingRow]?.height ?? 0;
        lastGrowingRow -= 1;
      }
      return { lastGrowingRow, belowPt };
    });
  }

  /** A row, or a part of it, goes to the page. */
  advance(
    { cells, topRulePt }: AcquiredRow,
    pieceIndex: number,
    heightPt: number,
    fits: readonly FlowPart[],
    isRowComplete: boolean,
  ): void {
    const rowIndex = cells[0]?.rowIndex ?? 0;
    const open: OpenMerge[] = [];
    for (const [index, cell] of cells.entries()) {
      const opener = this.#openerOf(cell);
      if (opener.rowSpan < 2) continue;
      const merge =
        this.#open.find((one) => one.cell === opener) ?? this.#begin(opener, topRulePt, pieceIndex);
      const fit = fits[index];
      const isEnd = rowIndex === opener.rowIndex + opener.rowSpan - 1;
      const counts = rowIndex >= this.#endOf(opener).lastGrowingRow;
      if (fit && (isRowComplete ? isEnd : counts)) {
        this.#place(merge, pieceIndex + 1, fit);
        if (!isRowComplete) this.#cut.push(cursorBehind(merge.cell, fit));
      } else open.push({ ...merge, abovePt: merge.abovePt + heightPt });
    }
    this.#open = open;
  }

  /** What is still open takes what fits, and tells where it goes on. */
  close(pieceEnd: number): readonly MergeCursor[] {
    const cursors = this.#open.map((merge): MergeCursor => {
      const { cell, start, abovePt } = merge;
      const { margins, hangsOnHeight } = cell;
      const heightPt = abovePt - margins.top - margins.bottom;
      const cellHeightPt = hangsOnHeight ? heightPt : undefined;
      const room = { heightPt, freshHeightPt: this.#freshHeightPt, mustTake: false };
      const fit = cell.fill(start, { ...room, cellHeightPt });
      this.#place(merge, pieceEnd, fit);
      return cursorBehind(cell, fit);
    });
    this.#open = [];
    return [...this.#cut, ...cursors];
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
      ) ?? flowStart;
    return { cell, start, abovePt: -topRulePt, pieceStart };
  }

  #place({ cell, pieceStart }: OpenMerge, pieceEnd: number, fit: FlowPart): void {
    this.placed.push({ cell, pieceStart, pieceEnd, fit });
  }
}

function cursorBehind(cell: AcquiredCell, { next }: FlowPart): MergeCursor {
  const { rowIndex, cellIndex, blockCount: blockIndex } = cell;
  return { ...(next ?? { blockIndex }), rowIndex, cellIndex };
}

// The cells that the reader has picked: one, or all between two corners.

import type { CellRange } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { isEmpty, oneCell, wholeCell } from "../sheet/cell-areas.ts";
import { cellsOfRow, type OpenSheet } from "../sheet/open-sheet.ts";
import type { SheetAxis } from "../sheet/sheet-axis.ts";

export interface CellSelection {
  /** Stays when the selection grows. */
  readonly anchor: CellAddress;
  readonly focus: CellAddress;
  /**
   * The selection reaches from the first column to the last. With whole columns, too, this
   * is the whole sheet.
   */
  readonly hasWholeRows?: boolean;
  readonly hasWholeColumns?: boolean;
  /** Reading begins here, and nobody has picked it. */
  readonly isFirst?: boolean;
}

/**
 * Merged cells are picked as one, but do not widen whole rows and columns. These reach to
 * `end`, which is where scrolling ends unless it is said.
 */
export function rangeOf(
  sheet: OpenSheet,
  { anchor, focus, hasWholeRows, hasWholeColumns }: CellSelection,
  end: CellAddress = { row: sheet.lastRow, col: sheet.lastColumn },
): CellRange {
  const isWhole = hasWholeRows || hasWholeColumns;
  const corners = [anchor, focus].map((place) =>
    isWhole ? oneCell(place) : wholeCell(sheet, place),
  );
  const range = {
    startRow: Math.min(...corners.map(({ startRow }) => startRow)),
    endRow: Math.max(...corners.map(({ endRow }) => endRow)),
    startCol: Math.min(...corners.map(({ startCol }) => startCol)),
    endCol: Math.max(...corners.map(({ endCol }) => endCol)),
  };
  return {
    ...range,
    ...(hasWholeRows && { startCol: sheet.firstColumn, endCol: end.col }),
    ...(hasWholeColumns && { startRow: sheet.firstRow, endRow: end.row }),
  };
}

/** So many cells are copied as they were picked, also the empty ones behind the content. */
const FEW_CELLS = 100_000;

/** Where whole rows and columns are copied, or most of them, that ends with the content. */
export function copiedRange(sheet: OpenSheet, selection: CellSelection): CellRange {
  const end = endOfContent(sheet);
  const range = rangeOf(sheet, selection, end);
  const { startRow, endRow, startCol, endCol } = range;
  if ((endRow - startRow + 1) * (endCol - startCol + 1) <= FEW_CELLS) return range;
  return {
    ...range,
    endRow: Math.min(endRow, Math.max(startRow, end.row)),
    endCol: Math.min(endCol, Math.max(startCol, end.col)),
  };
}

export function endOfContent(sheet: OpenSheet): CellAddress {
  const { worksheet } = sheet;
  let [row, col] = [sheet.firstRow, sheet.firstColumn];
  const reach = (toRow: number, toCol: number) => {
    row = Math.max(row, toRow);
    col = Math.max(col, toCol);
  };
  for (const { startRow, startCol, endRow, endCol } of worksheet.mergeCells) {
    if (!isEmpty(cellsOfRow(sheet, startRow).get(startCol))) reach(endRow, endCol);
  }
  for (const { cells } of worksheet.rows) {
    for (const cell of cells) if (cell.value.type !== "empty") reach(cell.row, cell.col);
  }
  return { row, col };
}

/**
 * As far as the cells that have something, or lack it, go on in a row or column; from their last
 * one to the next that has something, or to the end.
 */
export function jumpFrom(
  sheet: OpenSheet,
  from: CellAddress,
  across: number,
  down: number,
): CellAddress {
  const isFull = ({ row, col }: CellAddress) =>
    !isEmpty(sheet.rowsByIndex.get(row)?.cells.find((cell) => cell.col === col));
  let at = from;
  let next = stepFrom(sheet, at, across, down);
  const goesOn = isFull(at) && isFull(next);
  while (next.row !== at.row || next.col !== at.col) {
    if (goesOn && !isFull(next)) return at;
    at = next;
    if (!goesOn && isFull(at)) return at;
    next = stepFrom(sheet, at, across, down);
  }
  return at;
}

/** The cell that lies so far below, or above. */
export function pageFrom(sheet: OpenSheet, { row, col }: CellAddress, length: number): CellAddress {
  const { rows, firstRow, lastRow } = sheet;
  const there = rows.placeAt(Math.max(0, rows.start(row) + length), lastRow);
  // A row may be higher than the window.
  const next = there === row ? stepFrom(sheet, { row, col }, 0, Math.sign(length)).row : there;
  return { row: Math.max(firstRow, next), col };
}

/** One step from the focus, past hidden places. */
export function stepFrom(
  { columns, rows, firstColumn, firstRow, lastColumn, lastRow }: OpenSheet,
  { row, col }: CellAddress,
  across: number,
  down: number,
): CellAddress {
  const next = (axis: SheetAxis, place: number, step: number, first: number, last: number) => {
    let at = place + step;
    while (at >= first && at <= last && axis.size(at) === 0) at += step;
    return at >= first && at <= last ? at : place;
  };
  return {
    row: down === 0 ? row : next(rows, row, down, firstRow, lastRow),
    col: across === 0 ? col : next(columns, col, across, firstColumn, lastColumn),
  };
}

// The cells that the reader has picked: one, or all between two corners.

import type { CellRange, SheetCell } from "@orvane/core/models/workbook";
import type { CellBook } from "../sheet/cell-book.ts";
import { cellsOfRow, mergeAt, type OpenSheet, shownText } from "../sheet/open-sheet.ts";
import type { SheetAxis } from "../sheet/sheet-axis.ts";
import type { CellPlace } from "../sheet/sheet-window.ts";

export interface CellSelection {
  /** Stays when the selection grows. */
  readonly anchor: CellPlace;
  readonly focus: CellPlace;
  /** From the first column to the last. With whole columns this is the whole sheet. */
  readonly hasWholeRows?: boolean;
  readonly hasWholeColumns?: boolean;
}

/**
 * Merged cells are picked as one, but do not widen whole rows and columns. These reach to
 * `end`, which is where scrolling ends unless it is said.
 */
export function rangeOf(
  sheet: OpenSheet,
  { anchor, focus, hasWholeRows, hasWholeColumns }: CellSelection,
  end: CellPlace = { row: sheet.lastRow, col: sheet.lastColumn },
): CellRange {
  const isWhole = hasWholeRows || hasWholeColumns;
  const corners = [anchor, focus].map(({ row, col }): CellRange => {
    const merged = isWhole ? undefined : mergeAt(sheet, row, col);
    return merged ?? { startRow: row, endRow: row, startCol: col, endCol: col };
  });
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

/** Where copies of whole rows and columns end: nothing stands behind it. */
export function endOfContent({ worksheet, firstRow, firstColumn }: OpenSheet): CellPlace {
  let [row, col] = [firstRow, firstColumn];
  const reach = (toRow: number, toCol: number) => {
    row = Math.max(row, toRow);
    col = Math.max(col, toCol);
  };
  for (const { endRow, endCol } of worksheet.mergeCells) reach(endRow, endCol);
  for (const { cells } of worksheet.rows) {
    for (const cell of cells) if (cell.value.type !== "empty") reach(cell.row, cell.col);
  }
  return { row, col };
}

/** One step from the focus, past hidden places. */
export function stepFrom(
  { columns, rows, firstColumn, firstRow, lastColumn, lastRow }: OpenSheet,
  { row, col }: CellPlace,
  across: number,
  down: number,
): CellPlace {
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

/**
 * As spreadsheets exchange it: tabs between columns, lines for rows. What is hidden, such as
 * the rows that a filter took away, is not copied.
 */
export function copiedText(sheet: OpenSheet, cells: CellBook, range: CellRange): string {
  const lines: string[] = [];
  const columns = sheet.columns.shownPlaces(range.startCol, range.endCol);
  const moved = movedCells(sheet);
  for (const row of sheet.rows.shownPlaces(range.startRow, range.endRow)) {
    const own = cellsOfRow(sheet, row);
    const texts: string[] = [];
    for (const col of columns) {
      const cell = moved.get(`${row} ${col}`) ?? own.get(col);
      const text = cell && shownText(sheet, cells, cell, cells.lookOf(cell.styleIndex))?.text;
      texts.push(quoted(text ?? ""));
    }
    lines.push(texts.join("\t"));
  }
  return lines.join("\n");
}

/** Merged cells show their text even where the first of them are hidden. */
function movedCells(sheet: OpenSheet): ReadonlyMap<string, SheetCell> {
  const { columns, rows, worksheet } = sheet;
  const moved = new Map<string, SheetCell>();
  for (const { startRow, startCol, endRow, endCol } of worksheet.mergeCells) {
    if (rows.size(startRow) > 0 && columns.size(startCol) > 0) continue;
    const [row] = rows.shownPlaces(startRow, endRow);
    const [col] = columns.shownPlaces(startCol, endCol);
    const cell = cellsOfRow(sheet, startRow).get(startCol);
    if (cell) moved.set(`${row} ${col}`, cell);
  }
  return moved;
}

/** Only where the text would be taken for several cells, or its first quote for one of these. */
function quoted(text: string): string {
  return /^"|[\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

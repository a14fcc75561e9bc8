// A sheet that is being shown: where its columns and rows lie, and what stands in them.

import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { covers } from "@orvane/core/models/cell-ranges";
import type { CellRange, SheetCell, SheetRow, Worksheet } from "@orvane/core/models/workbook";
import type { CellBook, CellLook, CellText } from "./cell-book.ts";
import { ConditionalLooks, type ShownLook } from "./conditional-looks.ts";
import { GatheredRows } from "./gathered-rows.ts";
import { cellsByColumn } from "./row-cells.ts";
import { SheetAxis } from "./sheet-axis.ts";
import { SheetFormulas } from "./sheet-formulas.ts";
import { Sparklines } from "./sparklines.ts";

export interface OpenSheet {
  readonly worksheet: Worksheet;
  readonly columns: SheetAxis;
  readonly rows: SheetAxis;
  /** Where scrolling begins: behind what the author had scrolled away for good. */
  readonly firstColumn: number;
  readonly firstRow: number;
  readonly lastUsedColumn: number;
  /** Where scrolling ends: some way behind the content. */
  readonly lastColumn: number;
  readonly lastRow: number;
  /** While the sheet is read, those that have come since are here, too. */
  readonly rowsByIndex: ReadonlyMap<number, SheetRow>;
  /** All that reckon with the sheet's cells share their values, and the time for it. */
  readonly formulas: SheetFormulas;
  readonly conditions: ConditionalLooks;
  readonly sparklines: Sparklines;
}

/** The rows may have been gathered while they arrived. */
export function openSheet(
  worksheet: Worksheet,
  cells: CellBook,
  gathered = gatherRows(worksheet, cells),
): OpenSheet {
  const { row: firstRow, col: firstColumn } = worksheet.frozenFrom ?? { row: 1, col: 1 };
  let lastColumn = Math.max(firstColumn - 1, gathered.lastColumn);
  let lastRow = Math.max(firstRow - 1, gathered.lastRow);
  for (const { endRow, endCol } of worksheet.mergeCells) {
    lastColumn = Math.max(lastColumn, endCol);
    lastRow = Math.max(lastRow, endRow);
  }
  for (const { row, col } of (worksheet.sparklines ?? []).flatMap((group) => group.cells)) {
    lastColumn = Math.max(lastColumn, col);
    lastRow = Math.max(lastRow, row);
  }
  for (const { anchor } of worksheet.objects) {
    lastColumn = Math.max(lastColumn, (anchor.to ?? anchor.from).col + 1);
    lastRow = Math.max(lastRow, (anchor.to ?? anchor.from).row + 1);
  }
  const formulas = new SheetFormulas(worksheet, cells);
  const sheet: OpenSheet = {
    worksheet,
    columns: gathered.columns,
    rows: new SheetAxis(gathered.usualHeight, new Map(gathered.heights)),
    firstColumn,
    firstRow,
    lastUsedColumn: lastColumn,
    lastColumn: Math.min(LAST_COLUMN, Math.max(26, lastColumn + 4)),
    lastRow: Math.min(LAST_ROW, Math.max(60, lastRow + 20)),
    rowsByIndex: gathered.byIndex,
    formulas,
    conditions: new ConditionalLooks(worksheet, cells, formulas),
    sparklines: new Sparklines(worksheet, formulas),
  };
  return worksheet.isCut ? endingAtCut(sheet) : sheet;
}

/** Empty rows behind its last one would pass for the end of the content. */
export function endingAtCut(sheet: OpenSheet): OpenSheet {
  const lastRow = Math.max(sheet.firstRow, sheet.worksheet.rows.at(-1)?.index ?? 0);
  return { ...sheet, worksheet: { ...sheet.worksheet, isCut: true }, lastRow };
}

function gatherRows(worksheet: Worksheet, cells: CellBook): GatheredRows {
  const gathered = new GatheredRows(worksheet, cells);
  gathered.add(worksheet.rows);
  return gathered;
}

/** The sheet with room to scroll to a cell behind its content, to which a link may lead. */
export function reaching(sheet: OpenSheet, place?: { row: number; col: number }): OpenSheet {
  const { row = 0, col = 0 } = place ?? {};
  if (row <= sheet.lastRow && col <= sheet.lastColumn) return sheet;
  return {
    ...sheet,
    lastRow: Math.min(LAST_ROW, Math.max(sheet.lastRow, row)),
    lastColumn: Math.min(LAST_COLUMN, Math.max(sheet.lastColumn, col)),
  };
}

export const cellsOfRow = (
  { rowsByIndex }: OpenSheet,
  index: number,
): ReadonlyMap<number, SheetCell> => cellsByColumn(rowsByIndex.get(index));

/** How a place looks with all that its table and the rules of the sheet make of it. */
export function shownLook(
  sheet: OpenSheet,
  cells: CellBook,
  row: number,
  col: number,
  cell: SheetCell | undefined,
): ShownLook {
  const own = cells.lookOf(styleAt(sheet, row, col, cell));
  return sheet.conditions.lookAt(row, col, cell, own);
}

/** What a cell shows of its value on this sheet. */
export function shownText(
  { worksheet }: OpenSheet,
  cells: Pick<CellBook, "textOf">,
  { value }: SheetCell,
  look: Pick<CellLook, "numberFormat">,
): CellText | undefined {
  const isZero = value.type === "number" && value.number === 0;
  return isZero && worksheet.hidesZeros ? undefined : cells.textOf(value, look);
}

/** The text of a cell as it is shown at a place. */
export function textOfCell(
  sheet: OpenSheet,
  cells: CellBook,
  cell: SheetCell,
  { row, col }: Pick<SheetCell, "row" | "col">,
): string {
  const look = shownLook(sheet, cells, row, col, cell);
  return shownText(sheet, cells, cell, look)?.text ?? "";
}

/** The merged cell that covers a place. */
export function mergeAt({ worksheet }: OpenSheet, row: number, col: number): CellRange | undefined {
  return worksheet.mergeCells.find((range) => covers(range, row, col));
}

/** Places without a cell look like their row, or else like their column. */
export function styleAt(
  { worksheet, rowsByIndex }: OpenSheet,
  row: number,
  column: number,
  cell: SheetCell | undefined,
): number | undefined {
  if (cell) return cell.styleIndex;
  return rowsByIndex.get(row)?.styleIndex ?? worksheet.colStyles?.[column];
}

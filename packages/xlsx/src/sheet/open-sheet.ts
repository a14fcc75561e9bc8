// A sheet that is being shown: where its columns and rows lie, and what stands in them.

import { createSurface } from "@orvane/core/canvas/surfaces";
import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { covers } from "@orvane/core/models/cell-ranges";
import type { CellRange, SheetCell, SheetRow, Worksheet } from "@orvane/core/models/workbook";
import type { CellBook, CellLook, CellText } from "./cell-book.ts";
import {
  INDENT_WIDTH,
  isWrapped,
  lineHeightOf,
  PIXELS_PER_POINT,
  piecesOf,
  TAKEN_WIDTH,
  widthOf,
  wrappedLines,
} from "./cell-lines.ts";
import { ConditionalLooks, type ShownLook } from "./conditional-looks.ts";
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
  readonly rowsByIndex: ReadonlyMap<number, SheetRow>;
  /** All that reckon with the sheet's cells share their values, and the time for it. */
  readonly formulas: SheetFormulas;
  readonly conditions: ConditionalLooks;
  readonly sparklines: Sparklines;
}

/** Wide as a digit of the usual font. */
const USUAL_DIGIT_PIXELS = 7;
const MOST_DIGIT_PIXELS = 4096;

export function openSheet(worksheet: Worksheet, cells: CellBook): OpenSheet {
  const { rows, defaultRowHeight, mergeCells } = worksheet;
  const columns = columnsOf(worksheet, cells);
  const neededHeight = heightMeter(columns, mergeCells, cells);
  const usualHeight = defaultRowHeight * PIXELS_PER_POINT;
  const heights = new Map<number, number>();
  const { row: firstRow, col: firstColumn } = worksheet.frozenFrom ?? { row: 1, col: 1 };
  let lastColumn = firstColumn - 1;
  let lastRow = firstRow - 1;
  for (const { endRow, endCol } of mergeCells) {
    lastColumn = Math.max(lastColumn, endCol);
    lastRow = Math.max(lastRow, endRow);
  }
  for (const { row, col } of (worksheet.sparklines ?? []).flatMap((group) => group.cells)) {
    lastColumn = Math.max(lastColumn, col);
    lastRow = Math.max(lastRow, row);
  }
  for (const row of rows) {
    const stored = row.hidden ? 0 : row.height;
    const height =
      stored === null ? Math.max(usualHeight, neededHeight(row)) : stored * PIXELS_PER_POINT;
    if (height !== usualHeight) heights.set(row.index, height);
    lastRow = Math.max(lastRow, row.index);
    for (const { col } of row.cells) lastColumn = Math.max(lastColumn, col);
  }
  for (const { anchor } of worksheet.objects) {
    lastColumn = Math.max(lastColumn, (anchor.to ?? anchor.from).col + 1);
    lastRow = Math.max(lastRow, (anchor.to ?? anchor.from).row + 1);
  }
  const formulas = new SheetFormulas(worksheet, cells);
  return {
    worksheet,
    columns,
    rows: new SheetAxis(usualHeight, heights),
    firstColumn,
    firstRow,
    lastUsedColumn: lastColumn,
    lastColumn: Math.min(LAST_COLUMN, Math.max(26, lastColumn + 4)),
    lastRow: Math.min(LAST_ROW, Math.max(60, lastRow + 20)),
    rowsByIndex: new Map(rows.map((row) => [row.index, row])),
    formulas,
    conditions: new ConditionalLooks(worksheet, cells, formulas),
    sparklines: new Sparklines(worksheet, formulas),
  };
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

function columnsOf(
  { colWidths, defaultColWidth, isRightToLeft }: Worksheet,
  cells: CellBook,
): SheetAxis {
  const digitPixels = digitWidth(cells);
  const pixels = (width: number) => Math.round(width * digitPixels);
  const widths = Object.entries(colWidths).map(
    ([column, width]) => [Number(column), pixels(width)] as const,
  );
  return new SheetAxis(pixels(defaultColWidth), new Map(widths), isRightToLeft);
}

/** Rows arrive bit by bit. Opening a sheet with all of them then takes no time. */
export function rowMeter(
  worksheet: Worksheet,
  cells: CellBook,
): (rows: readonly SheetRow[]) => void {
  const neededHeight = heightMeter(columnsOf(worksheet, cells), worksheet.mergeCells, cells);
  return (rows) => {
    for (const row of rows) if (row.height === null && !row.hidden) neededHeight(row);
  };
}

/** Columns are measured in the widest digit of the font that cells have of themselves. */
function digitWidth(cells: CellBook): number {
  const context = createSurface(1, 1)?.context;
  if (!context) return USUAL_DIGIT_PIXELS;
  const { font } = cells.lookOf();
  const widths = Array.from("0123456789", (text) => widthOf(context, [{ text, font }]));
  const widest = Math.round(Math.max(...widths));
  return widest >= 1 && widest <= MOST_DIGIT_PIXELS ? widest : USUAL_DIGIT_PIXELS;
}

/** Measures rows whose height was not stored. Merged cells have no say in it. */
function heightMeter(
  columns: SheetAxis,
  mergeCells: readonly CellRange[],
  cells: CellBook,
): (row: SheetRow) => number {
  const context = createSurface(1, 1)?.context;
  const merged = new Set(mergeCells.map(({ startRow, startCol }) => `${startRow} ${startCol}`));
  const heightOf = ({ row, col, value, styleIndex }: SheetCell): number => {
    if (merged.has(`${row} ${col}`)) return 0;
    const look = cells.lookOf(styleIndex);
    const { format, font } = look;
    const isText = value.type === "text" || value.type === "shared";
    const text = isText ? cells.textOf(value, look) : undefined;
    if (!text) return lineHeightOf(context, [], font);
    const lineHeight = lineHeightOf(context, piecesOf(text, font), font);
    if (!isWrapped(format) || !context) return lineHeight;
    const width = columns.size(col) - TAKEN_WIDTH - (format.indent ?? 0) * INDENT_WIDTH;
    return width > 0 ? lineHeight * wrappedLines(context, text, font, width).length : lineHeight;
  };
  return (row) => {
    let height = heightsOfRows.get(row);
    if (height === undefined) {
      height = row.cells.reduce((most, cell) => Math.max(most, heightOf(cell) + 2), 0);
      heightsOfRows.set(row, height);
    }
    return height;
  };
}

/** A long sheet is opened several times while it grows, always with the rows that it had. */
const heightsOfRows = new WeakMap<SheetRow, number>();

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
  cells: CellBook,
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

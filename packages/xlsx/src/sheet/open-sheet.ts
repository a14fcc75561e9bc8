// A sheet that is being shown: where its columns and rows lie, and what stands in them.

import type { CellRange, SheetCell, SheetRow, Worksheet } from "@orvane/core/models/workbook";
import type { CellBook } from "./cell-book.ts";
import { ConditionalLooks } from "./conditional-looks.ts";
import { SheetAxis } from "./sheet-axis.ts";

export interface OpenSheet {
  readonly worksheet: Worksheet;
  readonly columns: SheetAxis;
  readonly rows: SheetAxis;
  /** Where scrolling ends: some way behind the content. */
  readonly lastColumn: number;
  readonly lastRow: number;
  readonly rowsByIndex: ReadonlyMap<number, SheetRow>;
  readonly conditions: ConditionalLooks;
}

const mostColumns = 16_384;
const mostRows = 1_048_576;
/** Wide as a digit of the usual font. */
const digitPixels = 7;
const pixelsPerPoint = 4 / 3;

export function openSheet(worksheet: Worksheet, cells: CellBook): OpenSheet {
  const { rows, colWidths, defaultColWidth, defaultRowHeight, mergeCells } = worksheet;
  const heights = new Map<number, number>();
  let lastColumn = 0;
  let lastRow = 0;
  for (const { endRow, endCol } of mergeCells) {
    lastColumn = Math.max(lastColumn, endCol);
    lastRow = Math.max(lastRow, endRow);
  }
  for (const row of rows) {
    const height = row.hidden ? 0 : (row.height ?? neededHeight(row, defaultRowHeight, cells));
    if (height !== defaultRowHeight) heights.set(row.index, height * pixelsPerPoint);
    lastRow = Math.max(lastRow, row.index);
    for (const { col } of row.cells) lastColumn = Math.max(lastColumn, col);
  }
  for (const { anchor } of [...worksheet.images, ...worksheet.charts]) {
    lastColumn = Math.max(lastColumn, (anchor.to ?? anchor.from).col + 1);
    lastRow = Math.max(lastRow, (anchor.to ?? anchor.from).row + 1);
  }
  const widths = Object.entries(colWidths).map(
    ([column, width]) => [Number(column), columnPixels(width)] as const,
  );
  return {
    worksheet,
    columns: new SheetAxis(columnPixels(defaultColWidth), new Map(widths)),
    rows: new SheetAxis(defaultRowHeight * pixelsPerPoint, heights),
    lastColumn: Math.min(mostColumns, Math.max(26, lastColumn + 4)),
    lastRow: Math.min(mostRows, Math.max(60, lastRow + 20)),
    rowsByIndex: new Map(rows.map((row) => [row.index, row])),
    conditions: new ConditionalLooks(worksheet, cells),
  };
}

function columnPixels(width: number): number {
  return Math.round(width * digitPixels);
}

/** Of a row whose height was not stored: its largest letters, and the lines that were typed. */
function neededHeight({ cells: own }: SheetRow, usual: number, cells: CellBook): number {
  let height = usual;
  for (const { value, styleIndex } of own) {
    const look = cells.lookOf(styleIndex);
    const lines = look.format.wrapText
      ? (cells.textOf(value, look)?.text.split("\n").length ?? 1)
      : 1;
    height = Math.max(height, lines * look.font.size * 1.25 + 1.5);
  }
  return height;
}

const cellsOfRows = new WeakMap<SheetRow, ReadonlyMap<number, SheetCell>>();

/** By column. */
export function cellsOfRow(
  { rowsByIndex }: OpenSheet,
  index: number,
): ReadonlyMap<number, SheetCell> {
  const row = rowsByIndex.get(index);
  if (!row) return noCells;
  const known = cellsOfRows.get(row) ?? new Map(row.cells.map((cell) => [cell.col, cell]));
  cellsOfRows.set(row, known);
  return known;
}

const noCells: ReadonlyMap<number, SheetCell> = new Map();

/** The merged cell that covers a place. */
export function mergeAt(
  { worksheet }: OpenSheet,
  row: number,
  column: number,
): CellRange | undefined {
  return worksheet.mergeCells.find(
    ({ startRow, endRow, startCol, endCol }) =>
      startRow <= row && row <= endRow && startCol <= column && column <= endCol,
  );
}

/** A cell looks like its row, or else its column, when it has no look of its own. */
export function styleAt(
  { worksheet, rowsByIndex }: OpenSheet,
  row: number,
  column: number,
  cell: SheetCell | undefined,
): number | undefined {
  return cell?.styleIndex ?? rowsByIndex.get(row)?.styleIndex ?? worksheet.colStyles?.[column];
}

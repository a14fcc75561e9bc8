// The rows of a sheet as they arrive. A long sheet is opened several times while it grows, and
// each of its rows is looked at once for all of them.

import { createSurface } from "@orvane/core/canvas/surfaces";
import type { SheetCell, SheetRow, Worksheet } from "@orvane/core/models/workbook";
import { heightWithin } from "@orvane/parsers/xlsx/sheet-measures";
import type { CellBook } from "./cell-book.ts";
import {
  CELL_PADDING,
  INDENT_WIDTH,
  isWrapped,
  leaningOf,
  lineHeightOf,
  PIXELS_PER_POINT,
  piecesOf,
  STACKED,
  stackedColumns,
  TAKEN_WIDTH,
  turnedSize,
  unbrokenLine,
  widthOf,
  wrappedLines,
} from "./cell-lines.ts";
import { ColumnWidths } from "./column-widths.ts";
import { packRows } from "./packed-rows.ts";
import { placeKey } from "./row-cells.ts";
import type { SheetAxis } from "./sheet-axis.ts";

export class GatheredRows {
  readonly rows: SheetRow[] = [];
  readonly byIndex = new Map<number, SheetRow>();
  readonly usualHeight: number;
  /** Rows that are not as high as usual, in CSS pixels. */
  readonly heights = new Map<number, number>();
  lastRow = 0;
  lastColumn = 0;
  readonly #cells: CellBook;
  readonly #widths: ColumnWidths;
  /** Whether each area of merged cells lies in a single row. */
  readonly #merged: ReadonlyMap<number, boolean>;
  readonly #context = createSurface(1, 1)?.context;

  constructor(worksheet: Worksheet, cells: CellBook) {
    const { defaultRowHeight, mergeCells } = worksheet;
    this.#cells = cells;
    this.#widths = new ColumnWidths(worksheet, cells);
    this.usualHeight = defaultRowHeight * PIXELS_PER_POINT;
    this.#merged = new Map(
      mergeCells.map(({ startRow, startCol, endRow }) => [
        placeKey(startRow, startCol),
        startRow === endRow,
      ]),
    );
  }

  get columns(): SheetAxis {
    return this.#widths.axis;
  }

  add(rows: readonly SheetRow[]): void {
    this.#widths.fit(rows, ({ row, col }) => this.#merged.has(placeKey(row, col)));
    const packed = packRows(rows);
    for (const [at, row] of rows.entries()) {
      this.rows.push(packed[at]!);
      this.byIndex.set(row.index, packed[at]!);
      // Packed ones are unpacked whenever they are asked for.
      const { cells } = row;
      const height = this.#heightOf(row, cells);
      if (height !== this.usualHeight) this.heights.set(row.index, height);
      this.lastRow = Math.max(this.lastRow, row.index);
      for (const { col } of cells) this.lastColumn = Math.max(this.lastColumn, col);
    }
  }

  #heightOf({ hidden, height }: SheetRow, cells: readonly SheetCell[]): number {
    if (hidden) return 0;
    if (height !== null) return height * PIXELS_PER_POINT;
    let needed = this.usualHeight;
    for (const cell of cells) needed = Math.max(needed, this.#neededHeight(cell) + 2);
    return heightWithin(needed / PIXELS_PER_POINT) * PIXELS_PER_POINT;
  }

  /** Merged cells get room for one line, and none if they have several rows. */
  #neededHeight({ row, col, value, styleIndex }: SheetCell): number {
    const isWithinRow = this.#merged.size > 0 ? this.#merged.get(placeKey(row, col)) : undefined;
    if (isWithinRow === false) return 0;
    const context = this.#context;
    const look = this.#cells.lookOf(styleIndex);
    const { format, font } = look;
    const isText = value.type === "text" || value.type === "shared";
    const { textRotation: rotation = 0 } = format;
    const isTurned = rotation > 0;
    const text = isText || isTurned ? this.#cells.textOf(value, look) : undefined;
    if (!text) return lineHeightOf(context, [], font);
    const lineHeight = lineHeightOf(context, piecesOf(text, font), font);
    if (isWithinRow) return lineHeight;
    if (rotation === STACKED) {
      const columns = stackedColumns(text, font, isWrapped(format), Number.POSITIVE_INFINITY);
      const longest = Math.max(...columns.map(({ length }) => length));
      return longest * font.size * PIXELS_PER_POINT + 2 * CELL_PADDING;
    }
    if (isTurned && context) {
      const length = widthOf(context, unbrokenLine(text, font));
      return turnedSize(leaningOf(rotation), length, lineHeight).height + 2 * CELL_PADDING;
    }
    if (!isWrapped(format) || !context) return lineHeight;
    const width = this.columns.size(col) - TAKEN_WIDTH - (format.indent ?? 0) * INDENT_WIDTH;
    if (width <= 0) return lineHeight;
    // No row is higher, however long the text.
    const most = Math.ceil(
      (heightWithin(Number.POSITIVE_INFINITY) * PIXELS_PER_POINT) / lineHeight,
    );
    return lineHeight * wrappedLines(context, text, font, width, most).length;
  }
}

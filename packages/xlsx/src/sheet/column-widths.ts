// How wide the columns of a sheet are. Files that programs write often state no widths, and their
// columns would be rows of "####" and names without an end: such a column grows with what it has
// no room for.

import { createSurface } from "@orvane/core/canvas/surfaces";
import { isGeneralCode } from "@orvane/core/excel-number-format/general-section";
import type { SheetCell, SheetRow, Worksheet } from "@orvane/core/models/workbook";
import type { CellBook } from "./cell-book.ts";
import { isWrapped, TAKEN_WIDTH, unbrokenLine, widthOf } from "./cell-lines.ts";
import { SheetAxis } from "./sheet-axis.ts";

/** Wide as a digit of the usual font. */
const USUAL_DIGIT_PIXELS = 7;
const MOST_DIGIT_PIXELS = 4096;
/** Longer texts are cut after all. */
const WIDEST_TEXT = 260;
const WIDEST_NUMBER = 400;
/** What stands below them is like them, and a sheet may have a million more. */
const MEASURED_ROWS = 1000;

export class ColumnWidths {
  axis: SheetAxis;
  readonly #usual: number;
  readonly #sizes: Map<number, number>;
  readonly #stated: ReadonlySet<number>;
  readonly #isRightToLeft: boolean | undefined;
  readonly #cells: CellBook;
  readonly #context = createSurface(1, 1)?.context;
  /** By column and style: numbers nearer to zero are no wider. */
  readonly #largest = new Map<string, number>();
  #rows = 0;

  constructor({ colWidths, defaultColWidth, isRightToLeft }: Worksheet, cells: CellBook) {
    const digitPixels = digitWidth(cells);
    const pixels = (width: number) => Math.round(width * digitPixels);
    const widths = Object.entries(colWidths).map(
      ([column, width]) => [Number(column), pixels(width)] as const,
    );
    this.#cells = cells;
    this.#usual = pixels(defaultColWidth);
    this.#sizes = new Map(widths);
    this.#stated = new Set(this.#sizes.keys());
    this.#isRightToLeft = isRightToLeft;
    this.axis = this.#newAxis();
  }

  /** Columns only ever grow: their reader may be looking at them. */
  fit(rows: readonly SheetRow[], isMerged: (cell: SheetCell) => boolean): void {
    let hasGrown = false;
    for (const { cells, hidden } of rows) {
      if (this.#rows >= MEASURED_ROWS) break;
      this.#rows += 1;
      if (hidden) continue;
      for (const [at, cell] of cells.entries()) {
        const { col } = cell;
        if (this.#stated.has(col)) continue;
        const next = cells[at + 1];
        const isFree = next?.col !== col + 1 || next.value.type === "empty";
        const needed = this.#neededWidth(cell, isFree);
        if (needed <= (this.#sizes.get(col) ?? this.#usual) || isMerged(cell)) continue;
        this.#sizes.set(col, needed);
        hasGrown = true;
      }
    }
    if (hasGrown) this.axis = this.#newAxis();
  }

  #newAxis(): SheetAxis {
    return new SheetAxis(this.#usual, new Map(this.#sizes), this.#isRightToLeft);
  }

  /** Texts run on over free cells beside them; numbers never do. */
  #neededWidth({ col, value, styleIndex }: SheetCell, isFree: boolean): number {
    const isNumber = value.type === "number";
    const isText = value.type === "text" || value.type === "shared";
    if (!isNumber && (!isText || isFree)) return 0;
    if (isNumber) {
      const key = `${col} ${styleIndex} ${value.number < 0}`;
      const size = Math.abs(value.number);
      if (size <= (this.#largest.get(key) ?? -1)) return 0;
      this.#largest.set(key, size);
    }
    const look = this.#cells.lookOf(styleIndex);
    const { format, font, numberFormat } = look;
    if (format.textRotation || format.shrinkToFit || (isText && isWrapped(format))) return 0;
    // Without a format, a number may lose decimals.
    const isPlain = isNumber && isGeneralCode(numberFormat);
    const shown = isPlain ? { type: "number" as const, number: Math.trunc(value.number) } : value;
    const text = this.#cells.textOf(shown, look);
    if (!text || text.fill || !this.#context) return 0;
    const width = Math.ceil(widthOf(this.#context, unbrokenLine(text, font))) + TAKEN_WIDTH + 2;
    return Math.min(width, isNumber ? WIDEST_NUMBER : WIDEST_TEXT);
  }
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

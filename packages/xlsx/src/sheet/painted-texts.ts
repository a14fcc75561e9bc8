// The texts of numbers for those who paint them, again and again as a sheet is scrolled. Whoever
// reads each cell once asks the cell book itself, which keeps none of them.

import type { CellValue } from "@orvane/core/models/workbook";
import type { CellBook, CellLook, CellText } from "./cell-book.ts";

/** More than a window shows. */
const MOST_TEXTS = 20_000;

export class PaintedTexts {
  readonly #cells: Pick<CellBook, "textOf">;
  /** Formatted once for each format: nearly all cells keep theirs. */
  readonly #known = new Map<
    CellValue,
    { readonly code: string; readonly text: CellText | undefined }
  >();

  constructor(cells: Pick<CellBook, "textOf">) {
    this.#cells = cells;
  }

  textOf(value: CellValue, look: Pick<CellLook, "numberFormat">): CellText | undefined {
    if (value.type !== "number") return this.#cells.textOf(value, look);
    const known = this.#known.get(value);
    if (known?.code === look.numberFormat) return known.text;
    const text = this.#cells.textOf(value, look);
    if (this.#known.size >= MOST_TEXTS) this.#known.clear();
    this.#known.set(value, { code: look.numberFormat, text });
    return text;
  }
}

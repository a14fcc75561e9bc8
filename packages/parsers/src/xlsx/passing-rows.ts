// The rows of a sheet on their way to whoever shows them. Formulas of the first ones may need
// others before it is their turn.

import type { SheetRow } from "@orvane/core/models/workbook";

/** These fill a window, and what is sent to it at first. */
const FIRST_ROWS = 200;
const FIRST_CELLS = 2000;

export class PassingRows {
  readonly #source: Iterator<SheetRow>;
  readonly #first: SheetRow[] = [];
  #firstCells = 0;
  /** All rows of the sheet, once they are known: they needn't be read twice. */
  all: readonly SheetRow[] | undefined;

  constructor(rows: Iterable<SheetRow>) {
    this.#source = rows[Symbol.iterator]();
  }

  *[Symbol.iterator](): Generator<SheetRow> {
    for (let at = 0; ; at += 1) {
      const row = this.all ? this.all[at] : (this.#first[at] ?? this.#next());
      if (!row) return;
      yield row;
    }
  }

  /** Undefined for a sheet that has no more than these. */
  readFirst(): readonly SheetRow[] | undefined {
    while (!this.#hasFirst) {
      if (this.#next()) continue;
      this.all = this.#first;
      return undefined;
    }
    return this.#first;
  }

  get #hasFirst(): boolean {
    return this.#first.length >= FIRST_ROWS && this.#firstCells >= FIRST_CELLS;
  }

  #next(): SheetRow | undefined {
    const { value, done } = this.#source.next();
    if (done) return undefined;
    if (this.#hasFirst) return value;
    this.#first.push(value);
    this.#firstCells += value.cells.length;
    return value;
  }
}

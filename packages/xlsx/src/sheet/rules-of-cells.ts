// Which rules hold for a cell. A sheet may have 100,000 ranges, all of which each row in sight
// looks through. So their edges lie next to each other in memory, which is many times as fast
// as going from object to object.

import type { ConditionalFormat } from "@orvane/core/models/workbook";

/** Those behind them could hardly add anything to a cell, and the page waits. */
const MOST_RULES_OF_CELL = 500;
/** Its four edges, and the place of its rule. */
const NUMBERS_OF_RANGE = 5;

export class RulesOfCells {
  readonly #formats: readonly ConditionalFormat[];
  readonly #ranges: Int32Array;
  /** Where the ranges begin that reach into the row asked for last. Its other cells come next. */
  #inRow: readonly number[] = [];
  #row = 0;

  constructor(formats: readonly ConditionalFormat[]) {
    this.#formats = formats;
    const count = formats.reduce((sum, { ranges }) => sum + ranges.length, 0);
    this.#ranges = new Int32Array(count * NUMBERS_OF_RANGE);
    let at = 0;
    for (const [place, { ranges }] of formats.entries()) {
      for (const { startRow, endRow, startCol, endCol } of ranges) {
        this.#ranges.set([startRow, endRow, startCol, endCol, place], at);
        at += NUMBERS_OF_RANGE;
      }
    }
  }

  at(row: number, column: number): ConditionalFormat[] {
    const ranges = this.#ranges;
    const found: ConditionalFormat[] = [];
    let last = -1;
    for (const at of this.#rangesIn(row)) {
      if (column < ranges[at + 2]! || column > ranges[at + 3]!) continue;
      const place = ranges[at + 4]!;
      if (place === last) continue;
      last = place;
      found.push(this.#formats[place]!);
      if (found.length === MOST_RULES_OF_CELL) break;
    }
    return found;
  }

  #rangesIn(row: number): readonly number[] {
    if (row === this.#row) return this.#inRow;
    const ranges = this.#ranges;
    const inRow: number[] = [];
    for (let at = 0; at < ranges.length; at += NUMBERS_OF_RANGE) {
      if (row >= ranges[at]! && row <= ranges[at + 1]!) inRow.push(at);
    }
    this.#row = row;
    this.#inRow = inRow;
    return inRow;
  }
}

// Which rules hold for a cell. A sheet may have 100,000 ranges, all of which each cell in sight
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
    for (let at = 0; at < ranges.length; at += NUMBERS_OF_RANGE) {
      if (row < ranges[at]! || row > ranges[at + 1]!) continue;
      if (column < ranges[at + 2]! || column > ranges[at + 3]!) continue;
      const place = ranges[at + 4]!;
      if (place === last) continue;
      last = place;
      found.push(this.#formats[place]!);
      if (found.length === MOST_RULES_OF_CELL) break;
    }
    return found;
  }
}

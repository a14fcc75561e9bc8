// Merged cells for whoever goes through a sheet row by row. A sheet may have very many, of which
// few lie in one row.

import type { CellRange } from "@orvane/core/models/workbook";

export class MergedBeside<Merged extends CellRange> {
  /** The next one is the last. */
  readonly #below: Merged[];
  #beside: readonly Merged[] = [];

  constructor(merged: readonly Merged[]) {
    this.#below = [...merged].sort((one, other) => other.startRow - one.startRow);
  }

  /** Those that reach into a row. Rows are asked about from above. */
  at(row: number): readonly Merged[] {
    const begun: Merged[] = [];
    while ((this.#below.at(-1)?.startRow ?? Number.POSITIVE_INFINITY) <= row)
      begun.push(this.#below.pop()!);
    if (begun.length > 0 || this.#beside.some(({ endRow }) => endRow < row))
      this.#beside = [...this.#beside, ...begun].filter(({ endRow }) => endRow >= row);
    return this.#beside;
  }
}

// Looks for words in all sheets of a workbook that have a tab, and leads from one cell that has
// them to the next.

import type { SheetRef } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { cellTest, findCells } from "../sheet/find-cells.ts";
import { hasTab, type XlsxWorkbook } from "../workbook/xlsx-workbook.ts";

export interface FoundCell extends CellAddress {
  readonly sheet: number;
}

export interface SheetFinderHooks {
  workbook(): XlsxWorkbook | undefined;
  /** Where the reader is: the first match is the next one from there. */
  reached(): FoundCell;
  onMatch(cell: FoundCell): void;
}

export class SheetFinder {
  readonly #hooks: SheetFinderHooks;
  #found: readonly FoundCell[] = [];
  #active: number | undefined;
  /** Raised by whatever makes a running search pointless. */
  #turn = 0;

  constructor(hooks: SheetFinderHooks) {
    this.#hooks = hooks;
  }

  /** Empty for a search that a later one has overtaken. */
  async find(words: string): Promise<readonly FoundCell[]> {
    this.clear();
    const turn = this.#turn;
    const workbook = this.#hooks.workbook();
    if (!workbook || words === "") return [];
    const isWanted = () => turn === this.#turn && workbook === this.#hooks.workbook();
    const test = cellTest(words, workbook.cells);
    const found: FoundCell[] = [];
    for (const sheet of tabsOf(workbook.sheets)) {
      const read = await workbook.readSheet(sheet);
      if (!isWanted()) return [];
      for (const place of await findCells(read, test, isWanted)) found.push({ sheet, ...place });
      if (!isWanted()) return [];
    }
    this.#found = found;
    return found;
  }

  /** After the last match comes the first. */
  step(way: 1 | -1): { readonly matchIndex: number } | undefined {
    const count = this.#found.length;
    if (count === 0) return undefined;
    const next = this.#active === undefined ? this.#firstMatch(way) : this.#active + way;
    const matchIndex = (next + count) % count;
    this.#active = matchIndex;
    this.#hooks.onMatch(this.#found[matchIndex]!);
    return { matchIndex };
  }

  clear(): void {
    this.#turn += 1;
    this.#found = [];
    this.#active = undefined;
  }

  /** The cell that the reader is at counts as the next one, and not as the one before. */
  #firstMatch(way: 1 | -1): number {
    const here = this.#hooks.reached();
    const next = this.#found.findIndex((cell) => order(cell, here) >= 0);
    if (way > 0) return Math.max(0, next);
    return next < 0 ? -1 : next - 1;
  }
}

function tabsOf(sheets: readonly SheetRef[]): number[] {
  return sheets.flatMap((sheet, index) => (hasTab(sheet) ? [index] : []));
}

function order(one: FoundCell, other: FoundCell): number {
  return one.sheet - other.sheet || one.row - other.row || one.col - other.col;
}

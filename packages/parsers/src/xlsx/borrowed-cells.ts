// The cells of other sheets for which formulas of a sheet ask. They go along with it, as the
// viewer has no other sheet at hand.

import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
  LAST_COLUMN,
  LAST_ROW,
  movedRange,
  readFormula,
} from "@orvane/core/formulas/formula-tree";
import { isSameSheet, sheetKey } from "@orvane/core/formulas/sheet-names";
import { getOrMake } from "@orvane/core/get-or-make";
import { covers } from "@orvane/core/models/cell-ranges";
import type {
  BorrowedCells,
  CellRange,
  NamedFormula,
  SheetRow,
  Worksheet,
} from "@orvane/core/models/workbook";
import { ifReadable } from "../source/coded-failure.ts";

/** Formulas that ask for more go without an answer. */
const MOST_CELLS = 200_000;
/** More ranges of a sheet become one around them all. */
const MOST_RANGES = 50;
/** The formulas of a sheet, with what their names stand for, have so many parts at most. */
const MOST_PARTS = 5_000_000;

export interface LendingBook {
  readonly names: readonly NamedFormula[];
  /** Undefined for a sheet that isn't there. */
  rowsOf(sheet: string): Iterable<SheetRow> | undefined;
}

export function borrowCells(
  sheet: Pick<Worksheet, "name" | "conditionalFormats" | "sparklines">,
  book: LendingBook,
): BorrowedCells[] {
  const wanted = new Map<string, { readonly name: string; readonly ranges: CellRange[] }>();
  const asked = new AskedRanges(book.names);
  for (const { formula, place, reach } of formulasOf(sheet)) {
    for (const range of asked.rangesOf(formula, place)) {
      const { sheet: name } = range;
      if (name === undefined || isSameSheet(name, sheet.name)) continue;
      const { ranges } = getOrMake(wanted, sheetKey(name), () => ({ name, ranges: [] }));
      ranges.push(movedOver(range, reach));
    }
  }
  return [...wanted.values()].flatMap(({ name, ranges }) => {
    // Damage of another sheet is none of this one.
    const rows = ifReadable(() => readCells(book.rowsOf(name), ranges));
    return rows ? [{ sheet: name, rows }] : [];
  });
}

/** How far formulas move over the cells that they are for. */
interface Reach {
  readonly rows: number;
  readonly columns: number;
}

interface AskingFormula {
  readonly formula: string;
  /** The first cell that asks. */
  readonly place: CellPlace;
  readonly reach: Reach;
}

const stays: Reach = { rows: 0, columns: 0 };

function* formulasOf({
  conditionalFormats,
  sparklines = [],
}: Pick<Worksheet, "conditionalFormats" | "sparklines">): Generator<AskingFormula> {
  for (const { cells } of sparklines) {
    for (const { formula, row, col } of cells)
      yield { formula, place: { row, column: col }, reach: stays };
  }
  for (const { rule, ranges } of conditionalFormats) {
    // In damaged files, rules may be for no cells at all.
    if (ranges.length === 0) continue;
    const { startRow, startCol, endRow, endCol } = around(ranges);
    const place = { row: startRow, column: startCol };
    const reach = { rows: endRow - startRow, columns: endCol - startCol };
    if (rule.kind === "formula") yield { formula: rule.formula, place, reach };
    if (rule.kind === "compare")
      for (const formula of rule.operands) yield { formula, place, reach };
    const points =
      rule.kind === "bar"
        ? [rule.from, rule.to]
        : rule.kind === "scale"
          ? rule.stops
          : rule.kind === "icons"
            ? rule.points
            : [];
    for (const { formula } of points) if (formula) yield { formula, place, reach: stays };
  }
}

const around = (ranges: readonly CellRange[]): CellRange =>
  ranges.reduce((all, range) => ({
    startRow: Math.min(all.startRow, range.startRow),
    startCol: Math.min(all.startCol, range.startCol),
    endRow: Math.max(all.endRow, range.endRow),
    endCol: Math.max(all.endCol, range.endCol),
  }));

function movedOver({ from, to }: FormulaRange, { rows, columns }: Reach): CellRange {
  return {
    startRow: from.row,
    startCol: from.column,
    endRow: Math.min(LAST_ROW, to.row + (to.isRowFixed ? 0 : rows)),
    endCol: Math.min(LAST_COLUMN, to.column + (to.isColumnFixed ? 0 : columns)),
  };
}

/** Thousands of rules may ask for the same of thousands of names. */
class AskedRanges {
  /** What each name stands for, which may differ from sheet to sheet. */
  readonly #meanings = new Map<string, string[]>();
  readonly #trees = new Map<string, readonly FormulaNode[]>();
  #room = MOST_PARTS;

  constructor(names: readonly NamedFormula[]) {
    for (const { name, formula } of names)
      getOrMake(this.#meanings, name.toUpperCase(), () => []).push(formula);
  }

  rangesOf(formula: string, { row, column }: CellPlace): FormulaRange[] {
    const names = new Set<string>();
    const ranges = this.#rangesIn(treeOf(formula), names);
    // What names stand for is written for A1. Some lead to others, which are added on the way.
    for (const name of names)
      for (const tree of this.#treesOf(name))
        for (const range of this.#rangesIn(tree, names))
          ranges.push(movedRange(range, column - 1, row - 1));
    return ranges;
  }

  #rangesIn(tree: FormulaNode, names: Set<string>): FormulaRange[] {
    const ranges: FormulaRange[] = [];
    const waiting = [tree];
    for (let node = waiting.pop(); node && this.#room > 0; node = waiting.pop()) {
      this.#room -= 1;
      if (node.kind === "range") ranges.push(node);
      else if (node.kind === "name") names.add(node.name.replace(/^.*!/s, ""));
      else if (node.kind === "operation") waiting.push(node.left, node.right);
      else if (node.kind === "call") waiting.push(...node.given.filter((part) => part !== null));
    }
    return ranges;
  }

  #treesOf(name: string): readonly FormulaNode[] {
    return getOrMake(this.#trees, name, () => (this.#meanings.get(name) ?? []).map(treeOf));
  }
}

/** One that isn't understood asks for nothing. */
function treeOf(formula: string): FormulaNode {
  try {
    return readFormula(formula.replace(/^=/, ""), { isInWorkbook: true });
  } catch (trouble) {
    if (!(trouble instanceof FormulaTrouble || trouble instanceof RangeError)) throw trouble;
    return { kind: "value", value: 0 };
  }
}

/** Undefined where they are too many. */
function readCells(
  rows: Iterable<SheetRow> | undefined,
  ranges: readonly CellRange[],
): SheetRow[] | undefined {
  if (!rows) return undefined;
  const all = around(ranges);
  const asked = ranges.length > MOST_RANGES ? [all] : ranges;
  const found: SheetRow[] = [];
  let room = MOST_CELLS;
  for (const row of rows) {
    if (row.index > all.endRow) break;
    const cells = row.cells.filter(({ col }) =>
      asked.some((range) => covers(range, row.index, col)),
    );
    room -= cells.length;
    if (room < 0) return undefined;
    if (cells.length > 0) found.push({ ...row, cells });
  }
  return found;
}

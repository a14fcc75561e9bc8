// The formulas of one sheet that lack results, and what they come to.

import { Calculation, type FormulaCell } from "@orvane/core/formulas/calculation";
import { gridOf } from "@orvane/core/formulas/calls";
import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
  movedRange,
  readFormula,
} from "@orvane/core/formulas/formula-tree";
import type { LongWay } from "@orvane/core/formulas/long-ways";
import { type NamedFormulas, NamesOnSheet } from "@orvane/core/formulas/named-formulas";
import { rangeOf } from "@orvane/core/formulas/place-functions";
import { isSameSheet } from "@orvane/core/formulas/sheet-names";
import { withSingleCells } from "@orvane/core/formulas/single-cells";
import {
  Failed,
  type Grid,
  isError,
  missing,
  type Result,
  type TotalledRows,
  type Value,
} from "@orvane/core/formulas/values";
import type { CellRange, CellValue, SheetCell } from "@orvane/core/models/workbook";
import { type NamedTable, withPlaces } from "./table-references.ts";

/** Workbooks with more cells, and formulas that ask for more, go without. */
export const MOST_CELLS = 2_000_000;
/** No program reads longer formulas. */
const MOST_LETTERS = 8192;

/** What a sheet asks of its workbook. */
export interface ResultBook {
  readonly names: NamedFormulas;
  readonly tables: readonly NamedTable[];
  readonly usesDate1904: boolean;
  readonly way: LongWay;
  /** Milliseconds since 1970, as formulas see it. */
  readonly now: number;
  /** The time for computing is over. */
  readonly isLate: boolean;
  /** Throws for one that isn't there, or can't be read. */
  resultsOf(sheet: string): SheetResults;
  /** The rows of a sheet from which a filter hides some. */
  filteredRangesOf(sheet: string): readonly CellRange[];
}

export interface KnownFormulas {
  /** From A1 on. */
  readonly cells: readonly (readonly FormulaCell[])[];
  /** The cells for which copied formulas are written, by the place of the copy. */
  readonly origins: ReadonlyMap<string, CellPlace>;
  /** The first cells of array formulas, by the places that these fill. */
  readonly arrays: ReadonlyMap<string, CellPlace>;
  readonly hiddenRows: ReadonlySet<number>;
  /** The places of subtotals, whether they have a result or lack it. */
  readonly subtotals: ReadonlySet<string>;
  /** The cells of arrays that have grown with their results, by their first ones. */
  readonly grownArrays?: ReadonlyMap<string, CellRange>;
}

/** A formula asks for rows that are still to be read. */
export class UnreadRows extends Error {}

export const cellKey = ({ row, column }: CellPlace) => `${row} ${column}`;

export class SheetResults extends Calculation {
  readonly #name: string;
  readonly #book: ResultBook;
  readonly #formulas: KnownFormulas;
  readonly #width: number;
  readonly #lastRead: number;
  readonly #names: NamesOnSheet;
  override readonly usesDate1904: boolean;
  #filtered: readonly CellRange[] | undefined;

  /** Without `lastRead`, all rows of the sheet are there. */
  constructor(
    name: string,
    formulas: KnownFormulas,
    book: ResultBook,
    lastRead = Number.POSITIVE_INFINITY,
  ) {
    super(formulas.cells, book.now, book.way);
    this.#lastRead = lastRead;
    this.#name = name;
    this.#formulas = formulas;
    this.#book = book;
    this.#width = formulas.cells.reduce((width, { length }) => Math.max(width, length), 0);
    this.usesDate1904 = book.usesDate1904;
    this.#names = new NamesOnSheet(book.names, name, (formula, moved) =>
      this.#readWhole(formula, moved),
    );
  }

  protected override get isLate(): boolean {
    return this.#book.isLate;
  }

  /** Nothing for a cell that has it already. */
  resultFor({ row, col, value: stored }: SheetCell): CellValue | undefined {
    const value = this.#resultAt({ row, column: col });
    if (value === undefined) return undefined;
    const result = cellValue(value);
    return isSame(result, stored) ? undefined : result;
  }

  /** Where one cell has several values without being an array, nobody knows which is meant. */
  #resultAt(place: CellPlace): Value | undefined {
    try {
      this.computeFrom(this.#formulas.arrays.get(cellKey(place)) ?? place);
      const value = this.valueAt(place);
      const isOpen = this.gridAt(place) && !this.#formulas.arrays.has(cellKey(place));
      return isOpen || value === null ? undefined : value;
    } catch (error) {
      if (error instanceof FormulaTrouble || error instanceof RangeError) return undefined;
      throw error;
    }
  }

  override valueAt(place: CellPlace): Value {
    if (place.row > this.#lastRead) throw new UnreadRows();
    const { arrays } = this.#formulas;
    const first = arrays.size > 0 ? arrays.get(cellKey(place)) : undefined;
    if (!first) return super.valueAt(place);
    const value = super.valueAt(first);
    const grid = this.gridAt(first);
    return grid ? filledFrom(grid, place.row - first.row, place.column - first.column) : value;
  }

  /** All values of an array formula that has several. */
  gridFor(place: CellPlace): Grid | undefined {
    return this.#resultAt(place) === undefined ? undefined : this.gridAt(place);
  }

  arrayGrownFrom({ row, col }: SheetCell): CellRange | undefined {
    return this.#formulas.grownArrays?.get(cellKey({ row, column: col }));
  }

  /** The cells that a formula finds out, if it does. */
  rangeFoundBy(formula: string): FormulaRange | undefined {
    try {
      return rangeOf(this.#readWhole(formula), this);
    } catch (trouble) {
      const isNone = [FormulaTrouble, RangeError, Failed].some((kind) => trouble instanceof kind);
      if (isNone) return undefined;
      throw trouble;
    }
  }

  protected override read(formula: string): FormulaNode {
    const tree = this.#readWhole(formula);
    return this.#formulas.arrays.has(cellKey(this.place)) ? tree : withSingleCells(tree, this);
  }

  #readWhole(formula: string, moved?: CellPlace): FormulaNode {
    this.spend(formula.length);
    const { row, column: col } = this.place;
    const placed =
      formula.includes("[") && formula.length < MOST_LETTERS
        ? withPlaces(formula, this.#name, { row, col }, this.#book.tables)
        : formula;
    // Some programs store the sign that people begin formulas with.
    return readFormula(placed.replace(/^=/, ""), { isInWorkbook: true, place: moved });
  }

  override rangeAt(range: FormulaRange): FormulaRange {
    const origin = this.#formulas.origins.get(cellKey(this.place));
    if (!origin) return range;
    return movedRange(range, this.place.column - origin.column, this.place.row - origin.row);
  }

  override cellsOf(range: FormulaRange): Result {
    const moved = this.rangeAt(range);
    const { sheet = this.#name } = moved;
    const sheets = this.#book.names.sheetsOf(sheet);
    if (sheets.length === 1) return this.#sheetNamed(sheet).cellsIn(moved);
    // Only functions that look at every value can ask for cells of several sheets.
    return sheets.flatMap((name) => gridOf(this.#sheetNamed(name).cellsIn(moved)));
  }

  #sheetNamed(name: string): SheetResults {
    return isSameSheet(name, this.#name) ? this : this.#book.resultsOf(name);
  }

  override cellsToTotal(range: FormulaRange, rows: TotalledRows, withTotals: boolean): Result {
    const moved = this.rangeAt(range);
    const { sheet = this.#name } = moved;
    return this.#sheetNamed(sheet).totalledIn(moved, rows, withTotals);
  }

  /** The range lies where it says. */
  totalledIn(range: FormulaRange, rows: TotalledRows, withTotals: boolean): Result {
    this.#checkSize(range);
    return super.cellsToTotal(range, rows, withTotals);
  }

  protected override leavesOut(row: number, rows: TotalledRows): boolean {
    if (!this.#formulas.hiddenRows.has(row)) return false;
    if (rows === "shown") return true;
    this.#filtered ??= this.#book.filteredRangesOf(this.#name);
    const isFiltered = this.#filtered.some(
      ({ startRow, endRow }) => row >= startRow && row <= endRow,
    );
    if (isFiltered && rows === "all")
      throw new FormulaTrouble("whether filtered rows count is not told");
    return isFiltered;
  }

  protected override isTotal(place: CellPlace): boolean {
    return this.#formulas.subtotals.has(cellKey(place));
  }

  /** The range lies where it says. */
  cellsIn(range: FormulaRange): Result {
    this.#checkSize(range);
    return super.cellsOf(range);
  }

  #checkSize({ from, to }: FormulaRange): void {
    if (to.row > this.#lastRead) throw new UnreadRows();
    const height = Math.min(to.row, this.#formulas.cells.length) - from.row + 1;
    const width = Math.min(to.column, this.#width) - from.column + 1;
    if (height > 0 && width > 0 && height * width > MOST_CELLS)
      throw new FormulaTrouble("the range is too large");
  }

  hasAllCellsOf(): boolean {
    return true;
  }

  rangeNamed(name: string): FormulaRange | undefined {
    return this.#names.rangeNamed(name, this.place);
  }

  arrayFrom(range: FormulaRange): Result {
    const { sheet = this.#name, from } = this.rangeAt(range);
    return this.#sheetNamed(sheet).#arrayAt(from);
  }

  #arrayAt(place: CellPlace): Result {
    if (!this.#formulas.arrays.has(cellKey(place)))
      throw new FormulaTrouble("how far a stored array reaches is not known");
    const value = this.valueAt(place);
    return this.gridAt(place) ?? value;
  }

  override named<Found>(name: string, reckon: (tree: FormulaNode) => Found): Found {
    return this.#names.with(name, this.place, reckon);
  }
}

/** A single row or column fills all others, too. */
function filledFrom(grid: Grid, row: number, column: number): Value {
  const cells = grid.length === 1 ? grid[0] : grid[row];
  return cells?.[cells.length === 1 ? 0 : column] ?? missing;
}

/** The last digits hang on the order of the steps. */
function isSame(one: CellValue, other: CellValue): boolean {
  if (one.type === "number" && other.type === "number")
    return Math.abs(one.number - other.number) <= 1e-12 * Math.abs(other.number);
  return JSON.stringify(one) === JSON.stringify(other);
}

function cellValue(value: Value): CellValue {
  if (isError(value)) return { type: "error", error: value.error };
  if (typeof value === "number") return { type: "number", number: value };
  if (typeof value === "boolean") return { type: "boolean", boolean: value };
  return { type: "text", text: value ?? "" };
}

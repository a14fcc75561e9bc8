// The results of formulas that were stored without any. Programs that write workbooks often
// leave them to whoever opens these: the cells have no value then, or a 0 that stands for it.

import { Calculation, type FormulaCell } from "@orvane/core/formulas/calculation";
import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
  movedRange,
  readFormula,
} from "@orvane/core/formulas/formula-tree";
import { NamedFormulas } from "@orvane/core/formulas/named-formulas";
import { isSameSheet, sheetKey } from "@orvane/core/formulas/sheet-names";
import { storedValue } from "@orvane/core/formulas/stored-value";
import { isError, type Result, type Value } from "@orvane/core/formulas/values";
import type {
  CellValue,
  NamedFormula,
  RichText,
  SheetCell,
  SheetRef,
  SheetRow,
} from "@orvane/core/models/workbook";
import { isUnreadable } from "../source/coded-failure.ts";
import { type NamedTable, withPlaces } from "./table-references.ts";

export interface StoredBook {
  readonly sheets: readonly SheetRef[];
  readonly names: readonly NamedFormula[];
  readonly usesDate1904: boolean;
  /** All results are to be computed when the workbook is opened. */
  readonly wantsResults: boolean;
  readSharedStrings(): readonly RichText[];
  readNamedTables(): readonly NamedTable[];
  /** As they are stored. Undefined for a sheet that isn't there. */
  storedRowsOf(sheet: string): Iterable<SheetRow> | undefined;
}

/** Workbooks with more cells, and formulas that ask for more, go without. */
const MOST_CELLS = 2_000_000;
const MOST_NAMES_DEEP = 20;
/** No program reads longer formulas. */
const MOST_LETTERS = 8192;

function lacksResult({ formula, formulaGroup, value }: SheetCell, wantsResults: boolean): boolean {
  if (formula === undefined && formulaGroup === undefined) return false;
  return value.type === "empty" || (wantsResults && value.type === "number" && value.number === 0);
}

/** Everything else waits while the formulas of a sheet are computed. */
const MOST_MS = 10_000;

/** The computed sheets of a workbook. Its charts and other sheets ask for them again. */
export class BookResults {
  readonly book: StoredBook;
  readonly #now = Date.now();
  readonly #sheets = new Map<string, SheetResults | undefined>();
  #names: NamedFormulas | undefined;
  #texts: readonly RichText[] | undefined;
  #tables: readonly NamedTable[] | undefined;
  #room = MOST_CELLS;
  #end = 0;

  constructor(book: StoredBook) {
    this.book = book;
  }

  /** The rows of the sheet with all results. What can't be computed stays as it is. */
  *addTo(sheet: string, rows: Iterable<SheetRow>): Generator<SheetRow> {
    const { wantsResults } = this.book;
    let results: SheetResults | undefined;
    let msLeft = MOST_MS;
    for (const row of rows) {
      if (!row.cells.some((cell) => lacksResult(cell, wantsResults))) {
        yield row;
        continue;
      }
      // Whoever takes the rows may let time pass between them.
      const start = Date.now();
      this.#end = start + msLeft;
      results ??= this.#sheetToShow(sheet);
      const known = results;
      const cells = row.cells.map((cell) => {
        const value = lacksResult(cell, wantsResults) ? known?.resultFor(cell) : undefined;
        return value ? { ...cell, value } : cell;
      });
      msLeft -= Date.now() - start;
      yield { ...row, cells };
    }
  }

  get isLate(): boolean {
    return Date.now() > this.#end;
  }

  get names(): NamedFormulas {
    this.#names ??= new NamedFormulas(this.book.names, this.book.sheets);
    return this.#names;
  }

  get tables(): readonly NamedTable[] {
    this.#tables ??= this.#readTables();
    return this.#tables;
  }

  #readTables(): readonly NamedTable[] {
    try {
      return this.book.readNamedTables();
    } catch (failure) {
      if (!isUnreadable(failure)) throw failure;
      return [];
    }
  }

  cellsOf(sheet: string, range: FormulaRange): Result {
    const results = this.#sheetNamed(sheet);
    if (!results) throw new FormulaTrouble("there is no such sheet");
    return results.cellsIn(range);
  }

  /** Sheets that only others asked for make room for it. */
  #sheetToShow(name: string): SheetResults | undefined {
    const found = this.#sheetNamed(name);
    if (found || this.#room === MOST_CELLS) return found;
    this.#sheets.clear();
    this.#room = MOST_CELLS;
    return this.#sheetNamed(name);
  }

  #sheetNamed(name: string): SheetResults | undefined {
    const key = sheetKey(name);
    if (!this.#sheets.has(key)) this.#sheets.set(key, this.#read(name));
    return this.#sheets.get(key);
  }

  /** Damage of another sheet is none of the one that asks. */
  #read(name: string): SheetResults | undefined {
    const { wantsResults } = this.book;
    const cells: FormulaCell[][] = [];
    const origins = new Map<string, CellPlace>();
    const hiddenRows: number[] = [];
    const firsts = new Map<number, SheetCell>();
    let room = this.#room;
    try {
      this.#texts ??= this.book.readSharedStrings();
      const rows = this.book.storedRowsOf(name);
      if (!rows) return undefined;
      for (const row of rows) {
        room -= row.cells.length;
        if (room < 0) return undefined;
        if (row.hidden) hiddenRows.push(row.index);
        const own: FormulaCell[] = [];
        for (const cell of row.cells) {
          const { formulaGroup: group } = cell;
          if (group !== undefined && cell.formula !== undefined) firsts.set(group, cell);
          const first = group === undefined ? cell : firsts.get(group);
          const isMissing = first?.formula !== undefined && lacksResult(cell, wantsResults);
          own[cell.col - 1] = isMissing
            ? { formula: first.formula }
            : storedValue(cell.value, this.#texts);
          if (isMissing && first !== cell)
            origins.set(keyOf({ row: cell.row, column: cell.col }), {
              row: first.row,
              column: first.col,
            });
        }
        cells[row.index - 1] = own;
      }
    } catch (failure) {
      if (!isUnreadable(failure)) throw failure;
      return undefined;
    }
    this.#room = room;
    return new SheetResults(name, { cells, origins, hiddenRows }, this, this.#now);
  }
}

interface SheetFormulas {
  /** From A1 on. */
  readonly cells: readonly (readonly FormulaCell[])[];
  /** The cells for which copied formulas are written. */
  readonly origins: ReadonlyMap<string, CellPlace>;
  readonly hiddenRows: readonly number[];
}

/** In files, these stand before the names of newer functions. */
const newerNames = /(?<![\w.])_xl(?:fn|ws|pm|udf)\.(?:_xlws\.)?/gi;

const keyOf = ({ row, column }: CellPlace) => `${row} ${column}`;

class SheetResults extends Calculation {
  readonly #name: string;
  readonly #book: BookResults;
  readonly #cells: SheetFormulas["cells"];
  readonly #origins: SheetFormulas["origins"];
  readonly #hiddenRows: SheetFormulas["hiddenRows"];
  readonly #width: number;
  override readonly usesDate1904: boolean;
  #namesDeep = 0;
  /** The columns that were computed from their ends. */
  readonly #upwards = new Set<number>();

  constructor(
    name: string,
    { cells, origins, hiddenRows }: SheetFormulas,
    book: BookResults,
    now: number,
  ) {
    super(cells, now);
    this.#name = name;
    this.#cells = cells;
    this.#origins = origins;
    this.#hiddenRows = hiddenRows;
    this.#book = book;
    this.#width = cells.reduce((width, { length }) => Math.max(width, length), 0);
    this.usesDate1904 = book.book.usesDate1904;
  }

  protected override get isLate(): boolean {
    return this.#book.isLate;
  }

  resultFor({ row, col }: SheetCell): CellValue | undefined {
    const value = this.#resultAt({ row, column: col });
    return value === undefined ? undefined : cellValue(value);
  }

  /** Older programs would take one value of several, and nobody knows which. */
  #resultAt(place: CellPlace): Value | undefined {
    try {
      const value = this.valueAt(place);
      return this.gridAt(place) ? undefined : value;
    } catch (error) {
      if (error instanceof RangeError && !this.#upwards.has(place.column)) {
        this.#beginAtEnd(place);
        return this.#resultAt(place);
      }
      if (error instanceof FormulaTrouble || error instanceof RangeError) return undefined;
      throw error;
    }
  }

  /** Where each cell needs the one below it, a long column leads too far from its top. */
  #beginAtEnd({ row, column }: CellPlace): void {
    this.#upwards.add(column);
    for (let at = this.#cells.length; at > row; at -= 1) this.#resultAt({ row: at, column });
  }

  protected override read(formula: string): FormulaNode {
    this.spend(formula.length);
    const { row, column: col } = this.place;
    const placed =
      formula.includes("[") && formula.length < MOST_LETTERS
        ? withPlaces(formula, this.#name, { row, col }, this.#book.tables)
        : formula;
    return readFormula(placed.replace(newerNames, ""), { isInWorkbook: true });
  }

  override rangeAt(range: FormulaRange): FormulaRange {
    const origin = this.#origins.get(keyOf(this.place));
    if (!origin) return range;
    return movedRange(range, this.place.column - origin.column, this.place.row - origin.row);
  }

  override cellsOf(range: FormulaRange): Result {
    const moved = this.rangeAt(range);
    const { sheet = this.#name } = moved;
    return isSameSheet(sheet, this.#name) ? this.cellsIn(moved) : this.#book.cellsOf(sheet, moved);
  }

  override cellsToTotal(range: FormulaRange): Result {
    if (range.sheet !== undefined && !isSameSheet(range.sheet, this.#name))
      return this.cellsOf(range);
    const moved = this.rangeAt(range);
    this.#checkSize(moved);
    this.spend(this.#hiddenRows.length);
    if (this.#hiddenRows.some((row) => row >= moved.from.row && row <= moved.to.row))
      throw new FormulaTrouble("what a filter has hidden would not count");
    return super.cellsToTotal(moved);
  }

  /** The range lies where it says. */
  cellsIn(range: FormulaRange): Result {
    this.#checkSize(range);
    return super.cellsOf(range);
  }

  #checkSize({ from, to }: FormulaRange): void {
    const height = Math.min(to.row, this.#cells.length) - from.row + 1;
    const width = Math.min(to.column, this.#width) - from.column + 1;
    if (height > 0 && width > 0 && height * width > MOST_CELLS)
      throw new FormulaTrouble("the range is too large");
  }

  override named(name: string): Result {
    const formula = this.#book.names.find(name, this.#name);
    if (formula === undefined) throw new FormulaTrouble(`${name} is no name`);
    const tree = this.read(formula);
    if (!isFixed(tree)) throw new FormulaTrouble(`${name} is not the same everywhere`);
    if (this.#namesDeep >= MOST_NAMES_DEEP) throw new FormulaTrouble(`${name} leads too far`);
    this.#namesDeep += 1;
    try {
      return this.resultOf(tree);
    } finally {
      this.#namesDeep -= 1;
    }
  }
}

/** It names the same cells wherever it is used. */
function isFixed(node: FormulaNode): boolean {
  switch (node.kind) {
    case "range":
      return [node.from, node.to].every((corner) => corner.isRowFixed && corner.isColumnFixed);
    case "operation":
      return isFixed(node.left) && isFixed(node.right);
    case "call":
      return node.given.every((part) => part === null || isFixed(part));
    default:
      return true;
  }
}

function cellValue(value: Value): CellValue {
  if (isError(value)) return { type: "error", error: value.error };
  if (typeof value === "number") return { type: "number", number: value };
  if (typeof value === "boolean") return { type: "boolean", boolean: value };
  return { type: "text", text: value ?? "" };
}

// The results of formulas that were stored without any. Programs that write workbooks often
// leave them to whoever opens these: the cells have no value then, or one that stands for it.

import { type FormulaCell, totals } from "@orvane/core/formulas/calculation";
import {
  type CellPlace,
  type FormulaRange,
  FormulaTrouble,
  LAST_ROW,
} from "@orvane/core/formulas/formula-tree";
import { NamedFormulas } from "@orvane/core/formulas/named-formulas";
import { sheetKey } from "@orvane/core/formulas/sheet-names";
import { storedValue } from "@orvane/core/formulas/stored-value";
import { cellError, Failed } from "@orvane/core/formulas/values";
import type {
  CellRange,
  CellValue,
  NamedFormula,
  RichText,
  SheetCell,
  SheetRef,
  SheetRow,
} from "@orvane/core/models/workbook";
import { isUnreadable, unlessUnreadable } from "../source/coded-failure.ts";
import { ArrayCells } from "./array-cells.ts";
import { growArrays } from "./grown-arrays.ts";
import { keyOf, MOST_CELLS, type ResultBook, SheetResults } from "./sheet-results.ts";
import type { NamedTable } from "./table-references.ts";

export interface StoredBook {
  readonly sheets: readonly SheetRef[];
  readonly names: readonly NamedFormula[];
  readonly usesDate1904: boolean;
  /** All results are to be computed when the workbook is opened. */
  readonly wantsResults: boolean;
  /** Programs that fill in a form leave the results that it had before. */
  hasOldResultsOn?(sheet: string): boolean;
  readSharedStrings(): readonly RichText[];
  readNamedTables(): readonly NamedTable[];
  /** As they are stored. Undefined for a sheet that isn't there. */
  storedRowsOf(sheet: string): Iterable<SheetRow> | undefined;
  /** The rows from which a filter hides some. */
  filteredRangesOf(sheet: string): readonly CellRange[];
}

const hasFormula = ({ formula, formulaGroup, arrayRange }: SheetCell): boolean =>
  formula !== undefined || formulaGroup !== undefined || arrayRange !== undefined;

function lacksResult(cell: SheetCell, wantsResults: boolean): boolean {
  const { value } = cell;
  return hasFormula(cell) && (value.type === "empty" || (wantsResults && isNothing(value)));
}

/** What these come to hangs on the day, the country or the program. */
const uncertain =
  /\b(?:TODAY|NOW|RAND\w*|TEXT|FIXED|DOLLAR|(?:DATE|TIME|NUMBER)?VALUE|CELL|INFO|MODE[\w.]*|LOOKUP|ADDRESS)\s*\(/i;

/** Programs that compute nothing store this for a result. */
export const isNothing = (value: CellValue): boolean =>
  (value.type === "number" && value.number === 0) || (value.type === "text" && value.text === "");

/** Everything else waits while the formulas of a sheet are computed. */
const MOST_MS = 10_000;
/** The rows of larger sheets are read again rather than kept. */
const MOST_CELLS_AHEAD = 500_000;

/** All rows of a sheet as they are stored, once its formulas had to be read. */
interface RowsAhead {
  rows?: readonly SheetRow[];
}

function* withoutReadingTwice(rows: Iterable<SheetRow>, ahead: RowsAhead): Generator<SheetRow> {
  let count = 0;
  for (const row of rows) {
    if (ahead.rows) {
      for (const known of ahead.rows.slice(count)) yield known;
      return;
    }
    yield row;
    count += 1;
  }
}

/** The computed sheets of a workbook. Its charts and other sheets ask for them again. */
export class BookResults implements ResultBook {
  readonly #book: StoredBook;
  readonly now = Date.now();
  readonly #sheets = new Map<string, SheetResults | undefined>();
  #names: NamedFormulas | undefined;
  #texts: readonly RichText[] | undefined;
  #tables: readonly NamedTable[] | undefined;
  #room = MOST_CELLS;
  #end = 0;
  /** Charts may ask for thousands. */
  #msForRanges = MOST_MS;

  constructor(book: StoredBook) {
    this.#book = book;
  }

  /** The rows of the sheet with all results. What can't be computed stays as it is. */
  *addTo(sheet: string, rows: Iterable<SheetRow>): Generator<SheetRow> {
    const { wantsResults } = this.#book;
    const hasOldResults = this.#book.hasOldResultsOn?.(sheet);
    const isOpen = (cell: SheetCell) =>
      hasOldResults ? hasFormula(cell) : lacksResult(cell, wantsResults);
    let results: SheetResults | undefined;
    let msLeft = MOST_MS;
    const ahead: RowsAhead = {};
    const grown = new ArrayCells();
    const withResults = (row: SheetRow): SheetRow => {
      if (!grown.areOpen && !row.cells.some(isOpen)) return row;
      // Whoever takes the rows may let time pass between them.
      const start = Date.now();
      this.#end = start + msLeft;
      results ??= this.#sheetToShow(sheet, ahead);
      const known = results;
      for (const cell of row.cells) {
        const range = cell.growsWithResult ? known?.arrayGrownFrom(cell) : undefined;
        if (range) grown.begin(range, true);
      }
      const cells = grown.addTo(row.cells, row.index, row.styleIndex).map((cell) => {
        const value = isOpen(cell) ? known?.resultFor(cell) : undefined;
        return value ? { ...cell, value } : cell;
      });
      msLeft -= Date.now() - start;
      return { ...row, cells };
    };
    for (const row of withoutReadingTwice(rows, ahead)) {
      if (grown.areOpen)
        for (const between of grown.rowsBefore(row.index)) yield withResults(between);
      yield withResults(row);
    }
    for (const row of grown.rowsBefore(LAST_ROW + 1)) yield withResults(row);
  }

  get isLate(): boolean {
    return Date.now() > this.#end;
  }

  get usesDate1904(): boolean {
    return this.#book.usesDate1904;
  }

  get names(): NamedFormulas {
    this.#names ??= new NamedFormulas(this.#book.names, this.#book.sheets);
    return this.#names;
  }

  get tables(): readonly NamedTable[] {
    this.#tables ??= unlessUnreadable(() => this.#book.readNamedTables());
    return this.#tables;
  }

  filteredRangesOf(sheet: string): readonly CellRange[] {
    return unlessUnreadable(() => this.#book.filteredRangesOf(sheet));
  }

  resultsOf(sheet: string): SheetResults {
    const results = this.#sheetNamed(sheet);
    if (results) return results;
    if (!this.names.hasSheet(sheet)) throw new Failed(cellError("#REF!"));
    throw new FormulaTrouble("the cells of that sheet are not at hand");
  }

  /** The cells that a formula finds out on a sheet, such as those that are filled. */
  rangeFoundBy(formula: string, sheet: string): FormulaRange | undefined {
    const start = Date.now();
    this.#end = start + this.#msForRanges;
    const range = this.#sheetNamed(sheet)?.rangeFoundBy(formula);
    this.#msForRanges -= Date.now() - start;
    return range;
  }

  /** Sheets that only others asked for make room for it. */
  #sheetToShow(name: string, ahead: RowsAhead): SheetResults | undefined {
    const found = this.#sheetNamed(name, ahead);
    if (found || this.#room === MOST_CELLS) return found;
    this.#sheets.clear();
    this.#room = MOST_CELLS;
    return this.#sheetNamed(name, ahead);
  }

  #sheetNamed(name: string, ahead?: RowsAhead): SheetResults | undefined {
    const key = sheetKey(name);
    if (!this.#sheets.has(key)) this.#sheets.set(key, this.#read(name, ahead));
    return this.#sheets.get(key);
  }

  /** Damage of another sheet is none of the one that asks. */
  #read(name: string, ahead?: RowsAhead): SheetResults | undefined {
    const { wantsResults } = this.#book;
    const hasOldResults = this.#book.hasOldResultsOn?.(name);
    const cells: FormulaCell[][] = [];
    const origins = new Map<string, CellPlace>();
    const arrays = new Map<string, CellPlace>();
    const hiddenRows = new Set<number>();
    const subtotals = new Set<string>();
    const growing: CellPlace[] = [];
    /** By their groups, and by the places of arrays. */
    const firsts = new Map<number | string, SheetCell>();
    let room = this.#room;
    const read: SheetRow[] = [];
    try {
      this.#texts ??= this.#book.readSharedStrings();
      const rows = this.#book.storedRowsOf(name);
      if (!rows) return undefined;
      for (const row of rows) {
        room -= row.cells.length;
        if (room < 0) return undefined;
        if (ahead && this.#room - room < MOST_CELLS_AHEAD) read.push(row);
        if (row.hidden) hiddenRows.add(row.index);
        const own: FormulaCell[] = [];
        for (const cell of row.cells) {
          const { formulaGroup, arrayRange } = cell;
          const group = arrayRange ? `${arrayRange.startRow} ${arrayRange.startCol}` : formulaGroup;
          if (group !== undefined && cell.formula !== undefined) firsts.set(group, cell);
          const first = group === undefined ? cell : firsts.get(group);
          // An array is computed as a whole.
          const asked = arrayRange ? first : cell;
          const isMissing = asked !== undefined && lacksResult(asked, wantsResults);
          const formula = first?.formula;
          const isOld =
            hasOldResults && !arrayRange && formula !== undefined && !uncertain.test(formula);
          if (formula !== undefined && totals(formula))
            subtotals.add(keyOf({ row: cell.row, column: cell.col }));
          if (!first || formula === undefined || !(isMissing || isOld)) {
            own[cell.col - 1] = storedValue(cell.value, this.#texts);
            continue;
          }
          const stored = isMissing ? undefined : storedValue(cell.value, this.#texts);
          own[cell.col - 1] = { formula, ...(stored !== undefined && { stored }) };
          const place = keyOf({ row: cell.row, column: cell.col });
          const beginning = { row: first.row, column: first.col };
          if (cell.growsWithResult) growing.push(beginning);
          if (arrayRange) arrays.set(place, beginning);
          else if (first !== cell) origins.set(place, beginning);
        }
        cells[row.index - 1] = own;
      }
    } catch (failure) {
      if (!isUnreadable(failure)) throw failure;
      return undefined;
    }
    if (ahead && this.#room - room < MOST_CELLS_AHEAD) ahead.rows = read;
    this.#room = room;
    const formulas = { cells, origins, arrays, hiddenRows, subtotals };
    const results = new SheetResults(name, formulas, this);
    if (growing.length === 0) return results;
    // What they ask for may ask for this sheet in turn.
    this.#sheets.set(sheetKey(name), results);
    const grownArrays = growArrays(cells, growing, (place) => results.gridFor(place));
    return new SheetResults(name, { ...formulas, grownArrays }, this);
  }
}

// The results of formulas that were stored without any. Programs that write workbooks often
// leave them to whoever opens these: the cells have no value then, or one that stands for it.

import { type FormulaRange, FormulaTrouble, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { LongWay } from "@orvane/core/formulas/long-ways";
import { NamedFormulas } from "@orvane/core/formulas/named-formulas";
import { sheetKey } from "@orvane/core/formulas/sheet-names";
import { cellError, Failed } from "@orvane/core/formulas/values";
import type {
  CellRange,
  NamedFormula,
  RichText,
  SheetCell,
  SheetRef,
  SheetRow,
} from "@orvane/core/models/workbook";
import { ifReadable, isUnreadable, unlessUnreadable } from "../source/coded-failure.ts";
import { ArrayCells } from "./array-cells.ts";
import { GatheredFormulas, hasFormula, hasResult, lacksResult } from "./gathered-formulas.ts";
import { growArrays } from "./grown-arrays.ts";
import { PassingRows } from "./passing-rows.ts";
import { MOST_CELLS, type ResultBook, SheetResults, UnreadRows } from "./sheet-results.ts";
import { type NamedTable, tableNames } from "./table-references.ts";

export interface StoredBook {
  readonly sheets: readonly SheetRef[];
  readonly names: readonly NamedFormula[];
  readonly usesDate1904: boolean;
  /** All results are to be computed when the workbook is opened. */
  readonly wantsResults: boolean;
  /** Programs that fill in a form leave the results that it had before. */
  hasOldResultsOn?(sheet: string): boolean;
  /** If some formulas of this long sheet have a result, its zeros needn't be computed either. */
  mayBeComputed?(sheet: string): boolean;
  readSharedStrings(): readonly RichText[];
  readNamedTables(): readonly NamedTable[];
  /** As they are stored. Undefined for a sheet that isn't there. */
  storedRowsOf(sheet: string): Iterable<SheetRow> | undefined;
  /** The rows from which a filter hides some. */
  filteredRangesOf(sheet: string): readonly CellRange[];
}

/** Everything else waits while the formulas of a sheet are computed. */
const MOST_MS = 10_000;
/** The rows of larger sheets are read again rather than kept. */
const MOST_CELLS_AHEAD = 500_000;

/** The computed sheets of a workbook. Its charts and other sheets ask for them again. */
export class BookResults implements ResultBook {
  readonly #book: StoredBook;
  readonly now = Date.now();
  readonly way = new LongWay();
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
    const hasOldResults = this.#book.hasOldResultsOn?.(sheet);
    const passing = new PassingRows(rows);
    const isComputed =
      this.#book.mayBeComputed?.(sheet) &&
      passing.readFirst()?.some(({ cells }) => cells.some(hasResult));
    const wantsResults = this.#book.wantsResults && !isComputed;
    const isOpen = (cell: SheetCell) =>
      hasOldResults ? hasFormula(cell) : lacksResult(cell, wantsResults);
    /** At first those of the first rows alone, as long as no formula asks for others. */
    let results: { readonly known: SheetResults | undefined } | undefined;
    let msLeft = MOST_MS;
    const grown = new ArrayCells();
    const filled = (row: SheetRow, known: SheetResults | undefined): SheetRow => {
      for (const cell of row.cells) {
        const range = cell.growsWithResult ? known?.arrayGrownFrom(cell) : undefined;
        if (range) grown.begin(range, true);
      }
      const cells = grown.addTo(row.cells, row.index, row.styleIndex).map((cell) => {
        const value = isOpen(cell) ? known?.resultFor(cell) : undefined;
        return value ? { ...cell, value } : cell;
      });
      return { ...row, cells };
    };
    const computed = (row: SheetRow): SheetRow => {
      const readAll = () => ({ known: this.#sheetToShow(sheet, passing) });
      if (!results) {
        const known = this.#earlyResults(sheet, passing);
        results = known ? { known } : readAll();
      }
      try {
        return filled(row, results.known);
      } catch (failure) {
        if (!(failure instanceof UnreadRows)) throw failure;
        results = readAll();
        return filled(row, results.known);
      }
    };
    const withResults = (row: SheetRow): SheetRow => {
      if (!grown.areOpen && !row.cells.some(isOpen)) return row;
      // Whoever takes the rows may let time pass between them.
      const start = Date.now();
      this.#end = start + msLeft;
      const whole = computed(row);
      msLeft -= Date.now() - start;
      return whole;
    };
    for (const row of passing) {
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
    this.#names ??= new NamedFormulas(
      [...this.#book.names, ...tableNames(this.tables)],
      this.#book.sheets,
    );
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

  /** Somebody waits for the first rows of a long sheet. */
  #earlyResults(name: string, rows: PassingRows): SheetResults | undefined {
    const first = rows.readFirst();
    const formulas = first && this.#gathering(name);
    if (!formulas) return undefined;
    for (const row of first) formulas.add(row);
    // Whether an array has room hangs on what stands below it, and chance speaks only once.
    if (formulas.growing.length > 0 || formulas.haveChance) return undefined;
    return new SheetResults(name, formulas, this, formulas.cells.length);
  }

  #gathering(name: string): GatheredFormulas | undefined {
    const { wantsResults } = this.#book;
    this.#texts ??= ifReadable(() => this.#book.readSharedStrings());
    if (!this.#texts) return undefined;
    const hasOldResults = this.#book.hasOldResultsOn?.(name);
    return new GatheredFormulas({ wantsResults, hasOldResults, texts: this.#texts });
  }

  /** Sheets that only others asked for make room for it. */
  #sheetToShow(name: string, ahead: PassingRows): SheetResults | undefined {
    const found = this.#sheetNamed(name, ahead);
    if (found || this.#room === MOST_CELLS) return found;
    this.#sheets.clear();
    this.#room = MOST_CELLS;
    return this.#sheetNamed(name, ahead);
  }

  #sheetNamed(name: string, ahead?: PassingRows): SheetResults | undefined {
    const key = sheetKey(name);
    if (!this.#sheets.has(key)) this.#sheets.set(key, this.#read(name, ahead));
    return this.#sheets.get(key);
  }

  /** Damage of another sheet is none of the one that asks. */
  #read(name: string, ahead?: PassingRows): SheetResults | undefined {
    let room = this.#room;
    const read: SheetRow[] = [];
    const formulas = this.#gathering(name);
    if (!formulas) return undefined;
    try {
      const rows = ahead?.all ?? this.#book.storedRowsOf(name);
      if (!rows) return undefined;
      for (const row of rows) {
        room -= row.cells.length;
        if (room < 0) return undefined;
        if (ahead && this.#room - room < MOST_CELLS_AHEAD) read.push(row);
        formulas.add(row);
      }
    } catch (failure) {
      if (!isUnreadable(failure)) throw failure;
      return undefined;
    }
    if (ahead && this.#room - room < MOST_CELLS_AHEAD) ahead.all = read;
    this.#room = room;
    const results = new SheetResults(name, formulas, this);
    const { cells, growing } = formulas;
    if (growing.length === 0) return results;
    // What they ask for may ask for this sheet in turn.
    this.#sheets.set(sheetKey(name), results);
    const grownArrays = growArrays(cells, growing, (place) => results.gridFor(place));
    return new SheetResults(name, { ...formulas, grownArrays }, this);
  }
}

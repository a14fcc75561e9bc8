// Computes the formulas of a sheet, so that those who only show it have the results, too.

import { getOrMake } from "../get-or-make.ts";
import { once } from "../once.ts";
import { errorOr } from "./calls.ts";
import { evaluate, valuesOfFormula } from "./evaluation.ts";
import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
  hasOwnName,
  readFormula,
} from "./formula-tree.ts";
import { LongWay, PartEnd, type WaitingStep } from "./long-ways.ts";
import {
  type Grid,
  isError,
  isGrid,
  type Reckoner,
  type Result,
  type TotalledRows,
  type Value,
  widthOf,
} from "./values.ts";

export type FormulaCell =
  | Value
  /** Where the formula can't be computed, the result that was stored for it holds. */
  | { readonly formula: string; readonly stored?: Value };

/** Everything else waits while a sheet is computed. */
const MOST_MS = 10_000;
/** The clock is looked at now and then: that costs more than most steps. */
const STEPS_BETWEEN_LOOKS = 100_000;

/** All ranges that are remembered hold no more together. */
const MOST_KEPT_CELLS = 2_000_000;

export class Calculation implements Reckoner {
  readonly #rows: readonly (readonly FormulaCell[])[];
  readonly #width: number;
  /** The place of the formula that is being computed. */
  place: CellPlace = { column: 1, row: 1 };
  readonly usesDate1904: boolean = false;
  readonly now: number;
  #steps = 0;
  readonly #ranges = new Map<string, Grid>();
  #keptCells = 0;
  /** By their columns. The ranges of a running total, "B$2:B9" and "B$2:B10", share their rows. */
  readonly #rowsOfRanges = new Map<string, Value[][]>();
  readonly #results = new Map<string, Value | FormulaTrouble>();
  readonly #grids = new Map<string, Grid>();
  readonly #named = new WeakMap<FormulaNode, Result>();
  readonly #arrays = new Set<string>();
  /** The formula that is being computed reckons with each cell of a range by itself. */
  #usesArrays = false;
  readonly #way: LongWay;

  /** All cells from A1 on. Those who compute a sheet again have no more time for that. */
  constructor(
    rows: readonly (readonly FormulaCell[])[],
    now = Date.now(),
    way: LongWay = new LongWay(),
  ) {
    this.#rows = rows;
    this.now = now;
    this.#way = way;
    this.#width = rows.reduce((width, { length }) => Math.max(width, length), 0);
  }

  spend(steps: number): void {
    this.#steps += steps;
    if (this.#steps < STEPS_BETWEEN_LOOKS) return;
    if (this.isLate) throw new FormulaTrouble("the sheet takes too long to compute");
    this.#steps = 0;
  }

  protected get isLate(): boolean {
    return Date.now() - this.now > MOST_MS;
  }

  /** Throws a FormulaTrouble that says why it can't be known. */
  valueAt({ column, row }: CellPlace): Value {
    const cell = this.#rows[row - 1]?.[column - 1] ?? null;
    if (typeof cell !== "object" || cell === null || isError(cell)) return cell;
    const key = `${column} ${row}`;
    const known = this.#results.get(key);
    if (known instanceof FormulaTrouble) throw known;
    if (known !== undefined) return known;
    this.#results.set(key, selfReference());
    const [asking, askingUsesArrays] = [this.place, this.#usesArrays];
    this.place = { column, row };
    this.#usesArrays = false;
    try {
      this.#way.enter();
      const grid = valuesOfFormula(this.read(cell.formula), this);
      const value = grid[0]?.[0] ?? 0;
      this.#results.set(key, value);
      if (grid.length > 1 || (grid[0]?.length ?? 1) > 1) this.#grids.set(key, grid);
      if (this.#usesArrays) this.#arrays.add(key);
      return value;
    } catch (error) {
      if (error instanceof PartEnd) {
        error.steps.push(this.#waitingAt({ column, row }));
        throw error;
      }
      const isUnknown = error instanceof FormulaTrouble;
      if (isUnknown) this.#results.set(key, cell.stored ?? error);
      else this.#results.delete(key);
      if (isUnknown && cell.stored !== undefined) return cell.stored;
      throw error;
    } finally {
      this.place = asking;
      this.#usesArrays = askingUsesArrays;
      this.#way.leave();
    }
  }

  /** The result is known afterwards, however far the formula leads. */
  protected computeFrom(place: CellPlace): void {
    const { column, row } = place;
    if (!this.#results.has(`${column} ${row}`)) this.#way.walk(this.#waitingAt(place));
  }

  #waitingAt(place: CellPlace): WaitingStep {
    const key = `${place.column} ${place.row}`;
    return {
      compute: () => this.valueAt(place),
      release: () => this.#results.delete(key),
      giveUp: (trouble) => this.#results.set(key, trouble),
    };
  }

  protected read(formula: string): FormulaNode {
    return readFormula(formula);
  }

  /** All values of a formula that has more than one, once it is computed. */
  gridAt({ column, row }: CellPlace): Grid | undefined {
    return this.#grids.get(`${column} ${row}`);
  }

  /** Older programs take one cell of a range in such a formula, unless they are told. */
  needsArraysAt({ column, row }: CellPlace): boolean {
    return this.#arrays.has(`${column} ${row}`);
  }

  /**
   * Begins at the end: where each cell needs the one below it, a long column would lead too
   * far from its top.
   */
  computeUpwards(): void {
    for (let row = this.#rows.length; row > 0; row--)
      for (let column = 1; column <= this.#width; column++)
        try {
          this.valueAt({ column, row });
        } catch (error) {
          if (!(error instanceof FormulaTrouble || error instanceof RangeError)) throw error;
        }
  }

  /** Each formula is written for its own cell. */
  rangeAt(range: FormulaRange): FormulaRange {
    return range;
  }

  resultOf(node: FormulaNode): Result {
    if (!hasOwnName(node)) return this.#reckon(node);
    return getOrMake(this.#named, node, () => errorOr(() => this.#reckon(node)));
  }

  #reckon(node: FormulaNode): Result {
    this.spend(1);
    const before = this.#usesArrays;
    const result = evaluate(node, this);
    if (node.kind === "call" && node.name === "SUMPRODUCT") this.#usesArrays = before;
    else if (isGrid(result) && makesArrays(node)) this.#usesArrays = true;
    return result;
  }

  named<Found>(name: string, _reckon: (tree: FormulaNode) => Found): Found {
    throw new FormulaTrouble(`${name} is no cell and no function`);
  }

  /** Nothing changes while a sheet is computed, and whole columns are asked for row by row. */
  cellsOf(range: FormulaRange): Result {
    const { from, to } = range;
    const key = `${from.column} ${from.row} ${to.column} ${to.row}`;
    const known = this.#ranges.get(key);
    if (known) {
      this.spend(known.length * widthOf(known));
      return known;
    }
    const columns = `${from.column} ${to.column}`;
    const rows = getOrMake(this.#rowsOfRanges, columns, () => []);
    const cells = this.#cellsIn(range, (place) => this.valueAt(place), rows);
    if (!isGrid(cells)) return cells;
    this.#keptCells += cells.length * widthOf(cells);
    if (this.#keptCells > MOST_KEPT_CELLS) {
      this.#ranges.clear();
      this.#rowsOfRanges.clear();
      this.#keptCells = 0;
    }
    this.#ranges.set(key, cells);
    return cells;
  }

  cellsToTotal(range: FormulaRange, rows: TotalledRows, withTotals: boolean): Result {
    const isLeftOut = (place: CellPlace) =>
      this.leavesOut(place.row, rows) || (!withTotals && this.isTotal(place));
    return this.#cellsIn(range, (place) => (isLeftOut(place) ? null : this.valueAt(place)));
  }

  /** Sheets that are still being written hide nothing. */
  protected leavesOut(_row: number, _rows: TotalledRows): boolean {
    return false;
  }

  protected isTotal({ column, row }: CellPlace): boolean {
    const cell = this.#rows[row - 1]?.[column - 1] ?? null;
    return typeof cell === "object" && cell !== null && "formula" in cell && totals(cell.formula);
  }

  /** What lies beyond the last cell is empty, however far a range reaches. */
  #cellsIn(
    { from, to }: FormulaRange,
    valueAt: (place: CellPlace) => Value,
    known: Value[][] = [],
  ): Result {
    if (from.column === to.column && from.row === to.row) return valueAt(from);
    const last = {
      row: Math.min(to.row, this.#rows.length),
      column: Math.min(to.column, this.#width),
    };
    this.spend(Math.max(0, last.row - from.row + 1) * Math.max(1, last.column - from.column + 1));
    const rows: Value[][] = [];
    for (let row = from.row; row <= last.row; row++) {
      let cells = known[row];
      if (!cells) {
        cells = [];
        for (let column = from.column; column <= last.column; column++)
          cells.push(valueAt({ column, row }));
        known[row] = cells;
      }
      rows.push(cells);
    }
    return rows;
  }
}

/**
 * What a formula finds on its way when it comes back to its own cell. It isn't made before: errors
 * look up where they are made, which takes long while a large program starts.
 */
const selfReference = once(() => new FormulaTrouble("it refers to itself"));

/** These hand on what they are given, or find a range that lies in the sheet. */
const handsOn: ReadonlySet<string> = new Set(
  ": CHOOSE IF IFS INDEX INDIRECT OFFSET SWITCH XLOOKUP".split(" "),
);

const makesArrays = (node: FormulaNode): boolean =>
  node.kind === "operation" || (node.kind === "call" && !handsOn.has(node.name));

/** Other totals leave out what such a formula adds up. */
export const totals = (formula: string) => /\b(?:SUBTOTAL|AGGREGATE)\s*\(/i.test(formula);

// What formulas find in the cells of a sheet.

import { totals } from "@orvane/core/formulas/calculation";
import { gridOf } from "@orvane/core/formulas/calls";
import {
  type CellPlace,
  type FormulaRange,
  FormulaTrouble,
} from "@orvane/core/formulas/formula-tree";
import {
  type Grid,
  type Result,
  stepsOver,
  type TotalledRows,
  type Value,
} from "@orvane/core/formulas/values";
import type { SheetRow, Worksheet } from "@orvane/core/models/workbook";
import type { CellBook } from "./cell-book.ts";
import { cellsByColumn, placeKey } from "./row-cells.ts";

/** Cells that one answer may take; its steps count, too. */
export const MOST_CELLS = 20_000_000;
/** Larger ranges are cut out of whole columns, which are read once. */
const FEW_CELLS = 256;

/** A small chart shows at most so many points. */
const MOST_POINTS = 10_000;

/** Takes the steps of a formula, or ends it. */
export type Spend = (steps: number) => void;

/**
 * Column widths and filtered ranges may be missing. Without widths no column counts as hidden.
 */
type Sheet = Pick<Worksheet, "rows"> & Partial<Pick<Worksheet, "colWidths" | "filteredRanges">>;

/**
 * Takes the rows not to change. The index of rows, the last place, the number of cells and what
 * totals leave out are worked out once, when first needed, and never again.
 */
export class SheetValues {
  readonly #sheet: Sheet;
  readonly #cells: CellBook;
  #rows: ReadonlyMap<number, SheetRow> | undefined;
  #end: CellPlace | undefined;
  #cellCount: number | undefined;
  #leftOut: LeftOut | undefined;
  /**
   * Whole columns from row 1 down to the last row, by their first and last number: "2 4" stands
   * for B to D.
   */
  readonly #columns = new Map<string, Grid>();
  /**
   * Rows cut out of those columns. The same range gets the same array again, so that its steps
   * needn't be counted anew.
   */
  readonly #grids = new Map<string, Grid>();

  constructor(sheet: Sheet, cells: CellBook) {
    this.#sheet = sheet;
    this.#cells = cells;
  }

  /** What lies beyond the last cell is empty, however far a range reaches. */
  cellsOf({ from, to }: Pick<FormulaRange, "from" | "to">, spend: Spend): Result {
    // One cell gives a bare value and no grid, so callers must be ready for both.
    if (from.column === to.column && from.row === to.row) {
      const value = this.#valueAt(from.row, from.column);
      spend(stepsOf(value));
      return value;
    }
    this.#end ??= this.#findEnd();
    const last = {
      row: Math.min(to.row, this.#end.row),
      column: Math.min(to.column, this.#end.column),
    };
    const [height, width] = [last.row - from.row + 1, last.column - from.column + 1];
    // A range that begins beyond the last cell has nothing left. If row 10 is the last, A12:A20 is
    // cut to a height of 10 - 12 + 1 = -1.
    if (height <= 0 || width <= 0) return [];
    if (height * width <= FEW_CELLS) {
      const cells = this.#read(from, last);
      spend(stepsOfAll(cells));
      return cells;
    }
    // Whole columns are read, so their full height counts and not that of the range. With a last
    // row of 1,000,000, a range of 21 columns is too large even if it asks for 100 rows.
    if (this.#end.row * width > MOST_CELLS) throw new FormulaTrouble("the range is too large");
    const columnKey = `${from.column} ${last.column}`;
    const known = this.#columns.get(columnKey);
    // Reading columns goes over all cells of the sheet, whichever columns are asked for. The steps
    // are taken first, so that a formula without enough of them ends before the work is done.
    if (!known) spend(this.#countCells());
    const columns = known ?? this.#readColumns(from.column, last.column, this.#end.row);
    remember(this.#columns, columnKey, columns, keptOf(this.#end.row * width));
    const key = `${columnKey} ${from.row} ${last.row}`;
    // Rows count from 1, but the grid from 0: rows 3 to 5 are slice(2, 5). The rows themselves are
    // shared with the columns, not copied, so only the height counts for how many grids are kept.
    const grid = this.#grids.get(key) ?? columns.slice(from.row - 1, last.row);
    remember(this.#grids, key, grid, keptOf(height));
    spend(stepsOfAll(grid));
    return grid;
  }

  /** Hidden rows and, unless they are to count twice, other totals are left empty. */
  totalled(range: FormulaRange, rows: TotalledRows, withTotals: boolean, spend: Spend): Result {
    this.#leftOut ??= findLeftOut(this.#sheet);
    const { totalCells } = this.#leftOut;
    const hiddenRows = this.#leftOut[rows];
    // Only "unfiltered" can be undefined here: some rows are hidden, but the sheet doesn't say
    // where its filters are.
    if (!hiddenRows) throw new FormulaTrouble("which rows a filter hides is not known here");
    const cells = this.cellsOf(range, spend);
    if (hiddenRows.size === 0 && totalCells.size === 0) return cells;
    const { row, column } = range.from;
    // Makes new rows rather than emptying the old ones, as the grid may be a remembered one that
    // other formulas read, too.
    return gridOf(cells).map((values, down) => {
      const isHidden = hiddenRows.has(row + down);
      const isLeftOut = (across: number) =>
        isHidden || (!withTotals && totalCells.has(placeKey(row + down, column + across)));
      return values.map((value, across) => (isLeftOut(across) ? null : value));
    });
  }

  /** Row by row, also the empty ones. Charts leave out what is hidden. */
  listed({ from, to }: Pick<FormulaRange, "from" | "to">, withHidden: boolean): readonly Value[] {
    // The size is checked before anything hidden is left out, and the range isn't cut at the last
    // cell: each empty cell is a point as well.
    const [height, width] = [to.row - from.row + 1, to.column - from.column + 1];
    if (height * width > MOST_POINTS) throw new FormulaTrouble("the range is too large");
    const values: Value[] = [];
    for (let row = from.row; row <= to.row; row += 1) {
      if (!withHidden && this.#rowAt(row)?.hidden) continue;
      for (let column = from.column; column <= to.column; column += 1) {
        const isHidden = !withHidden && this.#sheet.colWidths?.[column] === 0;
        if (!isHidden) values.push(this.#valueAt(row, column));
      }
    }
    return values;
  }

  /**
   * Looks up each place by itself, which suits small ranges. Missing rows and cells become null,
   * so the grid has the full size.
   */
  #read(from: CellPlace, to: CellPlace): Grid {
    return Array.from({ length: to.row - from.row + 1 }, (_row, down) =>
      Array.from({ length: to.column - from.column + 1 }, (_column, across) =>
        this.#valueAt(from.row + down, from.column + across),
      ),
    );
  }

  /** Cells are not looked for one by one: there may be a million. */
  #readColumns(first: number, last: number, height: number): Grid {
    const empty: readonly Value[] = new Array(last - first + 1).fill(null);
    // All rows without cells share one empty array, which must therefore never be written to.
    const grid: (readonly Value[])[] = new Array(height).fill(empty);
    for (const { index, cells } of this.#sheet.rows) {
      let values: Value[] | undefined;
      for (const { col, value } of cells) {
        if (col < first || col > last) continue;
        // The first cell within the columns gives the row an array of its own. For B to D, a cell
        // in C is written at 3 - 2 = 1, and the others stay null.
        values ??= first === last ? [null] : [...empty];
        values[col - first] = this.#cells.valueOf(value);
      }
      if (values) grid[index - 1] = values;
    }
    return grid;
  }

  /**
   * Counts the cells of all columns, since that is what reading any of them goes through.
   */
  #countCells(): number {
    this.#cellCount ??= this.#sheet.rows.reduce((sum, { cells }) => sum + cells.length, 0);
    return this.#cellCount;
  }

  /**
   * A cell also counts if it only belongs to a group or to the range of an array. An empty text as
   * formula counts, too: only undefined means none.
   */
  hasFormulaAt({ row, column }: CellPlace): boolean {
    const cell = cellsByColumn(this.#rowAt(row)).get(column);
    return [cell?.formula, cell?.formulaGroup, cell?.arrayRange].some((one) => one !== undefined);
  }

  #valueAt(row: number, column: number): Value {
    const cell = cellsByColumn(this.#rowAt(row)).get(column);
    return cell ? this.#cells.valueOf(cell.value) : null;
  }

  /**
   * Rows are found by their own number and not by their position in the list, which may skip empty
   * ones.
   */
  #rowAt(row: number): SheetRow | undefined {
    this.#rows ??= new Map(this.#sheet.rows.map((one) => [one.index, one]));
    return this.#rows.get(row);
  }

  /**
   * Only the last cell of each row is looked at, so the cells of a row have to be in the order of
   * their columns. A sheet without rows ends at 0, 0, which leaves every larger range empty.
   */
  #findEnd(): CellPlace {
    let [row, column] = [0, 0];
    for (const { index, cells } of this.#sheet.rows) {
      row = Math.max(row, index);
      column = Math.max(column, cells.at(-1)?.col ?? 0);
    }
    return { row, column };
  }
}

/** What totals may leave out: rows by those that count, and cells by their places. */
interface LeftOut extends Readonly<Record<TotalledRows, ReadonlySet<number> | undefined>> {
  /** These have totals of their own. */
  readonly totalCells: ReadonlySet<number>;
}

/**
 * If rows 3 and 9 are hidden and a filter covers rows 2 to 5, "shown" leaves out both,
 * "unfiltered" only row 3, and "all" none. Without known filters, "unfiltered" can be told only if
 * nothing is hidden.
 */
function findLeftOut({ rows, filteredRanges }: Sheet): LeftOut {
  const hidden = rows.flatMap((row) => (row.hidden ? [row.index] : []));
  const isFiltered = (row: number) =>
    filteredRanges?.some(({ startRow, endRow }) => startRow <= row && row <= endRow) ?? false;
  const totalCells = new Set<number>();
  for (const { index, cells } of rows) {
    for (const { col, formula } of cells) {
      if (formula !== undefined && totals(formula)) totalCells.add(placeKey(index, col));
    }
  }
  return {
    all: new Set(),
    shown: new Set(hidden),
    unfiltered:
      filteredRanges || hidden.length === 0 ? new Set(hidden.filter(isFiltered)) : undefined,
    totalCells,
  };
}

/** Whoever reads texts goes over their letters. */
const stepsOf = (value: Value) => (typeof value === "string" ? 1 + stepsOver(value.length) : 1);

/**
 * Held weakly, so that a sum doesn't keep a grid alive that is no longer remembered.
 */
const stepsOfGrids = new WeakMap<Grid, number>();

/**
 * A grid that is asked for again costs its full steps again, but they needn't be added up again.
 * This holds only as long as nobody changes the grid.
 */
function stepsOfAll(grid: Grid): number {
  let steps = stepsOfGrids.get(grid);
  if (steps !== undefined) return steps;
  steps = 0;
  for (const cells of grid) for (const value of cells) steps += stepsOf(value);
  stepsOfGrids.set(grid, steps);
  return steps;
}

/** All ranges that are remembered have so many cells together. A few are kept in any case. */
const MOST_KEPT_CELLS = 5_000_000;
const FEWEST_KEPT = 8;

/**
 * Columns of 200,000 cells may be kept 25 times, as 5,000,000 / 200,000 = 25. Those of 1,000,000
 * would come to 5, which is raised to 8.
 */
const keptOf = (cells: number) => Math.max(FEWEST_KEPT, Math.floor(MOST_KEPT_CELLS / cells));

/**
 * When there is no room for a new key, everything is forgotten at once, and the new item is kept
 * in any case. A known key never clears the map. The limit is that of the present call, so one
 * large item can push out many small ones.
 */
export function remember<Key, Item>(
  known: Map<Key, Item>,
  key: Key,
  item: Item,
  most: number,
): void {
  if (known.size >= most && !known.has(key)) known.clear();
  known.set(key, item);
}

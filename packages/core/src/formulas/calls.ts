// How functions take what they are given: as values, numbers or ranges.

import { type FormulaNode, FormulaTrouble } from "./formula-tree.ts";
import {
  type CellError,
  Failed,
  type Grid,
  isError,
  isGrid,
  numberFrom,
  type Reckoner,
  type Result,
  stepsOver,
  type Value,
  widthOf,
} from "./values.ts";

export type Call = (given: readonly (FormulaNode | null)[], sheet: Reckoner) => Result;

export const gridOf = (result: Result): Grid => (isGrid(result) ? result : [[result]]);
export const flat = (result: Result): readonly Value[] => gridOf(result).flat();
export const single = (result: Result): Value =>
  isGrid(result) ? (result[0]?.[0] ?? null) : result;

/** A grid with one cell is as good as its value, which can be remembered. */
export const plain = (grid: Grid): Result =>
  grid.length === 1 && grid[0]!.length === 1 ? grid[0]![0]! : grid;

/** All at once; those that were left out are empty. A single cell is a range, too. */
export const withResults =
  (compute: (...results: readonly Result[]) => Result): Call =>
  (given, sheet) =>
    compute(
      ...given.map((node) => {
        if (node === null) return null;
        const result = sheet.resultOf(node);
        return node.kind === "range" ? gridOf(result) : result;
      }),
    );

export const withSheet =
  (callOn: (sheet: Reckoner) => Call): Call =>
  (given, sheet) =>
    callOn(sheet)(given, sheet);

/** A range of one cell stands for its value. */
export const isLarge = (result: Result): result is Grid =>
  isGrid(result) && (result.length > 1 || widthOf(result) > 1);

/** A column times a row would fill the memory. */
const MOST_CELLS = 5_000_000;

/**
 * Where a range stands for a single value, each of its cells is reckoned with by itself. A row
 * or a column beside a larger range counts again for each of its own.
 */
export function eachOf(
  results: readonly Result[],
  compute: (...values: readonly Value[]) => Value,
  sheet: Reckoner,
): Result {
  if (!results.some(isLarge)) return compute(...results.map(single));
  let [height, width, letters] = [1, 1, 0];
  for (const result of results) {
    if (isGrid(result)) {
      height = Math.max(height, result.length);
      width = Math.max(width, result[0]?.length ?? 1);
    } else if (typeof result === "string") letters = Math.max(letters, result.length);
  }
  if (height * width > MOST_CELLS) throw new FormulaTrouble("it makes too many cells");
  // Rules make such ranges of long columns for each cell in sight, so all cells share a list.
  const values: Value[] = results.map(single);
  const computeAt = (row: number, column: number): Value => {
    for (let place = 0; place < results.length; place += 1) {
      const result = results[place]!;
      if (!isGrid(result)) continue;
      const cells = result.length === 1 ? result[0] : result[row];
      values[place] = cells?.[cells.length === 1 ? 0 : column] ?? null;
    }
    try {
      return compute(...values);
    } catch (error) {
      return errorOf(error);
    }
  };
  const stepsOfRow = width * (1 + stepsOver(letters));
  const grid: Value[][] = [];
  for (let row = 0; row < height; row += 1) {
    sheet.spend(stepsOfRow);
    const cells = [computeAt(row, 0)];
    for (let column = 1; column < width; column += 1) cells.push(computeAt(row, column));
    grid.push(cells);
  }
  return grid;
}

/** The error that ends a calculation is a value for those who look at it. */
export function errorOr<Found extends Result>(compute: () => Found): Found | CellError {
  try {
    return compute();
  } catch (error) {
    return errorOf(error);
  }
}

function errorOf(failure: unknown): CellError {
  if (failure instanceof Failed) return failure.value;
  throw failure;
}

export const withValues = (compute: (...values: readonly Value[]) => Value): Call =>
  withSheet((sheet) => withResults((...results) => eachOf(results, compute, sheet)));

export const withNumbers = (compute: (...numbers: readonly number[]) => Value): Call =>
  withValues((...values) => compute(...values.map(numberFrom)));

/** In ranges, only numbers count; what stands in the formula itself has to be one. */
export function numbersIn(results: readonly Result[]): number[] {
  const numbers: number[] = [];
  for (const result of results) {
    if (!isGrid(result)) {
      if (result !== null) numbers.push(numberFrom(result));
      continue;
    }
    for (const cells of result)
      for (const value of cells) {
        if (isError(value)) throw new Failed(value);
        if (typeof value === "number") numbers.push(value);
      }
  }
  return numbers;
}

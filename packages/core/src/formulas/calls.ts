// How functions take what they are given: as values, numbers or ranges.

import type { FormulaNode } from "./formula-tree.ts";
import {
  Failed,
  type Grid,
  isError,
  isGrid,
  numberFrom,
  type Reckoner,
  type Result,
  type Value,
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

export const withValues = (compute: (...values: readonly Value[]) => Value): Call =>
  withResults((...results) => compute(...results.map(single)));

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

// Functions that count and reckon with those cells that fit a wish, as in SUMIF.

import { type Call, eachOf, gridOf, single, withResults, withSheet } from "./calls.ts";
import { matches, sampleOf } from "./criteria.ts";
import type { FormulaRange } from "./formula-tree.ts";
import { highest, lowest, mean, sum, type Total } from "./totals.ts";
import { placesLike } from "./value-places.ts";
import type { Grid, Reckoner, Result, Value } from "./values.ts";

interface Wish {
  readonly cells: Grid;
  readonly fits: (value: Value) => boolean;
  /** All cells that fit are like it. */
  readonly sample: Value | undefined;
}

/**
 * Finds the cells of a range that have fitting ones at their places. The pairs are a range and
 * what its cells have to fit.
 */
function visitFitting(
  range: Grid,
  pairs: readonly Result[],
  sheet: Reckoner,
  visit: (row: number, column: number) => void,
): void {
  const wishes: Wish[] = [];
  for (let at = 0; at + 1 < pairs.length; at += 2) {
    const wanted = single(pairs[at + 1] ?? null);
    const cells = gridOf(pairs[at] ?? null);
    wishes.push({ cells, fits: matches(wanted, sheet), sample: sampleOf(wanted) });
  }
  const visitIfFitting = (row: number, column: number) => {
    sheet.spend(wishes.length);
    if (wishes.every(({ cells, fits }) => fits(cells[row]?.[column] ?? null))) visit(row, column);
  };
  let fewest: { readonly width: number; readonly places: readonly number[] } | undefined;
  for (const { cells, sample } of wishes) {
    const places = sample === undefined ? undefined : placesLike(sample, cells, sheet);
    if (places && places.length < (fewest?.places.length ?? Number.POSITIVE_INFINITY))
      fewest = { width: cells[0]!.length, places };
  }
  if (fewest) {
    const { width, places } = fewest;
    for (const place of places) {
      const [row, column] = [Math.floor(place / width), place % width];
      if (column < (range[row]?.length ?? 0)) visitIfFitting(row, column);
    }
    return;
  }
  for (let row = 0; row < range.length; row++)
    for (let column = 0; column < range[row]!.length; column++) visitIfFitting(row, column);
}

function chosen(values: Result, pairs: readonly Result[], sheet: Reckoner): number[] {
  const range = gridOf(values);
  const numbers: number[] = [];
  visitFitting(range, pairs, sheet, (row, column) => {
    const value = range[row]![column]!;
    if (typeof value === "number") numbers.push(value);
  });
  return numbers;
}

/** Several wishes for a range have a result each, as in SUM(SUMIF(A1:A9,{1,2},B1:B9)). */
function forEachWish(
  pairs: readonly Result[],
  compute: (pairs: readonly Result[]) => Value,
  sheet: Reckoner,
): Result {
  const wishes = pairs.filter((_, at) => at % 2 === 1);
  const withWishes = (values: readonly Value[]) =>
    pairs.map((pair, at) => (at % 2 === 1 ? (values[(at - 1) / 2] ?? null) : pair));
  return eachOf(wishes, (...values) => compute(withWishes(values)), sheet);
}

/**
 * The range to reckon with comes last, and may be the one that is looked at. Only where it
 * begins counts: it is as large as the other one.
 */
const withOneTest =
  (compute: Total): Call =>
  ([range, test, values], sheet) => {
    const reckoned = values ?? range;
    const isOther = range?.kind === "range" && reckoned?.kind === "range" && reckoned !== range;
    return withResults((range = null, test = null, values = null) =>
      forEachWish([range, test], (pair) => compute(chosen(values, pair, sheet)), sheet),
    )(
      [range ?? null, test ?? null, isOther ? asLarge(reckoned, range) : (reckoned ?? null)],
      sheet,
    );
  };

function asLarge(range: FormulaRange, other: FormulaRange): FormulaRange {
  const [height, width] = [other.to.row - other.from.row, other.to.column - other.from.column];
  const [row, column] = [range.from.row + height, range.from.column + width];
  if (row === range.to.row && column === range.to.column) return range;
  return { ...range, to: { ...range.to, row, column } };
}

const withTests = (compute: Total): Call =>
  withSheet((sheet) =>
    withResults((values = null, ...pairs) =>
      forEachWish(pairs, (all) => compute(chosen(values, all, sheet)), sheet),
    ),
  );

/** Cells that look for the same in a range find as many. */
const countsInRanges = new WeakMap<Grid, Map<Value, number>>();
const MOST_COUNTS = 10_000;

function countIn(pairs: readonly Result[], sheet: Reckoner): number {
  const range = gridOf(pairs[0] ?? null);
  const wanted = single(pairs[1] ?? null);
  const counts = countsInRanges.get(range) ?? new Map<Value, number>();
  const known = pairs.length === 2 ? counts.get(wanted) : undefined;
  if (known !== undefined) return known;
  let count = 0;
  visitFitting(range, pairs, sheet, () => {
    count += 1;
  });
  if (pairs.length === 2 && counts.size < MOST_COUNTS) {
    countsInRanges.set(range, counts.set(wanted, count));
  }
  return count;
}

/** The sum of 1/COUNTIF(A1:A9,A1:A9) tells how many differ. */
const countFitting = withSheet((sheet) =>
  withResults((...pairs) => forEachWish(pairs, (all) => countIn(all, sheet), sheet)),
);

export const conditionFunctions: Readonly<Record<string, Call>> = {
  SUMIF: withOneTest(sum),
  AVERAGEIF: withOneTest(mean),
  COUNTIF: countFitting,
  SUMIFS: withTests(sum),
  AVERAGEIFS: withTests(mean),
  MAXIFS: withTests(highest),
  MINIFS: withTests(lowest),
  COUNTIFS: countFitting,
};

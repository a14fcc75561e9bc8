// Functions that count and reckon with those cells that fit a wish, as in SUMIF.

import { type Call, eachOf, gridOf, single, withResults, withSheet } from "./calls.ts";
import { matches } from "./criteria.ts";
import type { FormulaRange } from "./formula-tree.ts";
import { highest, lowest, mean, sum, type Total } from "./totals.ts";
import { type Grid, numberInText, type Reckoner, type Result, type Value } from "./values.ts";

/** The pairs are a range and what its cells have to fit. */
function fitting(
  pairs: readonly Result[],
  sheet: Reckoner,
): (row: number, column: number) => boolean {
  const tests: { readonly cells: Grid; readonly fits: (value: Value) => boolean }[] = [];
  for (let at = 0; at + 1 < pairs.length; at += 2)
    tests.push({
      cells: gridOf(pairs[at] ?? null),
      fits: matches(single(pairs[at + 1] ?? null), sheet),
    });
  return (row, column) => {
    sheet.spend(tests.length);
    return tests.every(({ cells, fits }) => fits(cells[row]?.[column] ?? null));
  };
}

function chosen(values: Result, pairs: readonly Result[], sheet: Reckoner): number[] {
  const fits = fitting(pairs, sheet);
  const numbers: number[] = [];
  for (const [row, cells] of gridOf(values).entries())
    for (const [column, value] of cells.entries())
      if (typeof value === "number" && fits(row, column)) numbers.push(value);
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

/** What stands in a range how often, for ranges that are asked again. */
const countsOfRanges = new WeakMap<Grid, ReadonlyMap<Value, number> | "asked once">();

/** A column in which each cell looks for its like would be read as often as it has cells. */
function countOf(range: Grid, wanted: Value): number | undefined {
  const isPlain =
    typeof wanted === "string" &&
    /^[^<>=*?~][^*?~]*$/.test(wanted) &&
    Number.isNaN(numberInText(wanted.trim()));
  if (!isPlain && typeof wanted !== "number") return undefined;
  const known = countsOfRanges.get(range);
  if (known === undefined) {
    countsOfRanges.set(range, "asked once");
    return undefined;
  }
  const keyOf = (value: Value) => (typeof value === "string" ? value.toLowerCase() : value);
  if (known !== "asked once") return known.get(keyOf(wanted)) ?? 0;
  const counts = new Map<Value, number>();
  for (const cells of range)
    for (const value of cells) counts.set(keyOf(value), (counts.get(keyOf(value)) ?? 0) + 1);
  countsOfRanges.set(range, counts);
  return counts.get(keyOf(wanted)) ?? 0;
}

function countIn(pairs: readonly Result[], sheet: Reckoner): number {
  const [range = null, wanted = null] = pairs;
  const known = pairs.length === 2 ? countOf(gridOf(range), single(wanted)) : undefined;
  if (known !== undefined) return known;
  const fits = fitting(pairs, sheet);
  const grid = gridOf(range);
  let count = 0;
  for (let row = 0; row < grid.length; row++)
    for (let column = 0; column < grid[row]!.length; column++) if (fits(row, column)) count += 1;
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

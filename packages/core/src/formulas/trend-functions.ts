// Functions that find the line, or the curve of growth, that comes nearest to known values. What
// these hang on may be several columns: each has a slope of its own.

import { type Call, flat, gridOf, plain, single, withResults, withSheet } from "./calls.ts";
import { exact, mean } from "./totals.ts";
import {
  cellError,
  Failed,
  type Grid,
  isError,
  missing,
  type Reckoner,
  type Result,
  truthOf,
  type Value,
  widthOf,
  wrongValue,
} from "./values.ts";

/**
 * What `fitOf` hands on to `tableOf` and `continued`. For growth all of it is on the scale of
 * logarithms, and the callers turn it back.
 */
interface Fit {
  readonly start: number;
  /**
   * In the order of the lists. A column that was left out keeps its place with a slope of 0.
   */
  readonly slopes: readonly number[];
  /** How uncertain each slope is, by how uncertain the values are. */
  readonly shares: readonly number[];
  readonly startShare: number;
  /** Values that are left to tell how uncertain they are. */
  readonly freedom: number;
  readonly y: readonly number[];
  readonly guesses: readonly number[];
}

/** A column that follows from those before it has nothing to add. */
const LEAST_NEWS = 1e-12;

/**
 * Nothing is converted here: texts, truth values and empty cells fail, and an error among the
 * values is passed on as itself.
 */
function numberOf(value: Value | undefined): number {
  if (typeof value !== "number") throw new Failed(isError(value) ? value : wrongValue);
  return value;
}

/** What the values hang on, list by list. Lists lie the way that the values do. */
function listsOf(y: Grid, x: Result | null, sheet: Reckoner): readonly (readonly number[])[] {
  const count = y.length * widthOf(y);
  // Without places the values are taken to lie at 1, 2, 3 and so on.
  if (x === null) return [Array.from({ length: count }, (_, at) => at + 1)];
  const grid = gridOf(x);
  const numbers = flat(x).map(numberOf);
  // As many numbers as values make one list, whichever way they lie.
  if (numbers.length === count) return [numbers];
  const isAcross = y.length === 1;
  const lists = isAcross ? grid.length : widthOf(grid);
  // Several lists need values in a single row or a single column, and must match them in length.
  if (lists * count !== numbers.length || (!isAcross && widthOf(y) > 1))
    throw new Failed(cellError("#REF!"));
  sheet.spend(numbers.length * lists);
  // For a column of five values and two columns beside it, list 1 at row 3 reads index 3 * 2 + 1 =
  // 7. Across, the lists follow one another whole.
  return Array.from({ length: lists }, (_list, list) =>
    Array.from(
      { length: count },
      (_, at) => numbers[isAcross ? list * count + at : at * lists + list]!,
    ),
  );
}

const dot = (one: readonly number[], other: readonly number[]) =>
  one.reduce((sum, value, at) => sum + value * other[at]!, 0);

/** Solves for one column after the other; what stays in the table tells how certain each is. */
function fitOf(
  y: readonly number[],
  lists: readonly (readonly number[])[],
  hasStart: boolean,
): Fit {
  // Taking the means away first removes the start from the equations; it is worked out again from
  // them at the end. Without a start the line goes through 0 and nothing is shifted.
  const middles = lists.map((list) => (hasStart ? mean(list) : 0));
  const middle = hasStart ? mean(y) : 0;
  const columns = lists.map((list, at) => list.map((value) => value - middles[at]!));
  // Dividing by these puts columns of very different sizes on one scale, so that one limit fits
  // them all. A column of nothing but zeros gets 1 to avoid dividing by 0.
  const lengths = columns.map((column) => Math.sqrt(dot(column, column)) || 1);
  const results = y.map((value) => value - middle);
  const all = [...columns, results];
  const table = columns.map((column, row) =>
    all.map((other, at) => dot(column, other) / (lengths[row]! * (lengths[at] ?? 1))),
  );
  // Each round clears one column from the other rows and leaves a column of the inverse in its
  // place. The rounds change `table`, so their order counts.
  const used = columns.map((_, own) => {
    // What is left of the column once the earlier ones are taken out of it; it starts near 1.
    // Below the limit, dividing by it would blow up rounding errors, so the column is left out.
    const pivot = table[own]![own]!;
    if (pivot < LEAST_NEWS) return false;
    const line = table[own]!.map((value, at) => (at === own ? 1 : value) / pivot);
    for (const [row, cells] of table.entries()) {
      const factor = cells[own]!;
      if (row === own) table[row] = line;
      else table[row] = cells.map((value, at) => (at === own ? 0 : value) - factor * line[at]!);
    }
    return true;
  });
  // For y = 3, 5, 7 at x = 1, 2, 3 the last cell is 4 / √2 and the length √2, so the slope is 2.
  // The start is then 5 - 2 * 2 = 1.
  const slopes = columns.map((_, at) => (used[at] ? table[at]!.at(-1)! / lengths[at]! : 0));
  // Undoes the scaling of a cell of the inverse. Columns left out have no part in it.
  const shareOf = (one: number, other: number) =>
    used[one] && used[other] ? table[one]![other]! / (lengths[one]! * lengths[other]!) : 0;
  const startShare = middles.reduce(
    (sum, own, one) =>
      middles.reduce((total, next, other) => total + own * next * shareOf(one, other), sum),
    1 / y.length,
  );
  const start = middle - dot(slopes, middles);
  const guesses = y.map(
    (_, at) =>
      start +
      dot(
        slopes,
        lists.map((list) => list[at]!),
      ),
  );
  // Columns that were left out use up no values. Three values with one slope and a start leave 1.
  const freedom = y.length - used.filter(Boolean).length - (hasStart ? 1 : 0);
  const shares = columns.map((_, at) => shareOf(at, at));
  return { start, slopes, shares, startShare: hasStart ? startShare : 0, freedom, y, guesses };
}

/**
 * Left out and empty mean the same here, so a default parameter would not do.
 */
const isWanted = (given: Result | undefined, otherwise: boolean) =>
  given === undefined || given === null ? otherwise : truthOf(single(given));

/** The slopes stand in reverse, and the start behind them; what tells how good they are, below. */
function tableOf(fit: Fit, hasStart: boolean, isGrowth: boolean, withAll: boolean): Grid {
  const { start, slopes, shares, startShare, freedom, y, guesses } = fit;
  // Growth was fitted to logarithms, so slopes come back as factors and the start as the value at
  // 0.
  const shown = (value: number) => exact(isGrowth ? Math.exp(value) : value);
  const first = [...slopes].reverse().map(shown).concat(shown(start));
  if (!withAll) return [first];
  const middle = hasStart ? mean(y) : 0;
  // `left` is what the line fails to explain, `told` what it does explain. Both stay on the scale
  // of the fit, so for growth they concern logarithms.
  const left = y.reduce((sum, value, at) => sum + (value - guesses[at]!) ** 2, 0);
  const told = guesses.reduce((sum, guess) => sum + (guess - middle) ** 2, 0);
  const each = left / freedom;
  // With no values to spare, the uncertainty is given as 0 instead of dividing by 0.
  const error = (share: number): Value => (freedom > 0 ? Math.sqrt(each * share) : 0);
  // The lower rows have only two entries and are filled up to the width of the first.
  const rest = first.slice(2).map(() => missing);
  return [
    first,
    [...shares]
      .reverse()
      .map(error)
      .concat(hasStart ? error(startShare) : missing),
    [exact(told / (told + left)), error(1), ...rest],
    [told / slopes.length / each, freedom, ...rest],
    [told, left, ...rest],
  ];
}

/**
 * Growth has no curve through 0 or below, so a single such value fails the whole call.
 */
const logarithm = (value: number) => {
  if (value <= 0) throw new Failed(cellError("#NUM!"));
  return Math.log(value);
};

const line = (isGrowth: boolean): Call =>
  withSheet((sheet) =>
    withResults((y = null, x = null, start, withAll) => {
      const known = flat(y).map(numberOf);
      const hasStart = isWanted(start, true);
      const lists = listsOf(gridOf(y), x, sheet);
      const fit = fitOf(isGrowth ? known.map(logarithm) : known, lists, hasStart);
      return tableOf(fit, hasStart, isGrowth, isWanted(withAll, false));
    }),
  );

/** Values at new places. */
const continued = (isGrowth: boolean): Call =>
  withSheet((sheet) =>
    withResults((y = null, x = null, places, start) => {
      const grid = gridOf(y);
      const known = flat(y).map(numberOf);
      const lists = listsOf(grid, x, sheet);
      const fit = fitOf(isGrowth ? known.map(logarithm) : known, lists, isWanted(start, true));
      const shown = (value: number) => exact(isGrowth ? Math.exp(value) : value);
      if (places === undefined || places === null) {
        const width = widthOf(grid);
        // The guesses are one flat list, row by row, and are laid out again in the shape of the
        // known values.
        return plain(
          grid.map((cells, row) => cells.map((_, at) => shown(fit.guesses[row * width + at]!))),
        );
      }
      const valueAt = (own: readonly Value[]) =>
        shown(fit.start + dot(fit.slopes, own.map(numberOf)));
      const wanted = gridOf(places);
      // With one list each cell is a place of its own, and the answer keeps the shape of the new
      // places.
      if (lists.length === 1)
        return plain(wanted.map((cells) => cells.map((one) => valueAt([one]))));
      // With several lists a place takes several cells: a row of them if the known values stand in
      // a column, a column of them if they lie in a row.
      if (grid.length > 1) return plain(wanted.map((cells) => [valueAt(cells)]));
      const across = wanted[0] ?? [];
      return plain([across.map((_, at) => valueAt(wanted.map((cells) => cells[at] ?? null)))]);
    }),
  );

export const trendFunctions: Readonly<Record<string, Call>> = {
  LINEST: line(false),
  LOGEST: line(true),
  TREND: continued(false),
  GROWTH: continued(true),
};

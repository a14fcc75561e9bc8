// Functions that tell something about many numbers at once.

import {
  type Call,
  eachOf,
  flat,
  gridOf,
  numbersIn,
  single,
  withNumbers,
  withResults,
  withSheet,
} from "./calls.ts";
import { FormulaTrouble } from "./formula-tree.ts";
import { normalDensity, normalPlace, normalShare } from "./normal-distribution.ts";
import {
  deviation,
  exact,
  highest,
  lowest,
  mean,
  median,
  mostFrequent,
  percentile,
  percentileBetween,
  product,
  sorted,
  spread,
  sum,
  type Total,
  variance,
} from "./totals.ts";
import {
  cellError,
  Failed,
  isError,
  isGrid,
  missing,
  numberFrom,
  numberInText,
  type Result,
  truthOf,
  type Value,
  wrongValue,
} from "./values.ts";

/**
 * One shared error value, returned as a result and not thrown, for input outside the range a
 * function can work with.
 */
const noNumber = cellError("#NUM!");

/**
 * The numbers of all arguments go into one list before anything is computed, so compute never sees
 * a cell, a range or a text.
 */
const ofNumbers = (compute: (numbers: readonly number[]) => Value): Call =>
  withResults((...results) => compute(numbersIn(results)));

/** Texts in ranges count as 0 here, and truths as 1 and 0. */
const ofAllValues = (compute: Total): Call =>
  withResults((...results) =>
    compute(
      results.flatMap((result) => {
        // A value written into the formula itself goes through numberFrom even if it is a text.
        // Only texts that come from a range turn into 0.
        if (!isGrid(result)) return [numberFrom(result)];
        // Empty cells are dropped first, or they would count as zeros: a range with 4, an empty
        // cell and "x" gives 4 and 0, so AVERAGEA makes 2 of it.
        const filled = result.flat().filter((value) => value !== null);
        return filled.map((value) => (typeof value === "string" ? 0 : numberFrom(value)));
      }),
    ),
  );

/**
 * Logarithms and reciprocals need numbers above 0, so a single 0 or negative number turns the
 * whole result into #NUM!. An empty list does so too, since its length is used in a division.
 */
const ofPositive = (compute: Total): Call =>
  ofNumbers((numbers) =>
    numbers.length === 0 || numbers.some((number) => number <= 0) ? noNumber : compute(numbers),
  );

/**
 * The numbers are sorted once, outside eachOf, so that what runs for each place only has to look
 * into the finished list. The place is 1 and the digits are 3 if left out; functions that need no
 * digits just ignore them.
 */
const ofSorted = (compute: (sorted: Float64Array, place: number, digits: number) => Value): Call =>
  withSheet((sheet) =>
    withResults((range = null, places = 1, digits = 3) => {
      const numbers = sorted(numbersIn([range]), sheet);
      return eachOf(
        [places, digits],
        (place = null, count = null) => compute(numbers, numberFrom(place), numberFrom(count)),
        sheet,
      );
    }),
  );

/**
 * Counts from the end of the rising list: of three numbers, place 1 reads index 2. A broken place
 * is rounded up, so 1.2 means the second largest. Place 0 or one beyond the length reads nothing
 * and gives #NUM!.
 */
const largest = (sorted: Float64Array, place: number): Value =>
  sorted[sorted.length - Math.ceil(place)] ?? noNumber;
/**
 * Place 1 reads index 0, and 1.2 is rounded up to the second smallest. Place 0 would be index -1,
 * where a typed array holds nothing, so that becomes #NUM!.
 */
const smallest = (sorted: Float64Array, place: number): Value =>
  sorted[Math.ceil(place) - 1] ?? noNumber;
/**
 * Broken quarters are cut off, not rounded: 1.9 counts as 1 and asks for the share 0.25.
 */
const quartile = (sorted: Float64Array, quarter: number): Value =>
  percentile(sorted, Math.trunc(quarter) / 4);
const quartileBetween = (sorted: Float64Array, quarter: number): Value =>
  percentileBetween(sorted, Math.trunc(quarter) / 4);

/** Those that are equal share the best of their places, or the middle of them. */
const rank = (isShared: boolean): Call =>
  withSheet((sheet) =>
    withResults((wanted = null, range = null, isRising = false) => {
      // The direction and the list are the same for all wanted values, so both are read before
      // rankOf runs.
      const isUp = truthOf(single(isRising));
      const numbers = numbersIn([range]);
      const rankOf = (value: Value = null): Value => {
        // Each wanted value walks the whole list again, so the length of the list is charged to
        // the sheet before every such walk.
        sheet.spend(numbers.length);
        const own = numberFrom(value);
        const equal = numbers.filter((other) => other === own).length;
        // A value gets a rank only if it stands in the list itself; one that would fall between
        // two numbers is missing.
        if (equal === 0) return missing;
        const before = numbers.filter((other) => (isUp ? other < own : other > own)).length;
        // With 9, 7, 7, 3 in falling order, 7 has one number before it and rank 2. If the rank is
        // shared, half of the one further equal number is added, which makes 2.5.
        return 1 + before + (isShared ? (equal - 1) / 2 : 0);
      };
      return eachOf([wanted], rankOf, sheet);
    }),
  );

/** Which share of the others is less. Between two numbers lies what lies between their shares. */
function shareBelow(sorted: Float64Array, number: number, digits: number): Value {
  if (digits < 1) return noNumber;
  // The first number that is not below the wanted one. There is none if the list is empty or the
  // wanted number exceeds them all; together with a number below the smallest, that counts as
  // missing.
  const above = sorted.findIndex((other) => other >= number);
  if (above < 0 || number < (sorted[0] ?? 0)) return missing;
  // Only the one number itself can get here, and the division by length - 1 further down would be
  // one by zero.
  if (sorted.length === 1) return 1;
  const [low = 0, high = 0] = [sorted[above - 1], sorted[above]];
  const place = high === number ? above : above - 1 + (number - low) / (high - low);
  const scale = 10 ** Math.trunc(digits);
  // Digits are cut off, not rounded: 2/3 with three digits is 0.666. exact comes before the floor,
  // because a product stored a hair below a whole number would otherwise lose a full step.
  return Math.floor(exact((place / (sorted.length - 1)) * scale)) / scale;
}

/**
 * The values at the same index of x and y belong together. Both lists are count long, and count is
 * at least 1, as pairsOf throws when nothing is left.
 */
interface Pairs {
  readonly count: number;
  readonly x: readonly number[];
  readonly y: readonly number[];
}

/** Where one of the two is no number, neither counts. */
function pairsOf(one: Result, other: Result): Pairs {
  const [left, right] = [flat(one), flat(other)];
  // The two are compared by how many values they hold, not by their shape, so a row can be paired
  // with a column of the same length.
  if (left.length !== right.length) throw new Failed(missing);
  const [x, y]: [number[], number[]] = [[], []];
  for (const [at, value] of left.entries()) {
    const partner = right[at];
    // Errors have to be looked for before the test for numbers, which would silently skip them.
    // The earliest pair with an error decides, and its left side goes first.
    for (const side of [value, partner]) if (isError(side)) throw new Failed(side);
    // The pair is dropped as a whole, or all later values of x and y would be shifted against each
    // other.
    if (typeof value !== "number" || typeof partner !== "number") continue;
    x.push(value);
    y.push(partner);
  }
  if (x.length === 0) throw new Failed(cellError("#DIV/0!"));
  return { count: x.length, x, y };
}

/**
 * Adds up the products of both distances from the means. For x = 1, 2, 3 and y = 2, 4, 6 that is 2
 * + 0 + 2 = 4. Covariance divides it by a count, the line by the spread of x, and correlation by
 * the spreads of both.
 */
function sharedSpread({ x, y }: Pairs): number {
  const [middleX, middleY] = [mean(x), mean(y)];
  return x.reduce((total, value, at) => total + (value - middleX) * (y[at]! - middleY), 0);
}

/** The straight line that comes nearest to all pairs. */
function lineOf(pairs: Pairs): { readonly slope: number; readonly start: number } {
  const width = spread(pairs.x);
  // If all x are equal, the line would be upright and have no slope.
  if (width === 0) throw new Failed(cellError("#DIV/0!"));
  // For x = 1, 2, 3 and y = 2, 4, 6 the slope is 4 / 2 = 2, and the line starts at 4 - 2 * 2 = 0,
  // since it passes through both means.
  const slope = sharedSpread(pairs) / width;
  return { slope, start: mean(pairs.y) - slope * mean(pairs.x) };
}

/**
 * If either side has equal values only, its spread is 0 and there is nothing to divide by. That
 * error is returned, not thrown, so callers that go on computing have to check for it.
 */
const correlation = (pairs: Pairs): Value => {
  const size = Math.sqrt(spread(pairs.x) * spread(pairs.y));
  return size === 0 ? cellError("#DIV/0!") : exact(sharedSpread(pairs) / size);
};

/** The results come first in these functions, and what they hang on comes second. */
const ofLine = (compute: (line: ReturnType<typeof lineOf>) => Value): Call =>
  withResults((y = null, x = null) => compute(lineOf(pairsOf(x, y))));

const forecast: Call = withResults((at = null, y = null, x = null) => {
  // pairsOf is given x first although y comes first in the formula. Swapped, the line would tell x
  // from y.
  const { slope, start } = lineOf(pairsOf(x, y));
  return exact(start + slope * numberFrom(single(at)));
});

const covariance = (isSample: boolean): Call =>
  withResults((one = null, other = null) => {
    const pairs = pairsOf(one, other);
    // A sample is divided by one less than its count, so a single pair is too few there but enough
    // for the whole. A shared spread of 4 from three pairs gives 2 for a sample and 4 / 3
    // otherwise.
    const count = pairs.count - (isSample ? 1 : 0);
    return count < 1 ? cellError("#DIV/0!") : sharedSpread(pairs) / count;
  });

/** How many numbers each limit takes, and how many are left over. */
const frequencies: Call = withSheet((sheet) =>
  withResults((values = null, limits = null) => {
    const numbers = sorted(numbersIn([values]), sheet);
    // The limits are sorted too, so the counts follow their rising order and not the order in
    // which they were given.
    const ends = sorted(numbersIn([limits]), sheet);
    // This place is kept from one limit to the next, so each number is counted once, at the first
    // limit that is not below it.
    let at = 0;
    // The endless last limit takes what lies above all others: 1, 2, 3, 5 with the limits 2 and 4
    // gives 2, 1 and 1. A limit that is given twice gets 0 the second time.
    const counts = [...ends, Number.POSITIVE_INFINITY].map((end) => {
      const start = at;
      while (at < numbers.length && numbers[at]! <= end) at += 1;
      // Rows of one value each make the result a column.
      return [at - start];
    });
    return counts;
  }),
);

/**
 * Only null counts as empty here: errors and empty texts are counted.
 */
const countFilled = (results: readonly Result[]) =>
  results.reduce<number>(
    (sum, result) => sum + flat(result).filter((value) => value !== null).length,
    0,
  );

const countNumbers = (results: readonly Result[]) =>
  results.reduce<number>((sum, result) => {
    // A text such as "12" counts if it is written into the formula, but not if it stands in a
    // cell, where only real numbers do.
    if (!isGrid(result)) return sum + (isNumeric(result) ? 1 : 0);
    return sum + result.flat().filter((value) => typeof value === "number").length;
  }, 0);

/** What stands in the formula itself counts as a number if it can be one. */
const isNumeric = (value: Value) =>
  typeof value === "string" ? !Number.isNaN(numberInText(value.trim())) : !isError(value);

/** The kind of subtotal that counts texts, too. */
const COUNT_OF_ALL = 3;

/** The numbers by which SUBTOTAL and AGGREGATE know them. */
const totals: Readonly<Record<number, Total>> = {
  1: mean,
  // Number 3 has no entry here, because it must count values before numbersIn makes numbers of
  // them. Both callers deal with it before they look into this table.
  2: ({ length }) => length,
  4: highest,
  5: lowest,
  6: product,
  7: deviation(true),
  8: deviation(false),
  9: sum,
  10: variance(true),
  11: variance(false),
};

/**
 * Takes the parts of the formula and not their results, because cellsToTotal has to know the range
 * itself to choose among its rows.
 */
const subtotal: Call = ([kind, ...ranges], sheet) => {
  const number = numberFrom(kind ? single(sheet.resultOf(kind)) : null);
  // Both 9 and 109 are sums: the remainder names the total, and being above 100 asks for shown
  // rows only. A remainder without an entry in the table ends as wrongValue.
  const way = number % 100;
  const rows = number > 100 ? "shown" : "unfiltered";
  const grids = ranges.map((range) => {
    if (range?.kind !== "range") throw new FormulaTrouble("SUBTOTAL is known of cells only");
    // The false is the same choice that AGGREGATE makes for its options 0 to 3.
    return gridOf(sheet.cellsToTotal(range, rows, false));
  });
  if (way === COUNT_OF_ALL) return countFilled(grids);
  const total = totals[way];
  return total ? total(numbersIn(grids)) : wrongValue;
};

type PlaceTotal = (sorted: Float64Array, place: number) => Value;

/** These are told which of the numbers they are to find. */
const placeTotals: Readonly<Record<number, PlaceTotal>> = {
  14: largest,
  15: smallest,
  16: percentile,
  17: quartile,
  18: percentileBetween,
  19: quartileBetween,
};

/** Errors, hidden rows and other totals are left out where the second number says so. */
const aggregate: Call = ([kind, options, ...ranges], sheet) => {
  const numberOf = (node: typeof kind) => numberFrom(node ? single(sheet.resultOf(node)) : null);
  const [way, option] = [Math.trunc(numberOf(kind)), Math.trunc(numberOf(options))];
  if (option < 0 || option > 7) return wrongValue;
  // The option holds three choices: 2, 3, 6 and 7 leave out errors, odd ones take shown rows only,
  // and those from 4 on pass true to cellsToTotal. So 3 drops errors and hidden rows, while 5
  // keeps errors.
  const leavesErrors = [2, 3, 6, 7].includes(option);
  const valuesOf = (node: typeof kind) => {
    if (!node) return [];
    const rows = option % 2 === 1 ? "shown" : "all";
    const values = flat(
      node.kind === "range" ? sheet.cellsToTotal(node, rows, option >= 4) : sheet.resultOf(node),
    );
    // Errors have to go before the values reach numbersIn or a count.
    return leavesErrors ? values.filter((value) => !isError(value)) : values;
  };
  const placeTotal = placeTotals[way];
  if (placeTotal) {
    const [range, place] = ranges;
    // valuesOf gives a bare list; the added brackets make it a grid with one row, which is a form
    // of result that numbersIn takes. Only the first list and the place after it are read.
    return placeTotal(sorted(numbersIn([[valuesOf(range)]]), sheet), numberOf(place));
  }
  const lists = ranges.map(valuesOf);
  if (way === COUNT_OF_ALL) return countFilled(lists.map((list) => [list]));
  const numbers = numbersIn(lists.map((list) => [list]));
  // The median needs its numbers in order, so it can't stand in the table, whose totals take them
  // as they come.
  if (way === 12) return median(sorted(numbers, sheet));
  if (way === 13) return mostFrequent(numbers);
  const total = totals[way];
  return total ? total(numbers) : wrongValue;
};

/** The third or the fourth power of what lies between the numbers and their middle, by their width. */
function shape(numbers: readonly number[], power: 3 | 4): number {
  const [middle, width] = [mean(numbers), deviation(true)(numbers)];
  // The power is also the least count that the callers can divide by: SKEW has length - 2 in its
  // divisor and KURT has length - 3. This throws before either division is done.
  if (width === 0 || numbers.length < power) throw new Failed(cellError("#DIV/0!"));
  return numbers.reduce((total, number) => total + ((number - middle) / width) ** power, 0);
}

/** How likely so many are, or no more than these. The chance of none is known, and each next one follows. */
function countChance(count: number, none: number, next: (count: number) => number, isSum: boolean) {
  let [chance, total] = [none, none];
  for (let at = 1; at <= count; at += 1) {
    // Each chance follows from the one before, so no step can be skipped. Two heads in three
    // throws of a coin: 0.125 for none, times 3 is 0.375 for one, times 1 is 0.375 for two, and
    // 0.875 in all.
    chance *= next(at);
    total += chance;
  }
  // Many small rounding errors could lift the sum slightly above 1.
  return isSum ? Math.min(1, total) : chance;
}

/** Nobody counts further. */
const MOST_TRIALS = 100_000;

const binomial: Call = withNumbers((wins = 0, trials = 0, chance = 0, isSum = 1) => {
  const [count, all] = [Math.trunc(wins), Math.trunc(trials)];
  // The limit on trials also bounds the loop in countChance, as the count can't exceed them.
  if (count < 0 || count > all || all > MOST_TRIALS || chance < 0 || chance > 1) return noNumber;
  // A certain win would make the odds a division by zero. A chance of 0 needs no such case: none
  // is then 1 and every further chance 0.
  if (chance === 1) return count === all ? 1 : 0;
  const odds = chance / (1 - chance);
  const next = (at: number) => ((all - at + 1) / at) * odds;
  return countChance(count, (1 - chance) ** all, next, isSum !== 0);
});

/**
 * The chance of none is e to the power of minus the middle. With a middle of 2 that is about
 * 0.135, one has 0.271, and the sum up to one is 0.406.
 */
const poisson: Call = withNumbers((count = 0, middle = 0, isSum = 1) =>
  count < 0 || count > MOST_TRIALS || middle < 0
    ? noNumber
    : countChance(Math.trunc(count), Math.exp(-middle), (at) => middle / at, isSum !== 0),
);

/**
 * Half of the error lies on each side, so 0.05 looks up 0.975, which is about 1.96. With a width
 * of 10 and a count of 25 the result is 1.96 * 10 / 5 = 3.92.
 */
const certainty: Call = withNumbers((error = 0, width = 0, count = 0) =>
  error <= 0 || error >= 1 || width <= 0 || count < 1
    ? noNumber
    : (normalPlace(1 - error / 2) * width) / Math.sqrt(Math.trunc(count)),
);

/** The first numbers of a normal distribution are its middle and its width. */
const ofNormal = (compute: (value: number, middle: number, width: number) => Value): Call =>
  withNumbers((value = 0, middle = 0, width = 1) =>
    width <= 0 ? noNumber : compute(value, middle, width),
  );

const normal: Call = withNumbers((value = 0, middle = 0, width = 1, isSum = 1) => {
  if (width <= 0) return noNumber;
  const place = (value - middle) / width;
  // The density is divided by the width because a wider curve is lower, with the same area of 1
  // below it. The share needs no such correction.
  return isSum === 0 ? normalDensity(place) / width : normalShare(place);
});
/**
 * Shares of 0 and 1 would lie endlessly far out. The defaults of ofNormal, 0 and 1, let the same
 * call serve the standard forms, which give a share only.
 */
const placeInNormal = ofNormal((share, middle, width) =>
  share <= 0 || share >= 1 ? noNumber : middle + width * normalPlace(share),
);

const medianOf: Call = withSheet((sheet) =>
  withResults((...results) => median(sorted(numbersIn(results), sheet))),
);

export const statisticFunctions: Readonly<Record<string, Call>> = {
  AVERAGE: ofNumbers(mean),
  AVERAGEA: ofAllValues(mean),
  MEDIAN: medianOf,
  MODE: ofNumbers(mostFrequent),
  "MODE.SNGL": ofNumbers(mostFrequent),
  MIN: ofNumbers(lowest),
  MINA: ofAllValues(lowest),
  MAX: ofNumbers(highest),
  MAXA: ofAllValues(highest),
  GEOMEAN: ofPositive((numbers) =>
    Math.exp(numbers.reduce((total, number) => total + Math.log(number), 0) / numbers.length),
  ),
  HARMEAN: ofPositive(
    (numbers) => numbers.length / numbers.reduce((total, number) => total + 1 / number, 0),
  ),
  TRIMMEAN: ofSorted((sorted, share) => {
    if (share < 0 || share >= 1) return noNumber;
    // The share is for both ends together, and each end loses a whole count: 0.3 of 10 numbers is
    // 3, so one goes from each end and 8 stay. As the share is below 1, a list with numbers keeps
    // at least one.
    const cut = Math.floor((sorted.length * share) / 2);
    return mean([...sorted.subarray(cut, sorted.length - cut)]);
  }),

  STDEV: ofNumbers(deviation(true)),
  "STDEV.S": ofNumbers(deviation(true)),
  STDEVP: ofNumbers(deviation(false)),
  "STDEV.P": ofNumbers(deviation(false)),
  VAR: ofNumbers(variance(true)),
  "VAR.S": ofNumbers(variance(true)),
  VARP: ofNumbers(variance(false)),
  "VAR.P": ofNumbers(variance(false)),
  STDEVA: ofAllValues(deviation(true)),
  STDEVPA: ofAllValues(deviation(false)),
  VARA: ofAllValues(variance(true)),
  VARPA: ofAllValues(variance(false)),
  DEVSQ: ofNumbers((numbers) => (numbers.length === 0 ? noNumber : spread(numbers))),
  AVEDEV: ofNumbers((numbers) => {
    if (numbers.length === 0) return noNumber;
    const middle = mean(numbers);
    return mean(numbers.map((number) => Math.abs(number - middle)));
  }),

  COUNT: withResults((...results) => countNumbers(results)),
  COUNTA: withResults((...results) => countFilled(results)),
  COUNTBLANK: withResults(
    (range = null) => flat(range).filter((value) => value === null || value === "").length,
  ),
  SUBTOTAL: subtotal,
  AGGREGATE: aggregate,
  FREQUENCY: frequencies,

  LARGE: ofSorted(largest),
  SMALL: ofSorted(smallest),
  PERCENTILE: ofSorted(percentile),
  "PERCENTILE.INC": ofSorted(percentile),
  "PERCENTILE.EXC": ofSorted(percentileBetween),
  QUARTILE: ofSorted(quartile),
  "QUARTILE.INC": ofSorted(quartile),
  "QUARTILE.EXC": ofSorted(quartileBetween),
  RANK: rank(false),
  "RANK.EQ": rank(false),
  "RANK.AVG": rank(true),
  PERCENTRANK: ofSorted(shareBelow),
  "PERCENTRANK.INC": ofSorted(shareBelow),

  CORREL: withResults((one = null, other = null) => correlation(pairsOf(one, other))),
  PEARSON: withResults((one = null, other = null) => correlation(pairsOf(one, other))),
  RSQ: withResults((y = null, x = null) => {
    const found = correlation(pairsOf(x, y));
    // An error is passed on as it is, for squaring it would make NaN.
    return typeof found === "number" ? found ** 2 : found;
  }),
  "COVARIANCE.P": covariance(false),
  "COVARIANCE.S": covariance(true),
  COVAR: covariance(false),
  SLOPE: ofLine(({ slope }) => exact(slope)),
  INTERCEPT: ofLine(({ start }) => exact(start)),
  FORECAST: forecast,
  "FORECAST.LINEAR": forecast,

  STEYX: withResults((y = null, x = null) => {
    const pairs = pairsOf(x, y);
    const { slope } = lineOf(pairs);
    // The squares that the line leaves unexplained. For x = 1, 2, 3 and y = 1, 2, 4 that is 4.667
    // - 1.5 * 3 = 0.167. Rounding can bring it just below 0 for a perfect line, and the root would
    // then be NaN, hence the Math.max.
    const left = spread(pairs.y) - slope * sharedSpread(pairs);
    return pairs.count < 3
      ? cellError("#DIV/0!")
      : Math.sqrt(Math.max(0, left) / (pairs.count - 2));
  }),
  SUMXMY2: withResults((one = null, other = null) => {
    const { x, y } = pairsOf(one, other);
    return sum(x.map((value, at) => (value - y[at]!) ** 2));
  }),
  SKEW: ofNumbers((numbers) => {
    const { length } = numbers;
    // For 1, 2, 6 shape gives about 0.972, and 0.972 * 3 / (2 * 1) is about 1.458. A longer tail
    // above the mean makes it positive.
    return (shape(numbers, 3) * length) / ((length - 1) * (length - 2));
  }),
  KURT: ofNumbers((numbers) => {
    const { length } = numbers;
    const [below, far] = [(length - 2) * (length - 3), length - 1];
    // What is subtracted brings a normal distribution to about 0. For 1, 2, 3, 4 this is 12.3 -
    // 13.5 = -1.2, flatter than normal.
    return (shape(numbers, 4) * length * (length + 1)) / (far * below) - (3 * far ** 2) / below;
  }),
  BINOMDIST: binomial,
  "BINOM.DIST": binomial,
  POISSON: poisson,
  "POISSON.DIST": poisson,
  CONFIDENCE: certainty,
  "CONFIDENCE.NORM": certainty,

  STANDARDIZE: ofNormal((value, middle, width) => (value - middle) / width),
  NORMDIST: normal,
  "NORM.DIST": normal,
  NORMSDIST: withNumbers((place = 0) => normalShare(place)),
  "NORM.S.DIST": withNumbers((place = 0, isSum = 1) =>
    isSum === 0 ? normalDensity(place) : normalShare(place),
  ),
  NORMINV: placeInNormal,
  "NORM.INV": placeInNormal,
  NORMSINV: placeInNormal,
  "NORM.S.INV": placeInNormal,
};

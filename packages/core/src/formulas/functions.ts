// The functions that people use in tables of their work. Others are computed by the program
// that opens the sheet.

import { formatNumberText } from "../excel-number-format/format-number.ts";
import {
  type Call,
  flat,
  gridOf,
  numbersIn,
  plain,
  single,
  withNumbers,
  withResults,
  withSheet,
  withValues,
} from "./calls.ts";
import { matches } from "./criteria.ts";
import { dayFunctions } from "./day-functions.ts";
import { type FormulaRange, FormulaTrouble } from "./formula-tree.ts";
import { lookupFunctions } from "./lookup-functions.ts";
import {
  cellError,
  Failed,
  type Grid,
  isError,
  isGrid,
  joined,
  missing,
  numberFrom,
  numberInText,
  type Reckoner,
  type Result,
  stepsOver,
  textFrom,
  truthOf,
  type Value,
  wrongValue,
} from "./values.ts";
import { placeOfLike, readWildcards } from "./wildcards.ts";

const ofNumbers = (compute: (numbers: readonly number[]) => number): Call =>
  withResults((...results) => compute(numbersIn(results)));

const sum = (numbers: readonly number[]) =>
  exact(numbers.reduce((total, number) => total + number, 0));
/** The last digits, which halves of tenths leave behind, are cut off. */
const exact = (number: number) => Number(number.toPrecision(15));

function mean(numbers: readonly number[]): number {
  if (numbers.length === 0) throw new Failed(cellError("#DIV/0!"));
  return sum(numbers) / numbers.length;
}

function variance(numbers: readonly number[], isSample: boolean): number {
  const count = numbers.length - (isSample ? 1 : 0);
  if (count < 1) throw new Failed(cellError("#DIV/0!"));
  const middle = mean(numbers);
  return numbers.reduce((total, number) => total + (number - middle) ** 2, 0) / count;
}

function sorted(numbers: readonly number[], sheet: Reckoner): Float64Array {
  sheet.spend(numbers.length * Math.ceil(Math.log2(numbers.length + 1) / 4));
  return Float64Array.from(numbers).sort();
}

const ofSorted = (compute: (sorted: Float64Array, place: number) => Value): Call =>
  withSheet((sheet) =>
    withResults((range = null, place = 1) =>
      compute(sorted(numbersIn([range]), sheet), numberFrom(single(place))),
    ),
  );

function median(sorted: Float64Array): number {
  if (sorted.length === 0) throw new Failed(cellError("#NUM!"));
  const half = Math.floor(sorted.length / 2);
  const upper = sorted[half] ?? 0;
  return sorted.length % 2 === 1 ? upper : (upper + (sorted[half - 1] ?? 0)) / 2;
}

/** The answer may lie between two of the numbers. */
function percentile(sorted: Float64Array, share: number): Value {
  const place = share * (sorted.length - 1);
  const [below, above] = [sorted[Math.floor(place)], sorted[Math.ceil(place)]];
  if (below === undefined || above === undefined) return cellError("#NUM!");
  return exact(below + (above - below) * (place % 1));
}

const highest = (numbers: readonly number[]) =>
  numbers.reduce((most, number) => Math.max(most, number), numbers[0] ?? 0);
const lowest = (numbers: readonly number[]) =>
  numbers.reduce((least, number) => Math.min(least, number), numbers[0] ?? 0);

type Rounding = (number: number) => number;

/** Halves go away from zero, as they look: 2.345 becomes 2.35. */
function rounded(number: number, digits: number, way: Rounding): number {
  const places = Math.trunc(digits);
  const shifted = withPointMoved(exact(Math.abs(number)), places);
  if (!Number.isFinite(shifted)) return number;
  return Math.sign(number) * withPointMoved(way(exact(shifted)), -places);
}

/** A product with a power of ten would not be exact. */
function withPointMoved(number: number, places: number): number {
  // Very small and very large numbers are written with a power of their own.
  const [digits, power = 0] = String(number).split("e");
  return Number(`${digits}e${Number(power) + places}`);
}

const rounding = (way: Rounding): Call =>
  withNumbers((number = 0, digits = 0) => rounded(number, digits, way));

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

/**
 * The range to reckon with comes last, and may be the one that is looked at. Only where it
 * begins counts: it is as large as the other one.
 */
const withOneTest =
  (compute: (numbers: readonly number[]) => number): Call =>
  ([range, test, values], sheet) => {
    const reckoned = values ?? range;
    const isOther = range?.kind === "range" && reckoned?.kind === "range" && reckoned !== range;
    return withResults((range = null, test = null, values = null) =>
      compute(chosen(values, [range, test], sheet)),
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
const withTests = (compute: (numbers: readonly number[]) => number): Call =>
  withSheet((sheet) =>
    withResults((values = null, ...pairs) => compute(chosen(values, pairs, sheet))),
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

/** Several wanted values have a count each: the sum of 1/COUNTIF(A1:A9,A1:A9) tells how many differ. */
const countFitting = withSheet((sheet) =>
  withResults((...pairs) => {
    const [range = null, wanted = null] = pairs;
    if (pairs.length !== 2 || !isGrid(wanted)) return countIn(pairs, sheet);
    return plain(wanted.map((cells) => cells.map((value) => countIn([range, value], sheet))));
  }),
);

/** Only the way that is taken is computed: the other one may divide by zero. */
const ifTrue: Call = ([test, then, otherwise], sheet) => {
  const isTrue = truthOf(test ? single(sheet.resultOf(test)) : null);
  const way = isTrue ? then : otherwise;
  if (way === undefined) return isTrue;
  return way === null ? 0 : sheet.resultOf(way);
};

const firstTrue: Call = (given, sheet) => {
  for (let at = 0; at + 1 < given.length; at += 2) {
    const [test, way] = [given[at], given[at + 1]];
    if (test && way && truthOf(single(sheet.resultOf(test)))) return sheet.resultOf(way);
  }
  throw new Failed(missing);
};

const unless =
  (isCaught: (error: string) => boolean): Call =>
  ([tried, otherwise], sheet) => {
    let caught: Value;
    try {
      const value = tried ? single(sheet.resultOf(tried)) : 0;
      if (!isError(value)) return value;
      caught = value;
    } catch (error) {
      if (!(error instanceof Failed)) throw error;
      caught = error.value;
    }
    if (!isCaught(caught.error)) throw new Failed(caught);
    return otherwise ? sheet.resultOf(otherwise) : 0;
  };

/** Ranges without any are no answer: AND of texts is neither true nor false. */
function truths(results: readonly Result[]): boolean[] {
  const values = results.flatMap((result) =>
    isGrid(result)
      ? result.flat().filter((value) => value !== null && typeof value !== "string")
      : [result],
  );
  if (values.length === 0) throw new Failed(wrongValue);
  return values.map(truthOf);
}

function payment(
  rate: number,
  count: number,
  value: number,
  rest: number,
  isEarly: number,
): number {
  if (rate === 0) return -(value + rest) / count;
  const growth = (1 + rate) ** count;
  return (-rate * (value * growth + rest)) / ((growth - 1) * (isEarly ? 1 + rate : 1));
}

const countFilled = (results: readonly Result[]) =>
  results.flatMap(flat).filter((value) => value !== null).length;

/** The kind of subtotal that counts texts, too. */
const COUNT_OF_ALL = 3;

const totals: Readonly<Record<number, (numbers: readonly number[]) => number>> = {
  1: mean,
  2: ({ length }) => length,
  4: highest,
  5: lowest,
  9: sum,
};

/** What stands in the formula itself counts as a number if it can be one. */
const isNumeric = (value: Value) =>
  typeof value === "string" ? !Number.isNaN(numberInText(value.trim())) : !isError(value);

const deviation = (isSample: boolean) =>
  ofNumbers((numbers) => Math.sqrt(variance(numbers, isSample)));

/** The value may be an error, about which the function tells something. */
const withTried =
  (test: (value: Value) => boolean): Call =>
  ([node], sheet) => {
    try {
      return test(node ? single(sheet.resultOf(node)) : null);
    } catch (error) {
      if (error instanceof Failed) return test(error.value);
      throw error;
    }
  };

/** Places count from 1. Only a search takes wildcards, and leaves capitals alone. */
const placeIn = (isExact: boolean): Call =>
  withSheet((sheet) =>
    withValues((wanted = null, within = null, start = 1) => {
      const [sought, text] = [textFrom(wanted), textFrom(within)];
      const from = Math.trunc(numberFrom(start)) - 1;
      if (from < 0 || from > text.length) return wrongValue;
      sheet.spend(stepsOver(text.length * sought.length));
      const at = isExact
        ? text.indexOf(sought, from)
        : placeOfLike(text, readWildcards(sought), from);
      return at < 0 ? wrongValue : at + 1;
    }),
  );

/** The place of the range that is named, or of the formula's own cell. */
const placeNumber =
  (side: "row" | "column"): Call =>
  ([range], sheet) => {
    if (!range) return sheet.place[side];
    if (range.kind !== "range") throw new FormulaTrouble("this is known of cells only");
    return sheet.rangeAt(range).from[side];
  };

const extent =
  (side: "row" | "column"): Call =>
  ([range], sheet) => {
    if (range?.kind !== "range") throw new FormulaTrouble("this is known of cells only");
    const { from, to } = sheet.rangeAt(range);
    return to[side] - from[side] + 1;
  };

function lengthFrom(value: Value): number {
  const length = Math.trunc(numberFrom(value));
  if (length < 0) throw new Failed(wrongValue);
  return length;
}

const toMultiple = (way: Rounding): Call =>
  withNumbers((number = 0, step = 1) => (step === 0 ? 0 : exact(way(exact(number / step)) * step)));

const isOdd = (number: number) => Math.abs(Math.trunc(number)) % 2 === 1;

export const functions: Readonly<Record<string, Call>> = {
  ...dayFunctions,
  ...lookupFunctions,
  SUM: ofNumbers(sum),
  PRODUCT: ofNumbers((numbers) =>
    numbers.length === 0 ? 0 : numbers.reduce((total, number) => total * number, 1),
  ),
  AVERAGE: ofNumbers(mean),
  MEDIAN: withSheet((sheet) =>
    withResults((...results) => median(sorted(numbersIn(results), sheet))),
  ),
  MIN: ofNumbers(lowest),
  MAX: ofNumbers(highest),
  STDEV: deviation(true),
  "STDEV.S": deviation(true),
  "STDEV.P": deviation(false),
  COUNT: withResults(
    (...results) =>
      results.flatMap((result) =>
        isGrid(result)
          ? result.flat().filter((value) => typeof value === "number")
          : isNumeric(result)
            ? [result]
            : [],
      ).length,
  ),
  COUNTA: withResults((...results) => countFilled(results)),
  COUNTBLANK: withResults(
    (range = null) => flat(range).filter((value) => value === null || value === "").length,
  ),
  LARGE: ofSorted(
    (sorted, place) => sorted[sorted.length - Math.ceil(place)] ?? cellError("#NUM!"),
  ),
  SMALL: ofSorted((sorted, place) => sorted[Math.ceil(place) - 1] ?? cellError("#NUM!")),
  PERCENTILE: ofSorted(percentile),
  QUARTILE: ofSorted((sorted, quarter) => percentile(sorted, quarter / 4)),
  RANK: withResults((number = null, range = null, isRising = false) => {
    const own = numberFrom(single(number));
    const isUp = truthOf(single(isRising));
    const numbers = numbersIn([range]);
    if (!numbers.includes(own)) return missing;
    return 1 + numbers.filter((other) => (isUp ? other < own : other > own)).length;
  }),
  SUBTOTAL: ([kind, ...ranges], sheet) => {
    const way = numberFrom(kind ? single(sheet.resultOf(kind)) : null) % 100;
    const grids = ranges.map((range) => {
      if (range?.kind !== "range") throw new FormulaTrouble("SUBTOTAL is known of cells only");
      return gridOf(sheet.cellsToTotal(range));
    });
    if (way === COUNT_OF_ALL) return countFilled(grids);
    const total = totals[way];
    if (!total) throw new FormulaTrouble("this kind of SUBTOTAL is not known here");
    return total(numbersIn(grids));
  },
  SUMPRODUCT: withSheet((sheet) =>
    withResults((...ranges) => {
      const grids = ranges.map(flat);
      sheet.spend((grids[0]?.length ?? 0) * grids.length);
      const factor = (value: Value | undefined) => {
        if (isError(value)) throw new Failed(value);
        return typeof value === "number" ? value : 0;
      };
      return sum(
        (grids[0] ?? []).map((_, at) =>
          grids.reduce((product, values) => product * factor(values[at]), 1),
        ),
      );
    }),
  ),

  SUMIF: withOneTest(sum),
  AVERAGEIF: withOneTest(mean),
  COUNTIF: countFitting,
  SUMIFS: withTests(sum),
  AVERAGEIFS: withTests(mean),
  MAXIFS: withTests(highest),
  MINIFS: withTests(lowest),
  COUNTIFS: countFitting,

  ROUND: rounding(Math.round),
  ROUNDUP: rounding(Math.ceil),
  ROUNDDOWN: rounding(Math.floor),
  TRUNC: rounding(Math.floor),
  FLOOR: toMultiple(Math.floor),
  CEILING: toMultiple(Math.ceil),
  SIGN: withNumbers((number = 0) => Math.sign(number)),
  INT: withNumbers((number = 0) => Math.floor(number)),
  ABS: withNumbers((number = 0) => Math.abs(number)),
  SQRT: withNumbers((number = 0) => Math.sqrt(number)),
  POWER: withNumbers((number = 0, power = 0) => number ** power),
  MOD: withNumbers((number = 0, divisor = 0) =>
    divisor === 0 ? cellError("#DIV/0!") : number - divisor * Math.floor(number / divisor),
  ),
  PMT: withNumbers((rate = 0, count = 0, value = 0, rest = 0, isEarly = 0) =>
    payment(rate, count, value, rest, isEarly),
  ),

  IF: ifTrue,
  IFS: firstTrue,
  CHOOSE: ([place, ...ways], sheet) => {
    const way = ways[Math.trunc(numberFrom(place ? single(sheet.resultOf(place)) : null)) - 1];
    return way ? sheet.resultOf(way) : wrongValue;
  },
  IFERROR: unless(() => true),
  IFNA: unless((error) => error === missing.error),
  AND: withResults((...results) => truths(results).every(Boolean)),
  OR: withResults((...results) => truths(results).some(Boolean)),
  NOT: withValues((value = null) => !truthOf(value)),
  XOR: withResults((...results) => truths(results).filter(Boolean).length % 2 === 1),
  TRUE: () => true,
  FALSE: () => false,
  ISBLANK: withTried((value) => value === null),
  ISNUMBER: withTried((value) => typeof value === "number"),
  ISTEXT: withTried((value) => typeof value === "string"),
  ISNONTEXT: withTried((value) => typeof value !== "string"),
  ISLOGICAL: withTried((value) => typeof value === "boolean"),
  ISERROR: withTried(isError),
  ISERR: withTried((value) => isError(value) && value.error !== missing.error),
  ISNA: withTried((value) => isError(value) && value.error === missing.error),
  ISEVEN: withNumbers((number = 0) => !isOdd(number)),
  ISODD: withNumbers((number = 0) => isOdd(number)),

  ROW: placeNumber("row"),
  COLUMN: placeNumber("column"),
  ROWS: extent("row"),
  COLUMNS: extent("column"),

  CONCAT: withResults((...results) => joined(results.flatMap(flat).map(textFrom))),
  CONCATENATE: withValues((...values) => joined(values.map(textFrom))),
  TEXTJOIN: withResults((between = null, skipsEmpty = null, ...results) => {
    const texts = results.flatMap(flat).map(textFrom);
    const skips = truthOf(single(skipsEmpty));
    return joined(
      texts.filter((text) => text !== "" || !skips),
      textFrom(single(between)),
    );
  }),
  TEXT: withSheet((sheet) =>
    withValues((value = null, code = null) =>
      typeof value === "string"
        ? value
        : formatNumberText(numberFrom(value), textFrom(code), sheet.usesDate1904),
    ),
  ),
  LEN: withValues((value = null) => textFrom(value).length),
  LEFT: withValues((value = null, count = 1) => textFrom(value).slice(0, lengthFrom(count))),
  RIGHT: withValues((value = null, count = 1) => {
    const text = textFrom(value);
    return text.slice(Math.max(0, text.length - lengthFrom(count)));
  }),
  MID: withValues((value = null, start = 1, count = 0) => {
    const before = lengthFrom(start) - 1;
    return before < 0 ? wrongValue : textFrom(value).slice(before, before + lengthFrom(count));
  }),
  UPPER: withValues((value = null) => textFrom(value).toUpperCase()),
  LOWER: withValues((value = null) => textFrom(value).toLowerCase()),
  TRIM: withValues((value = null) => textFrom(value).replace(/ +/g, " ").replace(/^ | $/g, "")),

  EXACT: withValues((one = null, other = null) => textFrom(one) === textFrom(other)),
  SEARCH: placeIn(false),
  FIND: placeIn(true),
  SUBSTITUTE: withValues((value = null, old = null, next = null, which = null) => {
    const [text, sought] = [textFrom(value), textFrom(old)];
    if (sought === "") return text;
    const parts = text.split(sought);
    if (which === null) return joined(parts, textFrom(next));
    const place = Math.trunc(numberFrom(which));
    if (place < 1) return wrongValue;
    if (place >= parts.length) return text;
    const around = [parts.slice(0, place), parts.slice(place)].map((side) => side.join(sought));
    return joined(around, textFrom(next));
  }),
  VALUE: withNumbers((number = 0) => number),
};

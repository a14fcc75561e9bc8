// The functions that people use in tables of their work. Others are computed by the program
// that opens the sheet.

import { dateToSerial, serialToDate } from "../excel-number-format/date-serials.ts";
import { formatNumberText } from "../excel-number-format/format-number.ts";
import { matches } from "./criteria.ts";
import { type FormulaNode, FormulaTrouble } from "./formula-tree.ts";
import {
  cellError,
  compareValues,
  Failed,
  type Grid,
  isError,
  isGrid,
  missing,
  numberFrom,
  type Reckoner,
  type Result,
  textFrom,
  truthOf,
  type Value,
  wrongValue,
} from "./values.ts";
import { placeOfLike, readWildcards } from "./wildcards.ts";

type Call = (given: readonly (FormulaNode | null)[], sheet: Reckoner) => Result;

const gridOf = (result: Result): Grid => (isGrid(result) ? result : [[result]]);
const single = (result: Result): Value => (isGrid(result) ? (result[0]?.[0] ?? null) : result);

/** All at once; those that were left out are empty. */
const withResults =
  (compute: (...results: readonly Result[]) => Result): Call =>
  (given, sheet) =>
    compute(...given.map((node) => (node === null ? null : sheet.resultOf(node))));

const withValues = (compute: (...values: readonly Value[]) => Value): Call =>
  withResults((...results) => compute(...results.map(single)));

const withNumbers = (compute: (...numbers: readonly number[]) => Value): Call =>
  withValues((...values) => compute(...values.map(numberFrom)));

/** So many days lie between the first day of sheets that count from 1904 and that of all others. */
const DAYS_TO_1904 = 1462;
const daysBefore = ({ usesDate1904 }: Reckoner) => (usesDate1904 ? DAYS_TO_1904 : 0);

/** The first number is a day, which is given as sheets from 1900 on count it. */
const withDay =
  (compute: (...numbers: readonly number[]) => Value): Call =>
  (given, sheet) =>
    withNumbers((day = 0, ...others) => compute(day + daysBefore(sheet), ...others))(given, sheet);

/** What is computed is a day, which the sheet may count in its own way. */
const asDay =
  (call: Call): Call =>
  (given, sheet) => {
    const day = call(given, sheet);
    return typeof day === "number" ? day - daysBefore(sheet) : day;
  };

/** In ranges, only numbers count; what stands in the formula itself has to be one. */
function numbersIn(results: readonly Result[]): number[] {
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

function median(numbers: readonly number[]): number {
  if (numbers.length === 0) throw new Failed(cellError("#NUM!"));
  const sorted = numbers.toSorted((one, other) => one - other);
  const half = Math.floor(sorted.length / 2);
  const upper = sorted[half] ?? 0;
  return sorted.length % 2 === 1 ? upper : (upper + (sorted[half - 1] ?? 0)) / 2;
}

/** The answer may lie between two of the numbers. */
function percentile(numbers: readonly number[], share: number): Value {
  const sorted = numbers.toSorted((one, other) => one - other);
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
  const shifted = Number(`${exact(Math.abs(number))}e${places}`);
  if (Number.isNaN(shifted)) return number;
  return Math.sign(number) * Number(`${way(exact(shifted))}e${-places}`);
}

const rounding = (way: Rounding): Call =>
  withNumbers((number = 0, digits = 0) => rounded(number, digits, way));

const monthsLater = (serial: number, months: number, day?: number) => {
  const date = serialToDate(Math.floor(serial));
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + Math.trunc(months)];
  const last = new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
  return dateToSerial(new Date(Date.UTC(year, month, Math.min(day ?? date.getUTCDate(), last))));
};

const datePart = (part: (date: Date) => number): Call =>
  withDay((serial = 0) => part(serialToDate(serial)));

/** The week with 1 January is the first. */
function weekOfYear(serial: number, kind: number): Value {
  if (kind === 21) return isoWeek(serial);
  const firstDay =
    kind === 1 ? 0 : kind === 2 ? 1 : kind >= 11 && kind <= 17 ? (kind - 10) % 7 : -1;
  if (firstDay < 0) return wrongValue;
  const day = Math.floor(serial);
  const newYear = dateToSerial(new Date(Date.UTC(serialToDate(day).getUTCFullYear(), 0, 1)));
  const before = (((newYear - 1 - firstDay) % 7) + 7) % 7;
  return Math.floor((day - newYear + before) / 7) + 1;
}

/** Weeks begin on Monday, and belong to the year of their Thursday. */
function isoWeek(serial: number): number {
  const day = Math.floor(serial);
  const thursday = day - ((day + 5) % 7) + 3;
  const newYear = dateToSerial(new Date(Date.UTC(serialToDate(thursday).getUTCFullYear(), 0, 1)));
  return Math.floor((thursday - newYear) / 7) + 1;
}

/** Saturdays and Sundays don't count, and neither do the days that are named. */
function workDays(from: number, to: number, free: readonly number[]): number {
  const [first, last] = [Math.floor(Math.min(from, to)), Math.floor(Math.max(from, to))];
  if (last - first > 1_000_000) throw new Failed(cellError("#NUM!"));
  let count = 0;
  for (let day = first; day <= last; day++) if (day % 7 > 1 && !free.includes(day)) count += 1;
  return from <= to ? count : -count;
}

/** The pairs are a range and what its cells have to fit. */
function fitting(pairs: readonly Result[]): (row: number, column: number) => boolean {
  const tests: { readonly cells: Grid; readonly fits: (value: Value) => boolean }[] = [];
  for (let at = 0; at + 1 < pairs.length; at += 2)
    tests.push({ cells: gridOf(pairs[at] ?? null), fits: matches(single(pairs[at + 1] ?? null)) });
  return (row, column) => tests.every(({ cells, fits }) => fits(cells[row]?.[column] ?? null));
}

function chosen(values: Result, pairs: readonly Result[]): number[] {
  const fits = fitting(pairs);
  const numbers: number[] = [];
  for (const [row, cells] of gridOf(values).entries())
    for (const [column, value] of cells.entries())
      if (typeof value === "number" && fits(row, column)) numbers.push(value);
  return numbers;
}

/** The range to reckon with comes last, and may be the one that is looked at. */
const withOneTest = (compute: (numbers: readonly number[]) => number): Call =>
  withResults((range = null, test = null, values = range) =>
    compute(chosen(values, [range, test])),
  );
const withTests = (compute: (numbers: readonly number[]) => number): Call =>
  withResults((values = null, ...pairs) => compute(chosen(values, pairs)));

/** What stands in a range how often, for ranges that are asked again. */
const countsOfRanges = new WeakMap<Grid, ReadonlyMap<Value, number> | "asked once">();

/** A column in which each cell looks for its like would be read as often as it has cells. */
function countOf(range: Grid, wanted: Value): number | undefined {
  const isPlain =
    typeof wanted === "string" && /^[^<>=*?~][^*?~]*$/.test(wanted) && Number.isNaN(Number(wanted));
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

const countFitting = withResults((...pairs) => {
  const [range = null, wanted = null] = pairs;
  const known = pairs.length === 2 ? countOf(gridOf(range), single(wanted)) : undefined;
  if (known !== undefined) return known;
  const fits = fitting(pairs);
  const grid = gridOf(range);
  let count = 0;
  for (let row = 0; row < grid.length; row++)
    for (let column = 0; column < grid[row]!.length; column++) if (fits(row, column)) count += 1;
  return count;
});

/** Places count from 0. Where the list is sorted, the last value counts that isn't larger. */
function placeOf(wanted: Value, list: readonly Value[], isSorted: boolean): number {
  const fits = matches(wanted, true);
  const found = isSorted
    ? list.findLastIndex(
        (value) => typeof value === typeof wanted && compareValues(value, wanted) <= 0,
      )
    : list.findIndex(fits);
  if (found < 0) throw new Failed(missing);
  return found;
}

const flat = (result: Result): readonly Value[] => gridOf(result).flat();

const lookup = (isDown: boolean): Call =>
  withResults((wanted = null, table = null, index = null, sorted = true) => {
    const grid = gridOf(table);
    const first = isDown ? grid.map((cells) => cells[0] ?? null) : (grid[0] ?? []);
    const place = placeOf(single(wanted), first, truthOf(single(sorted)));
    const other = numberFrom(single(index)) - 1;
    const value = isDown ? grid[place]?.[other] : grid[other]?.[place];
    if (value === undefined) throw new Failed(cellError("#REF!"));
    return value;
  });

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

const truths = (results: readonly Result[]) =>
  results.flatMap((result) =>
    isGrid(result)
      ? result.flat().filter((value) => typeof value === "number" || typeof value === "boolean")
      : [result],
  );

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

const totals: Readonly<Record<number, (numbers: readonly number[]) => number>> = {
  1: mean,
  2: ({ length }) => length,
  4: highest,
  5: lowest,
  9: sum,
};

const deviation = (isSample: boolean) =>
  ofNumbers((numbers) => Math.sqrt(variance(numbers, isSample)));

/** Days begin when they do for the reader. */
function now(): number {
  const date = new Date();
  return dateToSerial(new Date(date.getTime() - date.getTimezoneOffset() * 60_000));
}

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
  withValues((wanted = null, within = null, start = 1) => {
    const [sought, text] = [textFrom(wanted), textFrom(within)];
    const from = Math.trunc(numberFrom(start)) - 1;
    if (from < 0 || from > text.length) return wrongValue;
    const at = isExact
      ? text.indexOf(sought, from)
      : placeOfLike(text, readWildcards(sought), from);
    return at < 0 ? wrongValue : at + 1;
  });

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

const toMultiple = (way: Rounding): Call =>
  withNumbers((number = 0, step = 1) => (step === 0 ? 0 : exact(way(exact(number / step)) * step)));

const isOdd = (number: number) => Math.abs(Math.trunc(number)) % 2 === 1;

export const functions: Readonly<Record<string, Call>> = {
  SUM: ofNumbers(sum),
  PRODUCT: ofNumbers((numbers) => numbers.reduce((total, number) => total * number, 1)),
  AVERAGE: ofNumbers(mean),
  MEDIAN: ofNumbers(median),
  MIN: ofNumbers(lowest),
  MAX: ofNumbers(highest),
  STDEV: deviation(true),
  "STDEV.S": deviation(true),
  "STDEV.P": deviation(false),
  COUNT: withResults(
    (...results) => results.flatMap(flat).filter((value) => typeof value === "number").length,
  ),
  COUNTA: withResults(
    (...results) => results.flatMap(flat).filter((value) => value !== null).length,
  ),
  COUNTBLANK: withResults(
    (range = null) => flat(range).filter((value) => value === null || value === "").length,
  ),
  LARGE: withResults((range = null, place = 1) => {
    const sorted = numbersIn([range]).sort((one, other) => other - one);
    return sorted[numberFrom(single(place)) - 1] ?? cellError("#NUM!");
  }),
  SMALL: withResults((range = null, place = 1) => {
    const sorted = numbersIn([range]).sort((one, other) => one - other);
    return sorted[numberFrom(single(place)) - 1] ?? cellError("#NUM!");
  }),
  PERCENTILE: withResults((range = null, share = null) =>
    percentile(numbersIn([range]), numberFrom(single(share))),
  ),
  QUARTILE: withResults((range = null, quarter = null) =>
    percentile(numbersIn([range]), numberFrom(single(quarter)) / 4),
  ),
  RANK: withResults((number = null, range = null, isRising = false) => {
    const own = numberFrom(single(number));
    const isUp = truthOf(single(isRising));
    const numbers = numbersIn([range]);
    if (!numbers.includes(own)) return missing;
    return 1 + numbers.filter((other) => (isUp ? other < own : other > own)).length;
  }),
  SUBTOTAL: withResults((kind = null, ...ranges) => {
    const total = totals[numberFrom(single(kind)) % 100];
    if (!total) throw new FormulaTrouble("this kind of SUBTOTAL is not known here");
    return total(numbersIn(ranges));
  }),
  SUMPRODUCT: withResults((...ranges) => {
    const grids = ranges.map(flat);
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
  AND: withResults((...results) => truths(results).every(truthOf)),
  OR: withResults((...results) => truths(results).some(truthOf)),
  NOT: withValues((value = null) => !truthOf(value)),
  XOR: withResults((...results) => truths(results).filter(truthOf).length % 2 === 1),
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

  VLOOKUP: lookup(true),
  HLOOKUP: lookup(false),
  XLOOKUP: withResults((wanted = null, range = null, values = null, otherwise) => {
    const place = flat(range).findIndex(matches(single(wanted), true));
    if (place >= 0) return flat(values)[place] ?? null;
    return otherwise === undefined ? missing : otherwise;
  }),
  MATCH: withResults((wanted = null, range = null, kind = 1) => {
    const way = numberFrom(single(kind));
    if (way < 0) throw new FormulaTrouble("this kind of MATCH is not known here");
    return placeOf(single(wanted), flat(range), way > 0) + 1;
  }),
  INDEX: withResults((range = null, row = null, column = null) => {
    const grid = gridOf(range);
    const isLine = grid.length === 1 && column === null;
    const [down, along] = [numberFrom(single(row)), numberFrom(single(column)) || 1];
    return (
      (isLine ? grid[0]?.[down - 1] : grid[(down || 1) - 1]?.[along - 1]) ?? cellError("#REF!")
    );
  }),

  CONCAT: withResults((...results) => results.flatMap(flat).map(textFrom).join("")),
  CONCATENATE: withValues((...values) => values.map(textFrom).join("")),
  TEXTJOIN: withResults((between = null, skipsEmpty = null, ...results) => {
    const texts = results.flatMap(flat).map(textFrom);
    const skips = truthOf(single(skipsEmpty));
    return texts.filter((text) => text !== "" || !skips).join(textFrom(single(between)));
  }),
  TEXT: (given, sheet) =>
    withValues((value = null, code = null) =>
      typeof value === "string"
        ? value
        : formatNumberText(numberFrom(value), textFrom(code), sheet.usesDate1904),
    )(given, sheet),
  LEN: withValues((value = null) => textFrom(value).length),
  LEFT: withValues((value = null, count = 1) => textFrom(value).slice(0, numberFrom(count))),
  RIGHT: withValues((value = null, count = 1) => {
    const text = textFrom(value);
    return text.slice(Math.max(0, text.length - numberFrom(count)));
  }),
  MID: withValues((value = null, start = 1, count = 0) =>
    textFrom(value).slice(numberFrom(start) - 1, numberFrom(start) - 1 + numberFrom(count)),
  ),
  UPPER: withValues((value = null) => textFrom(value).toUpperCase()),
  LOWER: withValues((value = null) => textFrom(value).toLowerCase()),
  TRIM: withValues((value = null) => textFrom(value).trim().replace(/ +/g, " ")),

  EXACT: withValues((one = null, other = null) => textFrom(one) === textFrom(other)),
  SEARCH: placeIn(false),
  FIND: placeIn(true),
  SUBSTITUTE: withValues((value = null, old = null, next = null, which = null) => {
    if (which !== null) throw new FormulaTrouble("SUBSTITUTE of one place is not known here");
    const sought = textFrom(old);
    return sought === ""
      ? textFrom(value)
      : textFrom(value).replaceAll(sought, () => textFrom(next));
  }),
  VALUE: withNumbers((number = 0) => number),

  TODAY: asDay(() => Math.floor(now())),
  NOW: asDay(now),
  DATE: asDay(
    withNumbers((year = 0, month = 1, day = 1) => {
      const serial = dateToSerial(new Date(Date.UTC(year, month - 1, day)));
      return year < 1900 || Number.isNaN(serial) ? cellError("#NUM!") : serial;
    }),
  ),
  YEAR: datePart((date) => date.getUTCFullYear()),
  MONTH: datePart((date) => date.getUTCMonth() + 1),
  DAY: datePart((date) => date.getUTCDate()),
  HOUR: datePart((date) => date.getUTCHours()),
  MINUTE: datePart((date) => date.getUTCMinutes()),
  WEEKDAY: withDay((serial = 0, kind = 1) => {
    const day = (((Math.floor(serial) - 1) % 7) + 7) % 7;
    if (kind === 1) return day + 1;
    if (kind === 2) return ((day + 6) % 7) + 1;
    if (kind === 3) return (day + 6) % 7;
    // Each kind from 11 on begins the week a day later.
    return kind >= 11 && kind <= 17 ? ((day + 17 - kind) % 7) + 1 : wrongValue;
  }),
  WEEKNUM: withDay((serial = 0, kind = 1) => weekOfYear(serial, kind)),
  ISOWEEKNUM: withDay((serial = 0) => isoWeek(serial)),
  DAYS: withNumbers((to = 0, from = 0) => Math.floor(to) - Math.floor(from)),
  EDATE: asDay(withDay((serial = 0, months = 0) => monthsLater(serial, months))),
  EOMONTH: asDay(withDay((serial = 0, months = 0) => monthsLater(serial, months, 31))),
  NETWORKDAYS: (given, sheet) =>
    withResults((from = null, to = null, free = null) => {
      const dayOf = (number: number) => number + daysBefore(sheet);
      const [first, last] = [from, to].map((day) => dayOf(numberFrom(single(day))));
      return workDays(first!, last!, numbersIn([free]).map(dayOf));
    })(given, sheet),
};

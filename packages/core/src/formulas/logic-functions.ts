// Functions that choose, and those that tell what a value is.

import {
  type Call,
  eachOf,
  errorOr,
  flat,
  isLarge,
  single,
  withResults,
  withValues,
} from "./calls.ts";
import { isSame } from "./criteria.ts";
import type { FormulaNode } from "./formula-tree.ts";
import {
  Failed,
  isError,
  isGrid,
  missing,
  numberFrom,
  type Reckoner,
  type Result,
  truthOf,
  type Value,
  wrongValue,
} from "./values.ts";

/** An empty place stands for nothing, which shows as 0. */
const taken = (way: FormulaNode | null, sheet: Reckoner): Result =>
  way === null ? 0 : sheet.resultOf(way);

/** Only the way that is taken is computed: the other one may divide by zero. */
const ifTrue: Call = ([test, then, otherwise], sheet) => {
  const result = test ? sheet.resultOf(test) : null;
  const wayOf = (isTrue: boolean) => {
    const way = isTrue ? then : otherwise;
    // A way that is left out differs from an empty one: IF(FALSE,1) has no third argument and
    // gives FALSE, while IF(TRUE,) has null there and gives 0.
    return way === undefined ? isTrue : taken(way, sheet);
  };
  if (!isGrid(result)) return wayOf(truthOf(result));
  // A range has cells of both kinds, and each takes its own way.
  const ways = [true, false].map((isTrue) => errorOr(() => wayOf(isTrue)));
  // Both ways are computed by now, and errorOr keeps the failure of one as a value, so that it
  // shows only in the cells that take this way.
  return eachOf(
    [result, ...ways],
    (isTrue = null, ...two) => two[truthOf(isTrue) ? 0 : 1] ?? 0,
    sheet,
  );
};

/** Where a range is tested, each of its cells takes its own way, and all ways are needed. */
const allWays = (given: readonly (FormulaNode | null)[], sheet: Reckoner): readonly Result[] =>
  given.map((node) => errorOr(() => taken(node, sheet)));

/**
 * Does for the values of one cell what firstTrue does for nodes: FALSE, 1, TRUE, 2 doesn't hold at
 * place 0, holds at place 2, and gives 2.
 */
function wayOfTrue(given: readonly Value[]): Value {
  for (let at = 0; at + 1 < given.length; at += 2)
    if (truthOf(given[at] ?? null)) return given[at + 1] ?? null;
  // Returned and not thrown, so that the other cells of the result keep their values.
  return missing;
}

const firstTrue: Call = (given, sheet) => {
  // Tests are computed in turn, and those behind the first that holds are not computed at all. A
  // last test without a way behind it is not read.
  for (let at = 0; at + 1 < given.length; at += 2) {
    const [test, way = null] = [given[at], given[at + 1]];
    const result = test ? sheet.resultOf(test) : null;
    // The pairs before this one didn't hold, whatever the cell, so only the rest is worked out
    // cell by cell.
    if (isLarge(result))
      return eachOf(allWays(given.slice(at), sheet), (...values) => wayOfTrue(values), sheet);
    if (truthOf(single(result))) return taken(way, sheet);
  }
  throw new Failed(missing);
};

/**
 * Nothing compares as 0, so an empty cell takes the way of the sample 0.
 */
const areSame = (value: Value, sample: Value) => isSame(value ?? 0, sample ?? 0);

/** What is left over behind the pairs counts where none fits. */
function wayOfSame([wanted = null, ...given]: readonly Value[]): Value {
  if (isError(wanted)) return wanted;
  // Of 1, "a", 2, "b", "c" the first four are pairs, and place 4 holds what counts otherwise. With
  // an even number, that place is undefined.
  const pairs = Math.floor(given.length / 2) * 2;
  for (let at = 0; at < pairs; at += 2)
    if (areSame(wanted, given[at] ?? null)) return given[at + 1] ?? null;
  return given[pairs] ?? missing;
}

const firstSame: Call = ([wanted = null, ...given], sheet) => {
  const result = wanted ? sheet.resultOf(wanted) : null;
  if (isLarge(result))
    return eachOf([result, ...allWays(given, sheet)], (...values) => wayOfSame(values), sheet);
  const value = single(result);
  if (isError(value)) throw new Failed(value);
  const pairs = Math.floor(given.length / 2) * 2;
  // Samples are computed one at a time up to the first that fits, and of the ways only the one
  // that is taken.
  for (let at = 0; at < pairs; at += 2) {
    const [sample, way = null] = [given[at], given[at + 1]];
    if (areSame(value, sample ? single(sheet.resultOf(sample)) : null)) return taken(way, sheet);
  }
  const otherwise = given[pairs];
  // Only undefined means that nothing was written. An empty last argument is null, and comes to 0
  // in taken.
  if (otherwise === undefined) throw new Failed(missing);
  return taken(otherwise, sheet);
};

/** Places count from 1. A list of them puts ranges beside each other. */
const wayAt: Call = ([place = null, ...ways], sheet) => {
  const result = place ? sheet.resultOf(place) : null;
  // Fractions are cut off before the 1 is taken away: 2.9 leads to index 1, the second way. 0.5
  // leads to -1, where no way stands, which gives the wrong value.
  const indexOf = (value: Value) => Math.trunc(numberFrom(value)) - 1;
  if (isLarge(result))
    return eachOf(
      [result, ...allWays(ways, sheet)],
      (value = null, ...values) => values[indexOf(value)] ?? wrongValue,
      sheet,
    );
  const way = ways[indexOf(single(result))];
  return way === undefined ? wrongValue : taken(way, sheet);
};

const unless =
  (isCaught: (error: string) => boolean): Call =>
  ([tried, otherwise = null], sheet) => {
    const isTrouble = (value: Value) => isError(value) && isCaught(value.error);
    // A failure while computing has to become a value here, or it would end the function before
    // the other way is considered.
    const result = errorOr(() => (tried ? sheet.resultOf(tried) : 0));
    if (!isGrid(result)) return isTrouble(result) ? taken(otherwise, sheet) : result;
    // Without trouble the range is handed on as it is, and the other way is never computed.
    if (!flat(result).some(isTrouble)) return result;
    return eachOf(
      [result, taken(otherwise, sheet)],
      (value = null, other = null) => (isTrouble(value) ? other : value),
      sheet,
    );
  };

/** Ranges without any are no answer: AND of texts is neither true nor false. */
function truths(results: readonly Result[]): boolean[] {
  // Texts and empty cells are passed over only within ranges. A value given directly stays, and
  // truthOf has to deal with it.
  const values = results.flatMap((result) =>
    isGrid(result)
      ? result.flat().filter((value) => value !== null && typeof value !== "string")
      : [result],
  );
  if (values.length === 0) throw new Failed(wrongValue);
  // Each value is converted before AND or OR looks at the first, so neither stops early at one
  // that would settle the answer.
  return values.map(truthOf);
}

/** The value may be an error, about which the function tells something. */
const withTried =
  (tell: (value: Value) => Value): Call =>
  ([node], sheet) =>
    eachOf(
      [errorOr(() => (node ? sheet.resultOf(node) : null))],
      (value = null) => tell(value),
      sheet,
    );

/**
 * The remainder of a negative number is negative, -3 % 2 being -1, so the sign has to go first.
 * Fractions are cut off: -3.7 counts as 3 and is odd.
 */
const isOdd = (number: number) => Math.abs(Math.trunc(number)) % 2 === 1;

/**
 * What ERROR.TYPE gives. The keys must match the error texts that readFormula takes from a
 * formula; an error without an entry comes to #N/A.
 */
const errorNumbers: Readonly<Record<string, number>> = {
  "#NULL!": 1,
  "#DIV/0!": 2,
  "#VALUE!": 3,
  "#REF!": 4,
  "#NAME?": 5,
  "#NUM!": 6,
  "#N/A": 7,
};

/**
 * Keys are in capitals because readFormula turns names into these. Entries made by withTried get
 * to see errors as values, which the tests for errors depend on.
 */
export const logicFunctions: Readonly<Record<string, Call>> = {
  IF: ifTrue,
  IFS: firstTrue,
  SWITCH: firstSame,
  CHOOSE: wayAt,
  IFERROR: unless(() => true),
  IFNA: unless((error) => error === missing.error),
  AND: withResults((...results) => truths(results).every(Boolean)),
  OR: withResults((...results) => truths(results).some(Boolean)),
  NOT: withValues((value = null) => !truthOf(value)),
  XOR: withResults((...results) => truths(results).filter(Boolean).length % 2 === 1),
  // Serves the form with brackets, TRUE(). Without them, readFormula makes a value of the word,
  // and no call.
  TRUE: () => true,
  FALSE: () => false,
  NA: () => missing,

  ISBLANK: withTried((value) => value === null),
  ISNUMBER: withTried((value) => typeof value === "number"),
  ISTEXT: withTried((value) => typeof value === "string"),
  ISNONTEXT: withTried((value) => typeof value !== "string"),
  ISLOGICAL: withTried((value) => typeof value === "boolean"),
  ISERROR: withTried(isError),
  ISERR: withTried((value) => isError(value) && value.error !== missing.error),
  ISNA: withTried((value) => isError(value) && value.error === missing.error),
  ISEVEN: withValues((value = null) => !isOdd(numberFrom(value))),
  ISODD: withValues((value = null) => isOdd(numberFrom(value))),
  "ERROR.TYPE": withTried((value) =>
    isError(value) ? (errorNumbers[value.error] ?? missing) : missing,
  ),
  TYPE: withTried((value) =>
    isError(value) ? 16 : typeof value === "boolean" ? 4 : typeof value === "string" ? 2 : 1,
  ),
  N: withTried((value) => (isError(value) ? value : typeof value === "string" ? 0 : Number(value))),
  T: withTried((value) => (isError(value) || typeof value === "string" ? value : "")),
};

// Functions that round and reckon with single numbers.

import { type Call, flat, numbersIn, withNumbers, withResults } from "./calls.ts";
import type { FormulaNode } from "./formula-tree.ts";
import { type Rounding, rounded } from "./rounding.ts";
import { exact, product, sum } from "./totals.ts";
import {
  cellError,
  Failed,
  isError,
  type Reckoner,
  type Result,
  type Value,
  wrongValue,
} from "./values.ts";

const noNumber = cellError("#NUM!");
const dividedByZero = cellError("#DIV/0!");

/**
 * Left-out digits count as 0, which rounds to a whole number.
 */
const rounding = (way: Rounding): Call =>
  withNumbers((number = 0, digits = 0) => rounded(number, digits, way));

/**
 * The sign of the step matters here. With Math.floor, -7 and -2 give a quotient of 3.5, then 3 and
 * -6, which is nearer to zero; -7 and 2 give -3.5, then -4 and -8, which is farther away.
 */
const toMultiple = (way: Rounding, ofNothing: Value): Call =>
  withNumbers((number = 0, step = 1) => {
    // A step of 0 is settled before the division. Zero stays 0, and for other numbers the caller
    // says what comes out.
    if (step === 0) return number === 0 ? 0 : ofNothing;
    // The quotient goes through exact before it is rounded, since 0.3 / 0.1 is 2.9999999999999996
    // in floating point, and Math.floor alone would make 2 of that.
    return number > 0 && step < 0 ? noNumber : exact(way(exact(number / step)) * step);
  });

/** The sign of the step doesn't count. Negative numbers are told which way they go. */
const toStep = (way: Rounding, otherWay: Rounding): Call =>
  withNumbers((number = 0, step = 1, isMirrored = 0) => {
    const size = Math.abs(step);
    if (size === 0) return 0;
    // For FLOOR.MATH, -7 with a step of 2 becomes -8; mirrored, Math.ceil takes -3.5 to -3, and
    // the result is -6.
    const ownWay = number < 0 && isMirrored !== 0 ? otherWay : way;
    return exact(ownWay(exact(number / size)) * size);
  });

/** Away from zero, to the next number that can be divided by two with so much left over. */
const toParity = (rest: number): Call =>
  withNumbers((number = 0) => {
    // The sign is set aside and put back afterwards, so that Math.ceil leads away from zero on
    // both sides. For ODD, 4 gives (4 - 1) / 2 = 1.5, then 2, then 2 * 2 + 1 = 5.
    const size = Math.ceil((exact(Math.abs(number)) - rest) / 2) * 2 + rest;
    return (number < 0 ? -1 : 1) * Math.max(rest, size);
  });

/**
 * Arguments outside a function's domain need no checks of their own: Math.sqrt(-1) is NaN,
 * Math.log(0) is -Infinity and Math.exp(1000) is Infinity, and each of them becomes #NUM!.
 */
const ofOne = (compute: (number: number) => number): Call =>
  withNumbers((number = 0) => {
    const result = compute(number);
    return Number.isFinite(result) ? result : noNumber;
  });

/**
 * Euclid's way, for whole numbers that aren't negative. Their order doesn't matter: 12 and 18
 * become 18 and 12, then 12 and 6, then 6 and 0. Beside a 0, the other number comes back, which is
 * why GCD can begin with 0.
 */
function commonDivisor(one: number, other: number): number {
  let [larger, smaller] = [one, other];
  while (smaller > 0) [larger, smaller] = [smaller, larger % smaller];
  return larger;
}

/**
 * The first number must leave the others as they are: 0 does so for GCD and 1 for LCM. It is also
 * the result when there are no numbers at all.
 */
const ofWholeNumbers = (compute: (one: number, other: number) => number, first: number): Call =>
  withResults((...results) => {
    const numbers = numbersIn(results).map(Math.trunc);
    // Beyond this limit neighbouring whole numbers can't be told apart, and remainders would mean
    // nothing. The check comes after truncation, so -0.5 passes as zero.
    if (numbers.some((number) => number < 0 || number > Number.MAX_SAFE_INTEGER)) return noNumber;
    return numbers.reduce(compute, first);
  });

/** In how many ways so many can be chosen, one after the other. */
function choices(count: number, chosen: number): number {
  let ways = 1;
  // Two out of five give 5 * 4 = 20, and none give 1. An infinite product ends the loop, however
  // many more are to be chosen.
  for (let taken = 0; taken < chosen && Number.isFinite(ways); taken += 1) ways *= count - taken;
  return ways;
}

/**
 * Putting all of them in order: 4 gives 4 * 3 * 2 * 1 = 24, and 0 gives 1.
 */
const factorial = (number: number): number => choices(number, number);

/** From here on, a factorial is larger than any number. */
const MOST_FOR_FACTORIAL = 170;

const ofChoice = (compute: (count: number, chosen: number) => number): Call =>
  withNumbers((many = 0, few = 0) => {
    const [count, chosen] = [Math.trunc(many), Math.trunc(few)];
    // What passes has 0 <= chosen <= count, so neither computation meets a negative number.
    return chosen < 0 || count < chosen ? noNumber : compute(count, chosen);
  });

/** Neighbours are multiplied, so that the result stays a whole number as long as it can. */
function combinations(count: number, chosen: number): number {
  // Choosing 48 of 50 is the same as leaving out 2, which takes two steps instead of 48.
  const fewer = Math.min(chosen, count - chosen);
  let ways = 1;
  // After each step, ways is itself a number of combinations, so rounding takes away no more than
  // the noise of the division. For 2 out of 5 it is 1 * 4 / 1 = 4, then 4 * 5 / 2 = 10.
  for (let taken = 1; taken <= fewer && Number.isFinite(ways); taken += 1)
    ways = Math.round((ways * (count - fewer + taken)) / taken);
  return ways;
}

/**
 * The sizes must fall from entry to entry, with the pairs among them: if D came before CM, 900
 * would be written DCCCC.
 */
const romanSigns = [
  ["M", 1000],
  ["CM", 900],
  ["D", 500],
  ["CD", 400],
  ["C", 100],
  ["XC", 90],
  ["L", 50],
  ["XL", 40],
  ["X", 10],
  ["IX", 9],
  ["V", 5],
  ["IV", 4],
  ["I", 1],
] as const;

function roman(number: number): Value {
  let rest = Math.trunc(number);
  // 4000 would need four M in a row. Zero is allowed and gives an empty text.
  if (rest < 0 || rest > 3999) return wrongValue;
  let text = "";
  // Each sign is taken as often as it fits: 1994 leaves 994 after M, 94 after CM, 4 after XC and 0
  // after IV.
  for (const [signs, size] of romanSigns) for (; rest >= size; rest -= size) text += signs;
  return text;
}

const productOfRows = (ranges: readonly Result[], sheet: Reckoner): Value => {
  const lists = ranges.map(flat);
  // The longest list counts. Where a shorter one has ended, the factor is 0, and so is the product
  // of that row.
  const length = Math.max(...lists.map((list) => list.length));
  sheet.spend(length * lists.length);
  const factor = (value: Value | undefined) => {
    // One error anywhere ends the whole sum, while texts, truth values and empty cells count as 0.
    if (isError(value)) throw new Failed(value);
    return typeof value === "number" ? value : 0;
  };
  const products = Array.from({ length }, (_, at) =>
    lists.reduce((result, values) => result * factor(values[at]), 1),
  );
  return sum(products);
};

/** Ranges of another size, and numbers beside a range, have nothing to be multiplied with. */
function areAlike(given: readonly (FormulaNode | null)[], sheet: Reckoner): boolean {
  // Sizes are known for ranges and written values. Names, calls and operations give none and
  // aren't compared here.
  const sizes = given.flatMap((node) => {
    if (node?.kind === "value") return ["1 1"];
    if (node?.kind !== "range") return [];
    const { from, to } = sheet.rangeAt(node);
    return [`${to.row - from.row + 1} ${to.column - from.column + 1}`];
  });
  return sizes.every((size) => size === sizes[0]);
}

export const mathFunctions: Readonly<Record<string, Call>> = {
  SUM: withResults((...results) => sum(numbersIn(results))),
  PRODUCT: withResults((...results) => product(numbersIn(results))),
  SUMSQ: withResults((...results) => sum(numbersIn(results).map((number) => number ** 2))),
  // Sizes are compared on the parts of the formula, before withResults turns them into results.
  SUMPRODUCT: (given, sheet) =>
    areAlike(given, sheet)
      ? withResults((...ranges) => productOfRows(ranges, sheet))(given, sheet)
      : wrongValue,

  ROUND: rounding(Math.round),
  ROUNDUP: rounding(Math.ceil),
  ROUNDDOWN: rounding(Math.floor),
  TRUNC: rounding(Math.floor),
  MROUND: withNumbers((number = 0, step = 0) => {
    // Zero is let through first, as it has no sign that could disagree with that of the step.
    if (step === 0 || number === 0) return 0;
    return number * step < 0 ? noNumber : exact(rounded(number / step, 0, Math.round) * step);
  }),
  FLOOR: toMultiple(Math.floor, dividedByZero),
  CEILING: toMultiple(Math.ceil, 0),
  "FLOOR.MATH": toStep(Math.floor, Math.ceil),
  "CEILING.MATH": toStep(Math.ceil, Math.floor),
  EVEN: toParity(0),
  ODD: toParity(1),
  SIGN: ofOne(Math.sign),
  INT: ofOne(Math.floor),
  ABS: ofOne(Math.abs),

  SQRT: ofOne(Math.sqrt),
  EXP: ofOne(Math.exp),
  LN: ofOne(Math.log),
  LOG10: ofOne(Math.log10),
  LOG: withNumbers((number = 0, base = 10) => {
    if (number <= 0 || base <= 0) return noNumber;
    // The logarithm of 1 is 0, so a base of 1 would divide by zero.
    return base === 1 ? dividedByZero : exact(Math.log(number) / Math.log(base));
  }),
  POWER: withNumbers((number = 0, power = 0) => {
    // JavaScript would give 1 for 0 ** 0 and Infinity for 0 ** -1; both are errors in a cell.
    if (number === 0 && power === 0) return noNumber;
    return number === 0 && power < 0 ? dividedByZero : number ** power;
  }),
  MOD: withNumbers((number = 0, divisor = 0) => {
    if (divisor === 0) return dividedByZero;
    // Math.floor gives the rest the sign of the divisor: -7 and 3 give -7 - 3 * -3 = 2, where the
    // % operator would give -1.
    const rest = exact(number - divisor * Math.floor(exact(number / divisor)));
    // "MOD(5.3,0.1)" leaves nothing but what the last digits can't tell.
    return Math.abs(rest) < Math.min(1, Math.abs(number) * 1e-15) ? 0 : rest;
  }),
  QUOTIENT: withNumbers((number = 0, divisor = 0) =>
    divisor === 0 ? dividedByZero : Math.trunc(number / divisor),
  ),
  GCD: ofWholeNumbers(commonDivisor, 0),
  LCM: ofWholeNumbers(
    (one, other) => (one * other === 0 ? 0 : (one / commonDivisor(one, other)) * other),
    1,
  ),
  FACT: withNumbers((number = 0) =>
    number < 0 || number > MOST_FOR_FACTORIAL ? noNumber : factorial(Math.trunc(number)),
  ),
  COMBIN: ofChoice(combinations),
  PERMUT: ofChoice(choices),

  PI: () => Math.PI,
  DEGREES: ofOne((angle) => (angle / Math.PI) * 180),
  RADIANS: ofOne((angle) => (angle / 180) * Math.PI),
  SIN: ofOne(Math.sin),
  COS: ofOne(Math.cos),
  TAN: ofOne(Math.tan),
  ASIN: ofOne(Math.asin),
  ACOS: ofOne(Math.acos),
  ATAN: ofOne(Math.atan),
  ATAN2: withNumbers((x = 0, y = 0) => (x === 0 && y === 0 ? dividedByZero : Math.atan2(y, x))),

  SINH: ofOne(Math.sinh),
  COSH: ofOne(Math.cosh),
  TANH: ofOne(Math.tanh),
  ASINH: ofOne(Math.asinh),
  ACOSH: ofOne(Math.acosh),
  ATANH: ofOne(Math.atanh),

  RAND: () => Math.random(),
  RANDBETWEEN: withNumbers((least = 0, most = 0) => {
    // The limits move inwards to whole numbers: 1.2 and 3.9 allow 2 and 3. Math.random() stays
    // below 1, so the added 1 is what lets the upper limit come up.
    const [from, to] = [Math.ceil(least), Math.floor(most)];
    return from > to ? noNumber : from + Math.floor(Math.random() * (to - from + 1));
  }),
  ROMAN: withNumbers((number = 0) => roman(number)),
};

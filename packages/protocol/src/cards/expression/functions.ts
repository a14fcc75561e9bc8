// The functions that expressions may call. Arguments arrive as they are; missing
// ones are undefined, and so not a number.

import { asWritten, type ExpressionValue, formatUiNumber, toUiNumber, toUiText } from "./values.ts";

type UiFunction = (...values: readonly ExpressionValue[]) => ExpressionValue;

const numeric =
  (compute: (...numbers: readonly number[]) => number): UiFunction =>
  (...values) =>
    compute(...values.map(toUiNumber));

const unary = (compute: (number: number) => number): UiFunction =>
  numeric((number = Number.NaN) => compute(number));

/** The answer lies between 0 and 10. What isn't a number counts as 0. */
function decimalPlaces(value: ExpressionValue, fallback: number): number {
  const places = value === undefined || value === null ? fallback : toUiNumber(value);
  return Math.min(10, Math.max(0, Math.trunc(places) || 0));
}

/** What counts as half is the number as people write it: 2.175, though its binary form is less. */
function written(value: ExpressionValue, digits: Intl.NumberFormatOptions): string {
  const number = toUiNumber(value);
  if (!Number.isFinite(number)) return formatUiNumber(number);
  const shown = asWritten(number, digits.maximumFractionDigits);
  return shown.toLocaleString("en-US", { ...digits, signDisplay: "negative" });
}

const sum = (...numbers: readonly number[]) => numbers.reduce((total, next) => total + next, 0);

/** The first number of the mulberry32 generator for a seed. */
function seededRandom(seed: number): number {
  const state = (Math.trunc(seed) + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), state | 1);
  mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
}

export const EXPRESSION_FUNCTIONS: ReadonlyMap<string, UiFunction> = new Map(
  Object.entries<UiFunction>({
    abs: unary(Math.abs),
    floor: unary(Math.floor),
    ceil: unary(Math.ceil),
    sqrt: unary(Math.sqrt),
    exp: unary(Math.exp),
    sin: unary(Math.sin),
    cos: unary(Math.cos),
    tan: unary(Math.tan),
    ln: unary(Math.log),
    log10: unary(Math.log10),
    round: (value, places) => {
      const scale = 10 ** decimalPlaces(places, 0);
      return Math.round(asWritten(toUiNumber(value) * scale)) / scale;
    },
    pow: numeric((base = Number.NaN, power = Number.NaN) => base ** power),
    min: numeric(Math.min),
    max: numeric(Math.max),
    sum: numeric(sum),
    avg: numeric((...numbers) => sum(...numbers) / numbers.length),
    clamp: numeric((value = Number.NaN, low = Number.NaN, high = Number.NaN) =>
      Math.min(Math.max(value, low), high),
    ),
    fixed: (value, places) => {
      const digits = decimalPlaces(places, 0);
      return written(value, {
        minimumFractionDigits: digits,
        maximumFractionDigits: digits,
        useGrouping: false,
      });
    },
    fmt: (value, places) => written(value, { maximumFractionDigits: decimalPlaces(places, 2) }),
    str: (value) => toUiText(value),
    num: (value) => toUiNumber(value),
    len: (value) => toUiText(value).length,
    rand: unary((seed) => seededRandom(seed || 0)),
  }),
);

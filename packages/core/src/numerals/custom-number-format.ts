// Number formats that a document describes by a sample: "001, 002, 003, ..." or "A)".

import { formatNumber } from "./number-formats.ts";

/** Formats that are known by how they write 1; of equal ones the first counts. */
const formatsByFirstNumber = new Map(
  [
    "aiueoFullWidth",
    "aiueo",
    "decimalEnclosedCircle",
    "ideographDigital",
    "ganada",
    "chosung",
    "arabicAlpha",
    "arabicAbjad",
    "russianLower",
    "russianUpper",
    "thaiLetters",
    "thaiNumbers",
    "hindiVowels",
    "hindiConsonants",
    "hindiNumbers",
    "hebrew2",
  ]
    .reverse()
    .map((format) => [formatNumber(1, format), format] as const),
);

/**
 * The first token alone decides how the number is written. "A)" turns 2 into "B)", and "001, 002,
 * 003, ..." turns 7 into "007". A pattern without letters or digits, or a negative or fractional
 * number, gives the plain number.
 */
export function customNumberFormat(number: number, pattern: string): string {
  const tokens = [...pattern.matchAll(/[\p{L}\p{Nd}\p{Nl}\p{No}]+/gu)];
  const [first, second] = tokens;
  const last = tokens.at(-1);
  if (!first || !last || !Number.isSafeInteger(number) || number < 0) return String(number);
  const prefix = pattern.slice(0, first.index);
  const suffix = pattern.slice(last.index + last[0].length);
  const value = formatCustomToken(number, first[0]);
  if (!second || !/(\.\.\.|…)\s*$/.test(suffix)) return prefix + value + suffix;
  let between = pattern.slice(first.index + first[0].length, second.index);
  // For "(1), (2), ..." the text between the tokens is "), (". Its end is the prefix of the next
  // sample, so it goes, and the comma and space after it go below: 7 becomes "(7)".
  if (prefix !== "" && between.endsWith(prefix)) between = between.slice(0, -prefix.length);
  return prefix + value + between.replace(/[\s,、，;；]+$/, "");
}

export function formatCustomToken(number: number, token: string): string {
  const padded = paddedDigits(number, token);
  if (padded !== undefined) return padded;
  // Zero gets this far only if the token isn't a padded digit; "001" has already made it "000".
  if (number < 1) return String(number);
  switch (token) {
    case "a":
    case "A":
      return spreadsheetLetters(number, token);
    case "i":
      return formatNumber(number, "lowerRoman");
    case "I":
      return formatNumber(number, "upperRoman");
    default:
      return formatNumber(number, formatsByFirstNumber.get(token));
  }
}

/** Reads a token like "001", in whatever digits it is written. */
function paddedDigits(number: number, token: string): string | undefined {
  const signs = [...token];
  const one = signs.pop() ?? "";
  const zero = String.fromCodePoint((one.codePointAt(0) ?? 1) - 1);
  // The sign before the last one must be the zero of its digits. "2" fails, since "1" has another
  // digit before it.
  const isBlockStart =
    /^\p{Nd}$/u.test(zero) && !/^\p{Nd}$/u.test(String.fromCodePoint(zero.codePointAt(0)! - 1));
  if (!/^\p{Nd}$/u.test(one) || !isBlockStart || signs.some((sign) => sign !== zero)) {
    return undefined;
  }
  const first = zero.codePointAt(0) ?? 0;
  return String(number)
    .padStart(signs.length + 1, "0")
    .replace(/\d/g, (digit) => String.fromCodePoint(first + Number(digit)));
}

/** a … z, aa, ab … */
function spreadsheetLetters(number: number, first: "a" | "A"): string {
  let text = "";
  // These letters have no zero, hence the minus one: 28 gives "b" and leaves 1, which gives "a",
  // so "ab"; 26 gives "z" and leaves nothing.
  for (let rest = number; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    text = String.fromCodePoint(first.codePointAt(0)! + ((rest - 1) % 26)) + text;
  }
  return text;
}

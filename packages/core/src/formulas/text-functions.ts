// Functions that take texts apart and put them together.

import {
  formatCellNumber,
  formatCellText,
  formatNumberText,
} from "../excel-number-format/format-number.ts";
import { getOrMake } from "../get-or-make.ts";
import { resolveRegionalFormat } from "../regional-format.ts";
import { letterDecoder } from "../text/letter-decoder.ts";
import {
  type Call,
  flat,
  single,
  withNumbers,
  withResults,
  withSheet,
  withValues,
} from "./calls.ts";
import { rounded } from "./rounding.ts";
import {
  Failed,
  joined,
  MOST_LETTERS,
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

/** Places count from 1. Only a search takes wildcards, and leaves capitals alone. */
const placeIn = (isExact: boolean): Call =>
  withSheet((sheet) =>
    withValues((wanted = null, within = null, start = 1) => {
      const [sought, text] = [textFrom(wanted), textFrom(within)];
      const from = Math.trunc(numberFrom(start)) - 1;
      // Starting right behind the last letter is allowed: in "abc" a start of 4 gives 3, where an
      // empty text can still be found. A start of 5 is refused.
      if (from < 0 || from > text.length) return wrongValue;
      // The cost is spent before the search starts, reckoned for the worst case, in which the
      // sought text is compared at every place.
      sheet.spend(stepsOver(text.length * sought.length));
      const at = isExact
        ? text.indexOf(sought, from)
        : placeOfLike(text, readWildcards(sought), from);
      return at < 0 ? wrongValue : at + 1;
    }),
  );

/**
 * Tenths are dropped towards zero, so -0.5 counts as 0 and passes. Throwing instead of returning
 * the error lets callers use the length inside a larger expression.
 */
function lengthFrom(value: Value): number {
  const length = Math.trunc(numberFrom(value));
  if (length < 0) throw new Failed(wrongValue);
  return length;
}

/** Letters that would become two stay as they are. */
const inCapitals = (text: string) =>
  text.replace(/\p{Ll}/gu, (letter) => {
    // "ß" would become "SS", which is longer, so "ß" stays. A text thereby keeps its length.
    const capital = letter.toUpperCase();
    return capital.length === letter.length ? capital : letter;
  });

/** Whatever is no letter parts words. */
const withCapitals = (text: string) => text.toLowerCase().replace(/(?<!\p{L})\p{L}/gu, inCapitals);

/** Signs were counted from 1 to 255 once, as Western programs wrote them. */
const olderSigns = letterDecoder("windows-1252")(
  Uint8Array.from({ length: 256 }, (_, code) => code),
);

/**
 * Code 65.9 is cut to 65 and gives "A". Place 0 exists in the table but is refused.
 */
function signOf(code: number): Value {
  const place = Math.trunc(code);
  return place < 1 || place > 255 ? wrongValue : olderSigns.charAt(place);
}

function codeOf(value: Value): Value {
  // Taking a text apart this way yields whole signs, so one made of two halves is not cut. An
  // empty text yields none.
  const [sign] = textFrom(value);
  if (sign === undefined) return wrongValue;
  const place = olderSigns.indexOf(sign);
  // A question mark stands for all others.
  return place < 0 ? 63 : place;
}

const MOST_DECIMALS = 127;

/** As many decimals are shown as are wished; fewer than none are zeros before the point. */
function withDecimals(number: number, digits: number, code: string): Value {
  const decimals = Math.trunc(digits);
  if (decimals > MOST_DECIMALS) return wrongValue;
  const shown = rounded(number, decimals, Math.round);
  // With 2 decimals "#,##0." becomes "#,##0.00"; with none or fewer the point goes too, leaving
  // "#,##0". A code may have a second section for negative numbers, so "0." is replaced wherever
  // it stands.
  const tenths = decimals > 0 ? `0.${"0".repeat(decimals)}` : "0";
  return formatNumberText(shown, code.replaceAll("0.", tenths), false, "en");
}

/** The signs that stand between whole numbers, and before their tenths, are named. */
function numberWith(text: string, point: string, group: string): Value {
  // Only the first letter of either sign counts. An empty text has none, so the usual point or
  // comma steps in.
  const [decimal = ".", between = ","] = [point[0], group[0]];
  const [whole = "", ...tenths] = text.replace(/\s+/g, "").split(decimal);
  // Group signs are taken out of the whole part only. One behind the decimal sign stays and makes
  // the pattern below fail, as does a second decimal sign.
  const plain = [whole.replaceAll(between, ""), ...tenths].join(".");
  const [, digits = "", shares = ""] =
    /^([-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[-+]?\d+)?)(%*)$/i.exec(plain) ?? [];
  if (plain === "") return 0;
  // Percent signs add up: with "," for tenths and "." for groups, "1.234,5%" becomes "1234.5%" and
  // then 12.345, while "50%%" is 0.005.
  return digits === "" ? wrongValue : Number(digits) / 100 ** shares.length;
}

/** The part of a text before or behind a sign, of which the last ones count from the end. */
const partBeside = (isBefore: boolean): Call =>
  withValues(
    (value = null, mark = null, which = 1, ignoresCase = 0, endCounts = 0, other = missing) => {
      const [text, sought] = [textFrom(value), textFrom(mark)];
      // The default covers only an argument left out; one that is given but null is turned into 1
      // here.
      const count = Math.trunc(numberFrom(which ?? 1));
      if (count === 0) return wrongValue;
      // An empty mark is found at once at the end the count starts from. Counted from the front,
      // nothing lies before it and the whole text behind it; from the back it is the other way
      // round. Leaving here also keeps the loop below from standing still.
      if (sought === "") return count > 0 === isBefore ? "" : text;
      const small = (words: string) => (truthOf(ignoresCase) ? words.toLowerCase() : words);
      const places: number[] = [];
      const [within, wanted] = [small(text), small(sought)];
      // The search goes on behind the mark just found, so finds never overlap: "aa" is found once
      // in "aaa".
      for (
        let at = within.indexOf(wanted);
        at >= 0;
        at = within.indexOf(wanted, at + wanted.length)
      )
        places.push(at);
      // With marks at 1 and 3, a count of 2 reads index 1 and a count of -1 reads the last one;
      // both give 3.
      const place = places.at(count > 0 ? count - 1 : count);
      // The end of the text can serve as one more mark. "a-b" has one "-", so a count of 2 then
      // gives the whole text before it and nothing behind it; a count of 3 still finds nothing.
      const isPastEnd = Math.abs(count) === places.length + 1 && truthOf(endCounts);
      if (place === undefined) return isPastEnd ? (count > 0 === isBefore ? text : "") : other;
      return isBefore ? text.slice(0, place) : text.slice(place + sought.length);
    },
  );

/** One mark parts the columns, and another one the rows. Several of a kind may be listed. */
const parts: Call = withResults((value = null, columns = null, rows = null, skipsEmpty = false) => {
  // Empty marks are dropped, since splitting at an empty text would cut between all letters.
  const marksOf = (marks: Result) =>
    flat(marks)
      .map(textFrom)
      .filter((mark) => mark !== "");
  const split = (text: string, marks: readonly string[]) => {
    const [first, ...others] = marks;
    if (first === undefined) return [text];
    // The other marks are first turned into the first one, so a single split is enough: "a;b,c"
    // with "," and ";" becomes "a,b,c" and then three parts.
    const all = others.reduce((words, mark) => words.replaceAll(mark, first), text).split(first);
    return truthOf(single(skipsEmpty)) ? all.filter((part) => part !== "") : all;
  };
  const [ofColumns, ofRows] = [marksOf(columns), marksOf(rows)];
  if (ofColumns.length + ofRows.length === 0) return wrongValue;
  // Rows are split first, then the columns within them. "a,b;c" gives a row of two and a row of
  // one, which is filled up to the greatest width with `missing`.
  const grid = split(textFrom(single(value)), ofRows).map((line) => split(line, ofColumns));
  const width = grid.reduce((most, { length }) => Math.max(most, length), 0);
  return grid.map((cells) => Array.from({ length: width }, (_, at) => cells[at] ?? missing));
});

/**
 * The keys are held weakly, so an entry does not keep its sheet alive.
 */
const regions = new WeakMap<Reckoner, string>();

/** To find it out for each cell would take longer than all else. */
function regionOf(sheet: Reckoner): string {
  return getOrMake(regions, sheet, resolveRegionalFormat);
}

/**
 * Quoted texts, escaped signs, brackets and am/pm are matched as one unit before single letters
 * get their turn. Both replacements below tell them from date letters by their length, so the
 * order of the alternatives matters.
 */
const letters = /"[^"]*"?|\\.|\[[^\]]*\]?|am\/pm|a\/p|[a-z]/gi;

/**
 * Authors write days and years in their own language here: "TT.MM.JJJJ", "jj/mm/aaaa". Formats
 * of cells are stored in English, where four "a" ask for a day of the week.
 */
function inEnglish(code: string): string {
  const bare = code.replace(letters, (unit) => (unit.length > 1 ? "" : unit.toLowerCase()));
  // Four "a" mean a year only next to a month. "aaaa" alone stays a day of the week.
  const year = /m[-/., ]*a{4}|a{4}[-/.]*mm/.test(bare) ? "a" : /j{2}/.test(bare) ? "j" : undefined;
  // A "y" shows that the format is English already.
  if (!year || bare.includes("y")) return code;
  // "j" is a day where "a" is the year, but the year itself in "TT.MM.JJJJ". That is why the year
  // has to be settled first. The two examples become "dd.MM.yyyy" and "dd/mm/yyyy"; months need no
  // change.
  const days = year === "a" ? "jg" : "t";
  return code.replace(letters, (unit) => {
    if (unit.length > 1) return unit;
    const letter = unit.toLowerCase();
    return letter === year ? "y" : days.includes(letter) ? "d" : unit;
  });
}

/** Texts that are numbers are shown as these, unless the format is that of texts. */
function inFormat(value: Value, code: string, sheet: Reckoner): Value {
  if (code === "") return "";
  if (typeof value === "boolean") return formatCellText(textFrom(value), code).text;
  const number = typeof value === "string" ? numberInText(value.trim()) : numberFrom(value);
  // This must come before the number is formatted, because a text that is no number has left NaN
  // in `number`.
  if (typeof value === "string" && (code === "@" || Number.isNaN(number)))
    return formatCellText(value, code).text;
  return formatCellNumber(number, inEnglish(code), sheet.usesDate1904, regionOf(sheet)).text;
}

/**
 * Defaults in these parameter lists stand in only for arguments that are undefined. A null goes on
 * to `textFrom`, `numberFrom` or `truthOf`.
 */
export const textFunctions: Readonly<Record<string, Call>> = {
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
    withValues((value = null, code = null) => inFormat(value, textFrom(code), sheet)),
  ),
  LEN: withValues((value = null) => textFrom(value).length),
  LEFT: withValues((value = null, count = 1) => textFrom(value).slice(0, lengthFrom(count))),
  RIGHT: withValues((value = null, count = 1) => {
    const text = textFrom(value);
    // The start is reckoned from the front because slice(-0) would return the whole text for a
    // count of 0. The lower bound of 0 serves counts greater than the text.
    return text.slice(Math.max(0, text.length - lengthFrom(count)));
  }),
  MID: withValues((value = null, start = 1, count = 0) => {
    // A start of 0 gives -1 and is refused below; lower ones have already failed in `lengthFrom`.
    // Start 2 and count 3 cut "bcd" out of "abcdef".
    const before = lengthFrom(start) - 1;
    return before < 0 ? wrongValue : textFrom(value).slice(before, before + lengthFrom(count));
  }),
  UPPER: withValues((value = null) => inCapitals(textFrom(value))),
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
    // There is one part more than there are finds, so a place this high names a find that does not
    // exist and the text stays as it is.
    if (place >= parts.length) return text;
    // Only the chosen find is left open: the second "-" of "a-b-c" gives "a-b" and "c", which the
    // new text then joins.
    const around = [parts.slice(0, place), parts.slice(place)].map((side) => side.join(sought));
    return joined(around, textFrom(next));
  }),
  VALUE: withNumbers((number = 0) => number),
  NUMBERVALUE: withValues((value = null, point = ".", group = ",") =>
    numberWith(textFrom(value), textFrom(point), textFrom(group)),
  ),

  REPLACE: withValues((value = null, start = 1, count = 0, next = null) => {
    const [text, before] = [textFrom(value), lengthFrom(start) - 1];
    if (before < 0) return wrongValue;
    return joined([text.slice(0, before), textFrom(next), text.slice(before + lengthFrom(count))]);
  }),
  REPT: withSheet((sheet) =>
    withValues((value = null, count = 0) => {
      const [text, times] = [textFrom(value), lengthFrom(count)];
      // Length and cost are checked before repeating, so a huge count fails without the text being
      // built.
      if (text.length * times > MOST_LETTERS) return wrongValue;
      sheet.spend(stepsOver(text.length * times));
      return text.repeat(times);
    }),
  ),
  PROPER: withValues((value = null) => withCapitals(textFrom(value))),
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is cleaned away
  CLEAN: withValues((value = null) => textFrom(value).replace(/[\u0000-\u001f]/g, "")),
  CHAR: withNumbers((code = 0) => signOf(code)),
  CODE: withValues((value = null) => codeOf(value)),
  UNICHAR: withNumbers((code = 0) => {
    const place = Math.trunc(code);
    // Codes from 0xd800 to 0xdfff are halves of pairs and no signs of their own. Above 0x10ffff
    // `String.fromCodePoint` would throw.
    const isSign = place > 0 && place <= 0x10ffff && (place < 0xd800 || place > 0xdfff);
    return isSign ? String.fromCodePoint(place) : wrongValue;
  }),
  UNICODE: withValues((value = null) => textFrom(value).codePointAt(0) ?? wrongValue),
  FIXED: withValues((value = null, digits = 2, isPlain = false) =>
    withDecimals(numberFrom(value), numberFrom(digits), truthOf(isPlain) ? "0." : "#,##0."),
  ),
  DOLLAR: withNumbers((number = 0, digits = 2) =>
    withDecimals(number, digits, '"$"#,##0.;("$"#,##0.)'),
  ),
  TEXTBEFORE: partBeside(true),
  TEXTAFTER: partBeside(false),
  TEXTSPLIT: parts,
};

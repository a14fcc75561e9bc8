// How a language speaks of time: lists of its words, and rules that use them. A rule is a
// pattern in which <n> and <m> stand for numbers, <h> and <mm> for what a clock shows, <y> for
// a year, and <unit>, <weekday>, <month> and <part> for a word of the list of that name; the
// same in another branch is <n2>. Rules are tried in their order.

import { after, type DayPart, type Piece, type Unit, unclear } from "./pieces.ts";

export interface LanguageWords {
  /** Blanks set words apart, so that "noon" isn't found in "afternoon". */
  readonly hasBlanks: boolean;
  /** The verb ends the sentence, and small words follow what they belong to. */
  readonly isVerbLast?: boolean;
  readonly numbers: ReadonlyMap<string, number>;
  readonly units: Readonly<Record<string, Unit>>;
  /** The days begin with Sunday. */
  readonly weekdays: readonly string[];
  readonly months: readonly string[];
  readonly parts: Readonly<Record<string, DayPart>>;
  readonly rules: readonly Rule[];
  /** All other words about time: whoever says one of them is asked what they mean. */
  readonly others: string;
  /** What may stand between the pieces of one moment, and beside them: "at", "on the". */
  readonly glue: string;
  /** "Remind all of us", or "everyone" where they are named apart; and what to read in its place. */
  readonly othersPeople: string;
  readonly remindMe: string;
  /** "Tell all of us" at some time is a reminder as well, and reads like the second text. */
  readonly othersTold?: readonly [pattern: string, reads: string];
  /** "Remind me", with what politeness adds before it. */
  readonly request: string;
  /** "Tell me": a wish to be reminded only where a time is named with it. */
  readonly weakRequest?: string;
  /** "Don't remind me", or "which reminders do I have": nothing is to be booked. */
  readonly refusal: string;
  /** "Forget it", right after a reminder was booked. */
  readonly callsOff: string;
  /** What stands around another time for it, as in "sorry, make that at four". */
  readonly corrects: string;
  /** "An hour later": what was booked moves by so much, forth or back. */
  readonly shifts: readonly Rule[];
  /** "Please" or "again", where it begins or ends a sentence. */
  readonly polite: string;
  /** Nobody wants anything again and again who uses none of these. */
  readonly again: string;
  /** What joins the request to its matter, as "to" does. */
  readonly joints: string;
  /** "About it": what the matter is was said before. */
  readonly pointing: string;
  /** Before a time, or after it, they make another one of it: "by Friday", "Friday or Monday". */
  readonly limitsBefore: string;
  readonly limitsAfter: string;
  /** "At nine", and what follows is the matter, as in "the night train". */
  readonly behindHours?: string;
  /** After a time or before it, they make it belong to the matter: "Friday's meeting". */
  readonly owning: string;
  readonly ownedBy?: string;
  /** What may go on after "remind me tomorrow". Another word there may be about time. */
  readonly goesOn?: string;
  /** "There is a meeting at three, so …": the time is the meeting's. */
  readonly asides?: string;
  /** "That the train leaves at five", or "what we did on Monday": such times are told, not wished. */
  readonly facts: string;
  /** Before another time, they begin another wish: "at nine to call Ann, and at ten to rest". */
  readonly joining: string;
}

interface Values {
  /** All that the pattern found. */
  readonly text: string;
  readonly n: number;
  readonly m: number;
  readonly h: number;
  readonly mm: number;
  readonly y: number | undefined;
  readonly unit: Unit;
  readonly weekday: number;
  readonly month: number;
  readonly part: DayPart;
}

type Rule = readonly [pattern: string, read: (values: Values) => Piece | readonly Piece[]];

/** A piece, and where it stands. */
interface Found {
  readonly start: number;
  readonly end: number;
  readonly pieces: readonly Piece[];
}

export interface Language extends LanguageWords {
  readonly find: (text: string) => readonly Found[];
  readonly findShifts: (text: string) => readonly Found[];
  /** A pattern of whole words, where the language has them. */
  readonly pattern: (source: string, flags?: string) => RegExp;
}

export function language(words: LanguageWords): Language {
  const { hasBlanks, numbers, units, weekdays, months, parts } = words;
  const known = new Map<string, RegExp>();
  const pattern = (source: string, flags = "giu") => {
    const key = `${flags} ${source}`;
    const made = known.get(key) ?? new RegExp(hasBlanks ? whole(source) : `(?:${source})`, flags);
    known.set(key, made);
    return made;
  };
  const numberOf = (text = "") =>
    numbers.get(text.toLowerCase().replaceAll("-", " ")) ?? Number(text.replace(",", "."));
  const isWord = (source: string, text: string) => new RegExp(`^(?:${source})$`, "iu").test(text);
  const placeIn = (list: readonly string[], text = "") =>
    list.findIndex((source) => isWord(source, text));
  const wordIn = <Word>(list: Readonly<Record<string, Word>>, text = "") =>
    Object.entries(list).find(([source]) => isWord(source, text))?.[1];
  const valuesOf = (match: RegExpMatchArray): Values => {
    const said = (name: string) => match.groups?.[name] ?? match.groups?.[`${name}2`];
    return {
      text: match[0],
      n: numberOf(said("n")),
      m: numberOf(said("m")),
      h: numberOf(said("h")),
      mm: Number(said("mm") ?? 0),
      y: said("y") === undefined ? undefined : Number(said("y")),
      unit: wordIn(units, said("unit")) ?? "day",
      weekday: placeIn(weekdays, said("weekday")),
      month: placeIn(months, said("month")) + 1,
      part: wordIn(parts, said("part")) ?? "noon",
    };
  };
  const finder = (wanted: readonly Rule[]) => {
    // Most of them are never used: their patterns are made for the first who speaks of time.
    let rules: readonly (readonly [RegExp, Rule[1]])[] | undefined;
    return (text: string) => {
      rules ??= compiled(wanted, words).map(([source, read]) => [pattern(source), read]);
      const found: Found[] = [];
      for (const [source, read] of rules)
        for (const match of text.matchAll(source)) {
          const [start, end] = [match.index, match.index + match[0].length];
          if (end === start || found.some((one) => start < one.end && one.start < end)) continue;
          // "08:00" is in the morning, whatever else "8" may be.
          const isOf24 = /^0\d/.test(match.groups?.h ?? match.groups?.h2 ?? "");
          const pieces = [read(valuesOf(match))]
            .flat()
            .map((piece) => (isOf24 && piece.kind === "clock" ? { ...piece, of24: true } : piece));
          found.push({ start, end, pieces });
        }
      return found.sort((left, right) => left.start - right.start);
    };
  };
  return {
    ...words,
    pattern,
    find: finder([...words.rules, [words.others, () => unclear]]),
    findShifts: finder(words.shifts),
  };
}

/** In both patterns, "#" stands for how much: a number of minutes or hours, or half an hour. */
export const shifts = (later: string, earlier: string, halfHour: string): readonly Rule[] =>
  (
    [
      [later, 1],
      [earlier, -1],
    ] as const
  ).flatMap(([source, sign]): readonly Rule[] => [
    [source.replaceAll("#", `(?:${halfHour})`), () => after(30 * sign, "minute")],
    [
      source.replace("#", "<n> ?<unit>").replace("#", "<n2> ?<unit2>"),
      ({ n, unit }) => after(n * sign, unit),
    ],
  ]);

const whole = (source: string) =>
  String.raw`(?<![\p{L}\p{M}\p{N}])(?:${source})(?![\p{L}\p{M}\p{N}])`;

function compiled(rules: readonly Rule[], words: LanguageWords): readonly Rule[] {
  // The longest first: "twenty-five" is no "twenty".
  const oneOf = (list: Iterable<string>) =>
    [...list].sort((left, right) => right.length - left.length).join("|");
  const numberWord = oneOf(words.numbers.keys()).replaceAll(" ", "[ -]");
  const number = String.raw`(?<![\d.,:])\d{1,4}(?:[.,]\d)?(?!\d)|${numberWord}`;
  const lists: Readonly<Record<string, string>> = {
    n: number,
    m: number,
    // Nobody is "at 7-Eleven" at seven.
    h: String.raw`(?<!\d)\d{1,2}(?!\d|-(?!ish)\p{L})|${numberWord}`,
    mm: String.raw`[0-5]\d(?!\d)`,
    y: String.raw`\d{4}`,
    unit: oneOf(Object.keys(words.units)),
    weekday: oneOf(words.weekdays),
    month: oneOf(words.months),
    part: oneOf(Object.keys(words.parts)),
  };
  const filled = (source: string) =>
    source.replace(
      /<([a-z]+)(2?)>/g,
      (_all, name: string, branch: string) => `(?<${name}${branch}>${lists[name]})`,
    );
  return rules.map(([source, read]) => [filled(source), read]);
}

/** Number words up to 99, from the ones up to twenty and the tens. */
export function numberWords(
  ones: readonly string[],
  tens: readonly string[],
  join: (ten: string, one: string) => string,
  more: Readonly<Record<string, number>> = {},
): ReadonlyMap<string, number> {
  const words = new Map(Object.entries(more));
  for (const [index, word] of ones.entries()) words.set(word, index + 1);
  for (const [index, ten] of tens.entries()) {
    const value = (index + 2) * 10;
    words.set(ten, value);
    for (const [one, word] of ones.slice(0, 9).entries())
      words.set(join(ten, word), value + one + 1);
  }
  return words;
}

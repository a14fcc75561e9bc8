// Whom a text names, and whether it speaks to them or only of them: "Ben, did you call?" is
// for Ben, and "I asked Ben" is not.

import { withFewMarks } from "@orvane/protocol/search-text";

/** ">5" is a number. */
export const quotedLines = /^>(?:[ \t>\p{L}].*)?$/gmu;

/** Whoever quotes a message repeats its mentions and questions, and means none of them. */
export const withoutQuotes = (text: string): string => text.replace(quotedLines, "").trimStart();

interface Named<Person> {
  readonly spokenTo: readonly Person[];
  readonly spokenOf: readonly Person[];
}

/** People are addressed where a message begins or ends, however long a text is pasted. */
const BEGINNING = 2000;
const ENDING = 500;
const PARTS = /[^,.:;!?，、。：；！？\n–—]+/gu;
const COURTESIES =
  /\b(?:hi|hey|hello|hola|oi|ok|okay|dear|please|thanks|gracias|obrigad[ao])\b|さん|様|님|씨|คุณ/gi;
/** Scripts without spaces go on right behind a name. */
const WORD = /[\p{L}\p{N}_]/u;
const SPACELESS =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}]/u;

export function namedIn<Person extends { readonly name: string }>(
  text: string,
  people: readonly Person[],
): Named<Person> {
  const known = peopleByName(people, wholeAndFirst);
  if (known.size === 0) return { spokenTo: [], spokenOf: [] };
  const longestFirst = [...known.keys()].sort((one, other) => other.length - one.length);
  const pattern = new RegExp(longestFirst.map(escaped).join("|"), "giu");
  const spokenTo = new Set<Person>();
  const spokenOf = new Set<Person>();
  const looked =
    text.length <= BEGINNING + ENDING
      ? text
      : `${text.slice(0, BEGINNING)}\n${text.slice(-ENDING)}`;
  const isQuestion = /[?？]/.test(looked);
  for (const { 0: part, index: start } of looked.matchAll(PARTS)) {
    const found = [...part.matchAll(pattern)].filter((match) => isWhole(part, match));
    const others = part
      .replace(pattern, " ")
      .replace(COURTESIES, " ")
      .match(/[\p{L}\p{N}]+/gu);
    for (const { 0: written, index } of found) {
      const beginsIt = isQuestion && looked.slice(0, start + index).trim() === "";
      // One word joins two names, as in "Ann and Ben". "Ask Ben" is said to somebody else.
      const isAddress = (others?.length ?? 0) < found.length || beginsIt;
      for (const person of known.get(written.toLowerCase()) ?? [])
        if (isAddress) spokenTo.add(person);
        // Some names are words as well: "will" is nobody.
        else if (person.name.includes(written)) spokenOf.add(person);
    }
  }
  return { spokenTo: [...spokenTo], spokenOf: [...spokenOf].filter((one) => !spokenTo.has(one)) };
}

function wholeAndFirst(name: string): readonly string[] {
  const whole = name.trim().toLowerCase();
  return [whole, whole.split(/\s/, 1)[0] ?? ""];
}

function peopleByName<Person extends { readonly name: string }>(
  people: readonly Person[],
  namesOf: (name: string) => readonly string[],
): ReadonlyMap<string, readonly Person[]> {
  const known = new Map<string, Person[]>();
  for (const person of people) {
    for (const name of new Set(namesOf(person.name))) {
      if (name === "") continue;
      const others = known.get(name);
      if (others) others.push(person);
      else known.set(name, [person]);
    }
  }
  return known;
}

function isWhole(text: string, { 0: name, index }: RegExpExecArray): boolean {
  const before = text[index - 1] ?? " ";
  const after = text[index + name.length] ?? " ";
  return [before, after].every((beside) => !WORD.test(beside) || SPACELESS.test(beside));
}

const escaped = (name: string) => name.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");

/** Names are compared in this form. People and models write them with a sign in front, or without. */
export const plainName = (name: string): string => name.replace(/^[@#]/, "").trim().toLowerCase();

/** Marks around the name end with it. Others are around all that is said. */
const label = /^\s*([*_]*)([^\s:：*_][^\n:：*_]{0,99})(?:[:：]\1|\1[:：])\s*/;

/**
 * Models are told who wrote each message, and some begin theirs like that: "Milo: Done." Where
 * the next line has such a beginning as well, it is a list or a dialogue.
 */
export function withoutOwnName(text: string, name: string): string {
  const [beginning = "", , own = ""] = label.exec(text) ?? [];
  if (beginning === "" || plainName(own) !== plainName(name)) return text;
  const said = text.slice(beginning.length);
  const [, next = ""] = /\n\s*(\S[^\n]*)/.exec(said) ?? [];
  return label.test(next) ? text : said;
}

/** Before an "@", these belong to an address or to code. */
const ADDRESS = /[\p{L}\p{N}_.\-/@&=%+#\\`]/u;

/** "@Ann.example" goes on behind the name. */
const goesOn = (rest: string): boolean => {
  const [, next] = /^\.?([\p{L}\p{N}_-])/u.exec(rest) ?? [];
  return next !== undefined && !SPACELESS.test(next);
};

/** Names are typed with wide signs as well, with letters made of two, and without accents. */
const typed = (text: string) =>
  withFewMarks(text)
    .normalize("NFKD")
    .toLowerCase()
    .replace(/([\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}])\p{M}+/gu, "$1")
    .normalize("NFC")
    .replaceAll("’", "'");

const withAccents = (text: string) => text.normalize("NFKC").toLowerCase();

/** A letter with its marks, or a Korean syllable in its parts. */
const LETTERS = /[\u1100-\u11ff\uffa0-\uffdc]+|.[\p{M}\uff9e\uff9f]*/gsu;

/** How much of a text was typed for the signs at its beginning. */
function typedLength(text: string, signs: number): number {
  let found = 0;
  for (const { 0: letter, index } of text.matchAll(LETTERS)) {
    found += typed(letter).length;
    if (found >= signs) return index + letter.length;
  }
  return text.length;
}

/** Nobody calls more people by hand. */
const MOST_CALLS = 1000;

interface Called<Person> {
  readonly person: Person;
  /** Where the "@" stands in the text. */
  readonly at: number;
  /** With the "@", as it was typed. */
  readonly length: number;
}

/**
 * Those with an "@" before their whole name. In "ann@sales.example" nobody calls "sales", and in
 * "@Ann Lee" nobody calls Ann where there is an Ann Lee among the people.
 */
export function calledIn<Person extends { readonly name: string }>(
  text: string,
  people: readonly Person[],
): readonly Called<Person>[] {
  const said = typed(text);
  if (!said.includes("@")) return [];
  const byName = peopleByName(people, (name) => [typed(name)]);
  const lengths = [...new Set([...byName.keys()].map((name) => name.length))].sort((a, b) => b - a);
  const found: Called<Person>[] = [];
  // Other signs may be longer as they are typed, so that places differ.
  const signs = text.matchAll(/[@＠﹫]/g);
  let end = -1;
  let looked = 0;
  // "@Ann/@Ben" calls both, and neither "Well...@Ann" nor an item of a list is an address.
  const goesOnCalling = (at: number) =>
    said.startsWith("..", at - 2) ||
    /(?:^|\s)(?:\d{1,3}\.|[-+]+)$/.test(said.slice(Math.max(0, at - 5), at)) ||
    (/[/&+]/.test(said[at - 1] ?? "") && end === at - 1);
  for (let at = said.indexOf("@"); at !== -1; at = said.indexOf("@", at + 1)) {
    looked += 1;
    if (looked > MOST_CALLS) break;
    const { index = at } = signs.next().value ?? {};
    const before = said[at - 1] ?? " ";
    if (ADDRESS.test(before) && !SPACELESS.test(before) && !goesOnCalling(at)) continue;
    const length = lengths.find((one) => {
      const after = at + 1 + one;
      return byName.has(said.slice(at + 1, after)) && !goesOn(said.slice(after, after + 3));
    });
    if (length === undefined) continue;
    end = at + 1 + length;
    const name = said.slice(at, end);
    const written = text.slice(
      index,
      index + typedLength(text.slice(index, index + name.length * 4), name.length),
    );
    const alike = byName.get(name.slice(1)) ?? [];
    // Where there are a José and a Jose, each is called as they are written.
    const same = alike.filter((one) => withAccents(`@${one.name}`) === withAccents(written));
    for (const person of same.length > 0 ? same : alike)
      found.push({ person, at: index, length: written.length });
  }
  return found;
}

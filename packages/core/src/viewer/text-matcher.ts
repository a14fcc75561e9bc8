// Finds a text in the runs of a unit. Runs are pieces of formatting, not of language, so
// a match may begin in one run and end in another. How something was typed makes no difference;
// accents count where the reader has typed them.

import { foldForDocuments, inOriginal } from "@orvane/protocol/search-text";

export interface TextRun {
  readonly text: string;
}

export interface FindOptions {
  /** Tells capital letters from small ones; off by default. */
  readonly matchCase?: boolean | undefined;
}

/** A part of one run's text. */
export interface MatchSlice {
  readonly runIndex: number;
  readonly start: number;
  readonly end: number;
}

export interface TextMatch {
  readonly text: string;
  readonly slices: readonly MatchSlice[];
}

/** Whether a run begins something new (another box, another paragraph) that no match runs into. */
export type PassageTest<Run> = (previous: Run, run: Run) => boolean;

/**
 * The text goes on behind a run that is `apart`, such as the number of a note. Only by itself can
 * such a run be found.
 */
export function findTextMatches<Run extends TextRun>(
  runs: readonly Run[],
  query: string,
  { matchCase = false }: FindOptions = {},
  startsPassage: PassageTest<Run> = () => false,
  isApart: (run: Run) => boolean = () => false,
): TextMatch[] {
  const matches: TextMatch[] = [];
  const source = queryPattern(query);
  if (source === undefined) return matches;
  const pattern = new RegExp(source, matchCase ? "gu" : "giu");
  let first = 0;
  for (let index = 1; index <= runs.length; index++) {
    const isEnd = index === runs.length || startsPassage(runs[index - 1]!, runs[index]!);
    if (!isEnd) continue;
    const places = Array.from({ length: index - first }, (_, at) => first + at);
    const apart = places.filter((place) => isApart(runs[place]!));
    const found = matchPassage(runs, apart.length > 0 ? without(places, apart) : places, pattern);
    for (const place of apart) found.push(...matchPassage(runs, [place], pattern));
    if (apart.length > 0) found.sort((one, other) => startOf(one) - startOf(other));
    for (const match of found) matches.push(match);
    first = index;
  }
  return matches;
}

function without(places: readonly number[], apart: readonly number[]): readonly number[] {
  const left = new Set(apart);
  return places.filter((place) => !left.has(place));
}

const startOf = ({ slices }: TextMatch) => slices[0]?.runIndex ?? 0;

/** Tells texts in which the words occur. It is asked about many, one after the other. */
export function textTest(query: string): (text: string) => boolean {
  const source = queryPattern(query);
  if (source === undefined) return () => false;
  const pattern = new RegExp(source, "iu");
  return (text) => pattern.test(foldForDocuments(text));
}

/** A letter may have several, in an order of their own: others may stand before a typed one. */
const VOWEL_POINTS =
  "\\u0591-\\u05bd\\u05bf\\u05c1\\u05c2\\u05c4\\u05c5\\u05c7\\u0610-\\u061a\\u064b-\\u065f\\u0670\\u06d6-\\u06dc";
const vowelPoint = new RegExp(`[${VOWEL_POINTS}]`, "gu");
/** Accents and vowel points may be left out. */
const ACCENTS = `\\u0300-\\u036f${VOWEL_POINTS}`;
const letters = new RegExp(`([^])([${ACCENTS}]*)`, "gu");
const accent = new RegExp(`[${ACCENTS}]`, "u");

/** Nothing for a text in which nothing can be seen. */
function queryPattern(query: string): string | undefined {
  const pattern = foldForDocuments(query).replace(letters, (_, letter, accents) => {
    const own = letter.replace(/[\\^$.*+?()[\]{}|/]/, "\\$&");
    if (accent.test(letter)) return own + accents;
    const typed = accents.replace(vowelPoint, `(?:(?!$&)[${VOWEL_POINTS}])*$&`);
    return `${own}${typed}[${typed ? VOWEL_POINTS : ACCENTS}]*`;
  });
  return pattern || undefined;
}

function matchPassage(
  runs: readonly TextRun[],
  places: readonly number[],
  pattern: RegExp,
): TextMatch[] {
  const matches: TextMatch[] = [];
  let text = "";
  for (const place of places) text += runs[place]!.text;

  let at = 0;
  let runStart = 0;
  const found = Array.from(foldForDocuments(text).matchAll(pattern), ({ 0: own, index }) => ({
    from: index,
    to: index + own.length,
  }));
  for (const { from, to } of inOriginal(text, found, foldForDocuments)) {
    const slices: MatchSlice[] = [];
    for (; at < places.length; at++) {
      const runIndex = places[at]!;
      const runEnd = runStart + runs[runIndex]!.text.length;
      if (runEnd > from && runEnd > runStart) {
        const start = Math.max(from, runStart) - runStart;
        slices.push({ runIndex, start, end: Math.min(to, runEnd) - runStart });
      }
      // The next match may begin in the run in which this one ends.
      if (runEnd >= to) break;
      runStart = runEnd;
    }
    matches.push({ text: text.slice(from, to), slices });
  }
  return matches;
}

// Letters that are written in one stroke have another form beside others. Where a word is
// measured and drawn in parts, because it changes its look, an invisible joiner stands in
// for each letter next door.

import { isLowSurrogate } from "./text-measures.ts";
import { joiningTypeOf, joinsToNext, joinsToPrevious } from "./unicode/character-properties.ts";

export interface LetterJoins {
  /** The first letter is joined to the last one of the text before. */
  readonly joinsPrevious?: boolean | undefined;
  readonly joinsNext?: boolean | undefined;
}

/** Scripts whose letters change their form beside others. */
const joinedLetters = /[\u0600-\u08ff\u1800-\u18af\ua840-\ua87f\ufb50-\ufdff\ufe70-\ufefe]/;
const joiner = "\u200d";
/** More never stand on one letter. */
const MOST_MARKS = 16;

export function hasJoinedLetters(text: string): boolean {
  return joinedLetters.test(text);
}

/** Whether the last letter of a text is written in one stroke with the first of the next. */
export function joinsLetters(before: string, after: string): boolean {
  if (!hasJoinedLetters(before.slice(-MOST_MARKS)) || !hasJoinedLetters(after)) return false;
  const left = lastLetter(before);
  const right = firstLetter(after);
  return left !== undefined && right !== undefined && joinsToNext(left) && joinsToPrevious(right);
}

function lastLetter(text: string): number | undefined {
  const end = Math.max(0, text.length - MOST_MARKS);
  for (let at = text.length - 1; at >= end; at -= 1) {
    const isPair = at > end && isLowSurrogate(text.charCodeAt(at));
    if (isPair) at -= 1;
    const codePoint = text.codePointAt(at)!;
    if (isLetter(codePoint)) return codePoint;
  }
  return undefined;
}

function firstLetter(text: string): number | undefined {
  const end = Math.min(text.length, MOST_MARKS);
  for (let at = 0; at < end; at += 1) {
    const codePoint = text.codePointAt(at)!;
    if (isLetter(codePoint)) return codePoint;
    if (codePoint > 0xffff) at += 1;
  }
  return undefined;
}

/** Marks do not part the letters below them. */
function isLetter(codePoint: number): boolean {
  return joiningTypeOf(codePoint) !== "T";
}

export function withJoiners(text: string, { joinsPrevious, joinsNext }: LetterJoins): string {
  return (joinsPrevious ? joiner : "") + text + (joinsNext ? joiner : "");
}

export function endsWithJoiner(text: string): boolean {
  return text.endsWith(joiner);
}

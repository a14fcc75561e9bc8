// Letters that are written in one stroke have another form beside others. Where a word is
// measured and drawn in parts, because it changes its look, an invisible joiner stands in
// for each letter next door.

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
  const left = codePointsOf(before.slice(-MOST_MARKS)).findLast(isLetter);
  const right = codePointsOf(after.slice(0, MOST_MARKS)).find(isLetter);
  return left !== undefined && right !== undefined && joinsToNext(left) && joinsToPrevious(right);
}

function codePointsOf(text: string): number[] {
  return Array.from(text, (letter) => letter.codePointAt(0)!);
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

// Texts with signs that stand for others: a star for any letters, a question mark for one,
// and a wave before one of them takes that from it. Capitals don't count. Between stars, the
// first fitting place is always good enough, so that no text is read again and again.

import { Failed, stepsOver, wrongValue } from "./values.ts";

/** The letters between stars; undefined stands for any one. */
export type Wildcards = readonly (readonly (string | undefined)[])[];

/** No program takes longer ones: each of their letters may be compared with each of a text. */
const MOST_LETTERS = 255;

export function readWildcards(text: string): Wildcards {
  if (text.length > MOST_LETTERS && /[*?]/.test(text)) throw new Failed(wrongValue);
  const pieces: (string | undefined)[][] = [[]];
  for (const [sign] of text.toLowerCase().matchAll(/~[*?~]|[\s\S]/g)) {
    if (sign === "*") pieces.push([]);
    else pieces.at(-1)!.push(sign === "?" ? undefined : sign.at(-1));
  }
  return pieces;
}

/** Question marks are compared place by place. */
export function stepsOfLikeness(text: string, wildcards: Wildcards): number {
  const longest = wildcards.reduce(
    (most, piece) => (piece.includes(undefined) ? Math.max(most, piece.length) : most),
    1,
  );
  return stepsOver(text.length * longest);
}

export function isLike(text: string, wildcards: Wildcards): boolean {
  const small = text.toLowerCase();
  const [first = [], ...rest] = wildcards;
  if (!fits(small, first, 0)) return false;
  const last = rest.pop();
  if (!last) return small.length === first.length;
  const end = endOfAll(small, rest, first.length);
  const tail = small.length - last.length;
  return end >= 0 && tail >= end && fits(small, last, tail);
}

/** Where a part begins that is like it, or -1. */
export function placeOfLike(text: string, wildcards: Wildcards, from: number): number {
  const small = text.toLowerCase();
  const [first = [], ...rest] = wildcards;
  const start = placeOf(small, first, from);
  return start >= 0 && endOfAll(small, rest, start + first.length) >= 0 ? start : -1;
}

/** The end lies behind the last of the pieces, which follow each other somewhere behind a place. */
function endOfAll(text: string, pieces: Wildcards, from: number): number {
  let end = from;
  for (const piece of pieces) {
    const start = placeOf(text, piece, end);
    if (start < 0) return -1;
    end = start + piece.length;
  }
  return end;
}

function placeOf(text: string, piece: Wildcards[number], from: number): number {
  if (!piece.includes(undefined)) return text.indexOf(piece.join(""), from);
  for (let at = from; at + piece.length <= text.length; at += 1)
    if (fits(text, piece, at)) return at;
  return -1;
}

const fits = (text: string, piece: Wildcards[number], at: number) =>
  at + piece.length <= text.length &&
  piece.every((letter, index) => letter === undefined || letter === text[at + index]);

// Here is decided between which pieces of a group a line may end.

import { isNoBreakPair, lineBreakOpportunities, needsLineBreakAlgorithm } from "../line-breaks.ts";
import { lineBreakClassOf } from "../unicode/character-properties.ts";
import type { Piece } from "./pieces.ts";

const objectCharacter = "\ufffc";
const ZERO_WIDTH_SPACE = 0x200b;
/** Characters that keep their neighbours, whatever script these are of. */
const noBreakCharacters = new Set([0x00a0, 0x202f, 0x2060, 0xfeff]);
const beginsWithLetter = /^\p{L}/u;
const endsWithLetter = /\p{L}\p{M}*$/u;
const hebrew = /^\p{Script=Hebrew}/u;

/** Tells for each position whether a line may end before the piece there. */
export function findBreakOpportunities<Style, Payload>(
  pieces: readonly Piece<Style, Payload>[],
  eastAsianLineBreak: boolean,
): boolean[] {
  const complex = findComplexBreaks(pieces);
  return pieces.map((_, at) => {
    if (at === 0) return false;
    return complex?.has(at) || isOpportunity(pieces, at, eastAsianLineBreak);
  });
}

/** Positions that the line breaking algorithm finds, in text that needs it. */
function findComplexBreaks<Style, Payload>(
  pieces: readonly Piece<Style, Payload>[],
): Set<number> | undefined {
  const texts = pieces.map((piece) => (piece.kind === "text" ? piece.text : objectCharacter));
  const text = texts.join("");
  if (!needsLineBreakAlgorithm(text)) return undefined;
  const offsets = new Set(lineBreakOpportunities(text, { cjk: true }));
  const positions = new Set<number>();
  let offset = 0;
  texts.forEach((own, at) => {
    const isBesideTab = pieces[at]?.kind === "tab" || pieces[at - 1]?.kind === "tab";
    if (offsets.has(offset) && !isBesideTab) positions.add(at);
    offset += own.length;
  });
  return positions;
}

function isOpportunity<Style, Payload>(
  pieces: readonly Piece<Style, Payload>[],
  at: number,
  eastAsianLineBreak: boolean,
): boolean {
  const before = pieces[at - 1]!;
  const after = pieces[at]!;
  if (after.kind === "tab") return true;
  if (before.kind === "tab") return false;
  if (before.kind === "object" || after.kind === "object") return true;
  if (before.isSpace || after.isSpace) return true;

  const last = lastCodePoint(before.text);
  const first = after.text.codePointAt(0);
  if (last === undefined || first === undefined) return false;
  if (last === ZERO_WIDTH_SPACE) return true;
  const isWide = before.isWide || after.isWide;
  if (isWide) {
    const isKept = noBreakCharacters.has(last) || noBreakCharacters.has(first);
    return (!eastAsianLineBreak && !isKept) || !isNoBreakPair(last, first);
  }
  const previous = pieces[at - 2];
  return (
    isHyphen(last) &&
    previous?.kind === "text" &&
    isCompound(previous.text, after.text) &&
    !isNoBreakPair(last, first)
  );
}

/** Whether a hyphen parts two words, as in "well-known". */
function isCompound(before: string, after: string): boolean {
  // Hebrew puts one behind short words that cannot stand alone.
  if (hebrew.test(before) && !hebrew.test(after)) return false;
  return endsWithLetter.test(before) && beginsWithLetter.test(after);
}

function isHyphen(codePoint: number): boolean {
  const own = lineBreakClassOf(codePoint);
  return own === "HY" || own === "HH";
}

function lastCharacter(text: string): string {
  return /.$/su.exec(text)?.[0] ?? "";
}

function lastCodePoint(text: string): number | undefined {
  return lastCharacter(text).codePointAt(0);
}

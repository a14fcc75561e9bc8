// Text that its run shows in capitals. Small capitals are capitals of two sizes: what
// was a small letter is set smaller. The text may grow, as "ß" becomes "SS".

import type { FontFacts, RunFormat } from "@orvane/core/models/word-text";
import { capitalLetters } from "@orvane/core/text/capital-letters";

export type Capitals = Pick<RunFormat, "allCaps" | "smallCaps"> & Pick<FontFacts, "lang">;

export interface CapitalPiece {
  readonly text: string;
  readonly isReduced: boolean;
}

/** Spaces keep the size of the word before them. */
const sizes =
  /\p{Changes_When_Uppercased}[\p{Changes_When_Uppercased}\s]*|\P{Changes_When_Uppercased}+/gu;

export function capitalPieces(text: string, run: Capitals): CapitalPiece[] {
  if (!run.smallCaps) return [{ text: capitalized(text, run), isReduced: false }];
  return (text.match(sizes) ?? []).map((piece) => {
    const upper = capitalLetters(piece, run.lang);
    return { text: upper, isReduced: upper !== piece };
  });
}

export function capitalized(text: string, { allCaps, smallCaps, lang }: Capitals): string {
  return allCaps || smallCaps ? capitalLetters(text, lang) : text;
}

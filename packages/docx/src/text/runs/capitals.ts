// Text that its run shows in capitals. Small capitals are capitals of two sizes: what
// was a small letter is set smaller. The text may grow, as "ß" becomes "SS".

import type { RunFormat } from "@orvane/core/models/word-text";

type Capitals = Pick<RunFormat, "allCaps" | "smallCaps">;

export interface CapitalPiece {
  readonly text: string;
  readonly isReduced: boolean;
}

/** Spaces keep the size of the word before them. */
const sizes =
  /\p{Changes_When_Uppercased}[\p{Changes_When_Uppercased}\s]*|\P{Changes_When_Uppercased}+/gu;

export function capitalPieces(text: string, { allCaps, smallCaps }: Capitals): CapitalPiece[] {
  if (!smallCaps) return [{ text: allCaps ? text.toUpperCase() : text, isReduced: false }];
  return (text.match(sizes) ?? []).map((piece) => {
    const upper = piece.toUpperCase();
    return { text: upper, isReduced: upper !== piece };
  });
}

export function capitalized(text: string, { allCaps, smallCaps }: Capitals): string {
  return allCaps || smallCaps ? text.toUpperCase() : text;
}

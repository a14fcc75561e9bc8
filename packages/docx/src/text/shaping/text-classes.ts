// What kind of text a piece is, as far as its layout asks: East Asian, Arabic, or
// made of characters that take no room of their own.

import { countJoinedConsonants } from "@orvane/core/text/grapheme-clusters";
import { isBreakAnywhereCharacter } from "@orvane/core/text/wide-letters";

/** Blocks whose characters the layout sets as East Asian text, their punctuation included. */
const eastAsianCharPattern =
  /[\u1100-\u11ff\u2e80-\u2fdf\u3000-\u30ff\u3130-\u318f\u3400-\u4dbf\u4e00-\u9fff\ua960-\ua97f\uac00-\ud7ff\uf900-\ufaff\uff00-\uffef]/;

export function hasEastAsianCharacter(text: string): boolean {
  return eastAsianCharPattern.test(text);
}

const hangul = /[\u1100-\u11ff\u3130-\u318f\ua960-\ua97f\uac00-\ud7ff]/;

export function hasHangul(text: string): boolean {
  return hangul.test(text);
}

/** Korean has spaces between its words, and keeps these whole. */
export function isFreeCharacter(codePoint: number): boolean {
  const isCandidate = codePoint >= 0x1100 && isBreakAnywhereCharacter(codePoint);
  return isCandidate && !hangul.test(String.fromCodePoint(codePoint));
}

/** Whether a line may end between any two characters of the text. */
export function breakableEastAsianText(text: string): boolean {
  for (let at = 0; at < text.length; at++) {
    if (text.charCodeAt(at) >= 0x1100 && isFreeCharacter(text.codePointAt(at)!)) return true;
  }
  return false;
}

const arabicOnly = /^[\p{Script=Arabic}\p{Script=Common}\p{Script=Inherited}]+$/u;

/** Arabic letters, with signs of no script of their own at most. */
export function isArabicOnlyText(text: string): boolean {
  // The first Arabic character is U+0600.
  return /[\u0600-\uffff]/.test(text) && /\p{Script=Arabic}/u.test(text) && arabicOnly.test(text);
}

const arabicDigitLanguages: ReadonlySet<string> = new Set(
  "ar ckb fa ks ku pa ps sd ug ur".split(" "),
);

/** Whether digits of a run take their place among Arabic text as Arabic digits do. */
export function digitsAsArabicNumbers(bidiLanguage: string | undefined, rtl: boolean): boolean {
  if (!bidiLanguage) return rtl;
  return rtl && arabicDigitLanguages.has(bidiLanguage.split(/[-_]/, 1)[0]!.toLowerCase());
}

/** Surely no mark: condensed text asks for each of its letters. */
function isPlainLetter(unit: number): boolean {
  if (unit < 0x300) return unit !== 0xad;
  return (unit >= 0x3041 && unit <= 0x3096) || (unit >= 0x30a1 && unit <= 0xa4cf);
}

export interface PitchScalars {
  readonly scalars: number;
  /** Soft hyphens, marks and joined consonants don't count: they share the room of others. */
  readonly pitchBearing: number;
}

const oneLetter: PitchScalars = { scalars: 1, pitchBearing: 1 };

export function countPitchScalars(text: string): PitchScalars {
  if (text.length === 1 && isPlainLetter(text.charCodeAt(0))) return oneLetter;
  if (!/[^\x20-\x7e]/.test(text)) return { scalars: text.length, pitchBearing: text.length };
  let scalars = 0;
  let pitchBearing = 0;
  for (const character of text) {
    scalars += 1;
    if (character !== "\u00ad" && !/\p{M}/u.test(character)) pitchBearing += 1;
  }
  return { scalars, pitchBearing: pitchBearing - countJoinedConsonants(text) };
}

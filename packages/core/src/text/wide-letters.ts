// Whether a letter needs no space beside it for a line to end there. Whoever asks for no more than
// that has no use for the whole line breaking algorithm, which takes a while to load.

import { lineBreakClassOf } from "./unicode/character-properties.ts";

const wideClasses: ReadonlySet<string> = new Set(["ID", "H2", "H3", "JL", "JV", "JT", "EB", "EM"]);

/** Ideographs, kana, Hangul and the full-width signs among them. */
export function isBreakAnywhereCharacter(codePoint: number): boolean {
  if (codePoint < 0x1100) return false;
  if (codePoint >= 0x3000 && codePoint <= 0x30ff) return true;
  if (codePoint >= 0xff01 && codePoint <= 0xffe6) return true;
  return wideClasses.has(lineBreakClassOf(codePoint));
}

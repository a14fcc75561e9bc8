// Text in symbol fonts as ordinary text that shows the same signs. Metafiles store
// it as byte codes, often shifted into the private-use area at U+F000.

import { mapSymbolFontChar, symbolFontKey } from "../../fonts/symbol-font.ts";

const SHIFT = 0xf000;

/** The formula font has no table of its own: these are accents, dots, and two letters. */
const mathExtra = new Map([
  [0x24, "ˆ"],
  [0x25, "˜"],
  [0x26, "˙"],
  [0x29, "ˆ"],
  [0x4b, "…"],
  [0x4c, "⋯"],
  [0x4d, "⋮"],
  [0x4e, "⋰"],
  [0x4f, "⋱"],
  [0x68, "ℏ"],
  [0x6c, "ℓ"],
  // An arrow stands above its letter.
  [0x72, "\u2002\u20d7"],
]);

/** Older formulas set their brackets in a font that calls itself one of letters. */
const fences = new Map([
  ["a", "("],
  ["f", ")"],
  ["z", "∫"],
  // Pieces of tall brackets, whose corners are too small to be missed.
  ...Array.from("LMNOPQ", (piece) => [piece, "│"] as const),
]);

/** Undefined in other fonts. */
export function fenceOf(byte: number, face: string): string | undefined {
  const isFence = face.trim().toLowerCase() === "fences";
  return isFence ? fences.get(String.fromCharCode(byte)) : undefined;
}

/** No other symbol font has the same signs at the same codes. */
export const hasOwnSymbols = (face: string) => face.trim().toLowerCase() === "mt extra";

/** Undefined for fonts and codes that are in no table. */
export function symbolTextOf(code: number, face: string): string | undefined {
  if (hasOwnSymbols(face)) return mathExtra.get(code);
  const key = symbolFontKey(face);
  if (!key) return undefined;
  const character = String.fromCodePoint(SHIFT + code);
  const plain = mapSymbolFontChar(character, key);
  const exact = () =>
    mapSymbolFontChar(character, key, { native: () => false, monochrome: () => true });
  return (plain ?? exact())?.text;
}

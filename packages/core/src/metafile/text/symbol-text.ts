// Text in symbol fonts as ordinary text that shows the same signs. Metafiles store
// it as byte codes, often shifted into the private-use area at U+F000.

import { mapSymbolFontChar, symbolFontKey } from "../../fonts/symbol-font.ts";

const SHIFT = 0xf000;

/** The formula font has no table of its own: these are a hat, dots, and two letters. */
const mathExtra = new Map([
  [0x24, "ˆ"],

  [0x4b, "…"],
  [0x4c, "⋯"],
  [0x4d, "⋮"],
  [0x4e, "⋰"],
  [0x4f, "⋱"],
  [0x68, "ℏ"],
  [0x6c, "ℓ"],
]);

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

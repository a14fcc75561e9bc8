// The letters of symbol fonts as the signs that they show. Whoever reads a form has to tell a
// checked box from an empty one, and an α from an a.

import { hasShiftedSigns, isSymbolFont, mapSymbolFontText } from "@orvane/core/fonts/symbol-font";

const inOrdinaryFonts = { native: () => false, monochrome: () => true };
const shiftedOrNot = /[\uf020-\uf0ff]+|[^\uf020-\uf0ff]+/g;

/** `signFamily` is the font of letters that ordinary fonts lack, where that is another one. */
export function readableSigns(
  text: string,
  family: string | null | undefined,
  signFamily = family,
): string {
  if (!hasShiftedSigns(text) && !isSymbolFont(family ?? "")) return text;
  return text.replace(shiftedOrNot, (part) => {
    const own = hasShiftedSigns(part) ? signFamily : family;
    return own ? mapSymbolFontText(part, own, inOrdinaryFonts).replaceAll("\ufe0e", "") : part;
  });
}

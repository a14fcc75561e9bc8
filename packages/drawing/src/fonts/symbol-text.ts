// Text in symbol fonts. Where the canvas can draw with the font itself, the text stays;
// elsewhere its characters become ordinary ones that show the same signs.

import { mapSymbolFontRuns, type SymbolRun } from "@orvane/core/fonts/symbol-font";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { authoredFamilyOf } from "./face-routing.ts";
import { runFontString } from "./font-string.ts";

/** `font` is the font text of the family, in any size. */
export function segmentSymbolText(
  text: string,
  family: string,
  bold: boolean,
  italic: boolean,
  context: SlidePaintContext,
  font: string,
): SymbolRun[] {
  const authoredFamily = authoredFamilyOf(family, context);
  const { symbolFaces } = context;
  if (!symbolFaces) return mapSymbolFontRuns(text, authoredFamily);
  return symbolFaces.segments(text, authoredFamily, font, (piece) =>
    runFontString(bold, italic, 32, "sans-serif", context, { text: piece }),
  );
}

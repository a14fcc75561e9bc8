// How the font of a cell is named to those who paint. What cells say is also read where there are
// no fonts at all.

import { familyStack } from "@orvane/core/fonts/family-stack";
import { drawnWeight } from "@orvane/core/fonts/family-weight";
import type { CellFont } from "@orvane/core/models/workbook";

/** Raised and lowered letters have this share of the others' size. */
const SMALL_LETTERS = 0.65;

/** The size is in CSS pixels: a point is 4/3 of one. */
export function cellFont(font: CellFont): string {
  const { name, size, bold, italic, vertAlign = "baseline", cjkLanguage } = font;
  const style = `${italic ? "italic " : ""}${drawnWeight(name, bold)} `;
  const share = vertAlign === "baseline" ? 1 : SMALL_LETTERS;
  return `${style}${(size * share * 4) / 3}px ${familyStack(name, cjkLanguage)}`;
}

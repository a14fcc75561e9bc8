// Here the font names of a deck become families that a canvas knows.

import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import type { SlidePaintContext } from "../slide-paint-context.ts";

export type ThemeFonts = Pick<
  SlidePaintContext,
  "themeMajorFont" | "themeMinorFont" | "embeddedFontAliases"
>;

const themeHeadingFonts: ReadonlySet<string> = new Set(["+mj-lt", "+mj-ea", "+mj-cs"]);

/** Names with a leading "+" stand for the theme's fonts; of a list the first name counts. */
export function resolveFontFamily(name: string | undefined, context: ThemeFonts): string {
  const { themeMajorFont, themeMinorFont, embeddedFontAliases } = context;
  const withAlias = (family = "sans-serif") =>
    embeddedFontAliases?.get(normalizeFamilyKey(family)) ?? family;
  if (!name) return withAlias(themeMinorFont);
  if (name.startsWith("+")) {
    return withAlias(themeHeadingFonts.has(name) ? themeMajorFont : themeMinorFont);
  }
  const first = name.split(",", 1)[0]!.trim();
  return first === "" ? (themeMinorFont ?? "sans-serif") : withAlias(first);
}

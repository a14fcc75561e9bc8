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

const namedWeights: readonly (readonly [RegExp, number])[] = [
  [/\bthin\b/, 100],
  [/\b(?:extra|ultra)[ -]?light\b/, 200],
  [/\blight\b/, 300],
  [/\b(?:black|heavy)\b/, 900],
  [/\b(?:extra|ultra)[ -]?bold\b/, 800],
  [/\b(?:semi|demi)[ -]?bold\b/, 600],
  [/\bbold\b/, 700],
  [/\bmedium\b/, 500],
  [/\b(?:normal|regular)\b/, 400],
];

/** The weight that a family carries in its name. */
export function fontWeightFromName(family: string): number | undefined {
  const name = family.toLowerCase();
  return namedWeights.find(([words]) => words.test(name))?.[1];
}

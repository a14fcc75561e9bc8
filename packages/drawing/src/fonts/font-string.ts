// The font texts that slides are measured and drawn with: style, weight, size, and a list
// of families that ends in a generic one. What stands in the list depends on the text,
// since East Asian characters need faces of the right country.

import { type CjkLanguage, cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import {
  eastAsianFamilies,
  fallbackFamilies,
  familyList,
  genericFamilyOf,
  signFamilyList,
} from "@orvane/core/fonts/family-stack";
import { fontWeightFromName, standInWeight } from "@orvane/core/fonts/family-weight";
import { standInFamilies } from "@orvane/core/fonts/stand-in-fonts";
import { hasEastAsianText } from "@orvane/core/text/script-slots";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { genericFamilies, routeSlideFace } from "./face-routing.ts";
import { isArabicFamily, substituteFamilyFor } from "./fallback-faces.ts";
import { resolveFontFamily } from "./font-family.ts";

export interface FontStringOptions {
  /** Decides about the fallbacks. */
  readonly text?: string | undefined;
  /** Whether a font of the office applications may be drawn with the face that stands in. */
  readonly officeRoutes?: boolean | undefined;
  /** Tried right after the family itself. */
  readonly extraFamilies?: readonly string[] | undefined;
  /** The language of East Asian text, where its author names it. */
  readonly language?: CjkLanguage | undefined;
}

export function runFontString(
  bold: boolean,
  italic: boolean,
  sizePx: number,
  family: string | undefined,
  context: SlidePaintContext,
  { text = "", officeRoutes = true, extraFamilies = [], language }: FontStringOptions = {},
): string {
  const resolved = resolveFontFamily(family, context);
  const { authoredFamily, officeRoute, embedded } = routeSlideFace(resolved, bold, italic, context);
  const drawn = (officeRoutes && officeRoute?.family) || resolved;
  const weight = bold
    ? "bold"
    : (fontWeightFromName(authoredFamily) ??
      (embedded ? undefined : standInWeight(authoredFamily)));
  const families = genericFamilies.has(drawn)
    ? genericFamilyList(drawn, language ?? deckLanguage(text, context))
    : namedFamilyList(drawn, authoredFamily, extraFamilies, text, language, context);
  const rewritten = context.fontSources?.rewriteFamilies?.(families) ?? families;
  return `${italic ? "italic " : ""}${weight ? `${weight} ` : ""}${sizePx}px ${rewritten}`;
}

/** What the deck's fonts tell about the language of its East Asian text. */
function deckLanguage(text: string, context: SlidePaintContext): CjkLanguage | undefined {
  if (!hasEastAsianText(text)) return undefined;
  const { cjkFallback, themeMajorFont, themeMinorFont } = context;
  return cjkFallback ?? cjkLanguageOfFamily(themeMajorFont) ?? cjkLanguageOfFamily(themeMinorFont);
}

function genericFamilyList(generic: string, language: CjkLanguage | undefined): string {
  if (!language) return signFamilyList(generic);
  return familyList(
    fallbackFamilies(generic, eastAsianFamilies(language, generic), false),
    generic,
  );
}

function namedFamilyList(
  family: string,
  authoredFamily: string,
  extraFamilies: readonly string[],
  text: string,
  ownLanguage: CjkLanguage | undefined,
  context: SlidePaintContext,
): string {
  const generic = genericFamilyOf(authoredFamily);
  const substitute = substituteFamilyFor(authoredFamily, text, context.fontSources?.substitutions);
  const language = ownLanguage ?? cjkLanguageOfFamily(authoredFamily);
  const eastAsian = eastAsianFamilies(language ?? deckLanguage(text, context), generic);
  const anyEastAsian = hasEastAsianText(text) ? allEastAsianFamilies(generic) : [];
  const standIns = substitute ? [substitute] : standInFamilies(authoredFamily);
  const others =
    anyEastAsian.length > 0 && isArabicFamily(authoredFamily)
      ? [...anyEastAsian, ...eastAsian]
      : [...fallbackFamilies(generic, eastAsian, language !== undefined), ...anyEastAsian];
  return familyList([family, ...extraFamilies, ...standIns, ...others], generic);
}

/** Nothing tells the language of the text. */
function allEastAsianFamilies(generic: string): readonly string[] {
  return (["jp", "kr", "sc", "tc"] as const).flatMap((region) =>
    eastAsianFamilies(region, generic),
  );
}

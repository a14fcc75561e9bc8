// The font texts that slides are measured and drawn with: style, weight, size, and a list
// of families that ends in a generic one. What stands in the list depends on the text,
// since East Asian characters need faces of the right country.

import { type CjkLanguage, cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import { cssFamilyList } from "@orvane/core/fonts/css-family";
import {
  type FallbackKind,
  latinSansFallbacks,
  latinSerifFallbacks,
  regionFallbackFamilies,
} from "@orvane/core/fonts/fallback-families";
import { classifyFamily } from "@orvane/core/fonts/family-class";
import { standInFamilies, symbolFamily } from "@orvane/core/fonts/stand-in-fonts";
import { hasEastAsianText } from "@orvane/core/text/script-slots";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { genericFamilies, routeSlideFace } from "./face-routing.ts";
import { isArabicFamily, substituteFamilyFor } from "./fallback-faces.ts";
import { fontWeightFromName, resolveFontFamily } from "./font-family.ts";

export interface FontStringOptions {
  /** Decides about the fallbacks. */
  readonly text?: string | undefined;
  /** Whether a font of the office applications may be drawn with the face that stands in. */
  readonly officeRoutes?: boolean | undefined;
  /** Tried right after the family itself. */
  readonly extraFamilies?: readonly string[] | undefined;
  /** Of East Asian text, where its author names it. */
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
  const { authoredFamily, officeRoute } = routeSlideFace(resolved, bold, italic, context);
  const drawn = (officeRoutes && officeRoute?.family) || resolved;
  const weight = bold ? "bold" : fontWeightFromName(authoredFamily);
  const families = genericFamilies.has(drawn)
    ? genericFamilyList(drawn, language ?? deckLanguage(text, context))
    : namedFamilyList(drawn, authoredFamily, extraFamilies, text, language, context);
  const rewritten = context.fontSources?.rewriteFamilies?.(families) ?? families;
  return `${italic ? "italic " : ""}${weight ? `${weight} ` : ""}${sizePx}px ${rewritten}`;
}

const monospaceFallbacks: readonly string[] = ["Courier New", "Liberation Mono"];

function latinFallbacks(generic: string): readonly string[] {
  if (generic === "monospace") return monospaceFallbacks;
  return generic === "serif" ? latinSerifFallbacks : latinSansFallbacks;
}

function genericFamilyFor(family: string): "monospace" | "serif" | "sans-serif" {
  const kind = classifyFamily(family);
  if (kind === "mono") return "monospace";
  return kind === "serif" ? "serif" : "sans-serif";
}

/** What the deck's fonts tell about the language of its East Asian text. */
function deckLanguage(text: string, context: SlidePaintContext): CjkLanguage | undefined {
  if (!hasEastAsianText(text)) return undefined;
  const { cjkFallback, themeMajorFont, themeMinorFont } = context;
  return cjkFallback ?? cjkLanguageOfFamily(themeMajorFont) ?? cjkLanguageOfFamily(themeMinorFont);
}

function genericFamilyList(generic: string, language: CjkLanguage | undefined): string {
  // Symbols become ordinary text, which few machines can draw themselves.
  if (!language) return `${generic}, ${cssFamilyList([symbolFamily])}`;
  const kind = generic === "serif" ? "serif" : "sans";
  const names = [...latinFallbacks(generic), ...regionFallbackFamilies(language, kind)];
  return `${cssFamilyList(names)}, ${generic}`;
}

function namedFamilyList(
  family: string,
  authoredFamily: string,
  extraFamilies: readonly string[],
  text: string,
  ownLanguage: CjkLanguage | undefined,
  context: SlidePaintContext,
): string {
  const generic = genericFamilyFor(authoredFamily);
  const kind = generic === "serif" ? "serif" : "sans";
  const substitute = substituteFamilyFor(authoredFamily, text, context.fontSources?.substitutions);
  const language = ownLanguage ?? cjkLanguageOfFamily(authoredFamily);
  const eastAsian = eastAsianFamilies(language ?? deckLanguage(text, context), kind);
  const anyEastAsian = hasEastAsianText(text) ? allEastAsianFamilies(kind) : [];
  const latin = latinFallbacks(generic);
  const standIns = substitute ? [substitute] : standInFamilies(authoredFamily);
  const names = [family, ...extraFamilies, ...standIns];
  if (anyEastAsian.length > 0 && isArabicFamily(authoredFamily)) {
    names.push(...anyEastAsian, ...eastAsian);
  } else if (language) {
    names.push(...eastAsian, ...latin, ...anyEastAsian);
  } else {
    names.push(...latin, ...eastAsian, ...anyEastAsian);
  }
  return `${cssFamilyList([...names, symbolFamily])}, ${generic}`;
}

function eastAsianFamilies(
  language: CjkLanguage | undefined,
  kind: FallbackKind,
): readonly string[] {
  return language ? regionFallbackFamilies(language, kind) : [];
}

/** Where nothing tells the language. */
function allEastAsianFamilies(kind: FallbackKind): readonly string[] {
  return (["jp", "kr", "sc", "tc"] as const).flatMap((region) =>
    regionFallbackFamilies(region, kind),
  );
}

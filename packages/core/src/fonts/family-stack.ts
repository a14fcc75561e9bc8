// The CSS family list for a text in a family: the family itself, what stands in for it on
// machines that lack it, a font with signs that few others have, and a generic one of its
// kind. Documents, slides, sheets, charts and metafiles put their lists together here, so
// that a missing font looks the same in all of them.

import { type CjkLanguage, cjkLanguageOfFamily } from "./cjk-language.ts";
import { cssFamilyList } from "./css-family.ts";
import {
  latinSansFallbacks,
  latinSerifFallbacks,
  overlookedFamilies,
  regionFallbackFamilies,
} from "./fallback-families.ts";
import { classifyFamily } from "./family-class.ts";
import { standInFamilies, symbolFamily } from "./stand-in-fonts.ts";

export type GenericFamily = "monospace" | "serif" | "sans-serif";

const generics = { mono: "monospace", serif: "serif", sans: "sans-serif" } as const;

const latinFallbacks: Readonly<Record<string, readonly string[]>> = {
  monospace: ["Courier New", "Liberation Mono"],
  serif: latinSerifFallbacks,
  "sans-serif": latinSansFallbacks,
} satisfies Record<GenericFamily, readonly string[]>;

/** The kind of letters that the family's name promises. */
export function genericFamilyOf(family: string): GenericFamily {
  return generics[classifyFamily(family)];
}

/**
 * A list of families as CSS, tried in this order. Only what browsers overlook stands behind the
 * generic one: it has digits, too.
 */
export function familyList(families: Iterable<string>, generic: string): string {
  const named = cssFamilyList([...families, symbolFamily]);
  return `${named}, ${generic}, ${cssFamilyList(overlookedFamilies)}`;
}

/** Symbols become ordinary text, which the generic font may have; few others have the rest. */
export function signFamilyList(generic: string): string {
  return `${generic}, ${cssFamilyList([symbolFamily, ...overlookedFamilies])}`;
}

/**
 * What stands in for a family of this kind. Fonts for East Asian text have Latin letters,
 * too: they go first only where the missing family was one of them.
 */
export function fallbackFamilies(
  generic: string,
  eastAsian: readonly string[],
  isEastAsianFamily: boolean,
): readonly string[] {
  const latin = latinFallbacks[generic] ?? [];
  return isEastAsianFamily ? [...eastAsian, ...latin] : [...latin, ...eastAsian];
}

/** The fonts of a country that come closest to a generic one. */
export function eastAsianFamilies(
  language: CjkLanguage | undefined,
  generic: string,
): readonly string[] {
  return language ? regionFallbackFamilies(language, generic === "serif" ? "serif" : "sans") : [];
}

/** What may be drawn in place of a missing family, where the text is Latin. */
export function latinFamiliesFor(family: string): readonly string[] {
  return [...standInFamilies(family), ...(latinFallbacks[genericFamilyOf(family)] ?? [])];
}

/** `language`: of East Asian text, where the family's name does not tell. */
export function familyStack(family: string, language?: CjkLanguage): string {
  const generic = genericFamilyOf(family);
  const own = cjkLanguageOfFamily(family);
  const eastAsian = eastAsianFamilies(own ?? language, generic);
  const fallbacks = fallbackFamilies(generic, eastAsian, own !== undefined);
  return familyList([family, ...standInFamilies(family), ...fallbacks], generic);
}

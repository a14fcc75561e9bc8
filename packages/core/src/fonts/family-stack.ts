// The CSS family list for a text in a family: the family itself, what stands in for it on
// machines that lack it, and a generic one of its kind.

import { type CjkLanguage, cjkLanguageOfFamily } from "./cjk-language.ts";
import { cssFamilyList } from "./css-family.ts";
import {
  latinSansFallbacks,
  latinSerifFallbacks,
  regionFallbackFamilies,
} from "./fallback-families.ts";
import { classifyFamily, type FamilyClass } from "./family-class.ts";
import { standInFamilies, symbolFamily } from "./stand-in-fonts.ts";

const fallbacks: Readonly<Record<FamilyClass, readonly string[]>> = {
  mono: ["Courier New", "Liberation Mono"],
  serif: latinSerifFallbacks,
  sans: latinSansFallbacks,
};

const generics = { mono: "monospace", serif: "serif", sans: "sans-serif" } as const;

/** `language`: of East Asian text, where the family's name does not tell. */
export function familyStack(family: string, language?: CjkLanguage): string {
  const kind = classifyFamily(family);
  const region = cjkLanguageOfFamily(family) ?? language;
  const families = [
    family,
    ...standInFamilies(family),
    ...fallbacks[kind],
    ...(region ? regionFallbackFamilies(region, kind === "serif" ? "serif" : "sans") : []),
    symbolFamily,
  ];
  return `${cssFamilyList(families)}, ${generics[kind]}`;
}

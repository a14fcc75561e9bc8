// The CSS family list for a text in a family: the family itself, what stands in for it on
// machines that lack it, and a generic one of its kind.

import { cssFamilyList } from "./css-family.ts";
import { latinSansFallbacks, latinSerifFallbacks } from "./fallback-families.ts";
import { classifyFamily, type FamilyClass } from "./family-class.ts";
import { standInFamilies, symbolFamily } from "./stand-in-fonts.ts";

const fallbacks: Readonly<Record<FamilyClass, readonly string[]>> = {
  mono: ["Courier New", "Liberation Mono"],
  serif: latinSerifFallbacks,
  sans: latinSansFallbacks,
};

const generics = { mono: "monospace", serif: "serif", sans: "sans-serif" } as const;

export function familyStack(family: string): string {
  const kind = classifyFamily(family);
  const families = [family, ...standInFamilies(family), ...fallbacks[kind], symbolFamily];
  return `${cssFamilyList(families)}, ${generics[kind]}`;
}

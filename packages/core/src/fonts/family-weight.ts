// How heavy the letters of a family are, as far as its name tells.

import { getOrMake } from "../get-or-make.ts";
import { normalizeFamilyKey } from "./family-key.ts";
import { isFamilyInstalled } from "./installed-family.ts";

const namedWeights: readonly (readonly [RegExp, number])[] = [
  [/\bthin\b/, 100],
  [/\b(?:extra|ultra)[ -]?light\b/, 200],
  [/\blight\b/, 300],
  [/\b(?:black|heavy)\b/, 900],
  [/\b(?:extra|ultra)[ -]?bold\b/, 800],
  [/\b(?:semi|demi)[ -]?bold\b|\bdemi\b/, 600],
  [/(?:\b|condensed)bold(?=cond|italic|oblique|mt|\b)/, 700],
  [/\bmedium\b/, 500],
  [/\b(?:normal|regular)\b/, 400],
];

/** Asked for each run of a text. */
const weights = new Map<string, number | undefined>();

/** The weight that a family carries in its name. */
export function fontWeightFromName(family: string): number | undefined {
  if (!weights.has(family)) {
    const name = family.toLowerCase();
    weights.set(family, namedWeights.find(([words]) => words.test(name))?.[1]);
  }
  return weights.get(family);
}

const SEMIBOLD = 600;
/** Their only faces are heavy, but count as usual ones. */
const heavyFamilies: ReadonlySet<string> = new Set([
  "bauhaus 93",
  "bernard mt condensed",
  "broadway",
  "elephant",
  "haettenschweiler",
  "impact",
  "showcard gothic",
  "stencil",
  "wide latin",
]);
/** Japanese families end in signs of their weight, Chinese ones have it in their name. */
const heavyNames = /^hg.*(?:ub|eb|e|ﾎﾟｯﾌﾟ体|ポップ体)$|[大粗]黑|[特超]粗|琥珀/i;

const heavy = new Map<string, boolean>();

function isHeavyFamily(family: string): boolean {
  const test = () => heavyFamilies.has(normalizeFamilyKey(family)) || heavyNames.test(family);
  return getOrMake(heavy, family, test);
}

/**
 * What stands in for a missing family of heavy letters has to be as heavy. Undefined for all
 * other families.
 */
export function standInWeight(family: string): number | undefined {
  const named = isHeavyFamily(family) ? 700 : fontWeightFromName(family);
  return named && named >= SEMIBOLD && !isFamilyInstalled(family) ? named : undefined;
}

export function drawnWeight(family: string, isBold: boolean): number {
  return Math.max(isBold ? 700 : 400, standInWeight(family) ?? 0);
}

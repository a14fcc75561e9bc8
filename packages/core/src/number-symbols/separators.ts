// How a language writes the decimal point and groups of digits.

import { getOrMake } from "../get-or-make.ts";
import { usualRegions } from "./usual-regions.ts";

export interface Separators {
  readonly decimal: string;
  readonly group: string;
}

/** Every language that writes numbers this way yields this very record. */
export const defaultSeparators: Separators = Object.freeze({ decimal: ".", group: "," });

const CACHE_LIMIT = 64;
const cache = new Map<string, Separators>();

export function numberSeparators(locale: string): Separators {
  return getOrMake(cache, locale, () => probe(locale), CACHE_LIMIT);
}

function probe(locale: string): Separators {
  try {
    const { decimal, group } = usualRegions.get(locale) ?? askPlatform(locale);
    if (!decimal || !group || decimal === group) return defaultSeparators;
    return decimal === "." && group === "," ? defaultSeparators : Object.freeze({ decimal, group });
  } catch {
    // A malformed tag names no language.
    return defaultSeparators;
  }
}

function askPlatform(locale: string): Separators {
  const format = new Intl.NumberFormat([locale, "en-US"], {
    numberingSystem: "latn",
    useGrouping: true,
  });
  const parts = format.formatToParts(1_234_567.5);
  const signOf = (wanted: string) => parts.find(({ type }) => type === wanted)?.value ?? "";
  return { decimal: signOf("decimal"), group: signOf("group") };
}

/** What the separators add to the characters that are always there. */
export function separatorPaintTexts(separators: Separators): string[] {
  return separators === defaultSeparators ? [] : [separators.decimal + separators.group];
}

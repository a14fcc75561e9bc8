// A chart may carry a language beside each section of a format code: a tag, or
// only its ending ("-CH"), which the language of the reader completes.

import { resolveRegionalFormat } from "../regional-format.ts";
import { numberSeparators, type Separators } from "./separators.ts";

let lastLocale: string | undefined;
let lastLanguage = "en";

function languageOf(locale: string): string {
  if (locale !== lastLocale) {
    lastLocale = locale;
    try {
      lastLanguage = new Intl.Locale(locale).language;
    } catch {
      lastLanguage = "en";
    }
  }
  return lastLanguage;
}

export function resolveSectionLocale(sectionLocale: string | undefined, locale: string): string {
  if (!sectionLocale) return locale;
  return sectionLocale.startsWith("-") ? languageOf(locale) + sectionLocale : sectionLocale;
}

export function sectionNumberSeparators(
  sectionLocale: string | undefined,
  locale = resolveRegionalFormat(),
): Separators {
  return numberSeparators(resolveSectionLocale(sectionLocale, locale));
}

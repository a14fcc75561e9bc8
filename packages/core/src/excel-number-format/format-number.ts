// A value and a format code in, the text to paint out. Nothing here throws: a
// code that makes no sense still gives some text, and "#" stands for a value
// that no section takes.

import {
  resolveSectionLocale,
  sectionNumberSeparators,
} from "../number-symbols/section-locales.ts";
import { numberSeparators } from "../number-symbols/separators.ts";
import { resolveRegionalFormat } from "../regional-format.ts";
import { compileFormat } from "./compiled-format.ts";
import { formatDate } from "./date-section.ts";
import { formatDivisors } from "./format-divisors.ts";
import { type FormattedText, joinFormattedText, plainText } from "./formatted-text.ts";
import { generalText, isGeneralCode } from "./general-section.ts";
import { formatNumberSection } from "./number-section.ts";
import { pickFormatSection } from "./section-choice.ts";

type Divisors = readonly (number | null | undefined)[];

/** What a chart keeps beside a code, one entry a section. */
export type FormatSideData =
  Divisors | { readonly divisors?: Divisors | undefined; readonly locales: readonly string[] };

interface SectionFacts {
  readonly divisors: Divisors;
  readonly locales: readonly string[];
}

const noFacts: SectionFacts = { divisors: [], locales: [] };

function factsOf(sideData: FormatSideData | undefined): SectionFacts {
  if (!sideData) return noFacts;
  if ("locales" in sideData)
    return { divisors: sideData.divisors ?? [], locales: sideData.locales };
  return { divisors: sideData, locales: [] };
}

function divisorAt({ divisors }: SectionFacts, index: number): number {
  const divisor = divisors[index];
  return typeof divisor === "number" && Number.isFinite(divisor) && divisor > 0 ? divisor : 1;
}

export function formatNumberWithCode(
  value: number,
  code: string | undefined,
  date1904 = false,
  sideData?: FormatSideData,
  locale = resolveRegionalFormat(),
): FormattedText {
  const facts = factsOf(sideData);
  if (code === undefined || isGeneralCode(code)) {
    const { decimal } = sectionNumberSeparators(facts.locales[0], locale);
    return plainText(generalText(value / divisorAt(facts, 0), decimal));
  }
  const choice = pickFormatSection(value, code);
  if (choice === null) return plainText(generalText(value, numberSeparators(locale).decimal));
  if (choice === "none") return plainText("#");

  const program = compileFormat(code).candidates[choice.index]?.program;
  if (!program || program.kind === "empty") return plainText("");
  const sectionLocale = facts.locales[choice.index];
  const divided = value / divisorAt(facts, choice.index);
  const shown = choice.useMagnitude ? Math.abs(divided) : divided;

  if (program.kind === "date") {
    return plainText(formatDate(shown, program.date, date1904, locale, sectionLocale));
  }
  const separators = numberSeparators(resolveSectionLocale(sectionLocale, locale));
  if (program.kind === "general") {
    const { prefix, suffix, percent } = program.general;
    const scaled = percent ? shown * 100 : shown;
    const sign = scaled < 0 ? "-" : "";
    return plainText(sign + prefix + generalText(Math.abs(scaled), separators.decimal) + suffix);
  }
  if (!Number.isFinite(shown)) return plainText("#");
  const digits = formatNumberSection(Math.abs(shown), program.number, separators);
  return shown < 0 ? joinFormattedText(["-", digits]) : digits;
}

export function formatNumberText(...args: Parameters<typeof formatNumberWithCode>): string {
  return formatNumberWithCode(...args).text;
}

export function formatGeneralNumber(value: number, locale = resolveRegionalFormat()): string {
  return generalText(value, numberSeparators(locale).decimal);
}

const decimalNumber =
  /^(?:[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?|0x[\da-f]+|0o[0-7]+|0b[01]+)$/i;

function readNumber(text: string): number | undefined {
  const trimmed = text.trim();
  const value = decimalNumber.test(trimmed) ? Number(trimmed) : Number.NaN;
  return Number.isFinite(value) ? value : undefined;
}

/** For values that arrive as text, such as the categories of a chart. */
export function formatTextValueWithCode(
  text: string,
  code: string | undefined,
  date1904 = false,
  sideData?: FormatSideData,
  numeric = false,
  locale = resolveRegionalFormat(),
): FormattedText {
  if (!code) {
    const sectionLocale = factsOf(sideData).locales[0];
    return plainText(
      localizeNumericText(text, numeric, resolveSectionLocale(sectionLocale, locale)),
    );
  }
  const value = readNumber(text);
  return value === undefined
    ? plainText(text)
    : formatNumberWithCode(value, code, date1904, sideData, locale);
}

export function formatTextValue(...args: Parameters<typeof formatTextValueWithCode>): string {
  return formatTextValueWithCode(...args).text;
}

/** A numeric text with the decimal sign of the language. */
export function localizeNumericText(
  text: string,
  numeric: boolean,
  locale = resolveRegionalFormat(),
): string {
  if (!numeric || readNumber(text) === undefined) return text;
  return text.replace(".", numberSeparators(locale).decimal);
}

/**
 * What stands beside the code that a record keeps under `prefix` + "Code". Divisors that
 * the record leaves out are read from the code.
 */
export function formatSideData(record: object, prefix = "format"): FormatSideData | undefined {
  const fields = record as Readonly<Record<string, unknown>>;
  const code = fields[`${prefix}Code`];
  const listed = fields[`${prefix}Divisors`];
  const locales = fields[`__${prefix}Locales`];
  const divisors = Array.isArray(listed)
    ? (listed as Divisors)
    : typeof code === "string"
      ? formatDivisors(code)
      : undefined;
  return Array.isArray(locales) && locales.length > 0 ? { divisors, locales } : divisors;
}

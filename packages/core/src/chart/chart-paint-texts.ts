// Every text that a chart can paint, so that fonts are fetched for just those
// characters. Order and repetition mean nothing.

import { builtinDatePaintTexts } from "../excel-number-format/built-in-dates.ts";
import {
  dateSectionPaintTexts,
  systemDatePaintTexts,
} from "../excel-number-format/date-paint-texts.ts";
import { isDateTimeSection } from "../excel-number-format/date-time-section.ts";
import { numeralPaintTexts } from "../excel-number-format/section-numerals.ts";
import { splitFormatSections } from "../excel-number-format/sections.ts";
import { numberSeparators, separatorPaintTexts } from "../number-symbols/separators.ts";
import { resolveRegionalFormat } from "../regional-format.ts";

/**
 * 95 characters starting at 0x20 end at 0x7E, so this runs from the space to the tilde.
 */
const printableAscii = Array.from({ length: 95 }, (_, at) => String.fromCharCode(0x20 + at)).join(
  "",
);
const fixedCharacters = `${printableAscii}…≤≥−²³⁴⁵⁶�`;

/**
 * Anchored at both ends and blind to case: `titleFontFace` matches, while a key with anything
 * after `fontFace` does not.
 */
const fontFaceKey = /^(?:[a-z]*fontFace|themeMajorFontLatin|themeMinorFontLatin)$/i;

/**
 * Walks everything reachable from the chart with a stack of its own, so nesting cannot exhaust the
 * call stack. Strings are gathered whatever member holds them, so a new text member needs no
 * change here.
 */
export function collectChartPaintTexts(chart: unknown, locale = resolveRegionalFormat()): string[] {
  const texts = [fixedCharacters];
  const visited = new Set<object>();
  // Entries of an array have only indexes for keys, so an array found under a key with "format" in
  // it is remembered here, and its strings then count as format codes.
  const formatLists = new Set<object>();
  const expanded = new Set<string>();
  const builtinIds = new Set<number>();
  const waiting: unknown[] = [chart];

  // A code shared by many series is expanded once. Numerals are added for every section, dates
  // only for sections that show them.
  const addFormat = (code: string) => {
    if (expanded.has(code)) return;
    expanded.add(code);
    for (const section of splitFormatSections(code)) {
      texts.push(...numeralPaintTexts(section));
      if (!isDateTimeSection(section)) continue;
      texts.push(...dateSectionPaintTexts(section, locale));
      texts.push(...systemDatePaintTexts(section, locale));
    }
  };

  while (waiting.length > 0) {
    const value = waiting.pop();
    // `visited` ends cycles and spares shared objects a second walk. Typed arrays are passed over,
    // as `Object.entries` would list each of their elements.
    if (
      typeof value !== "object" ||
      value === null ||
      visited.has(value) ||
      ArrayBuffer.isView(value)
    )
      continue;
    visited.add(value);
    const isList = Array.isArray(value);
    const record = value as Readonly<Record<string, unknown>>;
    if (typeof record.catFormatBuiltinId === "number") builtinIds.add(record.catFormatBuiltinId);
    for (const [key, member] of Object.entries(record)) {
      const isFormat = isList ? formatLists.has(value) : /format/i.test(key);
      if (typeof member === "string") {
        // The name of a typeface chooses a font and is not itself painted.
        if (!isList && fontFaceKey.test(key)) continue;
        texts.push(member);
        // The code was also added as plain text above, which covers characters that it holds
        // literally.
        if (isFormat) addFormat(member);
      } else if (typeof member === "object" && member !== null) {
        if (isFormat && Array.isArray(member)) formatLists.add(member);
        waiting.push(member);
      }
    }
  }

  texts.push(...separatorPaintTexts(numberSeparators(locale)));
  for (const id of builtinIds) texts.push(...builtinDatePaintTexts(id, locale));
  return texts;
}

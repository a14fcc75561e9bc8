// Every text that a chart can paint, so that fonts are fetched for just those
// characters; "all" where the set has no bound. Order and repetition mean nothing.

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

const printableAscii = Array.from({ length: 95 }, (_, at) => String.fromCharCode(0x20 + at)).join(
  "",
);
const fixedCharacters = `${printableAscii}…≤≥−²³⁴⁵⁶�`;

const imageTypes = new Set(
  "png jpeg jpg gif bmp webp tiff svg+xml wmf emf".split(" ").map((type) => `image/${type}`),
);

export function isKnownChartImage(path: string | undefined, mimeType: string | undefined): boolean {
  return (
    /\.(?:wmf|emf|wmz|emz)$/i.test(path ?? "") || imageTypes.has((mimeType ?? "").toLowerCase())
  );
}

const fontFaceKey = /^(?:[a-z]*fontFace|themeMajorFontLatin|themeMinorFontLatin)$/i;

export function collectChartPaintTexts(
  chart: unknown,
  locale = resolveRegionalFormat(),
): string[] | "all" {
  const texts = [fixedCharacters];
  const visited = new Set<object>();
  const formatLists = new Set<object>();
  const expanded = new Set<string>();
  const builtinIds = new Set<number>();
  const waiting: unknown[] = [chart];

  /** False when the code can print more than can be listed. */
  const addFormat = (code: string): boolean => {
    if (expanded.has(code)) return true;
    expanded.add(code);
    for (const section of splitFormatSections(code)) {
      texts.push(...numeralPaintTexts(section));
      if (!isDateTimeSection(section)) continue;
      texts.push(...dateSectionPaintTexts(section, locale));
      const system = systemDatePaintTexts(section, locale);
      if (system && !system.complete) return false;
      texts.push(...(system?.texts ?? []));
    }
    return true;
  };

  while (waiting.length > 0) {
    const value = waiting.pop();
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
    if (!isList) {
      if (record.chartType === "regionMap") return "all";
      const { imagePath, mimeType, catFormatBuiltinId: id } = record;
      const type = typeof mimeType === "string" ? mimeType : undefined;
      if (typeof imagePath === "string" && !isKnownChartImage(imagePath, type)) return "all";
      if (id === 14 || id === 22) builtinIds.add(id);
    }
    for (const [key, member] of Object.entries(record)) {
      const isFormat = isList ? formatLists.has(value) : /format/i.test(key);
      if (typeof member === "string") {
        if (!isList && fontFaceKey.test(key)) continue;
        texts.push(member);
        if (isFormat && !addFormat(member)) return "all";
      } else if (typeof member === "object" && member !== null) {
        if (isFormat && Array.isArray(member)) formatLists.add(member);
        waiting.push(member);
      }
    }
  }

  texts.push(...separatorPaintTexts(numberSeparators(locale)));
  for (const id of builtinIds) {
    const dates = builtinDatePaintTexts(id, locale);
    if (dates && !dates.complete) return "all";
    texts.push(...(dates?.texts ?? []));
  }
  return texts;
}

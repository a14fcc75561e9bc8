// Every character that a date section can print, for choosing the parts of a
// font that a document needs. Samples count as complete only where the platform
// writes Gregorian dates with the digits 0 to 9.

import { resolveRegionalFormat } from "../regional-format.ts";
import { dateNamesFor, systemDateFormatter } from "./date-names.ts";
import { japaneseEras, japaneseQuarters, japaneseWeekdays } from "./japanese-eras.ts";
import { localeTagInfo } from "./locale-tags.ts";

export interface PaintTextSet {
  readonly texts: readonly string[];
  /** False: samples that may miss some output. */
  readonly complete: boolean;
}

export const DIGITS = "0123456789";

export function dateSectionPaintTexts(section: string, locale = resolveRegionalFormat()): string[] {
  const texts: string[] = [];
  const lower = section.toLowerCase();
  const tags = localeTagInfo(section);
  const wantsMonths = lower.includes("mmm");
  const wantsWeekdays = lower.includes("ddd");
  if (wantsMonths || wantsWeekdays) {
    const names = dateNamesFor(tags, locale);
    if (wantsMonths) texts.push(...names.shortMonths, ...names.longMonths, ...names.initialMonths);
    if (wantsWeekdays) texts.push(...names.shortWeekdays, ...names.longWeekdays);
  }
  if (lower.includes("aaa")) texts.push(...japaneseWeekdays.short, ...japaneseWeekdays.long);
  if (/[ap]/.test(lower)) texts.push("AM", "PM", "A", "P");
  if (/\[QQ?\]/.test(section))
    texts.push("Q", "1st", "2nd", "3rd", "4th", " quarter", ...japaneseQuarters);
  if (tags?.japaneseEra && /g|rr/.test(lower)) {
    texts.push(...japaneseEras.flatMap(({ abbr, short, long }) => [abbr, short, long]));
  }
  return texts;
}

export function systemDatePaintTexts(
  section: string,
  locale = resolveRegionalFormat(),
): PaintTextSet | undefined {
  const kind = localeTagInfo(section)?.system;
  if (!kind || /^en-US(-|$)/.test(locale)) return undefined;
  const formatter = systemDateFormatter(kind, locale);
  const samples =
    kind === "time"
      ? Array.from({ length: 24 }, (_, hour) => Date.UTC(2000, 0, 1, hour))
      : [
          ...Array.from({ length: 7 }, (_, day) => Date.UTC(2001, 0, 1 + day)),
          ...Array.from({ length: 12 }, (_, month) => Date.UTC(2001, month, 28)),
        ];
  const texts = samples.map((moment) => formatter.format(moment));
  if (writesPlainDates(formatter)) return { texts: [...texts, DIGITS], complete: true };
  const years = sampledYears((year) => [Date.UTC(year, 0, 1), Date.UTC(year, 11, 31)], 1);
  return { texts: [...texts, ...years.map((moment) => formatter.format(moment))], complete: false };
}

export function writesPlainDates(formatter: Intl.DateTimeFormat): boolean {
  const { calendar, numberingSystem } = formatter.resolvedOptions();
  return calendar === "gregory" && numberingSystem === "latn";
}

/** Two days of each year that people use, then one of every tenth. */
export function sampledYears(
  daysOf: (year: number) => readonly number[],
  laterDay: number,
): number[] {
  const days: number[] = [];
  for (let year = 1899; year <= 2101; year += 1) days.push(...daysOf(year));
  for (let year = 2110; year <= 9990; year += 10) days.push(Date.UTC(year, 0, laterDay));
  return days;
}

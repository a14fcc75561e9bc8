// Every character that a date section can print, for choosing the parts of a
// font that a document needs. The digits 0 to 9 are always among them.

import { resolveRegionalFormat } from "../regional-format.ts";
import { dateNamesFor, eastAsianWeekday, halvesOfDay, systemDateFormatter } from "./date-names.ts";
import { FIRST_YEAR_OF_ERA, japaneseEras, japaneseQuarters, taiwaneseEra } from "./eras.ts";
import { localeTagInfo } from "./locale-tags.ts";
import { sectionCalendar } from "./section-calendar.ts";

/**
 * The checks search the raw section, quoted text included, so the list may hold more than the
 * section prints. That costs a few extra characters, while a missing one would leave a gap in the
 * chosen font parts.
 */
export function dateSectionPaintTexts(section: string, locale = resolveRegionalFormat()): string[] {
  const texts: string[] = [];
  const lower = section.toLowerCase();
  const tags = localeTagInfo(section);
  const wantsMonths = lower.includes("mmm");
  const wantsWeekdays = lower.includes("ddd");
  if (wantsMonths || wantsWeekdays) {
    const names = dateNamesFor(tags, locale, sectionCalendar(section));
    if (wantsMonths) texts.push(...names.shortMonths, ...names.longMonths, ...names.initialMonths);
    if (wantsWeekdays) texts.push(...names.shortWeekdays, ...names.longWeekdays);
  }
  const language = tags?.system === undefined ? tags?.tag : undefined;
  if (lower.includes("aaa")) {
    // The long form is enough for Chinese and Korean, since it contains the short one: "星期三" holds
    // "三".
    for (let day = 0; day < 7; day += 1) texts.push(eastAsianWeekday(day, false, language));
  }
  if (/[ap]/.test(lower)) texts.push("AM", "PM", "A", "P", ...halvesOfDay(language));
  // A single "r" prints the year without the name of the era, so the test asks for "rr".
  if (language === "zh-TW" && /g|rr/.test(lower)) texts.push(taiwaneseEra.long);
  if (/\[QQ?\]/.test(section))
    texts.push("Q", "1st", "2nd", "3rd", "4th", " quarter", ...japaneseQuarters);
  if (tags?.japaneseEra && /g|rr/.test(lower)) {
    texts.push(...japaneseEras.flatMap(({ abbr, short, long }) => [abbr, short, long]));
    texts.push(FIRST_YEAR_OF_ERA);
  }
  return texts;
}

export function systemDatePaintTexts(section: string, locale = resolveRegionalFormat()): string[] {
  const kind = localeTagInfo(section)?.system;
  // In en-US, formatDate writes a system format from the section's own fields, so there is no
  // platform text to sample.
  if (!kind || /^en-US(-|$)/.test(locale)) return [];
  // The 24 hours cover both halves of a day. For dates, 1 to 7 January 2001 run through all
  // weekdays, and the 28th exists in every month.
  const samples =
    kind === "time"
      ? Array.from({ length: 24 }, (_, hour) => Date.UTC(2000, 0, 1, hour))
      : [
          ...Array.from({ length: 7 }, (_, day) => Date.UTC(2001, 0, 1 + day)),
          ...Array.from({ length: 12 }, (_, month) => Date.UTC(2001, month, 28)),
        ];
  return writtenOn(samples, systemDateFormatter(kind, locale));
}

/**
 * What a formatter writes at these moments. Other calendars and digits are sampled over the
 * years: two days of each that people use, then one of every tenth.
 */
export function writtenOn(moments: readonly number[], formatter: Intl.DateTimeFormat): string[] {
  const { calendar, numberingSystem } = formatter.resolvedOptions();
  const days = [...moments];
  if (calendar !== "gregory" || numberingSystem !== "latn") {
    // The first and last day show both eras of a year such as 1989, which began as "S64" and
    // became "H1" on 8 January.
    for (let year = 1899; year <= 2101; year += 1)
      days.push(Date.UTC(year, 0, 1), Date.UTC(year, 11, 31));
    for (let year = 2110; year <= 9990; year += 10) days.push(Date.UTC(year, 0, 1));
  }
  return days.map((moment) => formatter.format(moment));
}

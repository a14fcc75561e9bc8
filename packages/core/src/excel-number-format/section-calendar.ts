// Other calendars than the Gregorian one. A section asks for them with the first digits of a
// long language number, as "[$-107041E]" does, or with "B2" before its letters.

import { getOrMake } from "../get-or-make.ts";
import { DAY_MS, type DateParts, datePartsOf } from "./date-serials.ts";
import { languageMarks } from "./language-marks.ts";

/** Years that only count from another one, or a calendar with months of its own. */
export type SectionCalendar =
  | { readonly firstYear: number; readonly name?: undefined }
  | { readonly firstYear?: undefined; readonly name: "islamic-tbla" | "islamic-umalqura" };

/** Year 1 of the Buddhist calendar, which the letter "b" asks for by itself. */
export const FIRST_BUDDHIST_YEAR = -542;

const calendars: Readonly<Record<number, SectionCalendar>> = {
  4: { firstYear: 1912 },
  5: { firstYear: -2332 },
  6: { name: "islamic-tbla" },
  7: { firstYear: FIRST_BUDDHIST_YEAR },
  23: { name: "islamic-umalqura" },
};

export function sectionCalendar(section: string): SectionCalendar | undefined {
  const known =
    calendars[languageMarks(section).find(({ calendar }) => calendar > 0)?.calendar ?? 0];
  return known ?? (/^(?:\[[^\]]*\])*b2/i.test(section) ? calendars[6] : undefined);
}

export function partsIn(calendar: SectionCalendar | undefined, moment: number): DateParts {
  const parts = datePartsOf(moment);
  if (!calendar) return parts;
  if (calendar.name === undefined) {
    return { ...parts, year: parts.year - calendar.firstYear + 1 };
  }
  const { year, month, day } = Object.fromEntries(
    numbersIn(calendar.name)
      .formatToParts(moment)
      .map(({ type, value }) => [type, Number(value)]),
  );
  return { ...parts, year: year ?? 0, month: month ?? 1, day: day ?? 1 };
}

const formatters = new Map<string, Intl.DateTimeFormat>();

function numbersIn(calendar: string): Intl.DateTimeFormat {
  const style = { year: "numeric", month: "numeric", day: "numeric", timeZone: "UTC" } as const;
  const make = () => new Intl.DateTimeFormat(`en-u-ca-${calendar}-nu-latn`, style);
  return getOrMake(formatters, calendar, make);
}

/** A day of each month of a year, in their order. */
export function daysOfMonths(calendar: SectionCalendar | undefined): number[] {
  const [first, length] = calendar?.name
    ? [Date.UTC(2023, 7, 2), 29.53 * DAY_MS]
    : [Date.UTC(2001, 0, 15), 30.42 * DAY_MS];
  return Array.from({ length: 12 }, (_, month) => first + month * length);
}

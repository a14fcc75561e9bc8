// Month and weekday names, and the system's own date styles. English names are
// fixed, so that the usual case never asks the platform.

import { getOrMake } from "../get-or-make.ts";
import { usualRegions } from "../number-symbols/usual-regions.ts";
import { graphemeClusterOffsets } from "../text/grapheme-clusters.ts";
import { japaneseWeekdays } from "./eras.ts";
import type { LocaleTagInfo, SystemFormat } from "./locale-tags.ts";
import { daysOfMonths, type SectionCalendar } from "./section-calendar.ts";

/**
 * Month lists are read at month - 1 and weekday lists at the weekday number, so the order of each
 * list matters to its readers.
 */
export interface DateNames {
  readonly shortMonths: readonly string[];
  readonly longMonths: readonly string[];
  readonly initialMonths: readonly string[];
  /** Sunday first. */
  readonly shortWeekdays: readonly string[];
  readonly longWeekdays: readonly string[];
}

const englishMonths =
  "January February March April May June July August September October November December".split(
    " ",
  );
const englishWeekdays = "Sunday Monday Tuesday Wednesday Thursday Friday Saturday".split(" ");

const englishNames: DateNames = {
  shortMonths: englishMonths.map((name) => name.slice(0, 3)),
  longMonths: englishMonths,
  initialMonths: englishMonths.map((name) => name.slice(0, 1)),
  shortWeekdays: englishWeekdays.map((name) => name.slice(0, 3)),
  longWeekdays: englishWeekdays,
};

const NAMES_LIMIT = 64;
const names = new Map<string, DateNames>();

interface NamedMonths {
  readonly calendar: SectionCalendar | undefined;
  /** Names have the form that they take behind a day. */
  readonly areBent: boolean;
}

function localizedDateNames(tag: string, months: NamedMonths): DateNames {
  // The key holds everything that platformNames depends on. Russian shows why bending belongs in
  // it: "март" alone, but "марта" behind a day.
  const key = `${tag} ${months.calendar?.name ?? ""} ${months.areBent}`;
  // A named calendar may have month names of its own, so even an English tag then asks the
  // platform.
  const isEnglish = /^en(-|$)/i.test(tag) && !months.calendar?.name;
  const make = () => (isEnglish ? englishNames : platformNames(tag, months));
  return getOrMake(names, key, make, NAMES_LIMIT);
}

function platformNames(tag: string, { calendar, areBent }: NamedMonths): DateNames {
  // "en-US" catches languages that the platform lacks. The calendar is spelled out because some
  // locales, Thai among them, default to another one, and UTC keeps the sample days from slipping
  // to a neighbour in the local time zone.
  const formatter = (style: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat([tag, "en-US"], {
      ...style,
      calendar: calendar?.name ?? "gregory",
      timeZone: "UTC",
    });
  // An unsupported tag resolves to English here, and then gets the fixed names unless a calendar
  // is named.
  const isEnglish = /^en(-|$)/.test(formatter({ month: "long" }).resolvedOptions().locale);
  if (isEnglish && !calendar?.name) return englishNames;
  const monthNames = (month: "short" | "long") => {
    // Asking for a day as well makes the platform choose the form used beside a day; formatToParts
    // then takes the month out again, without the number.
    const style = formatter(areBent ? { month, day: "numeric" } : { month });
    return daysOfMonths(calendar).map((day) =>
      areBent
        ? (style.formatToParts(day).find(({ type }) => type === "month")?.value ?? "")
        : style.format(day),
    );
  };
  // 2 January 2000 was a Sunday, so the seven days run from Sunday to Saturday.
  const weekdays = Array.from({ length: 7 }, (_, day) => Date.UTC(2000, 0, 2 + day));
  const longMonths = monthNames("long");
  return {
    shortMonths: monthNames("short"),
    longMonths,
    initialMonths: longMonths.map((name) => name.slice(0, graphemeClusterOffsets(name)[0])),
    shortWeekdays: weekdays.map((day) => formatter({ weekday: "short" }).format(day)),
    longWeekdays: weekdays.map((day) => formatter({ weekday: "long" }).format(day)),
  };
}

/** Spreadsheets write these differently than the platform does. */
const ownSeparators: Readonly<Record<string, string>> = { da: "-", he: "/", ko: "-" };
const separators = new Map<string, string>();

/** What stands between days, months and years that are written as numbers. */
export function dateSeparator(locale: string): string {
  // Just the first separator in the sample counts, so it does not matter on which day moment 0
  // falls in the local time zone.
  const find = () => {
    const written =
      usualRegions.get(locale)?.shortDate ?? new Intl.DateTimeFormat([locale, "en-US"]).format(0);
    return ownSeparators[locale.slice(0, 2)] ?? /[-/.]/.exec(written)?.[0] ?? "/";
  };
  return getOrMake(separators, locale, find, NAMES_LIMIT);
}

export function dateNamesFor(
  tags: LocaleTagInfo | undefined,
  locale: string,
  calendar?: SectionCalendar,
): DateNames {
  if (tags?.legacyJapaneseNames) return englishNames;
  // A tag that stands for a system format names no language, so the regional locale supplies the
  // names. An empty tag falls back to it too.
  const ownTags = tags?.system === undefined ? tags : undefined;
  const areBent = ownTags?.bendsMonths ?? false;
  return localizedDateNames(ownTags?.tag || locale, { calendar, areBent });
}

/** The words for the halves of a day. Most languages have the English ones here. */
export function halvesOfDay(tag = ""): readonly [string, string] {
  if (tag.startsWith("zh")) return ["上午", "下午"];
  return tag.startsWith("ko") ? ["오전", "오후"] : ["AM", "PM"];
}

/** The letter "a" stands for weekdays in an East Asian language, and in Japanese if none is named. */
export function eastAsianWeekday(weekday: number, isShort: boolean, tag = ""): string {
  // Chinese puts the sign of the day last, Korean puts it first: weekday 3 is "三" or "星期三", and
  // "수" or "수요일".
  if (tag.startsWith("zh")) return (isShort ? "" : "星期") + "日一二三四五六".charAt(weekday);
  if (tag.startsWith("ko")) return "일월화수목금토".charAt(weekday) + (isShort ? "" : "요일");
  return japaneseWeekdays[isShort ? "short" : "long"][weekday] ?? "";
}

const FORMATTER_LIMIT = 128;
const formatters = new Map<string, Intl.DateTimeFormat>();

export const shortDate = { year: "numeric", month: "numeric", day: "numeric" } as const;

const systemStyles = {
  longDate: { dateStyle: "full" },
  shortDate,
  time: { timeStyle: "medium" },
} satisfies Record<SystemFormat | "shortDate", Intl.DateTimeFormatOptions>;

export function systemDateFormatter(
  kind: keyof typeof systemStyles,
  locale: string,
): Intl.DateTimeFormat {
  // Serials become UTC moments, so another zone would shift the printed hour, and near midnight
  // the day.
  const style = { ...systemStyles[kind], timeZone: "UTC" };
  const make = () => new Intl.DateTimeFormat([locale, "en-US"], style);
  return getOrMake(formatters, `${kind} ${locale}`, make, FORMATTER_LIMIT);
}

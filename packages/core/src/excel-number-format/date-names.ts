// Month and weekday names, and the system's own date styles. English names are
// fixed, so that the usual case never asks the platform.

import { graphemeClusterOffsets } from "../text/grapheme-clusters.ts";
import type { LocaleTagInfo, SystemFormat } from "./locale-tags.ts";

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

function localizedDateNames(tag: string): DateNames {
  const known = names.get(tag);
  if (known) return known;
  const found = /^en(-|$)/i.test(tag) ? englishNames : platformNames(tag);
  if (names.size >= NAMES_LIMIT) names.clear();
  names.set(tag, found);
  return found;
}

function platformNames(tag: string): DateNames {
  const formatter = (style: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat([tag, "en-US"], { ...style, calendar: "gregory", timeZone: "UTC" });
  const longMonth = formatter({ month: "long" });
  if (/^en(-|$)/.test(longMonth.resolvedOptions().locale)) return englishNames;
  const months = Array.from({ length: 12 }, (_, month) => Date.UTC(2000, month, 15));
  const weekdays = Array.from({ length: 7 }, (_, day) => Date.UTC(2000, 0, 2 + day));
  const longMonths = months.map((day) => longMonth.format(day));
  return {
    shortMonths: months.map((day) => formatter({ month: "short" }).format(day)),
    longMonths,
    initialMonths: longMonths.map((name) => name.slice(0, graphemeClusterOffsets(name)[0])),
    shortWeekdays: weekdays.map((day) => formatter({ weekday: "short" }).format(day)),
    longWeekdays: weekdays.map((day) => formatter({ weekday: "long" }).format(day)),
  };
}

export function dateNamesFor(tags: LocaleTagInfo | undefined, locale: string): DateNames {
  if (tags?.legacyJapaneseNames) return englishNames;
  return localizedDateNames((tags?.system === undefined && tags?.tag) || locale);
}

const FORMATTER_LIMIT = 128;
const formatters = new Map<string, Intl.DateTimeFormat>();

export function systemDateFormatter(kind: SystemFormat, locale: string): Intl.DateTimeFormat {
  const key = `${kind} ${locale}`;
  const known = formatters.get(key);
  if (known) return known;
  const style =
    kind === "longDate" ? { dateStyle: "full" as const } : { timeStyle: "medium" as const };
  const made = new Intl.DateTimeFormat([locale, "en-US"], { ...style, timeZone: "UTC" });
  if (formatters.size >= FORMATTER_LIMIT) formatters.clear();
  formatters.set(key, made);
  return made;
}

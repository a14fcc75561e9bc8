// Dates, numbers and lists as the reader's language writes them. Clocks run from
// 00 to 23.

import { bcp47For } from "@orvane/protocol/i18n/locales";
import { timeZoneHere } from "./here-and-now.ts";

const clock: Intl.DateTimeFormatOptions = { hour: "2-digit", minute: "2-digit", hourCycle: "h23" };

/** Making a formatter costs far more than using it, and rows ask at every drawing. */
function keepEach<Options, Formatter>(make: (language: string, options?: Options) => Formatter) {
  const made = new Map<string, Formatter>();
  return (locale: string, options?: Options): Formatter => {
    const key = locale + JSON.stringify(options);
    const formatter = made.get(key) ?? make(bcp47For(locale), options);
    made.set(key, formatter);
    return formatter;
  };
}

const dateFormatter = keepEach(
  (language, options?: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, { hourCycle: "h23", ...options }),
);
const relativeFormatter = keepEach(
  (language, options?: Intl.RelativeTimeFormatOptions) =>
    new Intl.RelativeTimeFormat(language, options),
);
const numberFormatter = keepEach(
  (language, options?: Intl.NumberFormatOptions) => new Intl.NumberFormat(language, options),
);

export function formatLocaleDateTime(
  locale: string,
  value: Date | number | string,
  options: Intl.DateTimeFormatOptions = clock,
): string {
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) return "";
  // A formatter keeps the zone that it was made in.
  return dateFormatter(locale, { timeZone: timeZoneHere(), ...options }).format(date);
}

export function formatLocaleRelative(
  locale: string,
  value: number,
  unit: Intl.RelativeTimeFormatUnit,
  options?: Intl.RelativeTimeFormatOptions,
): string {
  return relativeFormatter(locale, options).format(value, unit);
}

export function formatLocaleNumber(
  locale: string,
  value: number,
  options?: Intl.NumberFormatOptions,
): string {
  return numberFormatter(locale, options).format(value);
}

export function formatLocaleList(
  locale: string,
  items: readonly string[],
  options?: Intl.ListFormatOptions,
): string {
  return new Intl.ListFormat(bcp47For(locale), options).format(items);
}

/** Whole calendar days from the first moment to the second, where the reader is. */
export function calendarDaysBetween(earlier: Date, later: Date): number {
  const dayOf = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate());
  return Math.round((dayOf(later) - dayOf(earlier)) / 86_400_000);
}

/** What a day is written with: without its year it would be one of this year. */
export function dayParts(date: Date, now: Date): Intl.DateTimeFormatOptions {
  const isThisYear = date.getFullYear() === now.getFullYear();
  return { month: "short", day: "numeric", ...(!isThisYear && { year: "numeric" }) };
}

const JUST_NOW_MS = 45_000;

/** A short label for a moment near now: "now", the time of day, "yesterday", or the date. */
export function formatRelativeTime(locale: string, time: number, now = Date.now()): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  const auto = { numeric: "auto" } as const;
  if (Math.abs(now - time) < JUST_NOW_MS) return formatLocaleRelative(locale, 0, "second", auto);
  const today = new Date(now);
  const days = calendarDaysBetween(date, today);
  if (days === 0) return formatLocaleDateTime(locale, date);
  if (days === 1) return formatLocaleRelative(locale, -1, "day", auto);
  return formatLocaleDateTime(locale, date, dayParts(date, today));
}

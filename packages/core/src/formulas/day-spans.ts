// How much time lies between two days: in whole years and months, or in years of banks.

import { entryOf } from "../entry-of.ts";
import {
  type CalendarDay,
  calendarDay,
  daysInMonth,
  isLeapYear,
  serialOf,
} from "./calendar-days.ts";
import { cellError, type Value } from "./values.ts";

/**
 * A last month that isn't full is taken off: 31 January to 28 February is 0 months, as 28 < 31.
 */
function monthsBetween(from: CalendarDay, to: CalendarDay): number {
  const months = (to.year - from.year) * 12 + to.month - from.month;
  return to.day < from.day ? months - 1 : months;
}

/** The letters tell what is counted, and what has been counted already: years, months or both. */
const spans: Readonly<Record<string, (first: number, last: number) => number>> = {
  D: (first, last) => last - first,
  M: (first, last) => monthsBetween(calendarDay(first), calendarDay(last)),
  Y: (first, last) => Math.trunc(monthsBetween(calendarDay(first), calendarDay(last)) / 12),
  YM: (first, last) => monthsBetween(calendarDay(first), calendarDay(last)) % 12,
  MD(first, last) {
    const [from, to] = [calendarDay(first), calendarDay(last)];
    if (to.day >= from.day) return to.day - from.day;
    // Counts from the same day of the month before: 20 January to 5 March 2023 is 13 days, from 20
    // February on. For a day in January, serialOf gets month 0 and has to take it as December.
    return last - serialOf(to.year, to.month - 1, from.day);
  },
  YD(first, last) {
    const [from, to] = [calendarDay(first), calendarDay(last)];
    // The latest return of the first day may lie in the year before: 1 October 2022 to 1 March
    // 2024 counts from 1 October 2023, which makes 152.
    const isBefore = to.month < from.month || (to.month === from.month && to.day < from.day);
    return last - serialOf(to.year - (isBefore ? 1 : 0), from.month, from.day);
  },
};

export function timeBetween(first: number, last: number, unit: string): Value {
  const span = entryOf(spans, unit.toUpperCase());
  // The spans rely on days in order, so a first day after the last is an error, just as an unknown
  // unit is.
  return !span || first > last ? cellError("#NUM!") : span(first, last);
}

const isLastOfFebruary = ({ year, month, day }: CalendarDay) =>
  month === 2 && day === daysInMonth(year, 2);

/** Each month has 30 days. */
const evenDays = (from: CalendarDay, to: CalendarDay, firstDay: number, lastDay: number) =>
  (to.year - from.year) * 360 + (to.month - from.month) * 30 + lastDay - firstDay;

const europeanDays = (from: CalendarDay, to: CalendarDay): number =>
  evenDays(from, to, Math.min(30, from.day), Math.min(30, to.day));

function americanDays(from: CalendarDay, to: CalendarDay): number {
  const isAtEnd = isLastOfFebruary(from);
  const first = isAtEnd ? 30 : Math.min(30, from.day);
  // The end of February counts as day 30 at the end only if the span also begins at one: 28
  // February 2023 to 29 February 2024 is 360 days.
  const isAlsoAtEnd = isAtEnd && isLastOfFebruary(to);
  // A last day of 31 becomes 30 only after a first day of 30: 30 January to 31 March is 60 days,
  // but 29 January to 31 March is 62.
  return evenDays(from, to, first, isAlsoAtEnd || (to.day === 31 && first === 30) ? 30 : to.day);
}

export const daysOfEvenMonths = (first: number, last: number, isEuropean: boolean): number =>
  (isEuropean ? europeanDays : americanDays)(calendarDay(first), calendarDay(last));

/** How long the years between two days are. */
function yearLength(from: CalendarDay, to: CalendarDay): number {
  // The same day a year later still counts as within a year.
  const isWithinYear =
    to.year === from.year ||
    (to.year === from.year + 1 &&
      (to.month < from.month || (to.month === from.month && to.day <= from.day)));
  if (!isWithinYear) {
    const count = to.year - from.year + 1;
    // The mean of all calendar years touched: 2023 to 2025 gives 1096 / 3.
    return (serialOf(to.year + 1, 1, 1) - serialOf(from.year, 1, 1)) / count;
  }
  if (from.year === to.year) return isLeapYear(from.year) ? 366 : 365;
  // The years differ by one here, so a 29 February counts from either side, also as the first or
  // last day itself.
  const hasLeapDay =
    (isLeapYear(from.year) && from.month <= 2) ||
    (isLeapYear(to.year) && (to.month > 2 || (to.month === 2 && to.day === 29)));
  return hasLeapDay ? 366 : 365;
}

/** Banks count their years in five ways. */
export function shareOfYear(one: number, other: number, way: number): Value {
  // Days in the wrong order are swapped, so the share is the same both ways, unlike in
  // timeBetween.
  const [first, last] = [Math.min(one, other), Math.max(one, other)];
  const [from, to] = [calendarDay(first), calendarDay(last)];
  switch (Math.trunc(way)) {
    case 0:
      return americanDays(from, to) / 360;
    case 1:
      return (last - first) / yearLength(from, to);
    case 2:
      return (last - first) / 360;
    case 3:
      return (last - first) / 365;
    case 4:
      return europeanDays(from, to) / 360;
    default:
      return cellError("#NUM!");
  }
}

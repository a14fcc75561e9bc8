// Functions that reckon with days, and with the time of day.

import { dateToSerial, serialToDate } from "../excel-number-format/date-serials.ts";
import { type CalendarDay, calendarDay, daysInMonth, knownDay, serialOf } from "./calendar-days.ts";
import { type Call, eachOf, withNumbers, withSheet, withValues } from "./calls.ts";
import { daysOfEvenMonths, shareOfYear, timeBetween } from "./day-spans.ts";
import { FormulaTrouble } from "./formula-tree.ts";
import { momentInText } from "./moments-in-text.ts";
import {
  cellError,
  numberFrom,
  type Reckoner,
  textFrom,
  type Value,
  wrongValue,
} from "./values.ts";

/** So many days lie between the first day of sheets that count from 1904 and that of all others. */
const DAYS_TO_1904 = 1462;
export const daysBefore = ({ usesDate1904 }: Reckoner) => (usesDate1904 ? DAYS_TO_1904 : 0);

/** The first number is a day, which is given as sheets from 1900 on count it. */
const withDay = (compute: (...numbers: readonly number[]) => Value): Call =>
  withSheet((sheet) =>
    withNumbers((day = 0, ...others) => compute(day + daysBefore(sheet), ...others)),
  );

/** The first two numbers are days. */
const withDays = (compute: (first: number, last: number, way: number) => Value): Call =>
  withSheet((sheet) =>
    withNumbers((first = 0, last = 0, way = 0) => {
      const [from, to] = [first, last].map((day) => knownDay(day + daysBefore(sheet)));
      return compute(from!, to!, way);
    }),
  );

/** What is computed is a day, which the sheet may count in its own way. */
export const asDay =
  (call: Call): Call =>
  (given, sheet) =>
    eachOf(
      [call(given, sheet)],
      (day = null) => (typeof day === "number" ? day - daysBefore(sheet) : day),
      sheet,
    );

function monthsLater(serial: number, months: number, wantedDay?: number): Value {
  const from = calendarDay(serial);
  const first = serialOf(from.year, from.month + Math.trunc(months), 1);
  if (!(first > 0)) return cellError("#NUM!");
  const { year, month } = calendarDay(first);
  return serialOf(year, month, Math.min(wantedDay ?? from.day, daysInMonth(year, month)));
}

const dayPart = (part: keyof CalendarDay): Call =>
  withDay((serial = 0) => calendarDay(serial)[part]);

/** What is less than a second counts as the nearest one. */
const timePart = (part: (date: Date) => number): Call =>
  withDay((serial = 0) => {
    const day = knownDay(serial);
    const seconds = Math.round((serial - day) * 86_400);
    return part(new Date(seconds * 1000));
  });

const weekdayOf = (day: number) => (((day - 1) % 7) + 7) % 7;

function weekday(serial: number, kind: number): Value {
  const day = weekdayOf(knownDay(serial));
  if (kind === 1) return day + 1;
  if (kind === 2) return ((day + 6) % 7) + 1;
  if (kind === 3) return (day + 6) % 7;
  // Each kind from 11 on begins the week a day later.
  return kind >= 11 && kind <= 17 ? ((day + 17 - kind) % 7) + 1 : cellError("#NUM!");
}

/** The week with 1 January is the first. */
function weekOfYear(serial: number, kind: number): Value {
  if (kind === 21) return isoWeek(serial);
  const firstDay =
    kind === 1 ? 0 : kind === 2 ? 1 : kind >= 11 && kind <= 17 ? (kind - 10) % 7 : -1;
  if (firstDay < 0) return cellError("#NUM!");
  const newYear = serialOf(calendarDay(serial).year, 1, 1);
  const before = weekdayOf(newYear - firstDay);
  return Math.floor((knownDay(serial) - newYear + before) / 7) + 1;
}

/** Weeks begin on Monday, and belong to the year of their Thursday. */
function isoWeek(serial: number): number {
  const day = knownDay(serial);
  const thursday = day - ((day + 5) % 7) + 3;
  const newYear = serialOf(serialToDate(thursday).getUTCFullYear(), 1, 1);
  return Math.floor((thursday - newYear) / 7) + 1;
}

/** Days begin when they do for the reader. */
function currentTime({ now }: Reckoner): number {
  return dateToSerial(new Date(now - new Date(now).getTimezoneOffset() * 60_000));
}

function time(hour: number, minute: number, second: number): Value {
  const seconds = Math.trunc(hour) * 3600 + Math.trunc(minute) * 60 + Math.trunc(second);
  return seconds < 0 ? cellError("#NUM!") : (seconds % 86_400) / 86_400;
}

/** Most ways to write a day mean another one elsewhere, or none. */
function momentFrom(value: Value): number {
  const text = textFrom(value).trim();
  const moment = momentInText(text);
  if (Number.isNaN(moment) && /\d/.test(text))
    throw new FormulaTrouble(`"${text.slice(0, 30)}" isn't read alike everywhere`);
  return moment;
}

const momentPart = (part: (moment: number) => number): Call =>
  withValues((value = null) => {
    const moment = momentFrom(value);
    return Number.isNaN(moment) ? wrongValue : part(moment);
  });

export const dayFunctions: Readonly<Record<string, Call>> = {
  TODAY: asDay((_given, sheet) => Math.floor(currentTime(sheet))),
  NOW: asDay((_given, sheet) => currentTime(sheet)),
  DATE: asDay(
    withNumbers((given = 0, month = 1, day = 1) => {
      // Earlier years count from 1900 on.
      const year = Math.trunc(given) + (given < 1900 ? 1900 : 0);
      const serial = serialOf(year, Math.trunc(month), 1) + Math.trunc(day) - 1;
      return year < 1900 || !(serial >= 0) ? cellError("#NUM!") : serial;
    }),
  ),
  DATEVALUE: asDay(momentPart(Math.floor)),
  TIME: withNumbers((hour = 0, minute = 0, second = 0) => time(hour, minute, second)),
  TIMEVALUE: momentPart((moment) => moment % 1),

  YEAR: dayPart("year"),
  MONTH: dayPart("month"),
  DAY: dayPart("day"),
  HOUR: timePart((date) => date.getUTCHours()),
  MINUTE: timePart((date) => date.getUTCMinutes()),
  SECOND: timePart((date) => date.getUTCSeconds()),
  WEEKDAY: withDay((serial = 0, kind = 1) => weekday(serial, Math.trunc(kind))),
  WEEKNUM: withDay((serial = 0, kind = 1) => weekOfYear(serial, Math.trunc(kind))),
  ISOWEEKNUM: withDay((serial = 0) => isoWeek(serial)),

  EDATE: asDay(withDay((serial = 0, months = 0) => monthsLater(serial, months))),
  EOMONTH: asDay(withDay((serial = 0, months = 0) => monthsLater(serial, months, 31))),
  DAYS: withNumbers((to = 0, from = 0) => Math.floor(to) - Math.floor(from)),
  DAYS360: withDays((from, to, isEuropean) => daysOfEvenMonths(from, to, isEuropean !== 0)),
  YEARFRAC: withDays(shareOfYear),
  DATEDIF: withSheet((sheet) =>
    withValues((from = null, to = null, unit = null) => {
      const [first, last] = [from, to].map((day) => knownDay(numberFrom(day) + daysBefore(sheet)));
      return timeBetween(first!, last!, textFrom(unit));
    }),
  ),
};

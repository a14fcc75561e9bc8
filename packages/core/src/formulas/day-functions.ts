// Functions that reckon with days.

import { dateToSerial, serialToDate } from "../excel-number-format/date-serials.ts";
import { type Call, numbersIn, single, withNumbers, withResults, withSheet } from "./calls.ts";
import { cellError, Failed, numberFrom, type Reckoner, type Value, wrongValue } from "./values.ts";

/** So many days lie between the first day of sheets that count from 1904 and that of all others. */
const DAYS_TO_1904 = 1462;
const daysBefore = ({ usesDate1904 }: Reckoner) => (usesDate1904 ? DAYS_TO_1904 : 0);

/** The first number is a day, which is given as sheets from 1900 on count it. */
const withDay = (compute: (...numbers: readonly number[]) => Value): Call =>
  withSheet((sheet) =>
    withNumbers((day = 0, ...others) => compute(day + daysBefore(sheet), ...others)),
  );

/** What is computed is a day, which the sheet may count in its own way. */
const asDay =
  (call: Call): Call =>
  (given, sheet) => {
    const day = call(given, sheet);
    return typeof day === "number" ? day - daysBefore(sheet) : day;
  };

const monthsLater = (serial: number, months: number, day?: number) => {
  const date = serialToDate(Math.floor(serial));
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + Math.trunc(months)];
  const last = new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
  return dateToSerial(new Date(Date.UTC(year, month, Math.min(day ?? date.getUTCDate(), last))));
};

const datePart = (part: (date: Date) => number): Call =>
  withDay((serial = 0) => part(serialToDate(serial)));

/** The week with 1 January is the first. */
function weekOfYear(serial: number, kind: number): Value {
  if (kind === 21) return isoWeek(serial);
  const firstDay =
    kind === 1 ? 0 : kind === 2 ? 1 : kind >= 11 && kind <= 17 ? (kind - 10) % 7 : -1;
  if (firstDay < 0) return wrongValue;
  const day = Math.floor(serial);
  const newYear = dateToSerial(new Date(Date.UTC(serialToDate(day).getUTCFullYear(), 0, 1)));
  const before = (((newYear - 1 - firstDay) % 7) + 7) % 7;
  return Math.floor((day - newYear + before) / 7) + 1;
}

/** Weeks begin on Monday, and belong to the year of their Thursday. */
function isoWeek(serial: number): number {
  const day = Math.floor(serial);
  const thursday = day - ((day + 5) % 7) + 3;
  const newYear = dateToSerial(new Date(Date.UTC(serialToDate(thursday).getUTCFullYear(), 0, 1)));
  return Math.floor((thursday - newYear) / 7) + 1;
}

/** Weeks of these numbers begin on Saturday. */
const isWorkDay = (day: number) => day % 7 > 1;
const workDaysBefore = (day: number) => Math.floor(day / 7) * 5 + Math.max(0, (day % 7) - 2);

/** Saturdays and Sundays don't count, and neither do the days that are named. */
function workDays(from: number, to: number, free: readonly number[]): number {
  const [first, last] = [Math.floor(Math.min(from, to)), Math.floor(Math.max(from, to))];
  if (first < 0) throw new Failed(cellError("#NUM!"));
  const isTaken = (day: number) => day >= first && day <= last && isWorkDay(day);
  const taken = new Set(free.map(Math.floor).filter(isTaken));
  const count = workDaysBefore(last + 1) - workDaysBefore(first) - taken.size;
  return from <= to ? count : -count;
}

/** Days begin when they do for the reader. */
function now(): number {
  const date = new Date();
  return dateToSerial(new Date(date.getTime() - date.getTimezoneOffset() * 60_000));
}

export const dayFunctions: Readonly<Record<string, Call>> = {
  TODAY: asDay(() => Math.floor(now())),
  NOW: asDay(now),
  DATE: asDay(
    withNumbers((given = 0, month = 1, day = 1) => {
      // Earlier years count from 1900 on.
      const year = Math.trunc(given) + (given < 1900 ? 1900 : 0);
      const serial = dateToSerial(new Date(Date.UTC(year, month - 1, day)));
      return year < 1900 || Number.isNaN(serial) ? cellError("#NUM!") : serial;
    }),
  ),
  YEAR: datePart((date) => date.getUTCFullYear()),
  MONTH: datePart((date) => date.getUTCMonth() + 1),
  DAY: datePart((date) => date.getUTCDate()),
  HOUR: datePart((date) => date.getUTCHours()),
  MINUTE: datePart((date) => date.getUTCMinutes()),
  WEEKDAY: withDay((serial = 0, kind = 1) => {
    const day = (((Math.floor(serial) - 1) % 7) + 7) % 7;
    if (kind === 1) return day + 1;
    if (kind === 2) return ((day + 6) % 7) + 1;
    if (kind === 3) return (day + 6) % 7;
    // Each kind from 11 on begins the week a day later.
    return kind >= 11 && kind <= 17 ? ((day + 17 - kind) % 7) + 1 : wrongValue;
  }),
  WEEKNUM: withDay((serial = 0, kind = 1) => weekOfYear(serial, kind)),
  ISOWEEKNUM: withDay((serial = 0) => isoWeek(serial)),
  DAYS: withNumbers((to = 0, from = 0) => Math.floor(to) - Math.floor(from)),
  EDATE: asDay(withDay((serial = 0, months = 0) => monthsLater(serial, months))),
  EOMONTH: asDay(withDay((serial = 0, months = 0) => monthsLater(serial, months, 31))),
  NETWORKDAYS: withSheet((sheet) =>
    withResults((from = null, to = null, free = null) => {
      const dayOf = (number: number) => number + daysBefore(sheet);
      const [first, last] = [from, to].map((day) => dayOf(numberFrom(single(day))));
      return workDays(first!, last!, numbersIn([free]).map(dayOf));
    }),
  ),
};

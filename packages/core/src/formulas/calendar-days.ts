// Days as formulas count them, and as the calendar names them.

import { dateToSerial, serialToDate } from "../excel-number-format/date-serials.ts";
import { cellError, Failed } from "./values.ts";

export interface CalendarDay {
  readonly year: number;
  /** 1 to 12. */
  readonly month: number;
  readonly day: number;
}

/** The 31 December 9999. */
const LAST_DAY = 2_958_465;
/** Spreadsheets count a 29 February 1900 that never was. */
const DAY_THAT_NEVER_WAS = 60;

/** What is before the first day, or after the last one, is no day. */
export function knownDay(serial: number): number {
  const day = Math.floor(serial);
  if (!(day >= 0 && day <= LAST_DAY)) throw new Failed(cellError("#NUM!"));
  return day;
}

/** An empty cell is the day before 1 January 1900, which has the number 0 in its month. */
export function calendarDay(serial: number): CalendarDay {
  const known = knownDay(serial);
  if (known === 0) return { year: 1900, month: 1, day: 0 };
  if (known === DAY_THAT_NEVER_WAS) return { year: 1900, month: 2, day: 29 };
  const date = serialToDate(known);
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() };
}

/** Months and days may be more than there are, or less than 1: they lead to the next year, or back. */
export const serialOf = (year: number, month: number, day: number): number =>
  dateToSerial(new Date(Date.UTC(year, month - 1, day)));

export const daysInMonth = (year: number, month: number): number =>
  new Date(Date.UTC(year, month, 0)).getUTCDate();

export const isLeapYear = (year: number): boolean => daysInMonth(year, 2) === 29;

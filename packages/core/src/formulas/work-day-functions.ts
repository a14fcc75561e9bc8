// Functions that count the days on which people work. A week has its free days, and a year has
// others, which are listed.

import { knownDay } from "./calendar-days.ts";
import { type Call, eachOf, numbersIn, single, withResults, withSheet } from "./calls.ts";
import { asDay, daysBefore } from "./day-functions.ts";
import {
  cellError,
  Failed,
  isError,
  numberFrom,
  type Reckoner,
  type Result,
  type Value,
  wrongValue,
} from "./values.ts";

/** Which days of the week are free, from Monday on. */
type FreeDays = readonly boolean[];

/**
 * Monday is 0 and Sunday 6, as in FreeDays: day 2 gives 7 % 7 = 0, day 7 gives 5. The second
 * remainder keeps days below zero in range: -6 gives -1 first, then 6.
 */
const weekdayOf = (day: number) => (((day + 5) % 7) + 7) % 7;
const usualFreeDays: FreeDays = [false, false, false, false, false, true, true];

/** Two free days in a row have the numbers 1 to 7, and single ones 11 to 17; or a text tells all seven. */
function freeDaysFrom(value: Value): FreeDays {
  if (isError(value)) throw new Failed(value);
  if (value === null) return usualFreeDays;
  // Seven signs from Monday on, "1" for a free day: "0000011" is the usual week. Spaces around
  // them aren't trimmed, so they fail.
  if (typeof value === "string") {
    if (!/^[01]{7}$/.test(value)) throw new Failed(wrongValue);
    return [...value].map((sign) => sign === "1");
  }
  const kind = Math.trunc(Number(value));
  if (kind >= 1 && kind <= 7) {
    // 1 gives 5, so Saturday and Sunday; 2 gives 6, and the remainder below wraps its second day
    // round to Monday.
    const first = (kind + 4) % 7;
    return usualFreeDays.map((_, day) => day === first || day === (first + 1) % 7);
  }
  if (kind < 11 || kind > 17) throw new Failed(cellError("#NUM!"));
  // 11 gives 6, Sunday alone; 12 gives 0, Monday; 17 gives 5, Saturday.
  return usualFreeDays.map((_, day) => day === (kind - 5) % 7);
}

class WorkCalendar {
  readonly #freeDays: FreeDays;
  readonly #holidays: ReadonlySet<number>;

  constructor(freeDays: FreeDays, holidays: readonly number[]) {
    this.#freeDays = freeDays;
    // Holidays on free weekdays are dropped and doubles merge, so that countBetween can take one
    // off for each that is left. The filter reads #freeDays, which must be set before.
    this.#holidays = new Set(holidays.map(Math.floor).filter((day) => this.#isInWeek(day)));
  }

  /** Both days count. */
  countBetween(from: number, to: number): number {
    const [first, last] = [Math.min(from, to), Math.max(from, to)];
    // Whole weeks are multiplied, and only the rest is walked. From day 2 to 12 are 11 days: one
    // week gives 5, then days 9 to 12 give 4, so 9. A holiday on day 4 makes it 8, and swapped
    // ends make it -8.
    const weeks = Math.floor((last - first + 1) / 7);
    let count = weeks * this.#freeDays.filter((isFree) => !isFree).length;
    for (let day = first + weeks * 7; day <= last; day += 1) if (this.#isInWeek(day)) count += 1;
    for (const day of this.#holidays) if (day >= first && day <= last) count -= 1;
    return from <= to ? count : -count;
  }

  /** So many days of work later, or earlier. */
  after(start: number, days: number, sheet: Reckoner): number {
    // Without a day of work, the loop below would never count down.
    if (this.#freeDays.every(Boolean)) throw new Failed(wrongValue);
    const step = days < 0 ? -1 : 1;
    // An estimate, told before the walk begins: free days take steps, too.
    sheet.spend(Math.min(Math.abs(days) * 2, start + MOST_DAYS));
    let day = start;
    // The start itself isn't counted: one day after Friday, day 6, passes 7 and 8 and ends at 9.
    // Zero days give back the start, even a free one.
    for (let left = Math.abs(days); left > 0; ) {
      day = knownDay(day + step);
      if (this.#isInWeek(day) && !this.#holidays.has(day)) left -= 1;
    }
    return day;
  }

  /**
   * Looks at the weekday alone; holidays are the callers' matter.
   */
  #isInWeek(day: number): boolean {
    return !this.#freeDays[weekdayOf(day)];
  }
}

/** A sheet knows no more. */
const MOST_DAYS = 3_000_000;

type Reckon = (calendar: WorkCalendar, first: number, second: number, sheet: Reckoner) => Value;

function reckoned(
  [first = null, second = null]: readonly Result[],
  calendar: WorkCalendar,
  reckon: Reckon,
  sheet: Reckoner,
): Result {
  // Only the first value is surely a day and is shifted here. The second may be a number of days,
  // which a shift would spoil, so each Reckon treats it itself.
  const compute = (one: Value = null, other: Value = null) =>
    reckon(calendar, knownDay(numberFrom(one) + daysBefore(sheet)), numberFrom(other), sheet);
  return eachOf([first, second], compute, sheet);
}

/**
 * Shifted like the days they are compared with.
 */
const holidaysFrom = (holidays: Result, sheet: Reckoner) =>
  numbersIn([holidays]).map((day) => day + daysBefore(sheet));

const withUsualWeek = (reckon: Reckon): Call =>
  withSheet((sheet) =>
    withResults((first = null, second = null, holidays = null) => {
      const calendar = new WorkCalendar(usualFreeDays, holidaysFrom(holidays, sheet));
      return reckoned([first, second], calendar, reckon, sheet);
    }),
  );

/**
 * The free days come third here and push the holidays to fourth place. Left out, they are null,
 * which means the usual week.
 */
const withOwnWeek = (reckon: Reckon): Call =>
  withSheet((sheet) =>
    withResults((first = null, second = null, freeDays = null, holidays = null) => {
      const days = freeDaysFrom(single(freeDays));
      const calendar = new WorkCalendar(days, holidaysFrom(holidays, sheet));
      return reckoned([first, second], calendar, reckon, sheet);
    }),
  );

const countDays: Reckon = (calendar, first, last, sheet) =>
  calendar.countBetween(first, knownDay(last + daysBefore(sheet)));
/**
 * Parts of a day are cut off towards zero: 2.9 goes 2 days on, -2.9 goes 2 back.
 */
const goDays: Reckon = (calendar, start, days, sheet) =>
  calendar.after(start, Math.trunc(days), sheet);

export const workDayFunctions: Readonly<Record<string, Call>> = {
  NETWORKDAYS: withUsualWeek(countDays),
  "NETWORKDAYS.INTL": withOwnWeek(countDays),
  WORKDAY: asDay(withUsualWeek(goDays)),
  "WORKDAY.INTL": asDay(withOwnWeek(goDays)),
};

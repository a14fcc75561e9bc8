// Spreadsheet days: a count since an epoch, with the time of day as fraction.
// The 1900 system counts a 29 February 1900 that never was, as day 60. All is
// UTC on the proleptic Gregorian calendar.

export const DAY_MS = 86_400_000;
const EPOCH_1900 = Date.UTC(1899, 11, 30);
const EPOCH_1904 = Date.UTC(1904, 0, 1);
const LAST_MOMENT = Date.UTC(9999, 11, 31, 23, 59, 59, 999);

export function isValidDateSerial(serial: number, date1904 = false): boolean {
  return serial >= 0 && serial < (date1904 ? 2_957_004 : 2_958_466);
}

export function serialToMs(serial: number, date1904: boolean): number {
  const days = !date1904 && serial < 60 ? serial + 1 : serial;
  const ms = (date1904 ? EPOCH_1904 : EPOCH_1900) + Math.round(days * DAY_MS);
  return isValidDateSerial(serial, date1904) ? Math.min(ms, LAST_MOMENT) : ms;
}

export function serialToDate(serial: number, date1904 = false): Date {
  return new Date(serialToMs(serial, date1904));
}

export function dateToSerial(date: Date, date1904 = false): number {
  if (date1904) return (date.getTime() - EPOCH_1904) / DAY_MS;
  const days = (date.getTime() - EPOCH_1900) / DAY_MS;
  return days <= 60 ? days - 1 : days;
}

export interface DateParts {
  /** Days since 1 January 1970. */
  readonly dayNumber: number;
  readonly year: number;
  /** 1 to 12. */
  readonly month: number;
  readonly day: number;
  /** 0 is Sunday. */
  readonly weekday: number;
  readonly msOfDay: number;
}

/** Takes a moment apart without a date object: a sheet has many of them. */
export function datePartsOf(ms: number): DateParts {
  const dayNumber = Math.floor(ms / DAY_MS);
  // Years are counted from 1 March, so that the leap day comes last.
  const shifted = dayNumber + 719_468;
  const cycle = Math.floor(shifted / 146_097);
  const dayOfCycle = shifted - cycle * 146_097;
  const yearOfCycle = Math.floor(
    (dayOfCycle -
      Math.floor(dayOfCycle / 1460) +
      Math.floor(dayOfCycle / 36_524) -
      Math.floor(dayOfCycle / 146_096)) /
      365,
  );
  const dayOfYear =
    dayOfCycle - (365 * yearOfCycle + Math.floor(yearOfCycle / 4) - Math.floor(yearOfCycle / 100));
  const monthFromMarch = Math.floor((5 * dayOfYear + 2) / 153);
  const month = monthFromMarch < 10 ? monthFromMarch + 3 : monthFromMarch - 9;
  return {
    dayNumber,
    year: yearOfCycle + cycle * 400 + (month <= 2 ? 1 : 0),
    month,
    day: dayOfYear - Math.floor((153 * monthFromMarch + 2) / 5) + 1,
    weekday: (((dayNumber + 4) % 7) + 7) % 7,
    msOfDay: ms - dayNumber * DAY_MS,
  };
}

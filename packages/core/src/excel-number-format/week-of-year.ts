/*
 * Counts whole weeks in UTC days from the start of the week year that holds the date.
 */
import { DAY_MS } from "./date-serials.ts";

/** The week of a day in its own week year. (1, 4) gives the weeks of ISO 8601. */
export function weekOfYear(date: Date, firstWeekday: number, minimalDays: number): number {
  const day = Math.floor(date.getTime() / DAY_MS);
  const year = date.getUTCFullYear();
  // The latest start that isn't after the day wins, so the next year comes first: by ISO rules, 30
  // December 2024 is already in week 1 of 2025.
  const start = [year + 1, year, year - 1]
    .map((candidate) => firstWeekStart(candidate, firstWeekday, minimalDays))
    .find((firstDay) => day >= firstDay);
  return start === undefined ? 1 : Math.floor((day - start) / 7) + 1;
}

function firstWeekStart(year: number, firstWeekday: number, minimalDays: number): number {
  const newYear = new Date(0);
  newYear.setUTCFullYear(year, 0, 1);
  const before = (newYear.getUTCDay() - firstWeekday + 7) % 7;
  const weekStart = newYear.getTime() / DAY_MS - before;
  // The week of 1 January has 7 - before days in the new year. With too few, week 1 starts a week
  // later.
  return 7 - before < minimalDays ? weekStart + 7 : weekStart;
}

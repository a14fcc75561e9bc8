import { expect, test } from "vitest";
import { calendarDaysBetween } from "./format.ts";

test("days are those of the calendar, however many hours lie between", () => {
  const now = new Date(2026, 2, 30, 0, 30);
  const daysSince = (...parts: [number, number, number, number, number]) =>
    calendarDaysBetween(new Date(...parts), now);
  expect(daysSince(2026, 2, 30, 0, 5)).toBe(0);
  // Clocks went forward that night in much of the world: a day before is still a day.
  expect(daysSince(2026, 2, 29, 0, 10)).toBe(1);
  expect(daysSince(2026, 2, 28, 23, 59)).toBe(2);
});

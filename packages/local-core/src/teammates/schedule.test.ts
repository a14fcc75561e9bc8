import { expect, test } from "vitest";
import { scheduleFrom } from "./answers/plans.ts";
import { nextTime } from "./schedule.ts";

const wednesday = new Date(2026, 2, 4, 10, 15).getTime();

test.each([
  ["0 * * * *", new Date(2026, 2, 4, 11, 0)],
  ["0 9 * * *", new Date(2026, 2, 5, 9, 0)],
  ["30 10 * * *", new Date(2026, 2, 4, 10, 30)],
  ["15 10 * * 3", new Date(2026, 2, 11, 10, 15)],
  ["0 9 * * 1-5", new Date(2026, 2, 5, 9, 0)],
  ["0 0 1 1 *", new Date(2027, 0, 1)],
  ["*/20 * * * *", new Date(2026, 2, 4, 10, 20)],
  ["5/10 * * * *", new Date(2026, 2, 4, 10, 25)],
  ["0 8,12 1-31/2 * *", new Date(2026, 2, 5, 8, 0)],
  ["0 9 * * 6,7", new Date(2026, 2, 7, 9, 0)],
  ["0 9 8 * 7", new Date(2026, 2, 8, 9, 0)],
  ["*/0 * * * *", null],
  ["0 0 30 2 *", null],
  ["soon", null],
])("%s comes round", (schedule, expected) => {
  expect(nextTime(schedule, wednesday)).toBe(expected?.getTime() ?? null);
});

test.each([
  ["every Monday at 4:30 pm", "30 16 * * 1"],
  ["every day at 12 am", "0 0 * * *"],
  ["every weekday", "0 9 * * 1-5"],
  ["every hour", "0 * * * *"],
])("%s is understood", (words, schedule) => {
  expect(scheduleFrom(words).schedule).toBe(schedule);
});

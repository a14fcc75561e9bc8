import { expect, test } from "vitest";
import { reminderAnswer, scheduleFrom } from "./answers/reminder.ts";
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
  ["every Monday at 4:30 pm", "30 16 * * 1", "every Monday at 16:30"],
  ["every day at 12 am", "0 0 * * *", "every day at 0:00"],
  ["every weekday", "0 9 * * 1-5", "every weekday at 9:00"],
  ["every hour", "0 * * * *", "every hour"],
  ["every week", "0 9 * * 3", "every Wednesday at 9:00"],
  ["Mondays and Fridays at 8", "0 8 * * 1,5", "every Monday and Friday at 8:00"],
  ["every second month", undefined, undefined],
  ["tomorrow at 4", "0 16 5 3 *", "tomorrow at 16:00"],
  ["at 10", "0 10 5 3 *", "tomorrow at 10:00"],
  ["at 11", "0 11 4 3 *", "today at 11:00"],
  ["tonight", "0 20 4 3 *", "today at 20:00"],
  ["on Wednesday", "0 9 11 3 *", "on March 11 at 9:00"],
  ["in half an hour", "45 10 4 3 *", "today at 10:45"],
  ["in 2 days", "15 10 6 3 *", "on Friday at 10:15"],
  ["", "0 9 5 3 *", "tomorrow at 9:00"],
])("“%s” is understood", (when, schedule, words) => {
  const found = scheduleFrom(when, new Date(wednesday));
  expect([found?.schedule, found?.words]).toEqual([schedule, words]);
});

test.each([
  ["Remind me tomorrow at 9 to meet Ines on Friday", "meet Ines on Friday", 1],
  ["Remind me to call Ines tomorrow at 9.", "call Ines", 1],
  ["remind me about the dentist next Monday", "the dentist", 1],
  ["Remind me every Monday to send the update", "send the update", undefined],
])("%s", (content, prompt, repeat) => {
  const question = { content, script: "guide", firstName: "Ada", files: [], tools: [] } as const;
  const { task } = reminderAnswer({ ...question, hasComputer: false });
  expect([task?.prompt, task?.repeat]).toEqual([prompt, repeat]);
});

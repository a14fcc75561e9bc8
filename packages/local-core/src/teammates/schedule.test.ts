import { expect, test } from "vitest";
import { momentOf, nextTime } from "./schedule.ts";
import {
  corrected,
  dueTime,
  isWorthMakingUp,
  movedTo,
  nextRun,
  type TaskTimes,
} from "./task-times.ts";

const wednesday = "2026-03-04T10:15:00+01:00";

test.each([
  ["0 * * * *", wednesday, "2026-03-04T11:00:00+01:00"],
  ["0 9 * * *", wednesday, "2026-03-05T09:00:00+01:00"],
  ["30 10 * * *", wednesday, "2026-03-04T10:30:00+01:00"],
  ["15 10 * * 3", wednesday, "2026-03-11T10:15:00+01:00"],
  ["0 9 * * 1-5", wednesday, "2026-03-05T09:00:00+01:00"],
  ["0 0 1 1 *", wednesday, "2027-01-01T00:00:00+01:00"],
  ["5/10 * * * *", wednesday, "2026-03-04T10:25:00+01:00"],
  ["0 8,12 1-31/2 * *", wednesday, "2026-03-05T08:00:00+01:00"],
  ["0 9 * * 6,7", wednesday, "2026-03-07T09:00:00+01:00"],
  ["0 9 8 * 7", wednesday, "2026-03-08T09:00:00+01:00"],
  ["0 9 L * *", "2026-02-01T00:00:00+01:00", "2026-02-28T09:00:00+01:00"],
  // The clocks leave that hour out, and have it twice.
  ["30 2 * * *", "2026-03-29T00:00:00+01:00", "2026-03-29T03:00:00+02:00"],
  ["30 2 * * *", "2026-10-25T02:30:00+02:00", "2026-10-26T02:30:00+01:00"],
  ["0 * * * *", "2026-10-25T02:00:00+02:00", "2026-10-25T02:00:00+01:00"],
  ["*/0 * * * *", wednesday, null],
  ["0 0 30 2 *", wednesday, null],
  ["0 0 9 * * *", wednesday, null],
  ["soon", wednesday, null],
])("%s comes round after %s", (schedule, after, expected) => {
  expect(nextTime(schedule, Date.parse(after), "Europe/Berlin")).toBe(
    expected && Date.parse(expected),
  );
});

test.each([
  // Half past two is left out, comes twice, or is far from any change.
  ["Europe/Berlin", [2026, 3, 29, 2], "2026-03-29T03:30:00+02:00"],
  ["America/New_York", [2026, 3, 8, 2], "2026-03-08T03:30:00-04:00"],
  ["Europe/Berlin", [2026, 10, 25, 2], "2026-10-25T02:30:00+02:00"],
  ["America/New_York", [2026, 11, 1, 1], "2026-11-01T01:30:00-04:00"],
  ["America/New_York", [2026, 11, 1, 2], "2026-11-01T02:30:00-05:00"],
  ["America/New_York", [2026, 3, 8, 1], "2026-03-08T01:30:00-05:00"],
  ["Asia/Kolkata", [2026, 3, 8, 2], "2026-03-08T02:30:00+05:30"],
  ["Asia/Kolkata", [2026, 2, 30, 2], undefined],
] as const)("half past the hour in %s on %j", (zone, [year, month, day, hour], expected) => {
  expect(momentOf({ year, month, day, hour, minute: 30 }, zone)).toBe(
    expected && Date.parse(expected),
  );
});

const daily: TaskTimes = {
  schedule: "0 9 * * *",
  run_at: null,
  time_zone: "Europe/Berlin",
  repeat: null,
  run_count: 1,
  next_run_at: Date.parse("2026-03-05T09:00:00+01:00"),
  last_run_at: Date.parse("2026-03-04T09:00:00+01:00"),
  created_at: Date.parse("2026-02-01T12:00:00+01:00"),
};

test.each([
  ["west, after today's run", {}, "America/New_York", "2026-03-05T09:00:00-05:00"],
  ["east, past nine o'clock there", {}, "Asia/Tokyo", "2026-03-05T09:00:00+09:00"],
  [
    "with what comes every hour",
    { schedule: "0 * * * *" },
    "Asia/Kolkata",
    "2026-03-04T11:30:00+01:00",
  ],
  [
    "with a moment of its own",
    { run_at: daily.next_run_at, repeat: 1 },
    "Asia/Tokyo",
    "2026-03-05T09:00:00+01:00",
  ],
])("a task travels %s", (_how, fields, timeZone, expected) => {
  const now = Date.parse("2026-03-04T10:45:00+01:00");
  const next = movedTo({ ...daily, ...fields }, timeZone, now);
  expect(next).toBe(Date.parse(expected));
  const there = { ...daily, ...fields, time_zone: timeZone, next_run_at: next };
  expect(corrected(there, now)).toBe(next);
});

test.each([
  ["an hour ahead, just after a run", "03-04T08:05", {}, "03-05T09:00"],
  ["a day ahead until the day after", "03-04T08:55", {}, "03-04T09:00", 24 * 60 * 60_000],
  ["a day ahead", "03-03T09:10", {}, "03-04T09:00"],
  ["a day ahead, noticed in the evening", "03-03T20:00", {}, "03-04T09:00"],
  ["a month ahead", "02-04T09:10", {}, "02-05T09:00"],
  ["a day ahead as it was planned", "03-03T10:10", { last_run_at: null }, "03-04T09:00"],
  [
    "an hour ahead, with what comes every hour",
    "03-04T08:05",
    { schedule: "0 * * * *", next_run_at: Date.parse("2026-03-04T10:00:00+01:00") },
    "03-04T09:00",
  ],
])(
  "a clock that was %s costs no run, and brings none twice",
  (_how, now, fields, expected, ahead?: number) => {
    const next = corrected({ ...daily, ...fields }, Date.parse(`2026-${now}:00+01:00`), ahead);
    expect(next).toBe(Date.parse(`2026-${expected}:00+01:00`));
  },
);

test.each([
  ["today's run was given", "0 9 * * *", "03-04T09:00", "03-05T09:00"],
  ["today's run is still to be made up for", "0 9 * * *", "03-03T09:00", "03-04T09:00"],
  ["this week's run was given", "0 9 * * 3", "03-04T09:00", "03-11T09:00"],
  ["this week's run is still to be made up for", "0 9 * * 3", "02-25T09:00", "03-04T09:00"],
  ["this month's run was given", "0 9 4 * *", "03-04T09:00", "04-04T09:00+02:00"],
  ["it was made today, after its time", "0 9 * * *", null, "03-05T09:00"],
])("once an empty clock is right, and %s, it goes on from there", (_when, schedule, last, next) => {
  const at = (time: string) => Date.parse(`2026-${time}${time.includes("+") ? "" : "+01:00"}`);
  const task = {
    ...daily,
    schedule,
    next_run_at: Date.parse("2000-01-01T09:00:00+01:00"),
    last_run_at: last ? at(last) : null,
    created_at: at(last ? "02-01T12:00" : "03-04T09:30"),
  };
  expect(corrected(task, at("03-04T11:00"))).toBe(at(next));
});

test("of what was missed, the latest counts, and only on its own day", () => {
  const [monday, evening] = ["2026-03-09T09:05:00+01:00", "2026-03-09T08:00:00+01:00"].map(
    Date.parse,
  );
  const due = dueTime(daily, monday ?? 0) ?? 0;
  expect(due).toBe(Date.parse("2026-03-09T09:00:00+01:00"));
  expect(isWorthMakingUp(daily, due, monday ?? 0)).toBe(true);
  const sunday = dueTime(daily, evening ?? 0) ?? 0;
  expect(isWorthMakingUp(daily, sunday, evening ?? 0)).toBe(false);
  const midnight = Date.parse("2026-03-09T00:00:00+01:00");
  expect(isWorthMakingUp(daily, midnight - 60_000, midnight + 60_000)).toBe(true);
  const once = { ...daily, run_at: daily.next_run_at, repeat: 1, run_count: 0 };
  expect(isWorthMakingUp(once, dueTime(once, monday ?? 0) ?? 0, monday ?? 0)).toBe(true);
  // Paused, and switched on again too late.
  expect(nextRun(once, monday ?? 0)).toBe(daily.next_run_at);
});

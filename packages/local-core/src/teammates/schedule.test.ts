/*
 * Holds schedules and the planning of tasks against fixed moments, so neither the clock nor the
 * time zone of the computer that runs the tests matters. The first two tables ask schedule.ts for
 * the next time and for the moment of a wall time. The rest spread changes over one shared daily
 * task and ask task-times.ts what happens when it travels, when a clock was wrong, or when a run
 * was missed. Results are compared as instants, so the offset in an expected text only makes it
 * easier to read.
 */
import { expect, test } from "vitest";
import { momentOf, nextTime } from "./schedule.ts";
import {
  dueTime,
  isWorthMakingUp,
  movedTo,
  nextRun,
  plannedAnew,
  type TaskTimes,
} from "./task-times.ts";

/**
 * A quarter past ten to the minute: "15 10 * * 3" fits this very moment and still has to give the
 * next Wednesday, since only later times count.
 */
const wednesday = "2026-03-04T10:15:00+01:00";

// In March the clocks go from two to three, so half past two comes at three. In October a daily
// time isn't repeated in the second two o'clock hour, but an hourly one does come again there. The
// last four rows give null: a step of zero, a 30th of February, six fields instead of five, and a
// word.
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
  // Null has to pass through as it is, because Date.parse would make NaN of it.
  expect(nextTime(schedule, Date.parse(after), "Europe/Berlin")).toBe(
    expected && Date.parse(expected),
  );
});

// A time that is left out moves on by the hour that was skipped, and one that comes twice means
// the first. Half past two in New York on 1 November comes after the change, so it is the row that
// needs the later offset.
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

/**
 * Ran on 4 March at nine and is due on the 5th at nine. The dates in the tables below are chosen
 * around these two, so moving them changes what those rows test.
 */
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

// In New York it is 04:45, and nine o'clock on the 4th is still to come, but that day's run was
// given in Berlin: the 5th is next. In Tokyo it is 18:45, so the next nine o'clock is the 5th
// there. A task with a moment of its own keeps that instant wherever it goes.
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
  // The task as it stands after the move. Planning it anew with a clock that was just a
  // millisecond off must not shift it.
  const there = { ...daily, ...fields, time_zone: timeZone, next_run_at: next };
  // The computer is started there.
  expect(plannedAnew(there, now, -1)).toBe(next);
});

const hour = 60 * 60_000;

// The last run carries the time that the wrong clock showed. An hour ahead, the run marked nine
// was given at eight, so nine o'clock that day is done and the 5th is next. A day ahead, it was
// really given on the 3rd, so the 4th is still owed.
test.each([
  ["an hour ahead, just after a run", 1, "03-04T08:05", {}, "03-05T09:00"],
  ["nine hours ahead, just after a run", 9, "03-04T07:30", {}, "03-05T09:00"],
  ["a day ahead until the day after", 24, "03-04T08:55", {}, "03-04T09:00"],
  ["a day ahead", 24, "03-03T09:10", {}, "03-04T09:00"],
  ["a day ahead, noticed in the evening", 24, "03-03T20:00", {}, "03-04T09:00"],
  ["a month ahead", 28 * 24, "02-04T09:10", {}, "02-05T09:00"],
  ["a day ahead as it was planned", 24, "03-03T10:10", { last_run_at: null }, "03-04T09:00"],
  [
    "an hour ahead, with what comes every hour",
    1,
    "03-04T08:05",
    { schedule: "0 * * * *", next_run_at: Date.parse("2026-03-04T10:00:00+01:00") },
    "03-04T09:00",
  ],
  [
    "a day ahead, with what comes every week",
    24,
    "03-03T09:10",
    { schedule: "0 9 * * 3", next_run_at: Date.parse("2026-03-11T09:00:00+01:00") },
    "03-04T09:00",
  ],
  // It gave today's run, then showed yesterday for a while, for which that run was planned again.
  [
    "a day behind",
    -24,
    "03-04T10:00",
    { next_run_at: Date.parse("2026-03-04T09:00:00+01:00"), last_run_at: daily.last_run_at! + 50 },
    "03-05T09:00",
  ],
  [
    "empty as it was planned",
    -26 * 365 * 24,
    "03-04T10:00",
    { next_run_at: Date.parse("2000-01-01T09:00:00+01:00"), created_at: 0, last_run_at: null },
    "03-05T09:00",
  ],
])(
  "a clock that was %s costs no run, and brings none twice",
  (_how, hoursAhead, now, fields, expected) => {
    // The offset is fixed, which holds for Berlin as long as the rows stay before 29 March.
    const at = (time: string) => Date.parse(`2026-${time}:00+01:00`);
    // The last argument is how far the clock was ahead, in milliseconds; below zero it was behind.
    const next = plannedAnew({ ...daily, ...fields }, at(now), hoursAhead * hour);
    expect(next).toBe(at(expected));
  },
);

// Both are the day before a change, which then falls 13 hours after the start at noon UTC.
test.each(["2026-03-28", "2026-10-24"])(
  "whoever starts the computer around %s, as clocks change, finds the same plan",
  (day) => {
    const from = Date.parse(`${day}T12:00:00Z`);
    for (const schedule of ["0 9 * * *", "30 2 * * *", "0 * * * *", "15 */6 * * *", "0 3 * * 0"]) {
      const planned = nextTime(schedule, from, "Europe/Berlin")!;
      const task = { ...daily, schedule, last_run_at: from, next_run_at: planned };
      // Every quarter of an hour for two days, 192 starts for each schedule. Many lie after the
      // planned time: a run that was missed has to stay planned where it was, and not slip to the
      // next one.
      for (let now = from; now < from + 48 * hour; now += hour / 4)
        expect(plannedAnew(task, now, -hour)).toBe(planned);
    }
  },
);

test("of what comes every day and was missed, the latest counts, and only on its own day", () => {
  // Both are on Monday 9 March, five minutes after the run and an hour before it. At eight the
  // latest run is Sunday's, which is no longer worth making up.
  const [monday, evening] = ["2026-03-09T09:05:00+01:00", "2026-03-09T08:00:00+01:00"].map(
    Date.parse,
  );
  const due = dueTime(daily, monday ?? 0) ?? 0;
  expect(due).toBe(Date.parse("2026-03-09T09:00:00+01:00"));
  expect(isWorthMakingUp(daily, due, monday ?? 0)).toBe(true);
  const sunday = dueTime(daily, evening ?? 0) ?? 0;
  expect(isWorthMakingUp(daily, sunday, evening ?? 0)).toBe(false);
  const midnight = Date.parse("2026-03-09T00:00:00+01:00");
  // Two minutes late across midnight still counts, so the change of date alone doesn't rule a run
  // out.
  expect(isWorthMakingUp(daily, midnight - 60_000, midnight + 60_000)).toBe(true);
  // With a single run there is no later one to wait for, so it is made up even four days late.
  const once = { ...daily, run_at: daily.next_run_at, repeat: 1, run_count: 0 };
  expect(isWorthMakingUp(once, dueTime(once, monday ?? 0) ?? 0, monday ?? 0)).toBe(true);
  // Paused, and switched on again too late.
  expect(nextRun(once, monday ?? 0)).toBe(daily.next_run_at);
});

// By Tuesday, Monday's run is 25 hours old and the next almost six days off, so it is made up. By
// Friday it is four days old with under three to go, so it is left. The daily one is 23 hours old
// with an hour to go.
test.each([
  ["every day", "0 9 * * *", "2026-03-10T08:00", false],
  ["on Mondays, by Tuesday", "0 9 * * 1", "2026-03-10T10:00", true],
  ["on Mondays, by Friday", "0 9 * * 1", "2026-03-13T10:00", false],
  ["on the 1st", "0 9 1 * *", "2026-03-05T10:00", true],
  ["once a year", "0 9 1 3 *", "2026-05-01T10:00", true],
])(
  "what was missed comes late as long as the next time is further off: %s",
  (_, schedule, at, isMadeUp) => {
    const now = Date.parse(`${at}:00+01:00`);
    const task = { ...daily, schedule, next_run_at: Date.parse("2026-03-01T09:00:00+01:00") };
    expect(isWorthMakingUp(task, dueTime(task, now) ?? 0, now)).toBe(isMadeUp);
  },
);

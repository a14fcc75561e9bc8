/*
 * Checks two ways of handling time at their edges. The first test holds now fixed and walks
 * formatRelativeTime back from seconds to another year, through each form of label it can give.
 * The second turns wall clock times in Berlin into instants, on both sides of summer time, and
 * expects null where no instant exists.
 */
import { zonedWallTimeToInstant } from "@orvane/protocol/time-zones";
import { expect, test } from "vitest";
import { formatRelativeTime } from "./format.ts";

// The cases follow the order of the branches in formatRelativeTime: just now, same day, one day
// before, older, and last the invalid time.
test("a moment near now is named as one would say it", () => {
  // Months count from 0 in this constructor, so 2 is March. Half past midnight puts yesterday only
  // 31 minutes away, which shows that calendar days decide and not spans of 24 hours.
  const now = new Date(2026, 2, 30, 0, 30).getTime();
  // Builds the moment from local fields, as now is built, so the expected labels hold in whichever
  // time zone the tests run.
  const label = (...parts: [number, number, number, number, number]) =>
    formatRelativeTime("en", new Date(...parts).getTime(), now);
  // 44 seconds is just under the limit of 45, and the moment lies ahead of now: the distance is
  // taken without its sign.
  expect(formatRelativeTime("en", now + 44_000, now)).toBe("now");
  expect(label(2026, 2, 30, 0, 5)).toBe("00:05");
  // Clocks went forward that night in much of the world: a day before is still a day.
  expect(label(2026, 2, 29, 0, 10)).toBe("yesterday");
  // Only 24 hours and 31 minutes before now by the clock, yet two calendar days back, so the date
  // is written. The year is left out because it is the same as that of now.
  expect(label(2026, 2, 28, 23, 59)).toBe("Mar 28");
  // Month 11 is December. The year differs from that of now, so dayParts adds it, though the
  // moment is only three months back.
  expect(label(2025, 11, 31, 23, 0)).toBe("Dec 31, 2025");
  // An invalid time gives an empty text; without the early return, Intl would throw a RangeError
  // on it.
  expect(formatRelativeTime("en", Number.NaN, now)).toBe("");
});

// Months count from 1 here, unlike in the Date constructor above. Berlin is two hours ahead of UTC
// in summer, so 09:30 becomes 07:30, and one hour ahead in winter, so midnight on 1 January falls
// in the old year. On 29 March 2026 clocks jump from 02:00 to 03:00, so 01:59 still counts as
// winter time. 30 February must give null and not roll over into March.
test.each([
  ["in summer", { year: 2026, month: 7, day: 1, hour: 9, minute: 30 }, "2026-07-01T07:30:00.000Z"],
  ["in winter", { year: 2026, month: 1, day: 1, hour: 0, minute: 0 }, "2025-12-31T23:00:00.000Z"],
  [
    "the hour before the clocks change",
    { year: 2026, month: 3, day: 29, hour: 1, minute: 59, millisecond: 5 },
    "2026-03-29T00:59:00.005Z",
  ],
  ["on a day that does not exist", { year: 2026, month: 2, day: 30, hour: 10, minute: 0 }, null],
])("a wall clock in Berlin %s", (_name, time, instant) => {
  // The spaces around the zone name are deliberate: they must not keep the zone from being found.
  // The ?? null turns the undefined left by ?. into the null that the table expects.
  expect(zonedWallTimeToInstant(time, " Europe/Berlin ")?.toISOString() ?? null).toBe(instant);
  // An unknown zone gives null for every row, including the times that are valid in Berlin, and
  // doesn't throw.
  expect(zonedWallTimeToInstant(time, "Europe/Nowhere")).toBeNull();
});

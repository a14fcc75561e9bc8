import { expect, test } from "vitest";
import { zonedWallTimeToInstant } from "./time-zones.ts";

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
  expect(zonedWallTimeToInstant(time, " Europe/Berlin ")?.toISOString() ?? null).toBe(instant);
  expect(zonedWallTimeToInstant(time, "Europe/Nowhere")).toBeNull();
});

// When a schedule comes round on the clocks of a time zone: minute, hour, day of the month,
// month and weekday, which all have to fit. "L" is the last day of a month. What a change of
// the clocks leaves out comes right after it, and what it brings twice comes once.

import {
  isValidTimeZone,
  type WallTime,
  zonedWallTimeToInstant,
  zoneOffsetAt,
} from "@orvane/protocol/time-zones";
import { Cron } from "croner";

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;

function cron(schedule: string, timezone: string): Cron | undefined {
  if (schedule.trim().split(/\s+/).length !== 5) return undefined;
  try {
    return new Cron(schedule, { timezone, paused: true, domAndDow: true, sloppyRanges: true });
  } catch {
    return undefined;
  }
}

/** Null for a schedule that never comes round, or isn't one. */
export function nextTime(schedule: string, after: number, timeZone: string): number | null {
  return cron(schedule, timeZone)?.nextRun(new Date(after))?.getTime() ?? null;
}

/** Whether there is an hour in which it comes more often than every 15 minutes. */
export function isFrequent(schedule: string, after: number, timeZone: string): boolean {
  const runs = cron(schedule, timeZone)?.nextRuns(9, new Date(after)) ?? [];
  return runs.slice(4).some((run, index) => Number(run) - Number(runs[index]) < HOUR_MS);
}

/** Whether there is a day on which it comes more than once. Days have 23 hours at least. */
export function comesOftenADay(schedule: string, after: number, timeZone: string): boolean {
  const runs = cron(schedule, timeZone)?.nextRuns(3, new Date(after)) ?? [];
  return runs.slice(1).some((run, index) => Number(run) - Number(runs[index]) < 23 * HOUR_MS);
}

/** The last time that it came round, at that moment or before it. */
export function latestTime(schedule: string, moment: number, timeZone: string): number | null {
  const [latest] = cron(schedule, timeZone)?.previousRuns(1, new Date(moment + 1000)) ?? [];
  return latest?.getTime() ?? null;
}

/** When clocks show that time once, by the same rule. It is undefined on a day that isn't one. */
export function momentOf(time: WallTime, timeZone: string): number | undefined {
  const shown = zonedWallTimeToInstant(time, "UTC")?.getTime();
  if (shown === undefined || !isValidTimeZone(timeZone)) return undefined;
  // Clocks that change do so between these two.
  const [before, after] = [shown - DAY_MS, shown + DAY_MS].map(
    (moment) => shown - zoneOffsetAt(moment, timeZone),
  ) as [number, number];
  const isShown = (moment: number) => moment + zoneOffsetAt(moment, timeZone) === shown;
  return !isShown(before) && isShown(after) ? after : before;
}

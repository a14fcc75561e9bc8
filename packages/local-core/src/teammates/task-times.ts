// When a task is due. What happens once has a moment of its own, wherever its owner is by
// then. All else goes by the clocks of its time zone, and follows its owner on a journey: the
// run that was to come at nine comes at nine there, so that no day has two of them or none.

import { wallTimeAt } from "@orvane/protocol/time-zones";
import { latestTime, momentOf, nextTime } from "./schedule.ts";

export type When =
  | { readonly kind: "once"; readonly at: number }
  /** Five fields: minute, hour, day of the month, month, weekday. */
  | { readonly kind: "often"; readonly schedule: string };

export interface TaskTimes {
  readonly schedule: string;
  /** The moment of what happens once. All else has null. */
  readonly run_at: number | null;
  readonly time_zone: string;
  /** How often in all; null means without end. */
  readonly repeat: number | null;
  readonly run_count: number;
  readonly next_run_at: number | null;
  readonly last_run_at: number | null;
  readonly created_at: number;
}

const HOUR_MS = 60 * 60_000;
const YEAR_MS = 365 * 24 * HOUR_MS;

export const isDone = ({ repeat, run_count }: TaskTimes): boolean =>
  repeat !== null && run_count >= repeat;

/** The moment of what happens once may have passed: it is late then, and no less due. */
export function nextRun(task: TaskTimes, after: number): number | null {
  if (isDone(task)) return null;
  return task.run_at ?? nextTime(task.schedule, after, task.time_zone);
}

/** The latest of all that a task has missed by now: one run makes up for them. */
export function dueTime(task: TaskTimes, now: number): number | null {
  const { next_run_at: next, run_at: moment, schedule, time_zone: timeZone } = task;
  if (next === null || next > now) return null;
  return moment ?? Math.max(next, latestTime(schedule, now, timeZone) ?? next);
}

/** Whoever comes back isn't met by what another day would have brought. */
export function isWorthMakingUp(task: TaskTimes, due: number, now: number): boolean {
  const isLastTime = task.repeat !== null && task.run_count >= task.repeat - 1;
  return isLastTime || now - due < HOUR_MS || isSameDay(due, now, task.time_zone);
}

function isSameDay(one: number, other: number, timeZone: string): boolean {
  const [left, right] = [wallTimeAt(one, timeZone), wallTimeAt(other, timeZone)];
  return left.year === right.year && left.month === right.month && left.day === right.day;
}

/**
 * A clock that was ahead for a while leaves times further away than the schedule names, and one that
 * was empty leaves times long past. `ahead`: by how much it was, as far as that is known.
 */
export function corrected(task: TaskTimes, now: number, ahead = 0): number | null {
  const { next_run_at: next, run_at: moment, schedule, time_zone: timeZone } = task;
  if (next === null || moment !== null) return next;
  // Only an empty clock, which starts years back, plans so long before the last run.
  const lastKnown = Math.max(task.created_at, task.last_run_at ?? 0);
  if (lastKnown <= now && next < lastKnown - YEAR_MS)
    return nextTime(schedule, lastKnown, timeZone);
  const first = nextTime(schedule, now, timeZone);
  const second = first && nextTime(schedule, first, timeZone);
  if (!second || next <= first) return next;
  return next > second || !hasJustRun(task, { next: first, after: second, now, ahead })
    ? first
    : next;
}

/**
 * Whether the run that comes next was given already: before a journey, or by a clock that was
 * somewhat ahead. That clock left the last run in the future. By more, it was on another day.
 */
function hasJustRun(
  { last_run_at: last }: TaskTimes,
  { next, after, now, ahead }: Readonly<Record<"next" | "after" | "now" | "ahead", number>>,
): boolean {
  if (last === null) return false;
  const pause = after - next;
  return last > now
    ? Math.max(last - now, ahead) < Math.min(pause / 4, 6 * HOUR_MS)
    : next - last < (pause * 3) / 4;
}

/** The task's owner has come to another time zone. */
export function movedTo(task: TaskTimes, timeZone: string, now: number): number | null {
  const { next_run_at: next, run_at: moment, schedule } = task;
  if (next === null || moment !== null) return next;
  const [, hours = ""] = schedule.trim().split(/\s+/);
  const hasHours = /^\d+(?:,\d+)*$/.test(hours);
  const there = hasHours ? momentOf(wallTimeAt(next, task.time_zone), timeZone) : undefined;
  return there ?? nextTime(schedule, now, timeZone);
}

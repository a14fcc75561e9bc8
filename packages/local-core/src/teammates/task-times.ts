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
const DAY_MS = 24 * HOUR_MS;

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

/**
 * Whoever comes back isn't met by yesterday's, where today brings its own. What comes round in a week
 * or a year would be missing for as long: it is late, until the next time is nearer.
 */
export function isWorthMakingUp(task: TaskTimes, due: number, now: number): boolean {
  const isLastTime = task.repeat !== null && task.run_count >= task.repeat - 1;
  if (isLastTime || now - due < HOUR_MS || isSameDay(due, now, task.time_zone)) return true;
  const next = nextTime(task.schedule, now, task.time_zone) ?? Number.POSITIVE_INFINITY;
  return next - now > Math.max(DAY_MS, now - due);
}

function isSameDay(one: number, other: number, timeZone: string): boolean {
  const [left, right] = [wallTimeAt(one, timeZone), wallTimeAt(other, timeZone)];
  return left.year === right.year && left.month === right.month && left.day === right.day;
}

/** Without its battery, a clock starts years back, until the network tells it the time. */
export const isEmptyClock = (shown: number): boolean => shown < Date.UTC(2026, 0);

/**
 * Somebody has set the clock, which was ahead by so much, or behind. Its last run tells what a task
 * has given already. What began under an empty clock goes on from now.
 */
export function plannedAnew(task: TaskTimes, now: number, ahead: number): number | null {
  const { next_run_at: next, run_at: moment, last_run_at: last, schedule, time_zone } = task;
  if (next === null || moment !== null) return next;
  const first = nextTime(schedule, now, time_zone);
  if (isEmptyClock(next)) return first;
  const known = Math.max(task.created_at, last ?? 0);
  if (next <= known && known <= now) return nextTime(schedule, known, time_zone);
  const second = first && nextTime(schedule, first, time_zone);
  if (!second || next <= first) return next;
  // By less than half a pause ahead, the clock gave what comes next. By more, it gave another one.
  const isGiven =
    last !== null &&
    next <= second &&
    Math.max(last - now, ahead) < Math.min(second - first, DAY_MS) / 2;
  return isGiven ? next : first;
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

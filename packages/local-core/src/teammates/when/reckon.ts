// The pieces of what somebody said become a moment, or a rhythm. What can be understood in two
// ways is given as both, and what doesn't add up as neither: the person is asked then.

import { type WallTime, wallTimeAt } from "@orvane/protocol/time-zones";
import { momentOf } from "../schedule.ts";
import type { DayPart, Piece } from "./pieces.ts";

export type When =
  | { readonly kind: "once"; readonly at: number }
  /** Five fields: minute, hour, day of the month, month, weekday. */
  | { readonly kind: "often"; readonly schedule: string };

interface Time {
  readonly hour: number;
  readonly minute: number;
}

/** The hour of a day that was named without one. */
const usualTime: Time = { hour: 9, minute: 0 };
/** The usual hour of a part of the day, and the hours that belong to it. Midnight ends a day. */
const dayParts: Readonly<Record<DayPart, readonly [usual: number, from: number, to: number]>> = {
  dawn: [5, 0, 6],
  morning: [9, 1, 11],
  noon: [12, 11, 14],
  afternoon: [15, 12, 20],
  evening: [19, 16, 24],
  night: [20, 18, 24],
  midnight: [24, 24, 24],
};
/** "At four" is in the afternoon and "at nine" in the morning; "at six" may be either. */
const LAST_AFTERNOON_HOUR = 4;
const LAST_HOUR_OF_NIGHT = 4;
const FIRST_MORNING_HOUR = 8;
const MOST_YEARS_AHEAD = 5;
/** Until then, "tomorrow" is for many the day that has already begun. */
const FIRST_HOUR_OF_DAY = 4;
/** The last day that every month has, and each of them in every year. */
const LAST_COMMON_DAY = 28;
const COMMON_YEAR = 2001;

/** All that it can mean: one thing, or those to choose from, or nothing. */
export function reckon(pieces: readonly Piece[], now: number, zone: string): readonly When[] {
  const said = sorted(pieces);
  if (!said) return [];
  const today = wallTimeAt(now, zone);
  if (said.every || said.weekdays.length > 1)
    return rhythms(said, today).map((schedule) => ({ kind: "often", schedule }));
  const latest = now + MOST_YEARS_AHEAD * 366 * 86_400_000;
  const moments = momentsOf(said, now, today, zone).filter((at) => at > now && at < latest);
  return [...new Set(moments)].map((at) => ({ kind: "once", at }));
}

export const isBeforeSleep = ({ hour }: WallTime): boolean => hour < FIRST_HOUR_OF_DAY;

type Of<Kind extends Piece["kind"]> = Extract<Piece, { kind: Kind }>;

interface Said {
  readonly after: readonly Of<"after">[];
  readonly weekdays: readonly Of<"weekday">[];
  readonly day: Of<"day"> | undefined;
  readonly week: Of<"week"> | undefined;
  readonly date: Of<"date"> | undefined;
  readonly monthEnd: boolean;
  readonly nextMonth: boolean;
  readonly clock: Of<"clock"> | undefined;
  readonly part: DayPart | undefined;
  readonly every: Of<"every"> | undefined;
}

/** Undefined when something was said twice, or not understood. */
function sorted(pieces: readonly Piece[]): Said | undefined {
  const all = <Kind extends Piece["kind"]>(kind: Kind) =>
    pieces.filter((piece): piece is Of<Kind> => piece.kind === kind);
  const [days, weeks, clocks, dates] = [all("day"), all("week"), all("clock"), all("date")];
  const parts = new Set(all("part").map(({ part }) => part));
  // "Every Monday and every Friday" has one rhythm.
  const every = all("every");
  const rhythmNames = new Set(every.map(({ unit, count }) => `${unit} ${count}`));
  const mostSaid = Math.max(
    ...[days, weeks, clocks, dates].map(({ length }) => length),
    parts.size,
    rhythmNames.size,
  );
  if (pieces.length === 0 || mostSaid > 1 || all("unclear").length > 0) return undefined;
  return {
    after: all("after"),
    weekdays: all("weekday"),
    day: days[0],
    week: weeks[0],
    date: dates[0],
    monthEnd: all("month-end").length > 0,
    nextMonth: all("next-month").length > 0,
    clock: clocks[0],
    part: [...parts][0],
    every: every[0],
  };
}

/** What the hour can mean: nothing where it contradicts the part of the day. */
function timesOf(said: Said): readonly Time[] {
  const { clock, part } = said;
  if (!clock) return [part ? { hour: dayParts[part][0], minute: 0 } : usualTime];
  const { hour, minute, of24 } = clock;
  if (hour > 24 || minute > 59) return [];
  const halves = of24 ? [hour] : halvesOf(hour);
  const [, from, to] = part ? dayParts[part] : [0, 0, 24];
  const isMeant = (one: number) =>
    part !== undefined ||
    of24 ||
    (one < 12 ? hour > LAST_AFTERNOON_HOUR : hour < FIRST_MORNING_HOUR);
  const inPart = halves.filter((one) => one >= from && one <= to);
  // "At one at night" is after midnight: of which day, isn't plain where one is named.
  const isLate = (part === "evening" || part === "night") && hour <= LAST_HOUR_OF_NIGHT;
  if (isLate && inPart.length === 0 && !namesDay(said)) return [{ hour, minute }];
  const hours = hour === 12 && !part && !of24 ? [12] : inPart.filter(isMeant);
  return hours.map((one) => ({ hour: one, minute }));
}

const namesDay = ({ day, week, date, weekdays, monthEnd, nextMonth }: Said) =>
  Boolean(day ?? week ?? date ?? weekdays[0]) || monthEnd || nextMonth;

const halvesOf = (hour: number) => (hour === 12 ? [0, 12, 24] : [hour, hour + 12]);

function rhythms(said: Said, today: WallTime): readonly string[] {
  const { every, weekdays, date, monthEnd, clock, part } = said;
  if (said.after.length > 0 || said.day || said.week || said.nextMonth) return [];
  const { unit = "week", count = 1 } = every ?? {};
  const isPlain = weekdays.length === 0 && !date && !monthEnd;
  if (unit === "minute" || unit === "hour") {
    if (!isPlain || clock || part) return [];
    if (unit === "minute") return 60 % count === 0 ? [`*/${count} * * * *`] : [];
    return 24 % count === 0 ? [count === 1 ? "0 * * * *" : `0 */${count} * * *`] : [];
  }
  const days = count === 1 ? dayFields(said, unit, today) : undefined;
  if (days === undefined) return [];
  const times = timesOf(said);
  // Midnight ends the day that was named, and a schedule has only its beginning.
  if (days !== "* * *" && times.some(({ hour }) => hour === 24)) return [];
  return times.map(({ hour, minute }) => `${minute} ${hour % 24} ${days}`);
}

/** Undefined for rhythms like "the first Monday of each month", of which none comes of five fields. */
function dayFields(
  { weekdays, date, monthEnd }: Said,
  unit: Of<"every">["unit"],
  today: WallTime,
): string | undefined {
  if (weekdays.length > 0) {
    const named = [...new Set(weekdays.map(({ weekday }) => weekday))].sort();
    const isWeekly = unit === "week" && !date && !monthEnd;
    return isWeekly ? `* * ${named}` : undefined;
  }
  if (monthEnd) return unit === "month" ? "L * *" : undefined;
  if (date?.month !== undefined) {
    const isYearly = date.day <= lengthOf({ year: COMMON_YEAR, month: date.month });
    const isPlain = unit === "year" && date.year === undefined;
    return isPlain && isYearly ? `${date.day} ${date.month} *` : undefined;
  }
  if (date) return unit === "month" && date.day <= LAST_COMMON_DAY ? `${date.day} * *` : undefined;
  if (unit === "weekday") return "* * 1-5";
  if (unit === "week") return `* * ${weekdayOf(today)}`;
  return unit === "day" ? "* * *" : undefined;
}

function momentsOf(said: Said, now: number, today: WallTime, zone: string): readonly number[] {
  const { after, clock, part } = said;
  const at = (day: WallTime, { hour, minute }: Time) =>
    momentOf(onDay(day, 0, { hour, minute }), zone) ?? Number.NaN;
  const days = daysOf(said, today);
  if (after.length > 0) {
    if (days !== undefined) return [];
    const minutes = after.map(({ unit, count }) =>
      unit === "minute" ? count : unit === "hour" ? count * 60 : Number.NaN,
    );
    const sum = minutes.reduce((left, right) => left + right);
    if (!Number.isNaN(sum)) return clock || part ? [] : [now + sum * 60_000];
    const [first] = after;
    if (!first || after.length > 1 || !Number.isInteger(first.count)) return [];
    const times = clock || part ? timesOf(said) : [today];
    return times.map((time) => at(later(today, first), time));
  }
  // "Today" leaves the hour open, and "tomorrow at midnight" on which side of the day.
  const isOpen = said.day?.days === 0 ? !clock && !part : said.day && part === "midnight";
  if (isOpen || (!days && !clock && !part)) return [];
  const times = timesOf(said);
  const hasHalves = clock !== undefined && !clock.of24 && part === undefined;
  const halves = hasHalves
    ? halvesOf(clock.hour).map((hour) => ({ hour, minute: clock.minute }))
    : times;
  if (days) {
    const moments = (list: readonly Time[]) =>
      days.flatMap((day) => list.map((time) => at(day, time))).filter((one) => one > now);
    // "Today at 8", said at noon, is in the evening.
    const meant = moments(times);
    return meant.length === 0 && said.day?.days === 0 ? moments(halves).slice(0, 1) : meant;
  }
  const next = (time: Time) =>
    [0, 1].map((ahead) => at(onDay(today, ahead, usualTime), time)).find((one) => one > now) ??
    Number.NaN;
  const soonest = Math.min(...halves.map(next));
  const usual = times.map(next);
  // "At 8", said at seven in the evening: the other eight o'clock comes first.
  return usual.includes(soonest) ? [soonest] : [soonest, ...usual.slice(0, 1)];
}

/** The days that can be meant; undefined when none was named, empty when they contradict. */
function daysOf(said: Said, today: WallTime): readonly WallTime[] | undefined {
  const { day, week, date, monthEnd, nextMonth } = said;
  const [weekday] = said.weekdays;
  const inDays = (days: number) => onDay(today, days, usualTime);
  const sinceMonday = (one: number) => (one + 6) % 7;
  const now = weekdayOf(today);
  if (date || monthEnd || nextMonth) {
    if (day || week || (date && monthEnd)) return [];
    const found = monthEnd
      ? lastDay(today, nextMonth ? 1 : 0)
      : date && dayOf(date, today, nextMonth);
    const isRight = found && (!weekday || weekdayOf(found) === weekday.weekday);
    return isRight ? [found] : [];
  }
  if (day) {
    if (week || weekday) return [];
    return day.days === 1 && isBeforeSleep(today) ? [inDays(0), inDays(1)] : [inDays(day.days)];
  }
  if (week) {
    if (!weekday && week.weeks === 0) return [];
    const named = sinceMonday(weekday?.weekday ?? 1);
    return [inDays(named - sinceMonday(now) + 7 * week.weeks)];
  }
  if (!weekday) return undefined;
  const ahead = (weekday.weekday - now + 7) % 7;
  // A weekday that is named on that day itself may be today. "Next Friday", said on a Wednesday,
  // means either.
  const isThisWeek = sinceMonday(weekday.weekday) > sinceMonday(now);
  if (ahead === 0) return weekday.isNext ? [inDays(7)] : [inDays(0), inDays(7)];
  return weekday.isNext && isThisWeek ? [inDays(ahead), inDays(ahead + 7)] : [inDays(ahead)];
}

function weekdayOf({ year, month, day }: WallTime): number {
  return new Date(Date.UTC(year, month - 1, day)).getUTCDay();
}

/** Counts on over the ends of days and months. */
function onDay({ year, month, day }: WallTime, days: number, { hour, minute }: Time): WallTime {
  const date = new Date(Date.UTC(year, month - 1, day + days, hour, minute));
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
  };
}

const firstOf = (today: WallTime, months: number) =>
  onDay({ ...today, month: today.month + months, day: 1 }, 0, usualTime);

const lengthOf = ({ year, month }: Pick<WallTime, "year" | "month">) =>
  new Date(Date.UTC(year, month, 0)).getUTCDate();

function lastDay(today: WallTime, months: number): WallTime {
  const first = firstOf(today, months);
  return { ...first, day: lengthOf(first) };
}

/** A month from the last of January is the last of February. */
function later(today: WallTime, { count, unit }: Of<"after">): WallTime {
  if (unit === "day" || unit === "week")
    return onDay(today, count * (unit === "week" ? 7 : 1), usualTime);
  const last = lastDay(today, count * (unit === "year" ? 12 : 1));
  return { ...last, day: Math.min(today.day, last.day) };
}

/** The next day of that name which the calendar has. */
function dayOf(
  { day, month, year }: Of<"date">,
  today: WallTime,
  inNextMonth: boolean,
): WallTime | undefined {
  const isReal = (one: WallTime) => day >= 1 && day <= lengthOf(one);
  if (year !== undefined) {
    const wanted = { ...today, year, month: month ?? 0, day };
    return month !== undefined && month <= 12 && isReal(wanted) ? wanted : undefined;
  }
  if (month !== undefined && (month > 12 || inNextMonth)) return undefined;
  const from = month === undefined ? Number(inNextMonth) : month - today.month;
  // The 29th of February comes every four years, or eight.
  for (let tries = 0; tries <= (inNextMonth ? 0 : 8); tries += 1) {
    const first = firstOf(today, from + tries * (month === undefined ? 1 : 12));
    const isAhead = first.year > today.year || first.month > today.month || day >= today.day;
    const isPast = first.year === today.year && first.month < today.month;
    if (isReal(first) && isAhead && !isPast) return { ...first, day };
  }
  return undefined;
}

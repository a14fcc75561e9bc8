// "Make that at four" and "forget it", said right after a reminder was booked. What is said of the
// time changes only that: the day stays, or the hour.

import { isDeepStrictEqual } from "node:util";
import { wallTimeAt } from "@orvane/protocol/time-zones";
import { momentOf } from "../schedule.ts";
import { clock, day as inDays, type Piece, type Unit } from "./pieces.ts";
import { reckon, type When } from "./reckon.ts";
import { plainly, type Speaker, speakers } from "./request.ts";

export type Correction =
  | { readonly kind: "off" }
  /** Null where it isn't plain which time they mean. */
  | { readonly kind: "move"; readonly when: When | null };

const MOST_READ = 100;
/** Nobody means an earlier one who had another part of the day in mind. */
const FIRST_HOUR = 6;

/** Undefined when it is about something else. */
export function readCorrection(
  content: string,
  booked: When,
  now: number,
  timeZone: string,
): Correction | undefined {
  const text = plainly(content.replace(/\s+/g, " ").trim());
  if (text.length > MOST_READ) return undefined;
  const possible = speakers.filter(({ signs }) => signs.test(text));
  if (possible.some((speaker) => isRest(speaker, "callsOff", text))) return { kind: "off" };
  // "Make that 4."
  const [, hour] = /^\D+\b(\d{1,2})\b\D*$/.exec(text) ?? [];
  const isHour =
    hour !== undefined && possible.some((one) => isRest(one, "glue", text.replace(hour, "")));
  if (isHour) return { kind: "move", when: moved([clock(Number(hour))], booked, now, timeZone) };
  for (const speaker of possible) {
    const { find, findShifts } = speaker.language;
    const [shift] = saidAlone(speaker, text, findShifts(text));
    if (shift?.kind === "after")
      return { kind: "move", when: shifted(booked, shift, now, timeZone) };
    const said = saidAlone(speaker, text, find(text));
    if (said.length > 0) return { kind: "move", when: moved(said, booked, now, timeZone) };
  }
  return undefined;
}

/** The pieces, where nothing else is said. */
function saidAlone(
  speaker: Speaker,
  text: string,
  all: ReturnType<Speaker["language"]["find"]>,
): readonly Piece[] {
  const found = all.filter(({ pieces }) => pieces.length > 0);
  const rest = found.reduceRight(
    (left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`,
    text,
  );
  return isRest(speaker, "glue", rest) ? found.flatMap(({ pieces }) => pieces) : [];
}

/** Whether nothing is said but these words, and those that go with a correction. */
function isRest({ language }: Speaker, list: "callsOff" | "glue", text: string): boolean {
  const { pattern, corrects, joining, polite } = language;
  const named = pattern(language[list]);
  // "And on Friday" wants one more.
  if (new RegExp(`^${pattern(joining, "iu").source}`, "iu").test(text)) return false;
  if (list === "callsOff" && !pattern(language.callsOff, "iu").test(text)) return false;
  const rest = text
    .replace(named, " ")
    .replace(pattern(corrects), " ")
    .replace(pattern(polite), " ");
  return !/[\p{L}\p{N}]/u.test(rest);
}

const HOURS: Readonly<Partial<Record<Unit, number>>> = {
  minute: 1 / 60,
  hour: 1,
  day: 24,
  week: 168,
};

/** "An hour later", on the clocks of the zone. */
function shifted(
  booked: When,
  { count, unit }: Extract<Piece, { kind: "after" }>,
  now: number,
  zone: string,
): When | null {
  const minutes = Math.round((HOURS[unit] ?? Number.NaN) * count * 60);
  if (Number.isNaN(minutes)) return null;
  if (booked.kind === "once") {
    const there = wallTimeAt(booked.at, zone);
    const wall = new Date(
      Date.UTC(there.year, there.month - 1, there.day, there.hour, there.minute + minutes),
    );
    const at = momentOf(wallTimeAt(wall.getTime(), "UTC"), zone);
    return at !== undefined && at > now ? { kind: "once", at } : null;
  }
  const [minute = "", hour = "", ...days] = booked.schedule.split(" ");
  const sum = Number(hour) * 60 + Number(minute) + minutes;
  // Another day isn't only another time.
  return sum >= 0 && sum < 24 * 60
    ? { kind: "often", schedule: [sum % 60, Math.floor(sum / 60), ...days].join(" ") }
    : null;
}

/** The one of the times that comes nearest to what was booked: "at four" is in the same half. */
function moved(said: readonly Piece[], booked: When, now: number, zone: string): When | null {
  const has = (...kinds: readonly Piece["kind"][]) => said.some(({ kind }) => kinds.includes(kind));
  const [minute = 0, hour = 0] =
    booked.kind === "once"
      ? [wallTimeAt(booked.at, zone).minute, wallTimeAt(booked.at, zone).hour]
      : booked.schedule.split(" ").map(Number);
  const hasTime = has("clock", "part", "after", "unclear");
  const hasDay = has("day", "date", "weekday", "week", "month-end", "next-month", "after", "every");
  if (!hasTime && Number.isNaN(hour + minute)) return null;
  const times = hasTime ? bothHalves(said) : [[...said, clock(hour, minute, true)]];
  const found = times.flatMap((pieces) => {
    if (hasDay) return reckon(withRhythm(pieces, booked), now, zone);
    if (booked.kind === "often") return atOtherHour(pieces, booked.schedule, now, zone);
    return reckon([...pieces, dayOf(booked.at, now, zone)], now, zone);
  });
  const distance = (when: When) => {
    const at = when.kind === "once" ? wallTimeAt(when.at, zone) : hourOf(when.schedule);
    const isAtNight = at.hour < FIRST_HOUR && hour >= FIRST_HOUR;
    return Math.abs(at.hour - hour + (at.minute - minute) / 60) + (isAtNight ? 24 : 0);
  };
  // One day of many can't be moved alone.
  const possible = found.filter(
    (when) => (booked.kind === "once" || when.kind === "often") && !isDeepStrictEqual(when, booked),
  );
  return possible.sort((left, right) => distance(left) - distance(right))[0] ?? null;
}

function hourOf(schedule: string): { readonly hour: number; readonly minute: number } {
  const [minute = 0, hour = 0] = schedule.split(" ").map(Number);
  return { hour, minute };
}

function bothHalves(said: readonly Piece[]): readonly (readonly Piece[])[] {
  const named = said.find((piece) => piece.kind === "clock");
  if (!named || named.of24 || named.hour > 12 || said.some(({ kind }) => kind === "part"))
    return [said];
  const others = said.filter((piece) => piece !== named);
  return [0, 12].map((half) => [...others, clock((named.hour % 12) + half, named.minute, true)]);
}

/** A weekly reminder stays one when it moves to another weekday. */
const withRhythm = (pieces: readonly Piece[], booked: When): readonly Piece[] =>
  booked.kind === "often" &&
  /^\S+ \S+ \* \* \S+$/.test(booked.schedule) &&
  pieces.some(({ kind }) => kind === "weekday") &&
  !pieces.some(({ kind }) => kind === "every")
    ? [{ kind: "every", unit: "week", count: 1 }, ...pieces]
    : pieces;

/** Its days stay as they are. */
function atOtherHour(
  pieces: readonly Piece[],
  schedule: string,
  now: number,
  zone: string,
): readonly When[] {
  const [minute = "", hour = "", ...days] = schedule.split(" ");
  if (!/^\d+$/.test(minute) || !/^\d+$/.test(hour)) return [];
  return reckon([{ kind: "every", unit: "day", count: 1 }, ...pieces], now, zone).flatMap((when) =>
    when.kind === "often"
      ? [{ kind: "often", schedule: [...when.schedule.split(" ").slice(0, 2), ...days].join(" ") }]
      : [],
  );
}

function dayOf(at: number, now: number, zone: string): Piece {
  const [there, today] = [wallTimeAt(at, zone), wallTimeAt(now, zone)];
  const { year, month, day } = there;
  return year === today.year && month === today.month && day === today.day
    ? inDays(0)
    : { kind: "date", day, month, year };
}

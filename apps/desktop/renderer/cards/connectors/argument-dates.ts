// Dates in the arguments of tools: an instant, a time on somebody's wall, or a day.

import {
  isValidTimeZone,
  localTimeZone,
  zonedWallTimeToInstant,
} from "@orvane/protocol/time-zones";
import { formatLocaleDateTime } from "../../i18n/format.ts";

export interface ParsedDate {
  readonly date: Date;
  /** A day without a time, kept as noon UTC. */
  readonly allDay: boolean;
  readonly timeZone?: string;
}

/**
 * Groups 1 to 6 hold the date and the clock, 7 the fraction of a second and 8 the offset. Seconds,
 * fraction and offset may be missing.
 */
const dateTime =
  /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d)(?::(\d\d)(?:\.(\d{1,9}))?)?(Z|[+-]\d\d:?\d\d)?$/i;

function parseDateTimeText(value: string, zone?: string): ParsedDate | undefined {
  const match = dateTime.exec(value.trim());
  if (!match) return undefined;
  // A zone that isn't valid is left out, and a text without an offset is then read in the
  // machine's local zone. Only the caller's zone can be dropped so, as parseDateArgument refuses a
  // record with a bad zone of its own.
  const timeZone = zone && isValidTimeZone(zone) ? { timeZone: zone.trim() } : {};
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = match
    .slice(1, 7)
    .map((digits) => Number(digits ?? 0));
  // Cut to three digits or filled up on the right: "5" gives 500, "123456" gives 123, and no
  // fraction gives 0.
  const millisecond = Number((match[7] ?? "").slice(0, 3).padEnd(3, "0"));
  const offset = match[8];
  if (offset) {
    // The ISO form that Date reads has a colon in its offset, so "+0530" becomes "+05:30"; "Z"
    // stays as it is.
    const withColon = offset.toUpperCase().replace(/^(.\d\d)(\d\d)$/, "$1:$2");
    const date = new Date(value.trim().toUpperCase().slice(0, -offset.length) + withColon);
    return Number.isNaN(date.getTime()) ? undefined : { date, allDay: false, ...timeZone };
  }
  // A lower-case "t" is no date if there is no offset.
  if (!value.includes("T")) return undefined;
  if (timeZone.timeZone) {
    const wall = { year, month, day, hour, minute, second, millisecond };
    const date = zonedWallTimeToInstant(wall, timeZone.timeZone);
    return date ? { date, allDay: false, ...timeZone } : undefined;
  }
  // Date rolls impossible parts over instead of failing: February 30, 2025 becomes March 2. So the
  // parts are read back and compared; a second above 59 shows up as a changed minute.
  const date = new Date(year, month - 1, day, hour, minute, second, millisecond);
  const isReal =
    date.getFullYear() === year &&
    date.getMonth() === month - 1 &&
    date.getDate() === day &&
    date.getHours() === hour &&
    date.getMinutes() === minute;
  return isReal ? { date, allDay: false } : undefined;
}

function parseDateOnly(value: string): ParsedDate | undefined {
  const text = value.trim();
  if (!/^\d{4}-\d\d-\d\d$/.test(text)) return undefined;
  const date = new Date(`${text}T12:00:00Z`);
  // For a day that doesn't exist, Date is either invalid or lands on another day, and neither
  // passes.
  const isReal = !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text);
  return isReal ? { date, allDay: true } : undefined;
}

const dateKeys = ["datetime", "date_time", "date", "timezone", "time_zone"];

/** A text counts only where its key speaks of dates; a record of date parts always. */
export function parseDateArgument(
  value: unknown,
  isDateLike: boolean,
  zone?: string,
): ParsedDate | undefined {
  if (typeof value === "string")
    return isDateLike ? (parseDateTimeText(value, zone) ?? parseDateOnly(value)) : undefined;
  if (typeof value !== "object" || value === null || Array.isArray(value)) return undefined;
  const entries = Object.entries(value).map(([key, part]) => [snakeDateKey(key), part] as const);
  // One key that isn't about dates is enough to refuse the record, since its value would be lost
  // in a ParsedDate.
  if (entries.length === 0 || !entries.every(([key]) => dateKeys.includes(key))) return undefined;
  const part = (...keys: readonly string[]) =>
    entries.find(
      ([key, text]) => keys.includes(key) && typeof text === "string" && text.trim(),
    )?.[1];
  // If there are two moments, the tool may read the other one.
  const moments = entries.filter(([key, text]) => !key.includes("zone") && text);
  // A date beside a dateTime is refused if both are filled; a null or empty one doesn't count.
  if (moments.length > 1) return undefined;
  const time = part("date_time", "datetime") as string | undefined;
  const ownZone = part("timezone", "time_zone") as string | undefined;
  // Falling back on the caller's zone here would show a moment that the record doesn't name.
  if (ownZone && !isValidTimeZone(ownZone)) return undefined;
  if (time) return parseDateTimeText(time, ownZone ?? zone);
  const day = part("date") as string | undefined;
  return day ? parseDateOnly(day) : undefined;
}

const snakeDateKey = (key: string) => key.replace(/([a-z])([A-Z])/g, "$1_$2").toLowerCase();

export interface DateReader {
  readonly locale: string;
  /** The zone whose name isn't written. */
  readonly timeZone?: string | undefined;
}

const dayParts = { weekday: "short", month: "short", day: "numeric" } as const;
const clockParts = { hour: "2-digit", minute: "2-digit", hourCycle: "h23" } as const;

function inZone(date: Date, zone: string, { locale }: DateReader, options: object): string {
  return formatLocaleDateTime(locale, date, { ...options, timeZone: zone });
}

/**
 * A day must be read back in the zone it was stored in: noon UTC on March 4 is already March 5 in
 * Auckland.
 */
const zoneOf = ({ allDay, timeZone }: ParsedDate, shared?: string) =>
  allDay ? "UTC" : (timeZone ?? shared ?? localTimeZone());

const dayText = (parsed: ParsedDate, reader: DateReader, shared?: string) =>
  inZone(parsed.date, zoneOf(parsed, shared), reader, dayParts);

function momentText(parsed: ParsedDate, reader: DateReader, shared?: string): string {
  const day = dayText(parsed, reader, shared);
  return parsed.allDay ? day : `${day} ${clockText(parsed, reader, shared)}`;
}

const clockText = (parsed: ParsedDate, reader: DateReader, shared?: string) =>
  inZone(parsed.date, zoneOf(parsed, shared), reader, clockParts);

function zoneSuffix(zone: string | undefined, reader: DateReader): string {
  return zone && zone !== (reader.timeZone ?? localTimeZone()) ? ` (${zone})` : "";
}

/** Days are written without their year. Undefined while it is the present one. */
export function otherYear(
  days: readonly ParsedDate[],
  nowMs: number,
  reader: DateReader,
): string | undefined {
  const yearAt = (date: Date, zone: string) => inZone(date, zone, reader, { year: "numeric" });
  // Each year is taken in the zone of its own date, the present one in the local zone. December
  // 31, 2024 and January 1, 2025 give "2024 – 2025", even if one of them is the present year.
  const years = new Set(days.map((parsed) => yearAt(parsed.date, zoneOf(parsed))));
  const present = yearAt(new Date(nowMs), localTimeZone());
  return years.size === 1 && years.has(present) ? undefined : [...years].join(" – ");
}

export function formatSingleDate(parsed: ParsedDate, reader: DateReader): string {
  return momentText(parsed, reader) + (parsed.allDay ? "" : zoneSuffix(parsed.timeZone, reader));
}

export function formatDateRange(start: ParsedDate, end: ParsedDate, reader: DateReader): string {
  // If just one end names a zone, the other is written in it too, so that one suffix holds for
  // both.
  const shared = start.timeZone ?? end.timeZone;
  if (start.timeZone && end.timeZone && start.timeZone !== end.timeZone)
    return `${formatSingleDate(start, reader)} – ${formatSingleDate(end, reader)}`;
  const numeric = { year: "numeric", month: "numeric", day: "numeric" };
  // These texts are only compared, never shown, hence the fixed locale. The year keeps the same
  // day of two years apart.
  const [first, last] = [start, end].map((parsed) =>
    inZone(parsed.date, zoneOf(parsed, shared), { locale: "en" }, numeric),
  );
  const suffix = start.allDay && end.allDay ? "" : zoneSuffix(shared, reader);
  const from = momentText(start, reader, shared);
  if (first !== last) return `${from} – ${momentText(end, reader, shared)}${suffix}`;
  // On one day the end adds only its clock, as in "Tue, Mar 4 09:00 – 10:30", and an end without a
  // time adds nothing.
  return end.allDay ? from : `${from} – ${clockText(end, reader, shared)}${suffix}`;
}

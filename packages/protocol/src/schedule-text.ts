// Schedules in words. They have five fields: minute, hour, day of the month, month and
// weekday; "L" is the last day of a month.

import { bcp47For } from "./i18n/locales.ts";

export type ScheduleTextKey = `desktop.schedule.${
  | "daily"
  | "hourly"
  | "hours"
  | "minute"
  | "minutes"
  | "month_end"
  | "monthly"
  | "weekdays"
  | "weekly"
  | "yearly"
  | "at"}`;
export type ScheduleTexts = (
  key: ScheduleTextKey,
  values: Readonly<Record<string, string | number>>,
) => string;

const LEAP_YEAR = 2000;
const usual =
  /^(\d{1,2}) (\d{1,2}(?:,\d{1,2})*|\*(?:\/1)?) (\d{1,2}(?:,\d{1,2})*|L|\*) (\d{1,2}|\*) (\*|1-5|[0-6](?:,[0-6])*)$/;

/** "At 9:00", as the language says it. */
export function atTime(text: ScheduleTexts, hour: number, minute: number): string {
  const time = `${hour}:${String(minute).padStart(2, "0")}`;
  return text("desktop.schedule.at", { hour, time });
}

/** The usual ones in words, others as they are written. */
export function scheduleText(schedule: string, locale: string, text: ScheduleTexts): string {
  const plain = withNumberedDays(schedule);
  const [, minute = "", hour = "", day = "", month = "", weekdays = ""] = usual.exec(plain) ?? [];
  if (minute === "") return everyFew(plain, text) ?? schedule;
  const isDaily = day === "*" && month === "*";
  if (hour.startsWith("*"))
    return isDaily && weekdays === "*" ? text("desktop.schedule.hourly", {}) : schedule;
  const language = bcp47For(locale);
  const listed = (items: readonly string[]) => new Intl.ListFormat(language).format(items);
  const time = listed(numbersIn(hour).map((one) => atTime(text, one, Number(minute))));
  if (!isDaily) {
    if (weekdays !== "*" || day === "*") return schedule;
    if (day === "L") return month === "*" ? text("desktop.schedule.month_end", { time }) : schedule;
    if (month === "*") {
      const days = numbersIn(day).map(String);
      return text("desktop.schedule.monthly", { day: listed(days), count: days.length, time });
    }
    const date = new Date(Date.UTC(LEAP_YEAR, Number(month) - 1, Number(day)));
    // The 30th of February would read as another day.
    if (date.getUTCDate() !== Number(day)) return schedule;
    const format = { month: "long", day: "numeric", timeZone: "UTC" } as const;
    return text("desktop.schedule.yearly", {
      date: date.toLocaleDateString(language, format),
      time,
    });
  }
  if (weekdays === "*") return text("desktop.schedule.daily", { time });
  if (weekdays === "1-5") return text("desktop.schedule.weekdays", { time });
  // The fourth of January 1970 was a Sunday.
  const names = weekdays.split(",").map((weekday) =>
    new Date(Date.UTC(1970, 0, 4 + Number(weekday))).toLocaleDateString(language, {
      weekday: "long",
      timeZone: "UTC",
    }),
  );
  return text("desktop.schedule.weekly", { day: listed(names), time });
}

const numbersIn = (field: string): readonly number[] =>
  [...new Set(field.split(",").map(Number))].sort((one, other) => one - other);

const dayNames = ["sun", "mon", "tue", "wed", "thu", "fri", "sat"];

/** Agents also write "MON-FRI" and "1-3" for weekdays, and 7 for a Sunday. */
function withNumberedDays(schedule: string): string {
  const fields = schedule.trim().split(/\s+/);
  const numbered = (fields[4] ?? "")
    .toLowerCase()
    .replace(/[a-z]{3}/g, (name) => String(dayNames.indexOf(name)));
  const days = numbered.split(",").flatMap((part) => {
    const [, from, to = from] = /^([0-7])(?:-([0-7]))?$/.exec(part) ?? [];
    const count = Math.max(0, Number(to) - Number(from) + 1) || 0;
    // Nothing is said of days that can't be read.
    return count === 0 ? [-1] : Array.from({ length: count }, (_, day) => (Number(from) + day) % 7);
  });
  if (!days.includes(-1)) {
    const each = [...new Set(days)];
    const inOrder = each.toSorted().join("");
    fields[4] = inOrder === "12345" ? "1-5" : inOrder === "0123456" ? "*" : each.join(",");
  }
  return fields.join(" ");
}

function everyFew(schedule: string, text: ScheduleTexts): string | undefined {
  if (/^\*(?:\/1)?(?: \*){4}$/.test(schedule)) return text("desktop.schedule.minute", {});
  const [, minutes] = /^\*\/([2-9]|[1-9]\d) \* \* \* \*$/.exec(schedule) ?? [];
  // Others start anew at the full hour.
  if (minutes && 60 % Number(minutes) === 0) return text("desktop.schedule.minutes", { minutes });
  const [, hours] = /^0 \*\/([2-9]|[1-9]\d) \* \* \*$/.exec(schedule) ?? [];
  return hours && 24 % Number(hours) === 0 ? text("desktop.schedule.hours", { hours }) : undefined;
}

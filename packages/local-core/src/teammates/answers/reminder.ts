// Reminders, read from plain English. What is said without "every" happens once.

import type { Answer } from "./reply.ts";

const weekdays = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];
const anyWeekday = weekdays.join("|");
const hoursOfDay: Readonly<Record<string, number>> = {
  morning: 9,
  noon: 12,
  afternoon: 15,
  evening: 19,
  night: 20,
};
const MINUTE_MS = 60_000;
const unitMinutes: Readonly<Record<string, number>> = {
  minute: 1,
  hour: 60,
  day: 1440,
  week: 10_080,
};
/** "At four" is in the afternoon, "at eight" in the morning. */
const FIRST_MORNING_HOUR = 7;
const LONGEST_READ = 1000;
const LONGEST_TITLE = 80;

const clock = String.raw`at \d{1,2}(?::\d{2})?(?: ?[ap]m)?`;
const pause = String.raw`in (?:\d{1,4}|an?|half an) (?:minute|hour|day|week)s?`;
const dayPart = Object.keys(hoursOfDay).join("|");
const timing = `(?:(?:(?:on|next|this|every|each|at) )*(?:(?:${anyWeekday}|weekday|workday|working day)s?|day|hour|week|${dayPart})|today|tonight|tomorrow|hourly|daily|weekly|${clock}|${pause})`;
const somewhere = new RegExp(String.raw`\b${timing}\b`, "i");
const atTheEnd = new RegExp(String.raw`[\s,]+${timing}$`, "i");

export const reminderAnswer: Answer = ({ content }) => {
  const { when, what } = parts(content.replace(/\s+/g, " ").trim().slice(0, LONGEST_READ));
  const found = scheduleFrom(when, new Date());
  if (!found)
    return {
      text: "I can do that once, every hour, every day, every weekday, or on the same days each week. Which shall it be?",
    };
  const { words, ...schedule } = found;
  const prompt =
    what.length > LONGEST_TITLE ? `${what.slice(0, LONGEST_TITLE - 1).trimEnd()}…` : what;
  return {
    text: `It's in the book: **${words}**, I'll write to you about “${prompt}”. You can pause or delete it under [Your scheduled jobs](/app/scheduled). I only wake up while Orvane is open.`,
    task: { title: prompt, prompt, ...schedule },
  };
};

/** "Remind me tomorrow to call Ines", or "remind me to call Ines tomorrow". */
function parts(content: string): { readonly when: string; readonly what: string } {
  const plain = content.replace(/[.!?]+$/, "");
  const [, before = "", wish = plain] = /^(.*?)\b(?:to|about|that) (.+)$/i.exec(plain) ?? [];
  if (somewhere.test(before)) return { when: before, what: wish };
  let what = wish;
  while (atTheEnd.test(what)) what = what.replace(atTheEnd, "");
  return { when: wish === what ? before : wish.slice(what.length), what };
}

interface Schedule {
  /** Minute, hour, day, month, weekday. */
  readonly schedule: string;
  readonly words: string;
  readonly repeat?: number;
}

/** Nothing for rhythms that have no words here, such as every second month. */
export function scheduleFrom(when: string, now: Date): Schedule | undefined {
  const text = when.toLowerCase();
  const days = weekdays.flatMap((name, day) => (text.includes(name) ? [day] : []));
  const time = timeIn(text);
  const [hour, minute] = time ?? [hoursOfDay.morning ?? 0, 0];
  const isPlural = new RegExp(String.raw`\b(?:${anyWeekday}|weekday|workday)s\b`).test(text);
  if (isPlural || /\b(?:every|each|hourly|daily|weekly|monthly|yearly)\b/.test(text)) {
    const at = `at ${timeText(hour, minute)}`;
    if (/\b(?:(?:every|each) hour|hourly)\b/.test(text))
      return { schedule: "0 * * * *", words: "every hour" };
    const isWeekly = /\b(?:(?:every|each) week|weekly)\b/.test(text);
    const named = days.length === 0 && isWeekly ? [now.getDay()] : days;
    if (named.length > 0) {
      const names = new Intl.ListFormat("en").format(named.map(nameOf));
      return { schedule: `${minute} ${hour} * * ${named}`, words: `every ${names} ${at}` };
    }
    if (/\b(?:weekday|workday|working day)s?\b/.test(text))
      return { schedule: `${minute} ${hour} * * 1-5`, words: `every weekday ${at}` };
    const isDaily = new RegExp(String.raw`\b(?:(?:every|each) (?:day|${dayPart})|daily)\b`);
    return isDaily.test(text)
      ? { schedule: `${minute} ${hour} * * *`, words: `every day ${at}` }
      : undefined;
  }
  if (days.length > 1) return undefined;
  const date = dateIn(text, days[0], time, now);
  return {
    schedule: `${date.getMinutes()} ${date.getHours()} ${date.getDate()} ${date.getMonth() + 1} *`,
    words: `${dayText(date, now)} at ${timeText(date.getHours(), date.getMinutes())}`,
    repeat: 1,
  };
}

type Time = readonly [hour: number, minute: number];

function timeIn(text: string): Time | undefined {
  const [, digits, minutes = "0", half] =
    /\bat (\d{1,2})(?::(\d{2}))? ?(am|pm)?\b/.exec(text) ?? [];
  if (digits === undefined) {
    const part = Object.keys(hoursOfDay).find((name) => text.includes(name));
    return part === undefined ? undefined : [hoursOfDay[part] ?? 0, 0];
  }
  const named = Number(digits) % (half ? 12 : 24);
  const isLater = half ? half === "pm" : named > 0 && named < FIRST_MORNING_HOUR;
  return [isLater ? named + 12 : named, Math.min(Number(minutes), 59)];
}

/** After a while, on the day that is named, or when the hour comes round next. */
function dateIn(text: string, weekday: number | undefined, time: Time | undefined, now: Date) {
  const [, count = "", unit = ""] =
    /\bin (\d{1,4}|an?|half an) (minute|hour|day|week)s?\b/.exec(text) ?? [];
  if (unit) {
    const units = count === "half an" ? 0.5 : Number(count) || 1;
    const minutes = now.getTime() / MINUTE_MS + units * (unitMinutes[unit] ?? 0);
    return new Date(Math.ceil(minutes) * MINUTE_MS);
  }
  const [hour, minute] = time ?? [hoursOfDay.morning ?? 0, 0];
  const inDays = (days: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour, minute);
  if (weekday !== undefined) {
    const days = (weekday - now.getDay() + 7) % 7;
    return inDays(days === 0 && inDays(0) <= now ? 7 : days);
  }
  return inDays(text.includes("tomorrow") || inDays(0) <= now ? 1 : 0);
}

function timeText(hour: number, minute: number): string {
  return `${hour}:${String(minute).padStart(2, "0")}`;
}

function nameOf(weekday: number): string {
  const name = weekdays[weekday] ?? "";
  return name.charAt(0).toUpperCase() + name.slice(1);
}

function dayText(date: Date, now: Date): string {
  const dayOf = (one: Date) => Date.UTC(one.getFullYear(), one.getMonth(), one.getDate());
  const days = (dayOf(date) - dayOf(now)) / (1440 * MINUTE_MS);
  if (days < 2) return days === 0 ? "today" : "tomorrow";
  if (days < 7) return `on ${nameOf(date.getDay())}`;
  return `on ${date.toLocaleDateString("en", { day: "numeric", month: "long" })}`;
}

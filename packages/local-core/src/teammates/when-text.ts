// A moment or a rhythm in words, for whoever reads them where they are.

import { bcp47For } from "@orvane/protocol/i18n/locales";
import { atTime, scheduleText } from "@orvane/protocol/schedule-text";
import { wallTimeAt } from "@orvane/protocol/time-zones";
import { say, sharedTexts } from "./spoken/spoken.ts";
import type { When } from "./task-times.ts";

export interface Reader {
  readonly locale: string;
  readonly timeZone: string;
}

/** A job's time, and how often it comes where it has an end: "every minute · 2×". */
export function jobTimes(
  job: When & { readonly repeat?: number | undefined },
  reader: Reader,
  now: number,
): string {
  const when = whenText(job, reader, now);
  return job.repeat === undefined ? when : `${when} · ${job.repeat}×`;
}

/** Until then, "tomorrow" is for many the day that has already begun. */
const FIRST_HOUR_OF_DAY = 4;

/** "Tomorrow at 9:00", "Friday, March 13 at 9:00", "every Monday at 9:00". */
export function whenText(when: When, { locale, timeZone }: Reader, now: number): string {
  const text = sharedTexts(locale);
  if (when.kind === "often") return scheduleText(when.schedule, locale, text);
  const [then, today] = [wallTimeAt(when.at, timeZone), wallTimeAt(now, timeZone)];
  const time = atTime(text, then.hour, then.minute);
  const days = dayOf(when.at, timeZone) - dayOf(now, timeZone);
  const language = bcp47For(locale);
  const isOpen = days === 1 && today.hour < FIRST_HOUR_OF_DAY;
  if (Math.abs(days) <= 1 && !isOpen) {
    const day = new Intl.RelativeTimeFormat(language, { numeric: "auto" }).format(days, "day");
    return say(locale, "reminder.day_time", { day, time });
  }
  const day = new Date(when.at).toLocaleDateString(language, {
    timeZone,
    weekday: "long",
    day: "numeric",
    month: "long",
    ...(then.year !== today.year && { year: "numeric" }),
  });
  return say(locale, "reminder.date_time", { day, time });
}

function dayOf(at: number, timeZone: string): number {
  const { year, month, day } = wallTimeAt(at, timeZone);
  return Date.UTC(year, month - 1, day) / 86_400_000;
}

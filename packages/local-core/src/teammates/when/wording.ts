// A moment or a rhythm in words, for whoever reads them where they are.

import { bcp47For } from "@orvane/protocol/i18n/locales";
import { atTime, scheduleText } from "@orvane/protocol/schedule-text";
import { wallTimeAt } from "@orvane/protocol/time-zones";
import { reminderText, sharedTexts } from "../answers/reminder-texts.ts";
import { isBeforeSleep, type When } from "./reckon.ts";

export interface Reader {
  readonly locale: string;
  readonly timeZone: string;
}

/** "Tomorrow at 9:00", "Friday, March 13 at 9:00", "every Monday at 9:00". */
export function whenText(when: When, { locale, timeZone }: Reader, now: number): string {
  const text = sharedTexts(locale);
  if (when.kind === "often") return scheduleText(when.schedule, locale, text);
  const { hour, minute } = wallTimeAt(when.at, timeZone);
  const time = atTime(text, hour, minute);
  const days = dayOf(when.at, timeZone) - dayOf(now, timeZone);
  const language = bcp47For(locale);
  const isOpen = days === 1 && isBeforeSleep(wallTimeAt(now, timeZone));
  if (Math.abs(days) <= 1 && !isOpen) {
    const day = new Intl.RelativeTimeFormat(language, { numeric: "auto" }).format(days, "day");
    return reminderText(locale, "day_time", { day, time });
  }
  const isThisYear = wallTimeAt(when.at, timeZone).year === wallTimeAt(now, timeZone).year;
  const day = new Date(when.at).toLocaleDateString(language, {
    timeZone,
    weekday: "long",
    day: "numeric",
    month: "long",
    ...(!isThisYear && { year: "numeric" }),
  });
  return reminderText(locale, "date_time", { day, time });
}

function dayOf(at: number, timeZone: string): number {
  const { year, month, day } = wallTimeAt(at, timeZone);
  return Date.UTC(year, month - 1, day) / 86_400_000;
}

/** The same wish, with nothing left open: whoever reads it again finds just that time. */
export function requestText(when: When, what: string, reader: Reader, now: number): string {
  const { locale } = reader;
  const said = whenText(when, reader, now).replace(/(?<![\d:])\d:\d\d/, "0$&");
  // In English, names of days and months keep their capital.
  const isLower = locale !== "en" || /^(?:Every|On|Monthly)\b/.test(said);
  const inside = isLower ? said.charAt(0).toLowerCase() + said.slice(1) : said;
  return reminderText(locale, "request", { when: inside, what });
}

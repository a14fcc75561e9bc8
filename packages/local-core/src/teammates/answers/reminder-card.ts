// The card on which people say when to be reminded, and of what. Nothing is booked but what they see
// there when they press its button.

import type { UiState, UiValue } from "@orvane/protocol/cards/expression/values";
import { bcp47For } from "@orvane/protocol/i18n/locales";
import { scheduleText } from "@orvane/protocol/schedule-text";
import { type WallTime, wallTimeAt } from "@orvane/protocol/time-zones";
import { momentOf, nextTime } from "../schedule.ts";
import { say, sharedTexts } from "../spoken/spoken.ts";
import type { When } from "../task-times.ts";
import { type Reader, whenText } from "../when-text.ts";

/**
 * Today counts as the first, so the list runs from "+0" to six days ahead and meets each weekday
 * once.
 */
const DAYS_NAMED = 7;
/**
 * Counted from the current month, so each month name appears once, with the year it falls in.
 */
const MONTHS_NAMED = 12;
/**
 * The step between minutes on offer: 0, 5, 10 and so on to 55. If the fields hold another minute,
 * such as 37, the filter keeps that one as well, so that the list can show it.
 */
const MINUTES = 5;

/** The fields are texts, as controls hold them; "" is for whoever reads the card to choose. */
export interface ReminderFields {
  readonly what: string;
  /** Minutes from now ("+10"), "tomorrow" at nine, "other" for the fields below, or "off". */
  readonly soon: string;
  /** Days from now ("+1"), a date, the last fields of a schedule, or "date" for a month and a day. */
  readonly day: string;
  /**
   * "0" to "23" without padding, as in the options. While it is "", the buttons that need an hour
   * stay disabled.
   */
  readonly hour: string;
  /**
   * "0" to "59", also unpadded. readRequest fills in "0" when no minute was said, which is why no
   * button waits for it.
   */
  readonly minute: string;
}

/**
 * The value goes into the state of the card and comes back to timeChosen; the label is only for
 * reading.
 */
interface Option {
  readonly value: string;
  readonly label: string;
}

const names = (locale: string) =>
  new Intl.DisplayNames(bcp47For(locale), { type: "dateTimeField" });

/**
 * With "auto", one day ahead reads "tomorrow" rather than "in 1 day". readRequest searches
 * messages for these same phrases, so another format here also changes what it recognises.
 */
export const relative = (locale: string) =>
  new Intl.RelativeTimeFormat(bcp47For(locale), { numeric: "auto" });

/**
 * Intl writes names and phrases as they stand inside a sentence, often in lower case. Scripts
 * without capitals, and an empty text, come out unchanged.
 */
const capital = (text: string) => text.charAt(0).toLocaleUpperCase() + text.slice(1);

/** For what was booked already, the fields wait behind a button. */
export function reminderCard(
  fields: ReminderFields,
  reader: Reader,
  now: number,
  { isBooked = false, isOpen = false } = {},
) {
  const { locale } = reader;
  const field = (name: Intl.DateTimeFormatPartTypes & string) =>
    capital(names(locale).of(name) ?? name);
  // A booked reminder shows no input for its matter, so the button neither sends "what" nor waits
  // for it.
  const own = isBooked ? [] : ["what"];
  // Builds one of three buttons whose conditions exclude each other, so one at most is shown. It
  // sends the fields in "include" and is disabled while a needed one is empty: for a new reminder,
  // the first gets "what == '' || soon == ''", and for a booked one just "soon == ''".
  const send = (when: string, include: readonly string[], ...needed: readonly string[]) => ({
    type: "button",
    action: "send",
    label: isBooked ? say(locale, "reminder.change") : say(locale, "reminder.remind"),
    when,
    include: [...own, ...include],
    disabled: [...own, ...needed].map((name) => `${name} == ''`).join(" || "),
  });
  const clock = ["hour", "minute"];
  // The conditions nest: day and clock show only under "other", month and date only when the day
  // is "date". The buttons below repeat these conditions, so what is sent matches what is on view.
  // timeChosen tells the cases apart by which fields arrive, so the two have to change together.
  const controls = [
    {
      type: "choice",
      bind: "soon",
      label: say(locale, "reminder.when"),
      options: soonOptions(fields, reader, now, isBooked),
    },
    {
      type: "stack",
      when: "soon == 'other'",
      children: [
        {
          type: "select",
          bind: "day",
          label: say(locale, "reminder.which_day"),
          options: dayOptions(reader, now),
        },
        {
          type: "row",
          when: "day == 'date'",
          children: [
            { type: "select", bind: "month", label: field("month"), options: months(reader, now) },
            { type: "number", bind: "date", label: field("day"), min: 1, max: 31, step: 1 },
          ],
        },
        {
          type: "row",
          children: [
            { type: "select", bind: "hour", label: field("hour"), options: numbers(24) },
            {
              type: "select",
              bind: "minute",
              label: field("minute"),
              options: numbers(60).filter(
                ({ value }) => Number(value) % MINUTES === 0 || value === fields.minute,
              ),
            },
          ],
        },
      ],
    },
    send("soon != 'other'", ["soon"], "soon"),
    send("soon == 'other' && day != 'date'", ["day", ...clock], "day", "hour"),
    send("soon == 'other' && day == 'date'", ["month", "date", ...clock], "month", "date", "hour"),
  ];
  // Controls bind to these names. Month and date start unchosen, and isOpen matters only for a
  // booked reminder. No button lists reminderLocale among the fields it sends.
  const state = { ...fields, month: "", date: null, isOpen, reminderLocale: locale };
  return {
    state,
    children: isBooked
      ? [
          {
            type: "button",
            action: "set",
            variant: "secondary",
            label: say(locale, "reminder.change"),
            when: "!isOpen",
            set: { isOpen: true },
          },
          { type: "stack", when: "isOpen", children: controls },
        ]
      : [{ type: "input", bind: "what", label: say(locale, "reminder.what") }, ...controls],
  };
}

function soonOptions(
  { soon }: ReminderFields,
  reader: Reader,
  now: number,
  isBooked: boolean,
): readonly Option[] {
  const { locale } = reader;
  // A delay that was asked for comes first, and the Set drops a repeat: "+25" gives +25, +10, +60,
  // while "+10" gives +10, +60.
  const minutes = [...new Set([...(soon.startsWith("+") ? [soon] : []), "+10", "+60"])];
  // Without hour and minute, timeChosen takes 9:00, so the label shows the very time that choosing
  // "tomorrow" leads to. If there is no such time, the option is left out.
  const tomorrow = timeChosen({ soon: "tomorrow" }, reader.timeZone, now);
  return [
    ...minutes.map((value) => ({ value, label: capital(inMinutes(Number(value), locale)) })),
    ...(tomorrow ? [{ value: "tomorrow", label: capital(whenText(tomorrow, reader, now)) }] : []),
    { value: "other", label: say(locale, "reminder.other_time") },
    ...(isBooked ? [{ value: "off", label: say(locale, "reminder.not_at_all") }] : []),
  ];
}

/**
 * Whole hours are said in hours: 120 becomes "in 2 hours", while 90 stays "in 90 minutes".
 */
export const inMinutes = (count: number, locale: string): string =>
  count % 60 === 0
    ? relative(locale).format(count / 60, "hour")
    : relative(locale).format(count, "minute");

/** Every day, all weekdays, and each day of the week. */
export function rhythmOptions(locale: string): readonly Option[] {
  // The values are the last three fields of a schedule: day of the month, month, weekday. The week
  // runs from Monday to Sunday, which is 0 and so stands last.
  const rhythms = ["* * *", "* * 1-5", ...[1, 2, 3, 4, 5, 6, 0].map((day) => `* * ${day}`)];
  const text = sharedTexts(locale);
  return rhythms.map((value) => {
    // scheduleText wants a whole schedule, so midnight is put in front. The text for the time is
    // then answered with "", and the comma or space left at the end is cut, which leaves the days
    // alone.
    const said = scheduleText(`0 0 ${value}`, locale, (key, values) =>
      key === "desktop.schedule.at" ? "" : text(key, values),
    );
    return { value, label: said.replace(/[\s,]+$/, "") };
  });
}

/**
 * The form of a value tells timeChosen how to read it: a leading "+" counts days, a "*" marks a
 * schedule, and the rest is a date. "date" is only a switch that opens the month and day fields.
 */
function dayOptions({ locale, timeZone }: Reader, now: number): readonly Option[] {
  const today = wallTimeAt(now, timeZone);
  const named = Array.from({ length: DAYS_NAMED }, (_, days) => {
    if (days < 2)
      return { value: `+${days}`, label: capital(relative(locale).format(days, "day")) };
    const date = dateIn(today, days);
    return { value: date.toISOString().slice(0, 10), label: dateText(date, locale) };
  });
  return [
    ...named,
    ...rhythmOptions(locale),
    { value: "date", label: say(locale, "reminder.on_date") },
  ];
}

/**
 * The dates are midnight in UTC, so they must be written in UTC. A time zone west of it would show
 * the day before.
 */
const dateText = (date: Date, locale: string) =>
  capital(
    date.toLocaleDateString(bcp47For(locale), {
      weekday: "long",
      day: "numeric",
      month: "long",
      timeZone: "UTC",
    }),
  );

function months({ locale, timeZone }: Reader, now: number): readonly Option[] {
  const { year, month } = wallTimeAt(now, timeZone);
  const ahead = Array.from({ length: MONTHS_NAMED }, (_, count) => {
    // Months beyond December roll into the next year: from November 2030, a count of 2 gives
    // January 2031, with the value "2031-01". The first of the month is used because it exists in
    // all of them.
    const first = new Date(Date.UTC(year, month - 1 + count, 1));
    const format = { month: "long", year: "numeric", timeZone: "UTC" } as const;
    const label = first.toLocaleDateString(bcp47For(locale), format);
    return { value: first.toISOString().slice(0, 7), label: capital(label) };
  });
  // timeChosen turns "*" into a repeating schedule, so the 15th of every month becomes "15 * *"
  // behind minute and hour.
  return [...ahead, { value: "*", label: say(locale, "reminder.every_month") }];
}

/**
 * The value is "5" where the label is "05". Values stay unpadded because readRequest fills the
 * fields with plain String(hour) and String(minute).
 */
const numbers = (count: number): readonly Option[] =>
  Array.from({ length: count }, (_, value) => ({
    value: String(value),
    label: String(value).padStart(2, "0"),
  }));

/**
 * Counts calendar days, not spans of 24 hours, so a clock change can't shift the result. Days past
 * the end of a month carry over: 30 January plus 3 is 2 February.
 */
const dateIn = ({ year, month, day }: WallTime, days: number) =>
  new Date(Date.UTC(year, month - 1, day + days));

/** Of the fields, a form holds only those that it showed. Undefined for a time that never comes. */
export function timeChosen(chosen: UiState, timeZone: string, now: number): When | undefined {
  // The defaults apply only to fields that are absent, as with "tomorrow", which is sent without a
  // clock. An empty text is not replaced.
  const { soon, day, month, date, hour = 9, minute = 0 } = chosen;
  const today = wallTimeAt(now, timeZone);
  // Puts the clock before the days: 8:30 on weekdays becomes "30 8 * * 1-5". A schedule for which
  // nextTime finds nothing gives undefined.
  const often = (days: string): When | undefined => {
    const schedule = `${minute} ${hour} ${days}`;
    return nextTime(schedule, now, timeZone) === null ? undefined : { kind: "often", schedule };
  };
  // The moment must lie strictly after now. Because a comparison with NaN is false, a number that
  // can't be read ends as undefined here, too.
  const once = (at: number | undefined): When | undefined =>
    at !== undefined && at > now ? { kind: "once", at } : undefined;
  const onDay = (found: string) => {
    const [year = 0, inYear = 0, inMonth = 0] = found.split("-").map(Number);
    const time = { year, month: inYear, day: inMonth, hour: Number(hour), minute: Number(minute) };
    return once(momentOf(time, timeZone));
  };
  // The day is counted from today in the person's time zone and then joined with the chosen clock.
  // "+0" with an hour that has passed gives undefined through once.
  const inDays = (days: number) => onDay(dateIn(today, days).toISOString().slice(0, 10));
  // This has to come before the next line, where Number("tomorrow") would be NaN. There, "+10"
  // becomes 10 minutes, or 600,000 milliseconds.
  if (soon === "tomorrow") return inDays(1);
  if (soon !== undefined) return once(now + Number(soon) * 60_000);
  if (month !== undefined) return month === "*" ? often(`${date} * *`) : onDay(`${month}-${date}`);
  const days = textOf(day);
  if (days.startsWith("+")) return inDays(Number(days));
  return days.includes("*") ? often(days) : onDay(days);
}

/**
 * A value in the state need not be text. Anything else counts as "", so that startsWith and
 * includes can be called on it.
 */
const textOf = (value: UiValue | undefined) => (typeof value === "string" ? value : "");

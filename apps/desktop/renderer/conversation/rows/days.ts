/*
 * Puts message times into words for the rows: whether a message opens a new calendar day, what
 * that day is called, and its clock time. Day names are counted from the day useToday gives, so
 * the label function is made anew when that day or a formatter changes.
 */
import { useCallback } from "react";
import { calendarDaysBetween, dayParts } from "../../i18n/format.ts";
import { useToday } from "../../i18n/here-and-now.ts";
import { useI18n } from "../../i18n/provider.tsx";

type Time = string | number;

export function isNewDay(time: Time, previous: Time | undefined): boolean {
  return previous === undefined || calendarDaysBetween(new Date(previous), new Date(time)) !== 0;
}

export function useDayLabel(): (time: Time) => string {
  const { formatDateTime, formatRelativeUnit } = useI18n();
  const today = useToday();
  return useCallback(
    (time) => {
      const date = new Date(time);
      const now = new Date(today);
      const days = calendarDaysBetween(date, now);
      // Yesterday gives days 1 and is passed on as -1, since relative units count the past as
      // negative.
      if (days === 0 || days === 1) return formatRelativeUnit(-days, "day", { numeric: "auto" });
      // Two to six days back need only the weekday; at seven it would be today's own. Future dates
      // are negative and fall through to the date.
      if (days > 1 && days < 7) return formatDateTime(date, { weekday: "long" });
      return formatDateTime(date, dayParts(date, now));
    },
    [formatDateTime, formatRelativeUnit, today],
  );
}

export function useClockTime(): (time: Time) => string {
  const { formatDateTime } = useI18n();
  return useCallback((time) => formatDateTime(time), [formatDateTime]);
}

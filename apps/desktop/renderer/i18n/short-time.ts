/*
 * Picks a wording by how many calendar days lie between a time and today: the time itself, the
 * word for yesterday, a weekday, or a date.
 */
import { useCallback } from "react";
import { calendarDaysBetween, dayParts } from "./format.ts";
import { useToday } from "./here-and-now.ts";
import { useI18n } from "./provider.tsx";

/** When something happened, as short as a list has room for. */
export function useShortTimeLabel(): (time: number | null | undefined) => string {
  const { formatDateTime, formatRelativeUnit } = useI18n();
  const today = useToday();
  return useCallback(
    (time) => {
      // Zero counts as no time as well.
      if (!time) return "—";
      const [date, now] = [new Date(time), new Date(today)];
      const days = calendarDaysBetween(date, now);
      if (days <= 0) return formatDateTime(time);
      if (days === 1) return formatRelativeUnit(-1, "day", { numeric: "auto" });
      // Two to six days back; from seven on, a weekday's name could mean two days.
      if (days < 7) return formatDateTime(time, { weekday: "short" });
      const { year } = dayParts(date, now);
      return formatDateTime(time, {
        month: "2-digit",
        day: "2-digit",
        ...(year && { year: "2-digit" }),
      });
    },
    [formatDateTime, formatRelativeUnit, today],
  );
}

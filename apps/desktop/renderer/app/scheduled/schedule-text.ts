// Schedules have five fields: minute, hour, day, month and weekday.

import { useI18n } from "../../i18n/provider.tsx";

const LEAP_YEAR = 2000;

/** The usual schedules in words, others as they are written. */
export function useScheduleText(): (schedule: string) => string {
  const { t, formatDateTime, formatList } = useI18n();
  const everyFew = (schedule: string) => {
    const [, minutes] = /^\*\/([2-9]|[1-9]\d) \* \* \* \*$/.exec(schedule) ?? [];
    // Others start anew at the full hour.
    if (minutes && 60 % Number(minutes) === 0) return t("desktop.schedule.minutes", { minutes });
    const [, hours] = /^0 \*\/([2-9]|[1-9]\d) \* \* \*$/.exec(schedule) ?? [];
    if (hours && 24 % Number(hours) === 0) return t("desktop.schedule.hours", { hours });
    return undefined;
  };
  return (schedule) => {
    const [, minute = "", hour = "", day = "", month = "", weekdays = ""] =
      /^(\d{1,2}) (\d{1,2}|\*(?:\/1)?) (\d{1,2}|\*) (\d{1,2}|\*) (\*|1-5|[0-6](?:,[0-6])*)$/.exec(
        schedule,
      ) ?? [];
    if (minute === "") return everyFew(schedule) ?? schedule;
    const isDaily = day === "*" && month === "*";
    if (hour.startsWith("*")) {
      return isDaily && weekdays === "*" ? t("desktop.schedule.hourly") : schedule;
    }
    const time = `${hour}:${minute.padStart(2, "0")}`;
    if (!isDaily) {
      if (weekdays !== "*" || day === "*") return schedule;
      if (month === "*") return t("desktop.schedule.monthly", { day, time });
      const date = [Number(month) - 1, Number(day), Number(hour), Number(minute)] as const;
      return formatDateTime(Date.UTC(LEAP_YEAR, ...date), {
        month: "long",
        day: "numeric",
        hour: "numeric",
        minute: "2-digit",
        timeZone: "UTC",
      });
    }
    if (weekdays === "*") return t("desktop.schedule.daily", { time });
    if (weekdays === "1-5") return t("desktop.schedule.weekdays", { time });
    // The fourth of January 1970 was a Sunday.
    const names = weekdays.split(",").map((weekday) =>
      formatDateTime(Date.UTC(1970, 0, 4 + Number(weekday)), {
        weekday: "long",
        timeZone: "UTC",
      }),
    );
    return t("desktop.schedule.weekly", { day: formatList(names), time });
  };
}

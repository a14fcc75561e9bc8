import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import { scheduleText } from "@orvane/protocol/schedule-text";
import { translateFor, useI18n } from "../../i18n/provider.tsx";

type Planned = Pick<ScheduledTask, "schedule" | "run_at" | "time_zone"> & {
  readonly repeat?: number | null;
  readonly next_run_at?: number | null;
};

/** When a task runs, in words: the reader's own time, or else with the zone that it means. */
export function useScheduleText(): (task: Planned) => string {
  const { locale, timeZone, formatDateTime } = useI18n();
  return ({ schedule, run_at, time_zone: zone, repeat, next_run_at }) => {
    // Earlier services keep what happens once as a schedule alone.
    const moment = run_at ?? (repeat === 1 ? next_run_at : null);
    if (moment) return formatDateTime(moment, { dateStyle: "long", timeStyle: "short" });
    const words = scheduleText(schedule, locale, (key, values) =>
      translateFor(locale, key, values),
    );
    return zone && zone !== timeZone ? `${words} (${zone})` : words;
  };
}

// When a schedule comes round: minute, hour, day of the month, month and weekday, in the
// time of this computer. Each is "*", a number or a range, with steps like "*/15", or a list.

const MINUTE_MS = 60_000;
/** Yearly days come round within it, leap days aside. */
const DAYS_AHEAD = 366;

export function nextTime(schedule: string, after: number): number | null {
  const fields = schedule.trim().split(/\s+/);
  const [minute, hour, day, month, weekday] = fields;
  if (fields.length !== 5 || !minute || !hour || !day || !month || !weekday) return null;
  const start = new Date(Math.floor(after / MINUTE_MS + 1) * MINUTE_MS);
  for (let ahead = 0; ahead <= DAYS_AHEAD; ahead += 1) {
    const date = new Date(start.getFullYear(), start.getMonth(), start.getDate() + ahead);
    const isDay =
      fits(day, date.getDate(), 1) &&
      fits(month, date.getMonth() + 1, 1) &&
      // Sunday is the first day and the seventh.
      (fits(weekday, date.getDay()) || (date.getDay() === 0 && fits(weekday, 7)));
    const time = isDay ? firstTimeOf(date, minute, hour, start.getTime()) : null;
    if (time !== null) return time;
  }
  return null;
}

function firstTimeOf(date: Date, minute: string, hour: string, from: number): number | null {
  for (let h = 0; h < 24; h += 1) {
    if (!fits(hour, h)) continue;
    for (let m = 0; m < 60; m += 1) {
      if (!fits(minute, m)) continue;
      const time = new Date(date.getFullYear(), date.getMonth(), date.getDate(), h, m).getTime();
      if (time >= from) return time;
    }
  }
  return null;
}

function fits(field: string, value: number, least = 0): boolean {
  return field.split(",").some((part) => {
    const [span = "", step = "1"] = part.split("/");
    const [first, last] = (span === "*" ? `${least}-59` : span).split("-").map(Number);
    if (first === undefined || value < first || !(Number(step) > 0)) return false;
    // "5/10" begins at five, and "5" is five alone.
    return (
      value <= (last ?? (part.includes("/") ? 59 : first)) && (value - first) % Number(step) === 0
    );
  });
}

// When a schedule comes round: minute, hour, day of the month, month and weekday,
// each a number, a range or "*", in the time of this computer.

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
      fits(day, date.getDate()) && fits(month, date.getMonth() + 1) && fits(weekday, date.getDay());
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

function fits(field: string, value: number): boolean {
  if (field === "*") return true;
  const [first, last = first] = field.split("-").map(Number);
  return first !== undefined && last !== undefined && value >= first && value <= last;
}

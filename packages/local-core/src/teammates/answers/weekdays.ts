/** The short names of the days, from Monday on. */
export function weekdays(locale: string): string[] {
  const day = new Intl.DateTimeFormat(locale, { weekday: "short", timeZone: "UTC" });
  // The first of March 2027 is a Monday.
  return [1, 2, 3, 4, 5, 6, 7].map((date) => day.format(Date.UTC(2027, 2, date)));
}

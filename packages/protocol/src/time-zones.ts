// Wall clocks of other places. A zone is named as the platform names it, for
// example "Europe/Berlin"; instants are milliseconds since the epoch.

export interface WallTime {
  readonly year: number;
  /** 1 to 12. */
  readonly month: number;
  readonly day: number;
  readonly hour: number;
  readonly minute: number;
  readonly second?: number;
  readonly millisecond?: number;
}

export function localTimeZone(): string {
  try {
    const zone = new Intl.DateTimeFormat().resolvedOptions().timeZone ?? "";
    // A platform at a loss makes up a name, and then refuses to write a date with it.
    return isValidTimeZone(zone) ? zone : "UTC";
  } catch {
    return "UTC";
  }
}

export function isValidTimeZone(name: string): boolean {
  try {
    return zonedPartsFormatter(name.trim()) !== undefined;
  } catch {
    return false;
  }
}

const formatters = new Map<string, Intl.DateTimeFormat>();

/** Fails for a zone that the platform does not know. */
export function zonedPartsFormatter(zone: string): Intl.DateTimeFormat {
  let formatter = formatters.get(zone);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat("en-US", {
      timeZone: zone,
      hourCycle: "h23",
      year: "numeric",
      month: "2-digit",
      day: "2-digit",
      hour: "2-digit",
      minute: "2-digit",
      second: "2-digit",
    });
    // Anybody may name a zone, and write it in a thousand ways. Platforms have one name for each.
    if (formatter.resolvedOptions().timeZone === zone) formatters.set(zone, formatter);
  }
  return formatter;
}

/** What the clocks of the zone show at that instant, in whole seconds. */
export function wallTimeAt(instant: number, zone: string): Required<Omit<WallTime, "millisecond">> {
  const parts = zonedPartsFormatter(zone).formatToParts(instant);
  const read = (type: Intl.DateTimeFormatPartTypes, absent = 0) =>
    Number(parts.find((part) => part.type === type)?.value ?? absent);
  return {
    year: read("year"),
    month: read("month", 1),
    day: read("day", 1),
    hour: read("hour") % 24,
    minute: read("minute"),
    second: read("second"),
  };
}

/** What to add to UTC for the zone's wall time at that instant, which is of whole seconds. */
export function zoneOffsetAt(instant: number, zone: string): number {
  const { year, month, day, hour, minute, second } = wallTimeAt(instant, zone);
  return Date.UTC(year, month - 1, day, hour, minute, second) - instant;
}

/** Null for a time that no clock shows, and for a zone that nobody knows. */
export function zonedWallTimeToInstant(time: WallTime, zoneName: string): Date | null {
  const zone = zoneName.trim();
  if (!isValidTimeZone(zone)) return null;
  const { year, month, day, hour, minute, second = 0, millisecond = 0 } = time;
  const guess = new Date(Date.UTC(year, month - 1, day, hour, minute, second));
  const isReal =
    guess.getUTCFullYear() === year &&
    guess.getUTCMonth() === month - 1 &&
    guess.getUTCDate() === day &&
    guess.getUTCHours() === hour &&
    guess.getUTCMinutes() === minute &&
    guess.getUTCSeconds() === second;
  if (!isReal) return null;
  const estimate = guess.getTime() - zoneOffsetAt(guess.getTime(), zone);
  return new Date(guess.getTime() - zoneOffsetAt(estimate, zone) + millisecond);
}

// Days and times that are written as texts, as far as they can mean one thing only.

import { dateToSerial } from "../excel-number-format/date-serials.ts";

const day = /^(\d{4})-(\d\d)-(\d\d)(?:$|[ T](?=\d))/;
const shortDay = /^(\d\d?)([-/.])(\d\d?)\2(\d{4})(?:$| (?=\d))/;
const time = /^(\d{1,4}):([0-5]?\d)(?::([0-5]?\d(?:\.\d{1,6})?))?(?: ?([ap])m)?$/i;

const SECONDS_OF_DAY = 86_400;

/**
 * Understands "2026-01-15", "2026-01-15 10:30", "10:30" and "3:15 pm", and "1/1/2026" and
 * "12/31/2026", but not "1/2/2026". It is NaN for others.
 */
export function momentInText(text: string): number {
  const [whole = "", year, month, date] = day.exec(text) ?? unmistakableDay(text);
  const start = whole === "" ? 0 : dayOf(Number(year), Number(month), Number(date));
  const rest = text.slice(whole.length);
  return rest === "" && whole !== "" ? start : start + timeOf(rest);
}

/** Some countries begin with the month, and others with the day. */
function unmistakableDay(text: string): readonly (string | undefined)[] {
  const [whole, first, , second, year] = shortDay.exec(text) ?? [];
  if (first === second || Number(first) > 12) return [whole, year, second, first];
  return Number(second) > 12 ? [whole, year, first, second] : [];
}

/** There is no 30 February, and no thirteenth month. */
function dayOf(year: number, month: number, date: number): number {
  const found = new Date(Date.UTC(year, month - 1, date));
  return found.getUTCMonth() === month - 1 && year >= 1900 ? dateToSerial(found) : Number.NaN;
}

function timeOf(text: string): number {
  const [, hours, minutes, seconds = 0, half] = time.exec(text) ?? [];
  if (hours === undefined || (half && Number(hours) > 12)) return Number.NaN;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  return (hour * 3600 + Number(minutes) * 60 + Number(seconds)) / SECONDS_OF_DAY;
}

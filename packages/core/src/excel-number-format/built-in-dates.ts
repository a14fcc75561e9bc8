// The two built-in date formats that are known by number instead of a code: 14, the
// short date of the reader's language, and 22, the same with time.

import { usualRegions } from "../number-symbols/usual-regions.ts";
import { resolveRegionalFormat } from "../regional-format.ts";
import { shortDate, systemDateFormatter } from "./date-names.ts";
import { writtenOn } from "./date-paint-texts.ts";
import { formatDateWithCode } from "./date-section.ts";
import { isValidDateSerial, serialToMs } from "./date-serials.ts";

function formatShortDate(
  serial: number,
  date1904 = false,
  locale = resolveRegionalFormat(),
): string {
  if (!isValidDateSerial(serial, date1904)) return "#";
  return systemDateFormatter("shortDate", locale).format(serialToMs(serial, date1904));
}

/**
 * The code with which cells show the same, since they may give it a colour and a width. Of other
 * calendars they know the Buddhist years alone.
 */
export function shortDateCode(locale: string): string {
  const usual = usualRegions.get(locale);
  if (usual) return usual.shortDate;
  const { calendar } = systemDateFormatter("shortDate", locale).resolvedOptions();
  const year = calendar === "buddhist" ? "b" : "y";
  const letters: Readonly<Record<string, string>> = { day: "d", month: "m", year };
  const plain = {
    ...shortDate,
    timeZone: "UTC",
    calendar: "gregory",
    numberingSystem: "latn",
  };
  // Days and months of one digit tell whether a zero is to stand before them.
  return new Intl.DateTimeFormat([locale, "en-US"], plain)
    .formatToParts(Date.UTC(2001, 1, 3))
    .map(
      ({ type, value }) =>
        letters[type]?.repeat(value.length) ??
        value.replace(/\p{Cf}/gu, "").replace(/[^-/. ]/g, "\\$&"),
    )
    .join("");
}

export function formatBuiltinDate(
  id: number,
  serial: number,
  date1904 = false,
  locale = resolveRegionalFormat(),
): string | undefined {
  if (id !== 14 && id !== 22) return undefined;
  const date = formatShortDate(serial, date1904, locale);
  if (id === 14 || date === "#") return date;
  return `${date} ${formatDateWithCode(serial, "h:mm", date1904, locale)}`;
}

export function builtinDatePaintTexts(id: number, locale = resolveRegionalFormat()): string[] {
  if (id !== 14 && id !== 22) return [];
  return writtenOn([Date.UTC(2000, 11, 31)], systemDateFormatter("shortDate", locale));
}

// Dates and times as a format code wants them. "#" stands for a day that the
// date system does not have.

import { numberSeparators } from "../number-symbols/separators.ts";
import { resolveRegionalFormat } from "../regional-format.ts";
import {
  type DateNames,
  dateNamesFor,
  dateSeparator,
  eastAsianWeekday,
  systemDateFormatter,
} from "./date-names.ts";
import { compileDateSection, type DateField, type DateProgram } from "./date-program.ts";
import {
  DAY_MS,
  type DateParts,
  datePartsOf,
  isValidDateSerial,
  serialToMs,
} from "./date-serials.ts";
import {
  FIRST_TAIWANESE_YEAR,
  FIRST_YEAR_OF_ERA,
  japaneseEraOf,
  japaneseQuarters,
  taiwaneseEra,
} from "./eras.ts";
import { FIRST_BUDDHIST_YEAR, partsIn } from "./section-calendar.ts";
import { weekOfYear } from "./week-of-year.ts";

const ordinals = ["1st", "2nd", "3rd", "4th"] as const;
/**
 * These can still be printed for a serial that has no day in the date system. With "[h]" present,
 * -0.25 gives "-6:00"; a month or weekday beside it would turn the result into "#".
 */
const timeFields = new Set<DateField["kind"]>([
  "literal",
  "separator",
  "elapsed",
  "second",
  "hour",
  "minute",
  "meridiem",
]);

/**
 * The section is compiled anew on each call; to format many serials with one code, compile it once
 * and call formatDate.
 */
export function formatDateWithCode(
  serial: number,
  section: string,
  date1904 = false,
  locale = resolveRegionalFormat(),
): string {
  return formatDate(serial, compileDateSection(section), date1904, locale);
}

export function formatDate(
  serial: number,
  program: DateProgram,
  date1904: boolean,
  locale: string,
): string {
  // In the 1904 system -1.25 passes through here twice: once to write the sign, then as 1.25.
  // Sections with an elapsed field skip that, as #elapsed writes the sign itself.
  const { fields, tags, hasElapsed, fractionDigits } = program;
  // Only the 1904 system has days before its first one.
  if (date1904 && serial < 0 && !hasElapsed)
    return `-${formatDate(-serial, program, date1904, locale)}`;
  const valid = isValidDateSerial(serial, date1904);
  // The product is tested rather than the serial, because a huge finite serial can still overflow
  // to infinity in milliseconds, and a duration has no range check to stop it.
  if (!Number.isFinite(serial * DAY_MS) || (!hasElapsed && !valid)) return "#";
  if (!valid && fields.some(({ kind }) => !timeFields.has(kind))) return "#";

  // A clock shows the second that runs, a duration the nearest one.
  const unit = fractionDigits > 0 ? 10 ** (3 - fractionDigits) : hasElapsed ? 1000 : 1;
  // One fraction digit gives units of 100 ms, two give 10 ms and three 1 ms. The absolute value is
  // rounded, so a negative duration gets the same digits as its positive twin.
  const elapsedMs = Math.round((Math.abs(serial) * DAY_MS) / unit) * unit;
  const rounded = (Math.sign(serial) * elapsedMs) / DAY_MS;
  // Rounding up at the end of the last day could step out of the date system; the unrounded serial
  // is kept then. Without fraction digits the moment is not rounded, so a date does not turn
  // before midnight.
  const useRounded = fractionDigits > 0 && (!valid || isValidDateSerial(rounded, date1904));
  const moment = serialToMs(useRounded ? rounded : serial, date1904);

  if (tags?.system && !/^en-US(-|$)/.test(locale)) {
    return valid ? systemDateFormatter(tags.system, locale).format(moment) : "#";
  }
  return new DateWriter(program, {
    moment,
    parts: partsIn(program.calendar, moment),
    negative: serial < 0,
    elapsedMs,
    locale,
  }).write();
}

interface Moment {
  /**
   * The parts may be counted in the section's calendar, while this stays the plain moment.
   * Buddhist years, Japanese eras and week numbers start from it for that reason.
   */
  readonly moment: number;
  readonly parts: DateParts;
  readonly negative: boolean;
  readonly elapsedMs: number;
  readonly locale: string;
}

class DateWriter {
  readonly #clockMs: number;
  #namesInUse: DateNames | undefined;

  readonly #program: DateProgram;
  readonly #at: Moment;

  constructor(program: DateProgram, at: Moment) {
    this.#program = program;
    this.#at = at;
    // With an elapsed field, hours, minutes and seconds are read from the same rounded duration,
    // whole days included. Taken from msOfDay instead, the seconds of 1234.567 would read 28 and
    // not 29.
    this.#clockMs = program.hasElapsed ? at.elapsedMs : at.parts.msOfDay;
  }

  write(): string {
    let text = "";
    for (const field of this.#program.fields) text += this.#field(field);
    return text;
  }

  #field(field: DateField): string {
    const { parts } = this.#at;
    switch (field.kind) {
      case "literal":
        return field.text;
      case "separator":
        return dateSeparator(this.#language ?? this.#at.locale);
      case "year":
        return this.#year(parts.year, field.width);
      case "buddhistYear":
        // The year is taken from the moment again, as the parts may already be in another
        // calendar; 2023 becomes 2566.
        return this.#year(datePartsOf(this.#at.moment).year - FIRST_BUDDHIST_YEAR + 1, field.width);
      case "month":
        return this.#month(field.width);
      case "day":
        return this.#day(field.width);
      case "hour":
        return this.#hour(field.width);
      case "minute":
        return this.#count(Math.floor(this.#clockMs / 60_000) % 60, Math.min(field.width, 2));
      case "second":
        return (
          this.#count(Math.floor(this.#clockMs / 1000) % 60, Math.min(field.width, 2)) +
          this.#fraction(field.fraction)
        );
      case "elapsed":
        return this.#elapsed(field.unit, field.width) + this.#fraction(field.fraction);
      case "meridiem":
        return field.halves[this.#clockHour() < 12 ? 0 : 1];
      case "weekday":
        return eastAsianWeekday(parts.weekday, field.width === 3, this.#language);
      case "quarter":
        return this.#quarter(field.named);
      case "week":
        return String(weekOfYear(new Date(this.#at.moment), field.firstWeekday, field.minimalDays));
      case "era":
      case "eraYear":
      case "eraAndYear":
        return this.#era(field.kind, field.width);
    }
  }

  get #names(): DateNames {
    const { tags, calendar } = this.#program;
    // Names are looked up on first use, so a section of numbers alone does not ask for them.
    this.#namesInUse ??= dateNamesFor(tags, this.#at.locale, calendar);
    return this.#namesInUse;
  }

  get #language(): string | undefined {
    const { tags } = this.#program;
    return tags?.system === undefined ? tags?.tag : undefined;
  }

  #year(year: number, width: number): string {
    // One or two letters cut the year to two digits, 2023 to "23"; three or more print at least
    // four.
    const text = width <= 2 ? pad(year % 100, 2) : pad(year, 4);
    return this.#program.numerals?.spell(text) ?? text;
  }

  #count(value: number, width: number): string {
    const text = pad(value, width);
    // Of ten days or months nobody says that it is one ten.
    return this.#program.numerals?.count(text).replace(/^一(?=十)/, "") ?? text;
  }

  #month(width: number): string {
    const { month } = this.#at.parts;
    if (width <= 2) return this.#count(month, width);
    const { shortMonths, longMonths, initialMonths } = this.#names;
    // A width of five or more takes the initial. A month past the end of the list prints nothing.
    return (width === 3 ? shortMonths : width === 4 ? longMonths : initialMonths)[month - 1] ?? "";
  }

  #day(width: number): string {
    const { day, weekday } = this.#at.parts;
    if (width <= 2) return this.#count(day, width);
    return (width === 3 ? this.#names.shortWeekdays : this.#names.longWeekdays)[weekday] ?? "";
  }

  #clockHour(): number {
    // A duration can be longer than a day: 36 hours wrap to 12 here.
    return Math.floor(this.#clockMs / 3_600_000) % 24;
  }

  #hour(width: number): string {
    const hour = this.#clockHour();
    // Remainder 0 turns into 12, so midnight and noon both read 12, and 18 reads 6.
    return this.#count(this.#program.hasAmPm ? hour % 12 || 12 : hour, Math.min(width, 2));
  }

  #elapsed(unit: "h" | "m" | "s", width: number): string {
    const unitMs = unit === "h" ? 3_600_000 : unit === "m" ? 60_000 : 1000;
    return (this.#at.negative ? "-" : "") + pad(Math.floor(this.#at.elapsedMs / unitMs), width);
  }

  #fraction(digits: number): string {
    if (digits === 0) return "";
    const { decimal } = numberSeparators(this.#at.locale);
    // Digits are cut, not rounded: formatDate has already rounded to the finest fraction where it
    // could, and rounding here could not carry into the seconds.
    return decimal + pad(this.#clockMs % 1000, 3).slice(0, digits);
  }

  #quarter(named: boolean): string {
    const index = Math.floor((this.#at.parts.month - 1) / 3);
    if (!named) return `Q${index + 1}`;
    return this.#program.tags?.japaneseEra
      ? (japaneseQuarters[index] ?? "")
      : `${ordinals[index]} quarter`;
  }

  #era(kind: "era" | "eraYear" | "eraAndYear", width: number): string {
    const { year } = this.#at.parts;
    // Years before the Taiwanese era print as plain years without an era name. Later ones count
    // from 1, so 2023 is year 112.
    const isTaiwanese = this.#language === "zh-TW" && year >= FIRST_TAIWANESE_YEAR;
    if (!this.#program.tags?.japaneseEra && !isTaiwanese)
      return kind === "era" ? "" : this.#year(year, 4);
    const era = isTaiwanese
      ? { ...taiwaneseEra, year: year - FIRST_TAIWANESE_YEAR + 1 }
      : japaneseEraOf(new Date(this.#at.moment));
    if (kind === "era") return width === 1 ? era.abbr : width === 2 ? era.short : era.long;
    // The word for a first year replaces the number for "e" alone; "r" and "rr" go on to print 01.
    if (kind === "eraYear" && era.year === 1 && this.#program.tags?.namesFirstYear)
      return FIRST_YEAR_OF_ERA;
    if (kind === "eraYear") return this.#count(era.year, Math.min(width, 2));
    return (width >= 2 ? era.long : "") + pad(era.year, 2);
  }
}

function pad(value: number, width: number): string {
  // Padding can widen a number but does not cut it: 2160 minutes at width 2 stay "2160".
  return width < 2 ? String(value) : String(value).padStart(width, "0");
}

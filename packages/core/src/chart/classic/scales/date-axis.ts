// Puts dates where they belong in time: two points a year apart stand twelve times as
// far from each other as two that are a month apart. Time is counted in base units
// (days, months or years), each as wide as the next, and a point fills one of them.

import {
  datePartsOf,
  dateToSerial,
  serialToMs,
} from "../../../excel-number-format/date-serials.ts";
import type { DateAxis, TimeUnit } from "../../axis-model.ts";

export interface DateAxisPlacement {
  readonly majorTicks: readonly DateTick[];
  readonly minorTicks: readonly DateTick[];
  /** Where a date stands, from 0 at the start of the axis to 1 at its end. */
  readonly fractionOf: (serial: number) => number;
  /** The share of the axis that one base unit fills. */
  readonly bandFraction: number;
  /** Absent where time runs evenly; months and years don't. */
  readonly curvePlaces?: CurvePlaces;
}

/** Where a curve is sampled that goes on for so many periods before and behind its points. */
export type CurvePlaces = (
  first: number,
  last: number,
  before: number,
  behind: number,
) => readonly number[];

export interface DateTick {
  readonly serial: number;
  /** The middle of its base unit. */
  readonly fraction: number;
  /** Where that unit begins. */
  readonly start: number;
}

interface Step {
  readonly count: number;
  readonly unit: TimeUnit;
}

const sizes: Readonly<Record<TimeUnit, number>> = { days: 1, months: 30, years: 365 };
/** What people count dates in, from fine to coarse. */
const automaticSteps: readonly Step[] = [
  ...[1, 2, 7, 14].map((count): Step => ({ count, unit: "days" })),
  ...[1, 2, 3, 6].map((count): Step => ({ count, unit: "months" })),
  ...[1, 2, 5, 10, 20, 50, 100].map((count): Step => ({ count, unit: "years" })),
];
const MOST_TICKS = 512;
const MOST_CURVE_PLACES = 10_000;

interface DateAxisOptions {
  readonly date1904?: boolean | undefined;
  readonly isMidCategory?: boolean | undefined;
  /** So many units behind the last date are left free. */
  readonly freePlaces?: number | undefined;
}

const withoutEnds = ({ min: _, max: __, ...axis }: DateAxis): DateAxis => axis;

/** Nothing without a single date. `mostLabels` is how many have room beside each other. */
export function dateAxisPlacement(
  serials: readonly number[],
  axis: DateAxis,
  mostLabels: number,
  options: DateAxisOptions = {},
): DateAxisPlacement | undefined {
  const { date1904 = false, isMidCategory = false } = options;
  const freePlaces = axis.max === undefined ? (options.freePlaces ?? 0) : 0;
  const dates = [...new Set(serials)].filter(Number.isFinite).sort((one, other) => one - other);
  if (dates.length === 0) return undefined;
  const [first, last] = [axis.min ?? dates[0]!, axis.max ?? dates.at(-1)!];
  // An end that the author has left behind the data, or a wrong one.
  if (first > last) return dateAxisPlacement(serials, withoutEnds(axis), mostLabels, options);

  const partsOf = (serial: number) => datePartsOf(serialToMs(serial, date1904));
  const count = (serial: number, unit: TimeUnit): number => {
    const { dayNumber, year, month } = partsOf(serial);
    return { days: dayNumber, months: year * 12 + month - 1, years: year }[unit];
  };
  const base = axis.baseTimeUnit ?? smallestUnit(dates, count);
  const origin = count(first, base);
  const units = count(last, base) - origin + 1 + freePlaces;
  const fractionAt = (unit: number) => {
    if (isMidCategory) return units === 1 ? 0.5 : unit / (units - 1);
    return (unit + 0.5) / units;
  };
  const fractionOf = (serial: number) => {
    // Curves run through the hours between two days.
    const partOfDay = base === "days" ? serial - Math.floor(serial) : 0;
    return fractionAt(count(serial, base) - origin + partOfDay);
  };

  const ticks = ({ count: step, unit }: Step): DateTick[] => {
    const found: DateTick[] = [];
    const start = partsOf(first);
    for (let index = 0; index < MOST_TICKS; index++) {
      const serial =
        unit === "days"
          ? first + index * step
          : monthsLater(start, index * step * (unit === "years" ? 12 : 1), date1904);
      if (count(serial, base) > origin + units - 1) break;
      const fraction = fractionOf(Math.floor(serial));
      found.push({ serial, fraction, start: isMidCategory ? fraction : fraction - 0.5 / units });
    }
    return found;
  };
  const fitting = automaticSteps.find(
    ({ count: step, unit }) =>
      sizes[unit] >= sizes[base] && (last - first) / (step * sizes[unit]) < Math.max(1, mostLabels),
  );
  const major: Step = axis.majorUnit
    ? { count: Math.max(1, Math.floor(axis.majorUnit)), unit: axis.majorTimeUnit ?? base }
    : (fitting ?? automaticSteps.at(-1)!);
  const months = base === "years" ? 12 : 1;
  /** One for each unit, so that the curve has no steps. */
  const unitPlaces: CurvePlaces = (from, to, before, behind) => {
    const start = -Math.floor(before);
    const length = count(to, base) - count(from, base) + Math.floor(behind) - start + 1;
    const parts = partsOf(from);
    return Array.from({ length: Math.min(length, MOST_CURVE_PLACES) }, (_, at) =>
      monthsLater(parts, (start + at) * months, date1904),
    );
  };
  return {
    ...(base !== "days" && { curvePlaces: unitPlaces }),
    majorTicks: ticks(major),
    minorTicks: axis.minorUnit
      ? ticks({ count: Math.max(1, Math.floor(axis.minorUnit)), unit: axis.minorTimeUnit ?? base })
      : [],
    fractionOf,
    bandFraction: 1 / units,
  };
}

/** Points that are at least a month apart are counted in months, and so on. */
function smallestUnit(
  dates: readonly number[],
  count: (serial: number, unit: TimeUnit) => number,
): TimeUnit {
  const isApart = (unit: TimeUnit, days: number) =>
    dates.every((date, index) => {
      const next = dates[index + 1] ?? Number.POSITIVE_INFINITY;
      return next - date >= days && (next === Infinity || count(next, unit) > count(date, unit));
    });
  if (isApart("years", 365)) return "years";
  return isApart("months", 28) ? "months" : "days";
}

function monthsLater(
  { year, month, day }: { readonly year: number; readonly month: number; readonly day: number },
  months: number,
  date1904: boolean,
): number {
  const lastDay = new Date(Date.UTC(year, month + months, 0)).getUTCDate();
  const date = new Date(Date.UTC(year, month - 1 + months, Math.min(day, lastDay)));
  return dateToSerial(date, date1904);
}

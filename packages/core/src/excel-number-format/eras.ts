// Years counted by emperor, newest era first, or from the founding of a republic. Before Meiji
// the format keeps the Gregorian year under Meiji's name.

export interface Era {
  readonly abbr: string;
  readonly short: string;
  readonly long: string;
}

export const japaneseEras: readonly (Era & { readonly start: number })[] = [
  { start: Date.UTC(2019, 4, 1), abbr: "R", short: "令", long: "令和" },
  { start: Date.UTC(1989, 0, 8), abbr: "H", short: "平", long: "平成" },
  { start: Date.UTC(1926, 11, 25), abbr: "S", short: "昭", long: "昭和" },
  { start: Date.UTC(1912, 6, 30), abbr: "T", short: "大", long: "大正" },
  { start: Date.UTC(1868, 0, 25), abbr: "M", short: "明", long: "明治" },
];

/** Newer formats write it in place of 1. */
export const FIRST_YEAR_OF_ERA = "元";

export const FIRST_TAIWANESE_YEAR = 1912;
export const taiwaneseEra: Era = { abbr: "民", short: "民國", long: "中華民國" };

export const japaneseWeekdays = {
  short: ["日", "月", "火", "水", "木", "金", "土"],
  long: ["日曜日", "月曜日", "火曜日", "水曜日", "木曜日", "金曜日", "土曜日"],
} as const;

export const japaneseQuarters = ["第１四半期", "第２四半期", "第３四半期", "第４四半期"] as const;

export function japaneseEraOf(date: Date): Era & { readonly year: number } {
  const year = date.getUTCFullYear();
  const era = japaneseEras.find(({ start }) => start <= date.getTime());
  const { abbr, short, long } = era ?? { abbr: "M", short: "明", long: "明治" };
  return { abbr, short, long, year: era ? year - new Date(era.start).getUTCFullYear() + 1 : year };
}

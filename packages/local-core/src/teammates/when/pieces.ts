// What people say about time comes in pieces, the same in every language: "tomorrow", "in the
// evening" and "at 7" are three, and make one moment together.

export type DayPart = "dawn" | "morning" | "noon" | "afternoon" | "evening" | "night" | "midnight";
export type Unit = "minute" | "hour" | "day" | "week" | "month" | "year";

export type Piece =
  /** "In two hours", counted from now. */
  | { readonly kind: "after"; readonly count: number; readonly unit: Unit }
  /** Today is 0, tomorrow 1. */
  | { readonly kind: "day"; readonly days: number }
  /** Sunday is 0. "Next Friday" can be one of two. */
  | { readonly kind: "weekday"; readonly weekday: number; readonly isNext?: boolean }
  /** This week is 0, the next one 1. */
  | { readonly kind: "week"; readonly weeks: number }
  /** Months count from 1. */
  | {
      readonly kind: "date";
      readonly day: number;
      readonly month: number | undefined;
      readonly year: number | undefined;
    }
  | { readonly kind: "month-end" }
  | { readonly kind: "next-month" }
  /** The hour as it was said; one of 24 when nothing else can be meant. */
  | {
      readonly kind: "clock";
      readonly hour: number;
      readonly minute: number;
      readonly of24: boolean;
    }
  | { readonly kind: "part"; readonly part: DayPart }
  | { readonly kind: "every"; readonly unit: Unit | "weekday"; readonly count: number }
  /** A word about time that no rule reads. */
  | { readonly kind: "unclear" };

export const after = (count: number, unit: Unit): Piece => ({ kind: "after", count, unit });
export const day = (days: number): Piece => ({ kind: "day", days });
export const weekday = (found: number, isNext = false): Piece => ({
  kind: "weekday",
  weekday: found,
  isNext,
});
export const week = (weeks: number): Piece => ({ kind: "week", weeks });
export const date = (found: number, month?: number, year?: number): Piece => ({
  kind: "date",
  day: found,
  month,
  year,
});
export const clock = (hour: number, minute = 0, of24 = hour > 12 || hour === 0): Piece => ({
  kind: "clock",
  hour,
  minute,
  of24,
});
export const part = (found: DayPart): Piece => ({ kind: "part", part: found });
export const every = (unit: Unit | "weekday", count = 1): Piece => ({ kind: "every", unit, count });
export const monthEnd: Piece = { kind: "month-end" };
export const nextMonth: Piece = { kind: "next-month" };
export const unclear: Piece = { kind: "unclear" };

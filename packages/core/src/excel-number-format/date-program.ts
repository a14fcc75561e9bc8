// A date or time section as a list of fields, read once per code. "m" is the
// hard letter: it means minutes after an hour or before seconds, else the month.

import { halvesOfDay } from "./date-names.ts";
import { unitAt } from "./lexer.ts";
import { type LocaleTagInfo, localeTagInfo } from "./locale-tags.ts";
import { type SectionCalendar, sectionCalendar } from "./section-calendar.ts";
import { type SectionNumerals, sectionNumerals } from "./section-numerals.ts";

export type DateField =
  | { readonly kind: "literal"; readonly text: string }
  /** Written as "/", and shown as the language separates days, months and years. */
  | { readonly kind: "separator" }
  | {
      readonly kind: "elapsed";
      readonly unit: "h" | "m" | "s";
      readonly width: number;
      readonly fraction: number;
    }
  | { readonly kind: "second"; readonly width: number; readonly fraction: number }
  | {
      readonly kind:
        | "hour"
        | "minute"
        | "month"
        | "day"
        | "year"
        | "buddhistYear"
        | "era"
        | "eraYear"
        | "eraAndYear";
      readonly width: number;
    }
  | { readonly kind: "weekday"; readonly width: 3 | 4 }
  | { readonly kind: "quarter"; readonly named: boolean }
  | { readonly kind: "week"; readonly firstWeekday: number; readonly minimalDays: number }
  /** What stands before noon, and after it. */
  | { readonly kind: "meridiem"; readonly halves: readonly [string, string] };

export interface DateProgram {
  readonly fields: readonly DateField[];
  readonly tags: LocaleTagInfo | undefined;
  readonly calendar: SectionCalendar | undefined;
  readonly numerals: SectionNumerals | undefined;
  readonly hasElapsed: boolean;
  readonly hasAmPm: boolean;
  /** The finest fraction of a second that is printed, 0 to 3 digits. */
  readonly fractionDigits: number;
}

const letterFields = {
  y: "year",
  b: "buddhistYear",
  d: "day",
  h: "hour",
  g: "era",
  e: "eraYear",
  r: "eraAndYear",
} as const;

/** Halves of a day stand in the section as they are to be written, or as "AM/PM". */
const letterRun = /^(?:am\/pm|a\/p|上午\/下午|午前\/午後|오전\/오후|aaaa?|b[12]|([ymdhsgerb])\1*)/i;

/** Room as wide as a sign keeps fields apart. At the ends of a date, it says nothing. */
const room: DateField = { kind: "literal", text: " " };

export function compileDateSection(section: string): DateProgram {
  const tags = localeTagInfo(section);
  const language = tags?.system === undefined ? tags?.tag : undefined;
  const fields: DateField[] = [];
  let afterHour = false;
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    if (unit.kind === "bracket") {
      if (!unit.closed) break;
      const field = bracketField(unit.text, fractionAfter(section, unit.end));
      if (field) fields.push(field);
      afterHour = field?.kind === "elapsed" && field.unit === "h";
      at = unit.end + (field?.kind === "elapsed" && field.fraction > 0 ? field.fraction + 1 : 0);
      continue;
    }
    if (unit.kind !== "char") {
      if (unit.kind === "quoted" || unit.kind === "escape") {
        fields.push({ kind: "literal", text: unit.text });
      } else {
        if (unit.kind === "space" && fields.length > 0) fields.push(room);
        afterHour = false;
      }
      at = unit.end;
      continue;
    }

    const run = letterRun.exec(section.slice(at))?.[0];
    if (run === undefined) {
      fields.push(unit.text === "/" ? { kind: "separator" } : { kind: "literal", text: unit.text });
      if (!/[:/\-. ]/.test(unit.text)) afterHour = false;
      at = unit.end;
      continue;
    }
    at += run.length;
    if (run.includes("/")) {
      fields.push({ kind: "meridiem", halves: halvesIn(run, language) });
      afterHour = false;
      continue;
    }
    // The calendar is known already.
    if (/\d/.test(run)) continue;
    const letter = run.charAt(0).toLowerCase();
    const width = run.length;
    switch (letter) {
      case "a":
        fields.push({ kind: "weekday", width: width === 3 ? 3 : 4 });
        break;
      case "m":
        fields.push({ kind: afterHour || secondsFollow(section, at) ? "minute" : "month", width });
        break;
      case "s": {
        const fraction = fractionAfter(section, at);
        fields.push({ kind: "second", width, fraction });
        at += fraction > 0 ? fraction + 1 : 0;
        break;
      }
      default:
        fields.push({ kind: letterFields[letter as keyof typeof letterFields], width });
    }
    afterHour = letter === "h";
  }
  while (fields.at(-1) === room) fields.pop();
  const fractions = fields.map((field) => ("fraction" in field ? field.fraction : 0));
  return {
    fields,
    tags,
    calendar: sectionCalendar(section),
    numerals: sectionNumerals(section),
    hasElapsed: fields.some(({ kind }) => kind === "elapsed"),
    hasAmPm: fields.some(({ kind }) => kind === "meridiem"),
    fractionDigits: Math.max(0, ...fractions),
  };
}

function halvesIn(run: string, tag: string | undefined): readonly [string, string] {
  if (/^am/i.test(run)) return halvesOfDay(tag);
  const [morning = "", afternoon = ""] = run.toUpperCase().split("/");
  return [morning, afternoon];
}

function bracketField(text: string, fraction: number): DateField | undefined {
  const elapsed = /^(?:h+|m+|s+)$/i.exec(text)?.[0];
  if (elapsed) {
    const unit = elapsed.charAt(0).toLowerCase() as "h" | "m" | "s";
    return { kind: "elapsed", unit, width: elapsed.length, fraction: unit === "s" ? fraction : 0 };
  }
  if (text === "Q" || text === "QQ") return { kind: "quarter", named: text === "QQ" };
  const week = /^WW(?::([0-6]),([1-7]))?$/.exec(text);
  return week
    ? { kind: "week", firstWeekday: Number(week[1] ?? 0), minimalDays: Number(week[2] ?? 1) }
    : undefined;
}

/** How many digits of a second are asked for right here, as ".000". */
function fractionAfter(section: string, at: number): number {
  return /^\.(0{1,3})(?!0)/.exec(section.slice(at, at + 5))?.[1]?.length ?? 0;
}

/** Seconds come next when nothing but literal text stands before them: `m "min" s "s"`. */
function secondsFollow(section: string, start: number): boolean {
  for (let at = start; at < section.length; ) {
    const unit = unitAt(section, at);
    if (!unit.closed) return false;
    if (unit.kind === "char" && /[a-z]/i.test(unit.text)) return /s/i.test(unit.text);
    at = unit.end;
  }
  return false;
}

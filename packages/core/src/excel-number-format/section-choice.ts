// Which section of a code renders a value.

import { compileFormat } from "./compiled-format.ts";
import type { FormatCondition, FormatSection } from "./sections.ts";

export interface SectionChoice {
  readonly section: FormatSection;
  /** The place among the sections without the text section. Divisors and locales go by it. */
  readonly index: number;
  /** The section speaks for negative values itself: no minus sign is added. */
  readonly useMagnitude: boolean;
}

export function testCondition({ op, value: limit }: FormatCondition, value: number): boolean {
  switch (op) {
    case "<":
      return value < limit;
    case "<=":
      return value <= limit;
    case ">":
      return value > limit;
    case ">=":
      return value >= limit;
    case "=":
      return value === limit;
    case "<>":
      return value !== limit;
  }
}

/**
 * Null for a value that the code leaves as it is: it has a section for texts alone, or a single
 * one for other values. "none" when no condition of several holds.
 */
export function pickFormatSection(value: number, code: string): SectionChoice | null | "none" {
  const { candidates, hasConditions } = compileFormat(code);
  if (candidates.length === 0) return null;
  if (hasConditions) {
    for (const [index, { section }] of candidates.entries()) {
      const { condition } = section;
      if (condition && !testCondition(condition, value)) continue;
      const useMagnitude =
        value < 0 && condition !== undefined && speaksForNegative(condition, index);
      return { section, index, useMagnitude };
    }
    return candidates.length === 1 ? null : "none";
  }
  const index = value > 0 ? 0 : value < 0 ? 1 : 2;
  const chosen = candidates[index];
  const first = candidates[0];
  if (chosen) return { section: chosen.section, index, useMagnitude: index === 1 };
  return first ? { section: first.section, index: 0, useMagnitude: false } : null;
}

/** The colour that the code gives this number. */
export function numberColor(value: number, code: string): string | undefined {
  const choice = pickFormatSection(value, code);
  return choice === "none" ? undefined : choice?.section.color;
}

/**
 * A condition that positive values can meet too doesn't tell a negative one apart. Nor does
 * a limit in the first section, which is the one for positive values, unless it is 0.
 */
function speaksForNegative({ op, value: limit }: FormatCondition, index: number): boolean {
  if (index === 0 && limit !== 0) return false;
  if (op === "=") return limit < 0;
  return (op === "<" || op === "<=") && limit <= 0;
}

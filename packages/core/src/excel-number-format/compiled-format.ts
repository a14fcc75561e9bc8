// Format codes repeat over a whole sheet or axis, so what a code says is worked
// out once and kept. A full cache is emptied whole.

import { compileDateSection, type DateProgram } from "./date-program.ts";
import { isDateTimeSection } from "./date-time-section.ts";
import { type GeneralSection, parseGeneralSection } from "./general-section.ts";
import { unitAt } from "./lexer.ts";
import { compileNumberSection, type NumberProgram } from "./number-section.ts";
import { type SectionNumerals, sectionNumerals } from "./section-numerals.ts";
import {
  type FormatSection,
  parseFormatSection,
  splitFormatSections,
  textSectionIndex,
} from "./sections.ts";

type SectionProgram =
  | { readonly kind: "empty" }
  | {
      readonly kind: "general";
      readonly general: GeneralSection;
      readonly numerals: SectionNumerals | undefined;
    }
  | { readonly kind: "date"; readonly date: DateProgram }
  | { readonly kind: "number"; readonly number: NumberProgram };

interface CompiledSection {
  readonly section: FormatSection;
  /** Commas behind the last digit place show thousands, millions and so on. */
  readonly divisor: number;
  readonly program: SectionProgram;
}

export interface CompiledFormat {
  /** All sections but the one for texts. */
  readonly candidates: readonly CompiledSection[];
  /** The section for texts, as it stands. */
  readonly text: string | undefined;
  readonly textColor: string | undefined;
  readonly hasConditions: boolean;
}

const CACHE_LIMIT = 256;
/** What spreadsheets allow. A longer code is no honest one, and would cost time for each value. */
const LONGEST_CODE = 255;
const cache = new Map<string, CompiledFormat>();

export function compileFormat(code: string): CompiledFormat {
  const known = cache.get(code);
  if (known) return known;
  const sections = splitFormatSections(code.length > LONGEST_CODE ? "General" : code);
  const textSection = textSectionIndex(sections);
  const candidates = sections.filter((_, index) => index !== textSection).map(compileSection);
  const hasConditions = candidates.some(({ section }) => section.condition !== undefined);
  const text = sections[textSection];
  const textColor = text === undefined ? undefined : parseFormatSection(text).color;
  const compiled = { candidates, text, textColor, hasConditions };
  if (cache.size >= CACHE_LIMIT) cache.clear();
  cache.set(code, compiled);
  return compiled;
}

function compileSection(raw: string): CompiledSection {
  const section = parseFormatSection(raw);
  const program = programOf(raw, section.body);
  return { section, divisor: program.kind === "number" ? divisorOf(section.body) : 1, program };
}

function programOf(raw: string, body: string): SectionProgram {
  if (raw === "") return { kind: "empty" };
  const general = parseGeneralSection(body);
  if (general) return { kind: "general", general, numerals: sectionNumerals(raw) };
  if (isDateTimeSection(raw)) return { kind: "date", date: compileDateSection(raw) };
  return { kind: "number", number: compileNumberSection(raw) };
}

/** Commas that no place for a digit follows before the point or the end: "0,.0" has one, too. */
function divisorOf(section: string): number {
  let [commas, beforePoint] = [0, 0];
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    if (unit.kind === "char") {
      if (/[0#?]/.test(unit.text)) commas = 0;
      else if (unit.text === ",") commas += 1;
      else if (unit.text === ".") [commas, beforePoint] = [0, beforePoint + commas];
    }
    at = unit.end;
  }
  return 1000 ** (beforePoint + commas);
}

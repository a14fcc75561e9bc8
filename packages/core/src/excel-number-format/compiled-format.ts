// Format codes repeat over a whole sheet or axis, so what a code says is worked
// out once and kept. A full cache is emptied whole.

import { compileDateSection, type DateProgram } from "./date-program.ts";
import { isDateTimeSection } from "./date-time-section.ts";
import { type GeneralSection, parseGeneralSection } from "./general-section.ts";
import { compileNumberSection, type NumberProgram } from "./number-section.ts";
import {
  type FormatSection,
  parseFormatSection,
  splitFormatSections,
  textSectionIndex,
} from "./sections.ts";

export type SectionProgram =
  | { readonly kind: "empty" }
  | { readonly kind: "general"; readonly general: GeneralSection }
  | { readonly kind: "date"; readonly date: DateProgram }
  | { readonly kind: "number"; readonly number: NumberProgram };

export interface CompiledSection {
  readonly section: FormatSection;
  readonly program: SectionProgram;
}

export interface CompiledFormat {
  /** All sections but the one for texts. */
  readonly candidates: readonly CompiledSection[];
  readonly hasConditions: boolean;
}

const CACHE_LIMIT = 256;
const cache = new Map<string, CompiledFormat>();

export function compileFormat(code: string): CompiledFormat {
  const known = cache.get(code);
  if (known) return known;
  const sections = splitFormatSections(code);
  const textSection = textSectionIndex(sections);
  const candidates = sections.filter((_, index) => index !== textSection).map(compileSection);
  const hasConditions = candidates.some(({ section }) => section.condition !== undefined);
  const compiled = { candidates, hasConditions };
  if (cache.size >= CACHE_LIMIT) cache.clear();
  cache.set(code, compiled);
  return compiled;
}

function compileSection(raw: string): CompiledSection {
  const section = parseFormatSection(raw);
  return { section, program: programOf(raw, section.body) };
}

function programOf(raw: string, body: string): SectionProgram {
  if (raw === "") return { kind: "empty" };
  const general = parseGeneralSection(body);
  if (general) return { kind: "general", general };
  if (isDateTimeSection(raw)) return { kind: "date", date: compileDateSection(raw) };
  return { kind: "number", number: compileNumberSection(raw) };
}

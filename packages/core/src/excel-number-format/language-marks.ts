// What names a language in "[$€-407]". Older programs write its Windows number, and a calendar
// and a script for digits before it: "D07041E". Newer ones write its tag, and both behind it:
// "th-TH,D07".

import { languageTagOfId } from "../number-symbols/language-ids.ts";
import { unitAt } from "./lexer.ts";

export interface LanguageMark {
  readonly id?: number;
  readonly tag: string;
  /** How years or months are written, such as "gannen" or "genlower". */
  readonly variant?: string | undefined;
  /** 0 for the usual one. */
  readonly calendar: number;
  readonly digits: number;
}

/** With these bits, a language bends the names of its months: "FC19". */
const BENDING = 0xfc00;

function readLanguageMark(written: string): LanguageMark {
  if (/^[\da-f]+$/i.test(written)) {
    const id = Number.parseInt(written.slice(-4), 16);
    const isBending = (id & BENDING) === BENDING;
    const tag = languageTagOfId(isBending ? id & ~BENDING : id) ?? written;
    const forms = formsIn(written.slice(0, -4));
    return { id, tag, variant: isBending ? "genlower" : undefined, ...forms };
  }
  const [, tag = written, variant, forms = ""] =
    /^(.*?)(?:-x-([a-z]+))?(?:,([\da-f]+))?$/i.exec(written) ?? [];
  return { tag, variant: variant?.toLowerCase(), ...formsIn(forms) };
}

function formsIn(written: string): Pick<LanguageMark, "calendar" | "digits"> {
  const [calendar, digits] = [written.slice(-2), written.slice(0, -2)];
  return {
    calendar: Number.parseInt(calendar || "0", 16),
    digits: Number.parseInt(digits || "0", 16),
  };
}

/** Those of a section, in their order. Quoted text has none. */
export function languageMarks(section: string): LanguageMark[] {
  const marks: LanguageMark[] = [];
  if (!section.includes("[$")) return marks;
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    at = unit.end;
    if (unit.kind !== "bracket" || !unit.closed) continue;
    const written = /^\$[^-]*-([\s\S]+)$/.exec(unit.text)?.[1];
    if (written !== undefined) marks.push(readLanguageMark(written));
  }
  return marks;
}

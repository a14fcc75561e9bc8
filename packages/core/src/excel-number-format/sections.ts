// A format code is one or more sections separated by ";", each with its own
// colour and condition in brackets.

import { sectionColor } from "./format-colors.ts";
import { unitAt } from "./lexer.ts";

export interface FormatCondition {
  readonly op: "<" | "<=" | ">" | ">=" | "=" | "<>";
  readonly value: number;
}

export interface FormatSection {
  /** The section without its colour and condition; other brackets stay. */
  readonly body: string;
  readonly color?: string;
  readonly condition?: FormatCondition;
}

/**
 * Steps by whole units, so a ";" in quotes, in brackets or behind a backslash doesn't split. Empty
 * sections are kept: "0;;" gives "0", "" and "", and an empty code gives one empty section.
 */
export function splitFormatSections(code: string): string[] {
  const sections: string[] = [];
  let start = 0;
  for (let at = 0; at < code.length; ) {
    const unit = unitAt(code, at);
    if (unit.kind === "char" && unit.text === ";") {
      sections.push(code.slice(start, at));
      start = unit.end;
    }
    at = unit.end;
  }
  sections.push(code.slice(start));
  return sections;
}

/** The section for text values, or -1. */
export function textSectionIndex(sections: readonly string[]): number {
  // The fourth section is for texts even without an "@". With fewer, only the last one can be:
  // "0;@" gives 1, but "@;0" gives -1.
  if (sections.length >= 4) return 3;
  const last = sections.length - 1;
  return hasTextPlace(sections[last] ?? "") ? last : -1;
}

function hasTextPlace(section: string): boolean {
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    if (!unit.closed && unit.kind === "bracket") return false;
    if (unit.kind === "char" && unit.text === "@") return true;
    at = unit.end;
  }
  return false;
}

const conditionText = /^(<=|>=|<>|<|>|=)\s*([+-]?[\d.]+(?:[eE][+-]?\d+)?)$/;

/**
 * Takes colours and conditions out and leaves the rest as written: "[<0][$-407]0.0" keeps the body
 * "[$-407]0.0", where the language mark can still be read. When several brackets set the same
 * thing, the last one wins.
 */
export function parseFormatSection(section: string): FormatSection {
  let body = "";
  let color: string | undefined;
  let condition: FormatCondition | undefined;
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    const found = unit.kind === "bracket" && unit.closed ? readBracket(unit.text) : undefined;
    // Copies from the section and not from unit.text, which lacks the quotes, backslashes and
    // brackets that later scans of the body need.
    if (found === undefined) body += section.slice(at, unit.end);
    else if (typeof found === "string") color = found === "none" ? color : found;
    else condition = found;
    at = unit.end;
  }
  return { body, ...(color && { color }), ...(condition && { condition }) };
}

/**
 * Undefined means that the bracket is neither a colour nor a condition and must stay in the body.
 * The text "none" is different: the bracket is dropped, but an earlier colour stays.
 */
function readBracket(text: string): string | FormatCondition | undefined {
  const color = sectionColor(text);
  if (color) return color;
  const [, op, value] = conditionText.exec(text) ?? [];
  return op ? { op: op as FormatCondition["op"], value: Number(value) } : undefined;
}

// Commas after the last digit place of a section show thousands, millions and so
// on. The divisor of each section, in the order of the sections for numbers.

import { unitAt } from "./lexer.ts";
import { splitFormatSections, textSectionIndex } from "./sections.ts";

export function formatDivisors(code: string): number[] {
  const sections = splitFormatSections(code);
  const textSection = textSectionIndex(sections);
  return sections.filter((_, index) => index !== textSection).map(divisorOf);
}

function divisorOf(section: string): number {
  let commas = 0;
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    if (unit.kind === "char") {
      if (/[0#?]/.test(unit.text)) commas = 0;
      else if (unit.text === ",") commas += 1;
    }
    at = unit.end;
  }
  return 1000 ** commas;
}

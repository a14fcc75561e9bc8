// Whether a section shows a moment or a number. The letters decide, unless they
// stand in literal text.

import { unitAt } from "./lexer.ts";

const elapsedToken = /^(h+|m+|s+)$/i;
const calendarToken = /^(Q|QQ|WW|WW:[0-6],[1-7])$/;

export function isDateTimeSection(section: string): boolean {
  let digitSeen = false;
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    if (unit.kind === "bracket") {
      // A bracket left open ends the search, and the section counts as a number.
      if (!unit.closed) return false;
      if (elapsedToken.test(unit.text) || calendarToken.test(unit.text)) return true;
    }
    if (unit.kind !== "char") {
      at = unit.end;
      continue;
    }
    const rest = section.slice(at, at + 7).toLowerCase();
    // The word General begins with a date letter, so it is passed over whole.
    if (rest === "general") {
      at += 7;
      continue;
    }
    if (/^(?:[ymdhsgr]|am\/pm|a\/p|aaa)/.test(rest)) return true;
    // Before any digit place an e counts as a date letter; after one, or ahead of a sign or place
    // as in 0.00E+00, it does not.
    if (rest.startsWith("e") && !digitSeen && !/^e[-+0#?]/.test(rest)) return true;
    if (/^[0#?]/.test(rest)) digitSeen = true;
    at = unit.end;
  }
  return false;
}

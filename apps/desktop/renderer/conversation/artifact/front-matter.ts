// Many files of Markdown begin with facts for programs, between two lines of dashes. To the
// parser they would be a rule and one long heading.

import { fencedCode } from "../../prose/marked-code.ts";

const between = /^---[ \t]*\r?\n([\s\S]{1,20000}?)\r?\n---[ \t]*(?=\r?\n|$)/;
const named = /^["'\w][^:\r\n]*:(?:\s|$)/;
const goesOn = /^(?:[\s#\]}-]|$)/;

/** The same text, in which they stand as code. */
export function withFactsApart(markdown: string): string {
  const [whole, facts = ""] = between.exec(markdown) ?? [];
  const areFacts =
    named.test(facts) && facts.split("\n").every((line) => named.test(line) || goesOn.test(line));
  if (whole === undefined || !areFacts) return markdown;
  return `${fencedCode(facts, "yaml")}\n${markdown.slice(whole.length)}`;
}

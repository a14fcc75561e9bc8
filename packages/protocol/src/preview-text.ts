// A message in one line, as lists and notices show it: without the marks of its markdown,
// and with all that only looks like them. "2*3" and "20~25" would say something else.

import { withoutCardMark } from "./card-answer.ts";
import { cutText } from "./cut-text.ts";

/** More than any line shows. */
const LONGEST_PREVIEW = 1000;

const fenceLine = /^[ \t]*(?:`{3}|~{3}).*$/gm;
/** A number alone may be that of a day. */
const firstMark = /^\s*(?:#{1,6}\s+|>\s+|[-*+]\s+|\d+\.\s+(?=.*\n\s*\d+\.\s))/;
const codeOrEscape = /(`+)([^`]+)\1(?!`)|(?<!¯)\\([*_~[\]`<>#$|])/g;
const link = /!?\[([^[\]]*)\]\([^)]*\)/g;
const strong = /(\*\*|~~)(?=[^\s*~])((?:(?!\1).)*[^\s*~])\1/g;
const slanted = /(?<![\w*])\*([^\s*](?:[^*]*[^\s*])?)\*(?![\w*])/g;
/** Inside a word "_" belongs to a name, as of a file; "__init__" and "__FILE__" are whole names. */
const underlined =
  /(?<=^|[\s("'“[{*])(__?)(?!(?:[a-z\d_]+|[A-Z\d_]+)__)([^\s_](?:.{0,300}?[^\s_])?)\1(?![\p{L}\p{N}_/])/gu;

/** Stressed words without the signs for it. What only looks like such signs stays. */
export const withoutStress = (line: string) =>
  line.replace(strong, "$2").replace(slanted, "$1").replace(underlined, "$2");

const tableRule = /^[ \t]*\|?(?:[ \t]*:?-+:?[ \t]*\|)+[ \t]*(?::?-+:?)?[ \t]*$/gm;
const tableRow = /^[ \t]*\|(.*?)\|?[ \t]*$/gm;

/** The words of a table, whose lines would look like letters in a line of text. */
export const plainTables = (markdown: string) =>
  markdown.replace(tableRule, "").replace(tableRow, (_row, cells: string) =>
    cells
      .split("|")
      .filter((cell) => cell.trim() !== "")
      .map((cell) => cell.trim())
      .join(" · "),
  );

/**
 * Marks in code, and those behind a backslash, stand for themselves, and are these, which no
 * text holds, until all others are gone.
 */
const marks = "*_~[]`<>#$|";
const FIRST_KEPT = 0xfdd0;
const kept = /[\ufdd0-\ufdda]/g;
const keep = (text: string) =>
  text.replace(/[*_~[\]`<>#$|]/g, (mark) => String.fromCharCode(FIRST_KEPT + marks.indexOf(mark)));

export function stripPreviewMarkup(preview: string): string {
  const words = withoutCardMark(plainTables(cutText(preview, LONGEST_PREVIEW)))
    .replace(fenceLine, "")
    .replace(firstMark, "")
    .replace(codeOrEscape, (_found, _marks, inner?: string, mark?: string) =>
      keep(inner ?? mark ?? ""),
    )
    .replace(link, "$1");
  return withoutStress(words)
    .replace(kept, (mark) => marks.charAt(mark.charCodeAt(0) - FIRST_KEPT))
    .replace(/\s+/g, " ")
    .trim();
}

/** The whole line below the head of a table, without the blanks at its end. */
export const columnRule = /^[ \t>]*(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?$/;

/** Bars in code, and behind a backslash, part no cells. */
const cell = /((?:`[^`]*(?:`|$)|\\.|[^|`])*)(\||$)/g;

export function cellsOf(line: string): readonly string[] {
  const cells: string[] = [];
  for (const [, words = "", end] of line.trim().replace(/^\|/, "").matchAll(cell)) {
    if (end || words.trim()) cells.push(words);
  }
  return cells;
}

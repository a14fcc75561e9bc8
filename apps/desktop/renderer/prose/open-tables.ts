// A table is one from its second line on. While a text arrives its first line would stand
// there as it was written, and change into a table a moment later.

const row = /^[ \t]*\|/;
const frame = /^[ \t]*\+[-=+]+/;
const delimiters = /^[ \t]*\|?[ \t:|-]*$/;

/** The whole line below the head of a table, without the blanks at its end. */
export const columnRule = /^[ \t]*(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?$/;

export function cellsOf(line: string): number {
  const inner = line.trim().replace(/^\||(?<!\\)\|$/g, "");
  return inner.split(/(?<!\\)\|/).length;
}

/** Gives a table that has just begun the line that makes it one. */
export function withTableBegun(text: string): string {
  const lines = text.slice(text.lastIndexOf("\n\n") + 1).split("\n");
  const last = lines.pop() ?? "";
  const before = lines.at(-1) ?? "";
  const hasDelimiters = row.test(before) && delimiters.test(last);
  const head = hasDelimiters ? before : last;
  const above = hasDelimiters ? (lines.at(-2) ?? "") : before;
  // "|x| is" tells a size to whoever writes no spaces.
  if (!/^[ \t]*\|(?:\s|[^|]*\|\S|.*\|\s*$)/.test(head)) return text;
  // Whoever draws a frame of "+" and "-" has no need of it.
  if (!row.test(head) || row.test(above) || frame.test(above) || head.trim() === "|") return text;
  const given = last.trim().replace(/^\|/, "").split("|");
  const whole = Array.from({ length: cellsOf(head) }, (_, index) => {
    const cell = given[index]?.trim() ?? "";
    return hasDelimiters && /^:?-+:?$/.test(cell) ? cell : "-";
  });
  const start = hasDelimiters ? text.slice(0, text.length - last.length) : `${text}\n`;
  return `${start}|${whole.join("|")}|`;
}

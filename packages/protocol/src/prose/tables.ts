// A table is one from its second line on. While a text arrives its first line would stand
// there as it was written, and change into a table a moment later.

const lead = /^[ \t>]*/;
const row = /^\|/;
const frame = /^\+[-=+]+/;
const delimiters = /^\|?[ \t:|-]*$/;

/** The whole line below the head of a table, without the blanks at its end. */
export const columnRule = /^[ \t]*(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?$/;

export function cellsOf(line: string): number {
  const inner = line.trim().replace(/^\||(?<!\\)\|$/g, "");
  return inner.split(/(?<!\\)\|/).length;
}

/** Gives a table that has just begun the line that makes it one. */
export function withTableBegun(text: string): string {
  const written = text.slice(text.lastIndexOf("\n\n") + 1).split("\n");
  // In an item or a quote, all lines of a table begin as its first does.
  const [last = "", before = "", beforeThat = ""] = written
    .slice(-3)
    .map((line) => line.replace(lead, ""))
    .reverse();
  const hasDelimiters = row.test(before) && delimiters.test(last);
  const [head, above] = hasDelimiters ? [before, beforeThat] : [last, before];
  // "|x| is" tells a size to whoever writes no spaces.
  if (!/^\|(?:\s|[^|]*\|\S|.*\|\s*$)/.test(head)) return text;
  // Whoever draws a frame of "+" and "-" has no need of it.
  if (row.test(above) || frame.test(above) || head.trim() === "|") return text;
  const given = last.trim().replace(/^\|/, "").split("|");
  const whole = Array.from({ length: cellsOf(head) }, (_, index) => {
    const cell = given[index]?.trim() ?? "";
    return hasDelimiters && /^:?-+:?$/.test(cell) ? cell : "-";
  });
  const [lastWritten = ""] = written.slice(-1);
  const start = hasDelimiters ? text.slice(0, text.length - lastWritten.length) : `${text}\n`;
  const [begin = ""] = lead.exec(written.at(hasDelimiters ? -2 : -1) ?? "") ?? [];
  return `${start}${begin}|${whole.join("|")}|`;
}

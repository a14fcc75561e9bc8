// Whoever has to agree to a text sees its end, too: what stands behind many empty lines, or far
// to the right, would be out of sight. Such gaps are written as their length.

/** Fewer are how people write. */
const MOST_EMPTY_LINES = 3;
const longRun = /(?:[^\S\n]|\u2800){40,}|\t{7,}|\u2800{3,}/g;
const emptyLine = /^[\s\u2800]*$/;

export interface GapWords {
  readonly emptyLines: (count: number) => string;
  readonly blanks: (count: number) => string;
}

export function showGaps(text: string, words: GapWords): string {
  const lines: string[] = [];
  let empty: string[] = [];
  const endGap = () => {
    if (empty.length > MOST_EMPTY_LINES) lines.push(`[${words.emptyLines(empty.length)}]`);
    else lines.push(...empty);
    empty = [];
  };
  for (const line of text.split("\n")) {
    if (emptyLine.test(line)) empty.push(line);
    else {
      endGap();
      lines.push(line.replace(longRun, (run) => ` [${words.blanks(run.length)}] `));
    }
  }
  endGap();
  return lines.join("\n");
}

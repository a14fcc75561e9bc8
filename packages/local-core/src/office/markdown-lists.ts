// Many write lists inside numbered lists two spaces in, where Markdown asks for three or more.
// Such points would be counted with the outer ones.

interface Point {
  /** Where it begins, as it was written. */
  readonly indent: number;
  /** How far it has to be moved to lie in the point around it. */
  readonly shift: number;
  /** Where its words begin, once it is moved. */
  readonly words: number;
}

const pointMark = /^([ \t]*)((?:[-*+]|\d{1,9}[.)]) {1,4})(?=\S)/;
/** One space more or less only sets numbers below each other. */
const LEAST_INDENT = 2;

export function withInnerLists(markdown: string): string {
  const around: Point[] = [];
  let fence = "";
  return markdown
    .split("\n")
    .map((line) => {
      const indent = widthOf(/^[ \t]*/.exec(line)?.[0] ?? "");
      const mark = /^\s*(?:(?:[-*+]|\d{1,9}[.)]) +)?(`{3,}|~{3,})/.exec(line)?.[1];
      const [, , sign] = (fence === "" && pointMark.exec(line)) || [];
      if (mark && fence === "") fence = mark;
      else if (mark?.startsWith(fence) && fence !== "") fence = "";
      if (sign === undefined) {
        if (line.trim() !== "" && indent === 0 && fence === "") around.length = 0;
        return moved(line, around.at(-1)?.shift ?? 0);
      }
      let before: Point | undefined;
      while (around.length > 0 && around.at(-1)!.indent > indent - LEAST_INDENT)
        before = around.pop();
      const outer = around.at(-1);
      const goesOn = before !== undefined && Math.abs(before.indent - indent) < LEAST_INDENT;
      // A list that begins with another number is none below words.
      const isInner = outer !== undefined && (goesOn || /^(?:[-*+]|1[.)])/.test(sign));
      const shift = isInner ? Math.max(outer.shift, outer.words - indent) : (outer?.shift ?? 0);
      around.push({ indent, shift, words: indent + shift + sign.length });
      return moved(line, shift);
    })
    .join("\n");
}

const widthOf = (space: string) => space.replaceAll("\t", "    ").length;

const moved = (line: string, by: number) =>
  by > 0 && line.trim() !== "" ? " ".repeat(by) + line : line;

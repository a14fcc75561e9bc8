// Code between lines of marks, "```" or "~~~", as pages show it. People also end it right
// behind its last word, and begin it where others name its language.

import { NestedCode } from "./nested-code.ts";

interface CodeEnd {
  /** Behind the last letter of the code. */
  readonly codeEnd: number;
  /** Behind the marks that end it. */
  readonly end: number;
  /** These stand in a line with words. To the parser, all of it is code within a line then. */
  readonly isInLine?: boolean;
}

interface Fence {
  readonly marks: string;
  /** The end of its line. */
  readonly from: number;
  readonly isQuoted: boolean;
  readonly mayEndInLine: boolean;
}

/** Looks for the ends of all code of one text, of which hundreds may have none. */
export class CodeEnds {
  /** From so many marks on, no line below ends anything. */
  readonly #unended = new Map<string, number>();

  find(text: string, fence: Fence): CodeEnd | undefined {
    const { marks, from, mayEndInLine } = fence;
    const kind = `${marks.charAt(0)}${mayEndInLine}`;
    if (marks.length < (this.#unended.get(kind) ?? Number.POSITIVE_INFINITY)) {
      const found = endBelow(text, fence);
      if (found) return found;
      this.#unended.set(kind, marks.length);
    }
    const last = mayEndInLine ? text.indexOf(marks, from) : -1;
    return last < 0 ? undefined : { codeEnd: last, end: last + marks.length, isInLine: true };
  }
}

function endBelow(text: string, { marks, from, isQuoted, mayEndInLine }: Fence) {
  for (let end = from; end < text.length; ) {
    const next = text.indexOf("\n", end + 1);
    const lineEnd = next < 0 ? text.length : next;
    const line = text.slice(end + 1, lineEnd);
    if (isQuoted && !/^[ \t]*>/.test(line)) return { codeEnd: end, end };
    const ending = mayEndInLine ? /[^`\s][ \t]*(`{3,})[ \t]*$/.exec(line)?.[1] : undefined;
    if (ending === marks) {
      const codeEnd = text.lastIndexOf(marks, lineEnd);
      return { codeEnd, end: codeEnd + marks.length, isInLine: true };
    }
    const inner = line.replace(/^[ \t>]+/, "");
    if (inner.startsWith(marks) && /^(.)\1*\s*$/.test(inner)) return { codeEnd: end, end: lineEnd };
    end = lineEnd;
  }
  return undefined;
}

/**
 * "js", "js {3}", "ts title=a.ts" and "ts src/a.ts" say what code is in, and how it is to be shown.
 * "const a = 1;" is its first line.
 */
export const tellsLanguage = (about: string): boolean =>
  /^\s*[\w+#.-]*(?:\s+(?:(?:\{|[\w-]+=\S)[^\n]*|[\w./-]+\.\w+))?\s*$/.test(about);

/** Nobody begins longer code behind words, and each line may end in marks. */
const LONGEST_BEHIND_WORDS = 5000;

/**
 * Some begin code right behind its heading's colon, and end it in a line of its own. Marks that a
 * sentence only speaks of have other code, or none, below them.
 */
export function codeBehindWords(text: string, lineStart: number, line: string) {
  const [, words = "", marks] = /^(.*[^`])(`{3,})[ \t]*$/.exec(line) ?? [];
  if (!marks || words.split("`").length % 2 === 0) return undefined;
  const from = lineStart + line.length;
  const room = text.slice(from, from + LONGEST_BEHIND_WORDS);
  const [last = "", found] = /\n[ \t>]*(`{3,})[^\n]*/.exec(room) ?? [];
  const code = room.slice(0, room.indexOf(last));
  if (found !== marks || !last.trimEnd().endsWith(marks) || /^(?:$|\n[ \t>]*(?:\n|$))/.test(code))
    return undefined;
  if (/^[ \t]*>/.test(line) && /\n(?![ \t]*>)/.test(code + last)) return undefined;
  return { start: lineStart + words.length, end: from + code.length + last.length };
}

const fenceLine =
  /^((?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t])))*[ \t]*)(`{3,}(?=[^`\n]*$)|~{3,})(.*)|^.*[^`\n]`{3,}[ \t]*$/gm;

/** All that isn't code keeps its place. */
export function withCodeBlank(text: string, isByPerson = true): string {
  if (!/`{3}|~{3}/.test(text)) return text;
  const parts: string[] = [];
  const ends = new CodeEnds();
  const nested = new NestedCode(false);
  let done = 0;
  for (const { 0: line, 1: before = "", 2: marks = "", 3: about = "", index } of text.matchAll(
    fenceLine,
  )) {
    if (index < done) continue;
    if (marks === "") {
      const code = codeBehindWords(text, index, line);
      if (!code) continue;
      parts.push(text.slice(done, code.start), " ".repeat(code.end - code.start));
      done = code.end;
      continue;
    }
    const start = index + before.length;
    const from = index + line.length;
    const isQuoted = before.includes(">");
    const mayEndInLine = isByPerson && before === "" && marks.startsWith("`");
    const lastLine = before === "" ? nested.endOf(text, start) : undefined;
    const end =
      lastLine === undefined
        ? ends.find(text, { marks, from, isQuoted, mayEndInLine })?.end
        : lastLine + marks.length;
    // What stands beside the marks is all that there is, unless the text was cut there.
    const isLast = end === undefined && about.trim() !== "" && text.slice(from).trim() === "";
    if (isLast && (start === 0 || !tellsLanguage(about))) break;
    parts.push(text.slice(done, start), " ".repeat((end ?? text.length) - start));
    done = end ?? text.length;
  }
  return parts.join("") + text.slice(done);
}

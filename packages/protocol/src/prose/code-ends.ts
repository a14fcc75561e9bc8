// How people and agents begin and end code otherwise than the parser knows it: people also end it
// right behind its last word, and begin it where others name its language.

/**
 * Agents show a page of markdown as code, and the code in that has marks of its own. The parser
 * would end all of it at the first of these, and take the words behind for code.
 */
const page = /(`{3,}|~{3,})[ \t]*(?:md|markdown)[ \t]*\r?(?=\n|$)/iy;
const inner = /^[ \t]*(`{3,}|~{3,})[ \t]*([\w+#.-]*)[ \t]*\r?$/gm;
/** The end of code: a line of its own, or marks behind words. */
const ending = /^(?:[ \t]*|(.*[^`\s][ \t]*))(`{3,})[ \t]*$/gm;

/** Looks for the ends of all code of one text, of which hundreds may have none. */
export class CodeEnds {
  /** From so many marks on, no line below ends anything. */
  #unended = Number.POSITIVE_INFINITY;
  /** Pages without an end: nobody looks through the text for each of them. */
  #isGivenUp = false;

  /** Behind the marks that end it among words, unless a line of its own does. */
  amongWords(text: string, marks: string, from: number): number | undefined {
    if (marks.length < this.#unended) {
      ending.lastIndex = from;
      for (let found = ending.exec(text); found; found = ending.exec(text)) {
        const [, words, own = ""] = found;
        if (words === undefined && own.length >= marks.length) return undefined;
        if (words !== undefined && own === marks) return found.index + words.length + own.length;
      }
      this.#unended = marks.length;
    }
    const last = text.indexOf(marks, from);
    return last < 0 ? undefined : last + marks.length;
  }

  /** Where the line is that ends the code which begins here. Undefined if it holds no other. */
  ofPage(text: string, start: number, isArriving: boolean): number | undefined {
    page.lastIndex = start;
    const [line, marks = ""] = (!this.#isGivenUp && page.exec(text)) || [];
    if (line === undefined) return undefined;
    let depth = 1;
    let holdsCode = false;
    inner.lastIndex = start + line.length + 1;
    for (let found = inner.exec(text); found; found = inner.exec(text)) {
      const [, own = "", language] = found;
      if (!own.startsWith(marks)) continue;
      depth += language ? 1 : -1;
      holdsCode ||= depth > 1;
      if (depth === 0) return holdsCode ? found.index : undefined;
    }
    if (isArriving) return holdsCode ? text.length : undefined;
    this.#isGivenUp = true;
    return undefined;
  }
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
  const [, words = "", marks] =
    (line.includes("```") && /^(.*[^`])(`{3,})[\w+#.-]*[ \t]*$/.exec(line)) || [];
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

// Agents show a page of markdown as code, and the code in that has marks of its own. The
// parser would end all of it at the first of these, and take the words behind for code.

const outer = /(`{3,}|~{3,})[ \t]*(?:md|markdown)[ \t]*\r?(?=\n|$)/iy;
const inner = /^[ \t]*(`{3,}|~{3,})[ \t]*([\w+#.-]*)[ \t]*\r?$/gm;

export class NestedCode {
  readonly #isArriving: boolean;
  /** Marks without partners: nobody looks through the text for each of them. */
  #isGivenUp = false;

  constructor(isArriving: boolean) {
    this.#isArriving = isArriving;
  }

  /** Where the line is that ends the code which begins here. Undefined if it holds no other. */
  endOf(text: string, start: number): number | undefined {
    outer.lastIndex = start;
    const [line, marks = ""] = (!this.#isGivenUp && outer.exec(text)) || [];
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
    if (this.#isArriving) return holdsCode ? text.length : undefined;
    this.#isGivenUp = true;
    return undefined;
  }
}

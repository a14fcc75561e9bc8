// The words of a message, without the marks that say how they look, for lists, notices and the
// search. They come from the same tree as its page.

import type { List, Nodes, Parents, Table } from "mdast";
import { innerFormula } from "./formulas.ts";
import { numbersOf } from "./parse.ts";
import { type ProsePassage, readProse, treeOf } from "./prose-text.ts";

export interface Wording {
  readonly isByPerson?: boolean;
  /** The text was cut somewhere: marks that it leaves open are none of its words. */
  readonly isCut?: boolean;
  /** In a line nothing else tells one item from the next. */
  readonly hasItemMarks?: boolean;
}

export interface ReadWords {
  /** Each paragraph, item and row has a line. */
  readonly text: string;
  /** Where its links lead, which nobody sees but some look for. */
  readonly addresses: readonly string[];
}

/** Most lines are words, and need no parser. */
export const mayHoldMarks = /[*_~`<[\\#>&$|+=]|(?:^|\n)\s*(?:-|\d+[.)])|https?:/;

export function wordsOf(markdown: string, wording: Wording = {}): ReadWords {
  const { isByPerson = false, isCut = false } = wording;
  const reader = new WordReader(wording.hasItemMarks === true);
  const { passages, notes } = readProse(markdown, false, isCut);
  const read = (passage: ProsePassage) =>
    passage.kind === "markdown" && mayHoldMarks.test(passage.text)
      ? reader.read(treeOf(passage, { isByPerson, hasNoTags: true }))
      : passage.text.trim();
  const parts = [...passages, ...notes.map(({ passage }) => passage)].map(read);
  return { text: parts.filter(Boolean).join("\n"), addresses: reader.addresses };
}

/** The same name as above the picture, once it is opened. */
const pictureName = (address: string) => /([^/?#\s]*)(?:[?#\s].*)?$/s.exec(address)?.[1] || "image";

class WordReader {
  readonly addresses: string[] = [];
  readonly #hasItemMarks: boolean;
  #hasBegun = false;

  constructor(hasItemMarks: boolean) {
    this.#hasItemMarks = hasItemMarks;
  }

  read(node: Nodes): string {
    switch (node.type) {
      case "text":
      case "inlineCode":
      case "code":
      case "html":
        return node.value;
      case "part":
        return node.kind === "note" ? "" : innerFormula(node.value).trim();
      case "break":
        return "\n";
      case "image":
        return node.alt || pictureName(node.url);
      case "link": {
        const words = this.#inner(node, "");
        if (words !== node.url) this.addresses.push(node.url);
        return words || node.url;
      }
      case "table":
        return this.#rows(node);
      case "list":
        return this.#items(node);
      case "root":
      case "blockquote":
      case "footnoteDefinition":
        return this.#inner(node, "\n");
      default:
        return "children" in node ? this.#inner(node, "") : "";
    }
  }

  #inner({ children }: Parents, gap: string): string {
    const parts = children.map((child) => {
      const words = this.read(child);
      this.#hasBegun ||= words !== "";
      return words;
    });
    return (gap ? parts.filter(Boolean) : parts).join(gap);
  }

  /**
   * The first words of a message need no mark in a line, unless it is the only number: that of a
   * day. Whoever looks for "3. May" finds it.
   */
  #items(list: List): string {
    const { children: items, ordered } = list;
    const numbers = numbersOf(list);
    const lines = items.map((item, index) => {
      const mark = ordered ? `${numbers[index]}. ` : "- ";
      const box = typeof item.checked === "boolean" ? `[${item.checked ? "x" : " "}] ` : "";
      const isMarked = this.#hasItemMarks
        ? this.#hasBegun || (ordered && items.length === 1)
        : ordered;
      return isMarked ? mark + box + this.#inner(item, "\n") : this.#inner(item, "\n");
    });
    return lines.join("\n");
  }

  #rows({ children: rows }: Table): string {
    const gap = this.#hasItemMarks ? " · " : " ";
    return rows
      .map(({ children }) =>
        children
          .map((cell) => this.read(cell))
          .filter(Boolean)
          .join(gap),
      )
      .join("\n");
  }
}

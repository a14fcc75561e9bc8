// Slides as a model asks for them: their points are Markdown, with lists inside of lists.

import { numbersOf } from "@orvane/protocol/prose/parse";
import type { BlockContent, DefinitionContent, PhrasingContent, RootContent } from "mdast";
import { lookInside } from "../html-tags.ts";
import { linkTarget } from "../link-target.ts";
import { htmlText, plainTitle, plainWords, readMarkdown } from "../markdown.ts";
import { writable } from "../writable.ts";
import type { WrittenFile } from "../written-file.ts";
import type { SlideLine, SlideRun } from "./slide-text.ts";
import { type Deck, presentation } from "./slides.ts";

/**
 * The deck before its text is read: title, Markdown and notes of each slide are still as they were
 * asked for.
 */
export interface AskedSlides extends Omit<Deck, "slides"> {
  readonly slides: readonly {
    readonly title: string;
    readonly markdown: string;
    readonly notes: string;
  }[];
}

/**
 * Turns each slide's Markdown into lines of runs, and hands the finished deck to presentation.
 * Every text goes through writable before it is parsed or flattened.
 */
export function askedSlides(asked: AskedSlides): WrittenFile {
  // One set serves the readers of all slides, so a deck with five tables tells of them once.
  const leftOut = new Set<string>();
  const slides = asked.slides.map(({ title, markdown, notes }) => {
    const reader = new SlideReader(leftOut);
    const blocks = readMarkdown(writable(markdown)).children;
    // Starting at -1 puts the items of an outermost list on level 0. Paragraphs outside of lists
    // would be at -1, and are raised to 0 in lines.
    return {
      title: plainTitle(writable(title)),
      lines: reader.lines(blocks, -1),
      notes: plainWords(writable(notes)),
    };
  });
  const title = plainTitle(writable(asked.title));
  // The order matters: the cleaned title, subtitle and slides have to come after the spread to
  // replace the raw ones.
  const deck = { ...asked, title, subtitle: plainTitle(writable(asked.subtitle)), slides };
  return { bytes: presentation(deck), leftOut: [...leftOut] };
}

type Look = Omit<SlideRun, "text">;

const tags: Readonly<Record<string, Look>> = {
  b: { isBold: true },
  strong: { isBold: true },
  i: { isItalic: true },
  em: { isItalic: true },
  s: { isStruck: true },
  del: { isStruck: true },
  sub: { offset: "lowered" },
  sup: { offset: "raised" },
};

/** Slides count their points from 1 to this number. */
const LAST_NUMBER = 32_767;
/**
 * Levels count from 0, so this makes nine. Lists nested deeper stay on the last one.
 */
const DEEPEST_LEVEL = 8;

class SlideReader {
  readonly #leftOut: Set<string>;

  constructor(leftOut: Set<string>) {
    this.#leftOut = leftOut;
  }

  /**
   * Flattens nested blocks into one list of lines, in reading order. Depth survives only as the
   * level of each line.
   */
  lines(
    blocks: readonly (RootContent | BlockContent | DefinitionContent)[],
    level: number,
  ): SlideLine[] {
    return blocks.flatMap((block): SlideLine[] => {
      const own = { level: Math.min(DEEPEST_LEVEL, Math.max(0, level)), mark: "none" } as const;
      switch (block.type) {
        case "paragraph":
          return [{ ...own, runs: this.#runs(block.children, {}) }];
        case "heading":
          return [{ ...own, runs: this.#runs(block.children, { isBold: true }) }];
        case "list": {
          // Lists without order leave this empty, so each number is undefined and the mark becomes
          // a bullet.
          const numbers = block.ordered ? numbersOf(block) : [];
          return block.children.flatMap(({ children, checked }, index) => {
            // Only the first line of an item carries its mark. Further paragraphs keep "none", and
            // nested lists have already set their own.
            const [first, ...others] = this.lines(children, level + 1);
            const box = typeof checked === "boolean" ? [{ text: checked ? "☒ " : "☐ " }] : [];
            const number = numbers[index];
            // A number that slides can't count is written as text: an item numbered 0 gets no mark
            // and starts with "0. ", followed by its box if it has one.
            const isKnown = number === undefined || (number >= 1 && number <= LAST_NUMBER);
            const mark = isKnown ? (number ?? "bullet") : "none";
            const before = isKnown ? box : [{ text: `${number}. ` }, ...box];
            // An item that yields no lines is dropped, along with its box.
            return first ? [{ ...first, mark, runs: [...before, ...first.runs] }, ...others] : [];
          });
        }
        case "blockquote":
          return this.lines(block.children, level).map((line) => ({
            ...line,
            runs: line.runs.map((run) => ({ ...run, isItalic: true })),
          }));
        case "code":
          return [{ ...own, runs: [{ text: block.value, isCode: true }] }];
        case "table":
          this.#leftOut.add("Slides have no tables: their rows are written as lines.");
          // A row becomes one line with " · " between its cells. The first row is bold and
          // unmarked, the others have bullets.
          return block.children.map(({ children }, row) => ({
            ...own,
            mark: row === 0 ? "none" : "bullet",
            runs: children.flatMap((cell, column) => [
              ...(column > 0 ? [{ text: " · " }] : []),
              ...this.#runs(cell.children, row === 0 ? { isBold: true } : {}),
            ]),
          }));
        case "footnoteDefinition":
          return this.lines(block.children, level);
        case "html": {
          const text = htmlText(block.value);
          return text === "" ? [] : [{ ...own, runs: [{ text }] }];
        }
        default:
          return [];
      }
    });
  }

  #runs(nodes: readonly PhrasingContent[], outside: Look): SlideRun[] {
    // Inline HTML comes as separate nodes for the opening and the closing tag, so the look has to
    // be carried from one sibling to the next. The outside look is kept beside it for lookInside.
    // This relies on the nodes being visited in order.
    let look = outside;
    return nodes.flatMap((node): SlideRun[] => {
      switch (node.type) {
        case "text":
          return [{ ...look, text: node.value }];
        case "strong":
        case "emphasis":
          return this.#runs(node.children, {
            ...look,
            ...(node.type === "strong" ? { isBold: true } : { isItalic: true }),
          });
        case "delete":
          return this.#runs(node.children, { ...look, isStruck: true });
        case "inlineCode":
          return [{ ...look, text: node.value, isCode: true }];
        case "break":
          return [{ text: "\n" }];
        case "link": {
          const link = linkTarget(node.url);
          // A link without a usable target still keeps its words.
          return this.#runs(node.children, { ...look, ...(link !== undefined && { link }) });
        }
        case "image":
          this.#leftOut.add("Slides have no pictures.");
          return node.alt ? [{ ...look, text: `[${node.alt}]` }] : [];
        case "html":
          // Breaks are caught first, since they add a line and leave the look alone.
          if (/^<br/i.test(node.value)) return [{ text: "\n" }];
          look = lookInside(tags, node.value, look, outside);
          return [];
        default:
          return [];
      }
    });
  }
}

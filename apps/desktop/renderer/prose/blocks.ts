// A passage in blocks, each of which the renderer parses and draws by itself: while a text
// arrives only its last block changes, and what somebody has selected above stays selected.

import { parseMarkdownIntoBlocks } from "streamdown";

/** What links are called, ahead of the passage that calls them so. */
const linksAhead = /^(?:\[(?:[^[\]\\]|\\.)+\]:[^\n]*\n)+\n/;

export interface PlacedBlock {
  /** The links that the block may name come ahead of it. */
  readonly markdown: string;
  /** Where what it says itself begins in the whole. */
  readonly start: number;
  /** Where what the block says itself begins in its own markdown. */
  readonly offset: number;
}

export function blocksOf(markdown: string): readonly PlacedBlock[] {
  const [links = ""] = linksAhead.exec(markdown) ?? [];
  const text = markdown.slice(links.length);
  let end = 0;
  // A text with "[^a]" in it, be it in code, would else be one block.
  return parseMarkdownIntoBlocks(text.replaceAll("[^", "[-")).map(({ length }) => {
    const start = end;
    end += length;
    const own = text.slice(start, end);
    const ahead = own.includes("[") ? links : "";
    return { markdown: ahead + own, start: links.length + start, offset: ahead.length };
  });
}

export const splitIntoBlocks = (markdown: string) =>
  blocksOf(markdown.replace(/\r\n?/g, "\n")).map((block) => block.markdown);

// Finds words in texts that the pages draw, by the rules of documents: capital letters, accents,
// and the number and kind of blanks don't matter.

import { findTextMatches } from "@orvane/core/viewer/text-matcher";

/** A long text is searched in pieces, as each match takes much more room than its place. */
const PIECE = 64 * 1024;
/** A match may be so much longer than what is looked for, with its blanks and accents. */
const LONGER = 2000;

/** Calls back with the start and the end of each place, from the first on. */
export function findPlaces(
  text: string,
  words: string,
  found: (start: number, end: number) => void,
): void {
  for (let from = 0; from < text.length; ) {
    const next = from + PIECE;
    const piece = text.slice(from, next + words.length + LONGER);
    let reached = next;
    for (const { slices } of findTextMatches([{ text: piece }], words)) {
      const [{ start, end } = { start: 0, end: 0 }] = slices;
      if (from + start >= next) break;
      found(from + start, from + end);
      reached = Math.max(next, from + end);
    }
    from = reached;
  }
}

/** No match runs from one of these into another. */
const BLOCKS = "p, li, h1, h2, h3, h4, h5, h6, td, th, pre, blockquote, figcaption, summary, div";
/** Formulas stand in the page twice, once for those who hear them. */
const UNSEEN = "math, script, style, details:not([open]) > :not(summary)";

/** The places in an element that can be scrolled into sight. */
export function findRanges(root: Element, words: string): Range[] {
  const runs: { readonly text: string; readonly node: Text; readonly block: Element | null }[] = [];
  const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text;
    const { parentElement: parent, data: text } = node;
    if (!parent || parent.closest(UNSEEN)) continue;
    runs.push({ text, node, block: parent.closest(BLOCKS) });
  }
  const matches = findTextMatches(runs, words, {}, (one, next) => one.block !== next.block);
  return matches.flatMap(({ slices }) => {
    const [first, last] = [slices[0], slices.at(-1)];
    if (!first || !last) return [];
    const range = document.createRange();
    range.setStart(runs[first.runIndex]!.node, first.start);
    range.setEnd(runs[last.runIndex]!.node, last.end);
    return [range];
  });
}

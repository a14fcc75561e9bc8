// Where a message shows the words that were looked for. They may stand across several
// elements, and stand anew after a part of the message was drawn.

import { placesOf } from "@orvane/protocol/search-text";

const HIGHLIGHT = "found-words";

/** All of it as one phrase, or else each of the words. */
export function findWords(row: Element, words: string): readonly Range[] {
  const texts: Text[] = [];
  const walker = document.createTreeWalker(row, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const whole = texts.map(({ data }) => data).join("");
  const ranges: Range[] = [];
  let index = 0;
  let start = 0;
  for (const { from, to } of placesOf(whole, words)) {
    const range = new Range();
    for (let text = texts[index]; text; text = texts[index]) {
      if (from >= start && from < start + text.length) range.setStart(text, from - start);
      if (to <= start + text.length) {
        range.setEnd(text, to - start);
        break;
      }
      start += text.length;
      index += 1;
    }
    ranges.push(range);
  }
  return ranges;
}

/** Some stand in parts that the message's writer has folded away. */
export function unfold(ranges: readonly Range[]): void {
  for (const { startContainer } of ranges) {
    let part = startContainer.parentElement?.closest("details");
    for (; part; part = part.parentElement?.closest("details")) part.open = true;
  }
}

/** Nothing is marked after that without ranges. */
export function markWords(ranges: readonly Range[] = []): void {
  if (ranges.length > 0) CSS.highlights.set(HIGHLIGHT, new Highlight(...ranges));
  else CSS.highlights.delete(HIGHLIGHT);
}

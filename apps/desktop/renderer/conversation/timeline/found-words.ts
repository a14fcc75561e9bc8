// Where a message shows the words that were looked for. They may stand across several
// elements, and stand anew after a part of the message was drawn.

const HIGHLIGHT = "found-words";

/** All of it as one phrase, or else the first of its words that is there. */
export function findWords(row: Element, words: string): Range | undefined {
  const texts: Text[] = [];
  const walker = document.createTreeWalker(row, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  // Letter by letter as long as before, or places in it would mean others in the page.
  const whole = texts.map(({ data }) => sameLength(data)).join("");
  const phrase = words.trim().toLowerCase();
  for (const wanted of [phrase, ...phrase.split(/\s+/)]) {
    const at = wanted ? whole.indexOf(wanted) : -1;
    if (at >= 0) return rangeOf(texts, at, at + wanted.length);
  }
  return undefined;
}

function sameLength(text: string): string {
  const lower = text.toLowerCase();
  return lower.length === text.length ? lower : text;
}

function rangeOf(texts: readonly Text[], from: number, to: number): Range {
  const range = new Range();
  let start = 0;
  for (const text of texts) {
    const end = start + text.length;
    if (from >= start && from < end) range.setStart(text, from - start);
    if (to > start && to <= end) {
      range.setEnd(text, to - start);
      break;
    }
    start = end;
  }
  return range;
}

/** Nothing is marked after that without a range. */
export function markWords(range?: Range): void {
  if (range) CSS.highlights.set(HIGHLIGHT, new Highlight(range));
  else CSS.highlights.delete(HIGHLIGHT);
}

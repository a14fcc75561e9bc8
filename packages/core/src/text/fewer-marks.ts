// Browsers take the square of the time to shape a letter with twice as many accents: one with
// tens of thousands would stop a page for a minute. Nobody can tell the last of them from those
// below, so shaping is spared them. What is searched, marked and copied keeps them all.

const MOST_MARKS = 64;
const marks = "[\\p{M}\\u200c\\u200d]";
const heap = new RegExp(`(${marks}{${MOST_MARKS}})${marks}+`, "gu");

export function withFewerMarks(text: string): string {
  return text.length > MOST_MARKS ? text.replace(heap, "$1") : text;
}

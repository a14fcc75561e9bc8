// Where a place in a text is once the text was changed: the caret stays beside the same words, and
// what two windows wrote finds its place. The work grows with the length of the texts alone.

interface Word {
  readonly text: string;
  readonly start: number;
}

/** Chinese, Japanese and Thai put nothing between their words: there, each character is one. */
const UNSPACED = "\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Thai}";
const WORD = new RegExp(`[${UNSPACED}]\\p{M}*|[[\\p{L}\\p{N}\\p{M}]--[${UNSPACED}]]+|.`, "gsv");
const LETTER = /[\p{L}\p{N}]/u;
/** The second of two characters belongs to the first. A sign may be made of two halves. */
const JOINED = new RegExp(`^(?:.|.\\p{M}|[[\\p{L}\\p{N}\\p{M}]--[${UNSPACED}]]{2})$`, "sv");

export const isInWord = (text: string, at: number): boolean =>
  at > 0 && at < text.length && JOINED.test(text.slice(at - 1, at + 1));

/** All of the text: blanks and marks count as words, too. */
const wordsOf = (text: string): readonly Word[] =>
  Array.from(text.matchAll(WORD), ({ 0: word, index: start }) => ({ text: word, start }));

/** For each earlier word, where it stands among the later ones. */
function keptWords(before: readonly Word[], now: readonly Word[]): readonly (number | undefined)[] {
  const kept: (number | undefined)[] = before.map(() => undefined);
  const isSame = (earlier: number, later: number) => before[earlier]?.text === now[later]?.text;
  const anchors = [...anchorsOf(before, now), [before.length, now.length] as const];
  let [from, next] = [0, 0];
  for (const [earlier, later] of anchors) {
    while (from < earlier && next < later && isSame(from, next)) kept[from++] = next++;
    let [to, end] = [earlier, later];
    while (to > from && end > next && isSame(to - 1, end - 1)) kept[--to] = --end;
    if (earlier < before.length) kept[earlier] = later;
    [from, next] = [earlier + 1, later + 1];
  }
  return kept;
}

interface Anchor {
  readonly pair: readonly [earlier: number, later: number];
  readonly previous: Anchor | undefined;
}

/** Words that both texts have once, as many of them as stand in the same order. */
function anchorsOf(before: readonly Word[], now: readonly Word[]): readonly Anchor["pair"][] {
  const later = placesOfSingles(now);
  /** By the length of the row that it ends: the one that leaves most room for more. */
  const ends: Anchor[] = [];
  for (const [text, place] of placesOfSingles(before)) {
    const found = later.get(text);
    if (place === undefined || found === undefined) continue;
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((ends[middle]?.pair[1] ?? 0) < found) low = middle + 1;
      else high = middle;
    }
    ends[low] = { pair: [place, found], previous: ends[low - 1] };
  }
  const anchors: Anchor["pair"][] = [];
  for (let anchor = ends.at(-1); anchor; anchor = anchor.previous) anchors.push(anchor.pair);
  return anchors.reverse();
}

function placesOfSingles(words: readonly Word[]): ReadonlyMap<string, number | undefined> {
  const places = new Map<string, number | undefined>();
  for (const [index, { text }] of words.entries())
    if (LETTER.test(text)) places.set(text, places.has(text) ? undefined : index);
  return places;
}

/** Where a place in the earlier text is in the later one: beside the same words. */
export function placeAfterChange(before: string, now: string): (position: number) => number {
  const [earlier, later] = [wordsOf(before), wordsOf(now)];
  const kept = keptWords(earlier, later);
  const startOf = (index: number) => later[kept[index] ?? -1]?.start;
  return (position) => {
    const next = earlier.findIndex(({ start }) => start >= position);
    const behind = next < 0 ? earlier.length : next;
    for (let index = behind - 1; index >= 0; index -= 1) {
      const start = startOf(index);
      if (start !== undefined)
        return (
          start +
          Math.min(position - (earlier[index]?.start ?? 0), earlier[index]?.text.length ?? 0)
        );
      const following = startOf(behind);
      if (following !== undefined) return following;
    }
    return startOf(behind) ?? 0;
  };
}

/** The earlier text's words that are still there, and where. */
export function keptWordsOf(before: string, now: string) {
  const [earlier, later] = [wordsOf(before), wordsOf(now)];
  const kept = keptWords(earlier, later);
  return earlier.flatMap(({ text: { length }, start }, index) => {
    const place = later[kept[index] ?? -1]?.start;
    return place === undefined ? [] : [{ start, length, place }];
  });
}

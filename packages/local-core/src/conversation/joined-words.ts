// Two texts that both went on from a third one become one that has what either added and lacks what
// either deleted, word by word. Where both wrote something else into the same place, its line stands
// there twice, as each of them has it. The work grows with the length of the texts alone.

import type { ComposerMention, StoredDraft } from "@orvane/protocol/records/drafts";

type Words = Pick<StoredDraft, "text" | "entities">;

interface Word {
  readonly text: string;
  /** Those that begin in it, with their places in the whole text. */
  readonly mentions: readonly ComposerMention[];
  readonly start: number;
}

/** Chinese, Japanese and Thai put nothing between their words: there, each character is one. */
const UNSPACED = "\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Thai}";
const WORD = new RegExp(`[${UNSPACED}]\\p{M}*|[[\\p{L}\\p{N}\\p{M}]--[${UNSPACED}]]+|.`, "gsv");
const LETTER = /[\p{L}\p{N}]/u;
/** No text has two of these side by side: something stood between them, and was deleted. */
const SPACED = new RegExp(`^[[\\p{L}\\p{N}]--[${UNSPACED}]]`, "v");

export function wordsOfBoth(before: string, there: Words, ours: Words): Words {
  const earlier = wordsOf({ text: before, entities: [] });
  const [own, other] = [changeOf(earlier, wordsOf(ours)), changeOf(earlier, wordsOf(there))];
  const lines = new JoinedLines(ours, there);
  for (const [index, word] of earlier.entries()) {
    lines.add(own.added.get(index), other.added.get(index));
    const kept = other.kept[index] && own.kept[index];
    if (kept) lines.keep(kept);
    else lines.leaveOut(word);
  }
  lines.add(own.added.get(earlier.length), other.added.get(earlier.length));
  return lines.end();
}

function wordsOf({ text, entities }: Words): Word[] {
  const waiting = entities.toSorted((one, other) => other.offset - one.offset);
  return [...text.matchAll(WORD)].map(({ 0: word, index: start }) => {
    const mentions: ComposerMention[] = [];
    for (
      let next = waiting.at(-1);
      next && next.offset < start + word.length;
      next = waiting.at(-1)
    ) {
      mentions.push(next);
      waiting.pop();
    }
    return { text: word, mentions, start };
  });
}

/** What became of each earlier word, and what was added before it; last, what stands behind them all. */
interface WordChange {
  readonly kept: readonly (Word | undefined)[];
  readonly added: ReadonlyMap<number, readonly Word[]>;
}

function changeOf(before: readonly Word[], now: readonly Word[]): WordChange {
  const kept: (Word | undefined)[] = before.map(() => undefined);
  const added = new Map<number, readonly Word[]>();
  const isSame = (earlier: number, later: number) => before[earlier]?.text === now[later]?.text;
  let [from, next] = [0, 0];
  for (const [earlier, later] of [
    ...anchorsOf(before, now),
    [before.length, now.length] as const,
  ]) {
    while (from < earlier && next < later && isSame(from, next)) kept[from++] = now[next++];
    let [to, end] = [earlier, later];
    while (to > from && end > next && isSame(to - 1, end - 1)) kept[--to] = now[--end];
    if (end > next) added.set(from, now.slice(next, end));
    if (earlier < before.length) kept[earlier] = now[later];
    [from, next] = [earlier + 1, later + 1];
  }
  return { kept, added };
}

/** Words that both texts have once, as many of them as stand in the same order. */
function anchorsOf(
  before: readonly Word[],
  now: readonly Word[],
): readonly (readonly [number, number])[] {
  const [earlier, later] = [placesOfSingles(before), placesOfSingles(now)];
  interface Anchor {
    readonly pair: readonly [number, number];
    readonly previous: Anchor | undefined;
  }
  /** By the length of the row that it ends: the one that leaves most room for more. */
  const ends: Anchor[] = [];
  for (const [text, place] of earlier) {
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
  const anchors: (readonly [number, number])[] = [];
  for (let anchor = ends.at(-1); anchor; anchor = anchor.previous) anchors.push(anchor.pair);
  return anchors.reverse();
}

function placesOfSingles(words: readonly Word[]): ReadonlyMap<string, number | undefined> {
  const places = new Map<string, number | undefined>();
  for (const [index, { text }] of words.entries())
    if (LETTER.test(text)) places.set(text, places.has(text) ? undefined : index);
  return places;
}

const BLANK: Word = { text: " ", mentions: [], start: 0 };

const textOf = (words: readonly Word[]) => words.map(({ text }) => text).join("");

/** Puts the words together, and both ways that a line goes on where there are two. */
class JoinedLines {
  readonly #done: Word[][] = [];
  #own: Word[] = [];
  #other: Word[] = [];
  #differ = false;
  #gap: Word = BLANK;
  readonly #isTight: boolean;

  constructor(...texts: readonly Words[]) {
    this.#isTight = texts.every(({ text }) => text === text.trim());
  }

  add(own: readonly Word[] = [], other: readonly Word[] = []): void {
    const [ours, theirs] = [textOf(own).trim(), textOf(other).trim()];
    if (theirs === "" || theirs === ours) this.#go(own.length > 0 ? own : other);
    else if (ours === "") this.#go(other);
    else {
      this.#differ = true;
      this.#put(this.#own, own);
      this.#put(this.#other, other);
    }
  }

  keep(word: Word): void {
    this.#go([word]);
    this.#gap = BLANK;
  }

  /** The words around it may need it yet. */
  leaveOut(word: Word): void {
    if (word.text.trim() === "") this.#gap = { ...word, mentions: [] };
  }

  #put(line: Word[], words: readonly Word[]): void {
    for (const word of words) {
      if (SPACED.test(word.text) && SPACED.test(line.at(-1)?.text ?? "")) line.push(this.#gap);
      line.push(word);
    }
  }

  #go(words: readonly Word[]): void {
    for (const word of words) {
      if (word.text === "\n") this.#endLine(word);
      else for (const line of [this.#own, this.#other]) this.#put(line, [word]);
    }
  }

  #endLine(last?: Word): void {
    this.#done.push(this.#own);
    if (this.#differ) this.#done.push([{ ...BLANK, text: "\n" }], this.#other);
    if (last) this.#done.push([last]);
    [this.#own, this.#other, this.#differ] = [[], [], false];
  }

  end(): Words {
    this.#endLine();
    const words = this.#done.flat();
    const whole = textOf(words);
    const text = this.#isTight ? whole.trim() : whole;
    let start = this.#isTight ? whole.trimStart().length - whole.length : 0;
    const entities: ComposerMention[] = [];
    for (const word of words) {
      for (const mention of word.mentions)
        entities.push({ ...mention, offset: mention.offset - word.start + start });
      start += word.text.length;
    }
    return { text, entities };
  }
}

// Two texts that both went on from a third one become one that has what either added and lacks what
// either deleted, word by word. Where both wrote something else into the same place, its line stands
// there twice, as each of them has it. The work grows with the length of the texts alone.

import { changeOfWords, needsBlanks, type Word, wordsOf } from "@orvane/protocol/changed-words";
import type { ComposerMention, StoredDraft } from "@orvane/protocol/records/drafts";

type Words = Pick<StoredDraft, "text" | "entities">;

interface DraftWord extends Word {
  /** Those that begin in it, with their places in the whole text. */
  readonly mentions?: readonly ComposerMention[];
}

export function wordsOfBoth(before: string, there: Words, ours: Words): Words {
  const earlier = wordsOf(before);
  const [own, other] = [ours, there].map((draft) => {
    const words = withMentions(wordsOf(draft.text), draft.entities);
    const { kept, added } = changeOfWords(earlier, words);
    return {
      kept: (index: number) => words[kept[index] ?? -1],
      added: (index: number) => words.slice(...(added.get(index) ?? [0, 0])),
    };
  });
  const lines = new JoinedLines(ours, there);
  for (let index = 0; index <= earlier.length; index += 1) {
    lines.add(own?.added(index) ?? [], other?.added(index) ?? []);
    const kept = other?.kept(index) && own?.kept(index);
    if (kept) lines.keep(kept);
    else lines.leaveOut(earlier[index]);
  }
  return lines.end();
}

function withMentions(
  words: readonly Word[],
  entities: readonly ComposerMention[],
): readonly DraftWord[] {
  if (entities.length === 0) return words;
  const waiting = entities.toSorted((one, other) => other.offset - one.offset);
  return words.map((word) => {
    const end = word.start + word.text.length;
    const mentions: ComposerMention[] = [];
    for (let next = waiting.at(-1); next && next.offset < end; next = waiting.at(-1)) {
      mentions.push(next);
      waiting.pop();
    }
    return { ...word, mentions };
  });
}

const BLANK: DraftWord = { text: " ", start: 0 };

const textOf = (words: readonly Word[]) => words.map(({ text }) => text).join("");

const withoutBlanks = (words: readonly Word[]) =>
  words.map(({ text }) => text).filter((text) => text.trim() !== "");

/** One computer has gone on from what the other one wrote there, too. */
function holds(longer: readonly string[], shorter: readonly string[]): boolean {
  const from = longer.length - shorter.length;
  return (
    from >= 0 &&
    [0, from].some((start) => shorter.every((word, index) => word === longer[start + index]))
  );
}

/** Puts the words together, and both ways that a line goes on where there are two. */
class JoinedLines {
  readonly #done: DraftWord[][] = [];
  #own: DraftWord[] = [];
  #other: DraftWord[] = [];
  #differ = false;
  #gap: DraftWord = BLANK;
  readonly #isTight: boolean;

  constructor(...texts: readonly Words[]) {
    this.#isTight = texts.every(({ text }) => text === text.trim());
  }

  add(own: readonly DraftWord[], other: readonly DraftWord[]): void {
    const [ours, theirs] = [withoutBlanks(own), withoutBlanks(other)];
    if (holds(ours, theirs)) this.#go(own.length > 0 ? own : other);
    else if (holds(theirs, ours)) this.#go(other);
    else {
      this.#differ = true;
      this.#put(this.#own, own);
      this.#put(this.#other, other);
    }
  }

  keep(word: DraftWord): void {
    this.#go([word]);
    this.#gap = BLANK;
  }

  /** The words around it may need it yet. */
  leaveOut(word: Word | undefined): void {
    if (word?.text.trim() === "") this.#gap = word;
  }

  #put(line: DraftWord[], words: readonly DraftWord[]): void {
    for (const word of words) {
      if (needsBlanks(word) && needsBlanks(line.at(-1) ?? BLANK)) line.push(this.#gap);
      line.push(word);
    }
  }

  #go(words: readonly DraftWord[]): void {
    for (const word of words) {
      if (word.text === "\n") this.#endLine(word);
      else for (const line of [this.#own, this.#other]) this.#put(line, [word]);
    }
  }

  #endLine(last?: DraftWord): void {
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
      for (const mention of word.mentions ?? [])
        entities.push({ ...mention, offset: mention.offset - word.start + start });
      start += word.text.length;
    }
    return { text, entities };
  }
}

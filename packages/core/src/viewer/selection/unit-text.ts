// The text of a unit as it is read: in runs that together make passages, such as paragraphs.

import type { TextChange } from "../../models/deleted-revision.ts";
import { once } from "../../once.ts";
import { graphemeClusterOffsets } from "../../text/grapheme-clusters.ts";
import type { PassageTest, TextRun } from "../text-matcher.ts";
import type { RunPlace } from "./text-place.ts";

/** What a format knows of the text between its runs, and around them. */
export interface TextReading<Run extends TextRun> {
  readonly startsPassage?: PassageTest<Run>;
  /**
   * What the run stands in beside the text proper, as in a header. Who marks the text from one
   * page to the next doesn't mean it.
   */
  asideOf(run: Run): string | undefined;
  /**
   * What a tracked change did to the run, while changes are shown. Copies leave out what was
   * deleted, unless nothing else is marked.
   */
  readonly changeOf?: (run: Run) => TextChange | undefined;
  /** What is copied between two runs: a line break, tabs between cells, or nothing. */
  textBetween(previous: Run, run: Run): string;
}

/** What is marked at a time: with a click, a second and a third one. */
export type TextGrain = "letter" | "word" | "passage";

interface Passage {
  readonly first: number;
  readonly last: number;
}

/** No word that anybody marks is longer. */
const MOST_WORD_LETTERS = 256;
/** It takes longer to make than the rest of the viewer. */
const words = once(() => new Intl.Segmenter(undefined, { granularity: "word" }));

export class UnitText<Run extends TextRun> {
  readonly runs: readonly Run[];
  readonly #reading: TextReading<Run>;

  constructor(runs: readonly Run[], reading: TextReading<Run>) {
    this.runs = runs;
    this.#reading = reading;
  }

  asideOf({ run }: RunPlace): string | undefined {
    const at = this.runs[run];
    return at && this.#reading.asideOf(at);
  }

  /** The last run of the text proper, or the first one; -1 where there is none. */
  properEdge(step: 1 | -1): number {
    const isProper = (run: Run) => this.#reading.asideOf(run) === undefined;
    return step > 0 ? this.runs.findLastIndex(isProper) : this.runs.findIndex(isProper);
  }

  /** The word or passage around a letter. */
  around(place: RunPlace, grain: TextGrain): readonly [start: RunPlace, end: RunPlace] {
    if (grain === "letter" || !this.runs[place.run]) return [place, place];
    const passage = this.#passageOf(place.run);
    const { text, at } = this.#read(passage, place);
    if (grain === "passage") return [this.#place(passage, 0), this.#place(passage, text.length)];
    const from = Math.max(0, at - MOST_WORD_LETTERS);
    const near = text.slice(from, at + MOST_WORD_LETTERS);
    const word = words()
      .segment(near)
      .containing(Math.min(at - from, near.length - 1));
    if (!word) return [place, place];
    const start = from + word.index;
    return [this.#place(passage, start), this.#place(passage, start + word.segment.length, true)];
  }

  /** The next letter or word in the order of reading; nothing at the unit's end. */
  step(place: RunPlace, grain: "letter" | "word", step: 1 | -1): RunPlace | undefined {
    if (!this.runs[place.run]) return undefined;
    const passage = this.#passageOf(place.run);
    const { text, at } = this.#read(passage, place);
    if (step > 0 && at >= text.length) {
      return this.runs[passage.last + 1] && { run: passage.last + 1, letter: 0 };
    }
    if (step < 0 && at === 0) {
      const before = this.runs[passage.first - 1];
      return before && { run: passage.first - 1, letter: before.text.length };
    }
    const from = Math.max(0, at - MOST_WORD_LETTERS);
    const near = text.slice(from, at + MOST_WORD_LETTERS);
    const offsets =
      grain === "letter" ? [0, ...graphemeClusterOffsets(near)] : wordEdges(near, step);
    const own = at - from;
    const next =
      step > 0
        ? (offsets.find((offset) => offset > own) ?? near.length)
        : (offsets.findLast((offset) => offset < own) ?? 0);
    return this.#place(passage, from + next, step > 0);
  }

  #passageOf(run: number): Passage {
    let [first, last] = [run, run];
    while (first > 0 && !this.#isApart(first)) first--;
    while (last + 1 < this.runs.length && !this.#isApart(last + 1)) last++;
    return { first, last };
  }

  /** Whether a passage begins with the run. */
  #isApart(run: number): boolean {
    const { startsPassage = () => false, asideOf } = this.#reading;
    const [previous, own] = [this.runs[run - 1]!, this.runs[run]!];
    return startsPassage(previous, own) || asideOf(previous) !== asideOf(own);
  }

  #read({ first, last }: Passage, { run, letter }: RunPlace) {
    const texts = this.runs.slice(first, last + 1).map(({ text }) => text);
    const before = texts.slice(0, run - first).reduce((sum, { length }) => sum + length, 0);
    return { text: texts.join(""), at: before + letter };
  }

  /** The place between two runs is the same as that at the end of the first one. */
  #place({ first, last }: Passage, offset: number, isEnd = false): RunPlace {
    let rest = offset;
    for (let run = first; run < last; run++) {
      const { length } = this.runs[run]!.text;
      if (rest < length || (isEnd && rest === length)) return { run, letter: rest };
      rest -= length;
    }
    return { run: last, letter: rest };
  }
}

/** Where words end, or on the way back where they begin. */
function wordEdges(text: string, step: 1 | -1): number[] {
  return Array.from(words().segment(text)).flatMap(({ index, segment, isWordLike }) => {
    if (!isWordLike) return [];
    return step > 0 ? index + segment.length : index;
  });
}

// Tables repeat themselves: half of their cells may say what another one says, in the same
// looks. Such paragraphs are laid out as if they were one.

import { forgetOldest } from "@orvane/core/forget-oldest";
import type { Paragraph } from "@orvane/core/models/word-text";

/** Longer ones are seldom repeated. */
const MOST_LETTERS = 200;
const MOST_RUNS = 8;
/** Those of a few pages. */
const REMEMBERED = 1000;

export class AlikeParagraphs {
  /** By all that they say and look like; the latest last. */
  readonly #firsts = new Map<string, Paragraph>();
  readonly #known = new WeakMap<Paragraph, Paragraph>();

  /** One that differs by nothing but its name and its place, and always the same one. */
  firstOf(paragraph: Paragraph): Paragraph {
    const known = this.#known.get(paragraph);
    if (known) return known;
    const first = isRepeatable(paragraph) ? this.#find(paragraph) : paragraph;
    this.#known.set(paragraph, first);
    return first;
  }

  #find(paragraph: Paragraph): Paragraph {
    const hasName = paragraph.paragraphId !== undefined;
    const key = JSON.stringify({ ...paragraph, paragraphId: hasName });
    const first = this.#firsts.get(key) ?? paragraph;
    this.#firsts.delete(key);
    this.#firsts.set(key, first);
    forgetOldest(this.#firsts, REMEMBERED);
    return first;
  }
}

/** Objects and notes belong to their place, and fields show what stands elsewhere. */
function isRepeatable({ runs, numbering, framePr }: Paragraph): boolean {
  if (runs.length > MOST_RUNS || numbering?.picBulletImagePath || framePr) return false;
  let length = 0;
  for (const run of runs) {
    if (run.type !== "text" || run.noteRef) return false;
    length += run.text.length;
  }
  return length <= MOST_LETTERS;
}

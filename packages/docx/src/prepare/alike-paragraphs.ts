// Tables repeat themselves: half of their cells may say what another one says, in the same
// looks. Such paragraphs are laid out as if they were one.

import { forgetOldest } from "@orvane/core/forget-oldest";
import { getOrMake } from "@orvane/core/get-or-make";
import type { Paragraph } from "@orvane/core/models/word-text";

/** Longer ones are seldom repeated. */
const MOST_LETTERS = 200;
const MOST_RUNS = 8;
/** Those of a few pages. */
const REMEMBERED = 1000;

export class AlikeParagraphs {
  /** By their texts; nothing for those that have come again. The latest last. */
  readonly #lone = new Map<string, Paragraph | undefined>();
  /** Of those that have, by all that they say and look like; the latest last. */
  readonly #firsts = new Map<string, Paragraph>();
  readonly #known = new WeakMap<Paragraph, Paragraph>();

  /** One that differs by nothing but its name and its place, and always the same one. */
  firstOf(paragraph: Paragraph): Paragraph {
    return getOrMake(this.#known, paragraph, () =>
      isRepeatable(paragraph) ? this.#find(paragraph) : paragraph,
    );
  }

  #find(paragraph: Paragraph): Paragraph {
    const text = textOf(paragraph);
    const isNew = !this.#lone.has(text);
    const lone = this.#lone.get(text);
    remember(this.#lone, text, isNew ? paragraph : undefined);
    if (isNew) return paragraph;
    if (lone) this.#findByLook(lone);
    return this.#findByLook(paragraph);
  }

  #findByLook(paragraph: Paragraph): Paragraph {
    const hasName = paragraph.paragraphId !== undefined;
    const key = JSON.stringify({ ...paragraph, paragraphId: hasName });
    const first = this.#firsts.get(key) ?? paragraph;
    remember(this.#firsts, key, first);
    return first;
  }
}

function remember<Value>(values: Map<string, Value>, key: string, value: Value): void {
  values.delete(key);
  values.set(key, value);
  forgetOldest(values, REMEMBERED);
}

function textOf({ runs }: Paragraph): string {
  return runs.map((run) => (run.type === "text" ? run.text : "")).join("");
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

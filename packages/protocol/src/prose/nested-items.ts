// What belongs to an item stands where its words begin, or the parser takes it for a list of its
// own. Below "10. " that is one place farther than below "9. ", which agents forget; and people
// put two blanks before it below any number.

interface OpenItem {
  /** Where it was written. */
  readonly at: number;
  /** Where its words begin to the parser. */
  readonly words: number;
  readonly isNumbered: boolean;
  readonly isMoved: boolean;
}

const lineParts = /^( *)(?:([-*+]|\d{1,9}[.)])( +))?(?!`{3}|~{3})\S/;

export class NestedItems {
  #open: readonly OpenItem[] = [];
  #isBelowBlank = true;

  get isWithin(): boolean {
    return this.#open.length > 0;
  }

  /** How many blanks more the next line should begin with. */
  blanksMissing(line: string): number {
    const isBelowBlank = this.#isBelowBlank;
    this.#isBelowBlank = line.trim() === "";
    const [found, { length: at } = "", mark = "", gap = ""] = lineParts.exec(line) ?? [];
    if (found === undefined) return 0;
    const isNumbered = /\d/.test(mark);
    const isInList = this.#open.length > 0;
    // To the parser, no other number begins a list right below words, and nothing so far in.
    const mayBegin = at < 4 && (!isNumbered || isBelowBlank || /^1\D/.test(mark));
    const isItem = mark !== "" && (isInList || mayBegin);
    const open = this.#open.filter((item) => item.at < at);
    const parent = open.at(-1);
    const isBesideMoved = this.#open.some((item) => item.at === at && item.isMoved);
    if (isItem || at === 0) this.#open = open;
    const missing = parent?.isNumbered || parent?.isMoved ? parent.words - at : 0;
    // Two blanks before another number only set it below the others.
    const isInner = !isNumbered || /^1\D/.test(mark) || isBesideMoved;
    const isMoved = at > 1 && missing > 0 && missing <= 3 * at && (isItem ? isInner : isBelowBlank);
    const more = isMoved ? missing : 0;
    const words = at + more + mark.length + (gap.length > 4 ? 1 : gap.length);
    if (isItem) this.#open = [...open, { at, words, isNumbered, isMoved }];
    return more;
  }
}

// Most words are as wide as their letters side by side, so the letters of a long text and their
// pairs are measured, not each of its words. Where two letters make one sign, or join, the word
// has to be measured whole. All lengths are those of the canvas.

export interface InkedText {
  readonly width: number;
  /** The ink's edges: to the right from where the text begins, up and down from the baseline. */
  readonly left: number;
  readonly right: number;
  readonly ascent: number;
  readonly descent: number;
}

/** For fewer texts than that, their letters are the longer way. */
const TEXTS_BEFORE_LETTERS = 100;
/** Letters of alphabets that neither join nor carry separate marks, and the usual signs. */
const hasOtherLetters = /[^ -~\u00a0-\u00ac\u00ae-\u017f\u0386-\u0481\u048a-\u052f\u2013-\u2026]/;
const CODES = 0x10000;
const SAME_LENGTH = 0.01;

/** Texts of one format. */
export class LetterSums {
  readonly #measure: (text: string) => InkedText;
  readonly #letters = new Map<number, InkedText>();
  /** How much further apart the letters of a pair stand than they would alone. */
  readonly #kernings = new Map<number, number | undefined>();
  #texts = 0;

  constructor(measure: (text: string) => InkedText) {
    this.#measure = measure;
  }

  measure(text: string): InkedText {
    this.#texts += 1;
    const isWhole =
      this.#texts <= TEXTS_BEFORE_LETTERS || text.length < 3 || hasOtherLetters.test(text);
    return (isWhole ? undefined : this.#sum(text)) ?? this.#measure(text);
  }

  #sum(text: string): InkedText | undefined {
    let last = text.charCodeAt(0);
    let sum = this.#letter(last);
    for (let at = 1; at < text.length; at++) {
      const code = text.charCodeAt(at);
      const kerning = this.#kerning(last, code);
      if (kerning === undefined) return undefined;
      sum = beside(sum, this.#letter(code), kerning);
      last = code;
    }
    return sum;
  }

  #letter(code: number): InkedText {
    const known = this.#letters.get(code);
    if (known) return known;
    const letter = this.#measure(String.fromCharCode(code));
    this.#letters.set(code, letter);
    return letter;
  }

  /** Of two letters that are one sign, or change each other, there is none. */
  #kerning(first: number, second: number): number | undefined {
    const key = first * CODES + second;
    const known = this.#kernings.get(key);
    if (known !== undefined || this.#kernings.has(key)) return known;
    const pair = this.#measure(String.fromCharCode(first, second));
    const [one, other] = [this.#letter(first), this.#letter(second)];
    const kerning = pair.width - one.width - other.width;
    const found = isSame(pair, beside(one, other, kerning)) ? kerning : undefined;
    this.#kernings.set(key, found);
    return found;
  }
}

function beside(text: InkedText, letter: InkedText, kerning: number): InkedText {
  const start = text.width + kerning;
  const width = start + letter.width;
  if (!hasInk(letter)) return { ...text, width };
  const left = start + letter.left;
  const right = start + letter.right;
  if (!hasInk(text)) return { width, left, right, ascent: letter.ascent, descent: letter.descent };
  return {
    width,
    left: Math.min(text.left, left),
    right: Math.max(text.right, right),
    ascent: Math.max(text.ascent, letter.ascent),
    descent: Math.max(text.descent, letter.descent),
  };
}

function hasInk({ left, right }: InkedText): boolean {
  return left !== right;
}

function isSame(one: InkedText, other: InkedText): boolean {
  return (
    Math.abs(one.left - other.left) < SAME_LENGTH &&
    Math.abs(one.right - other.right) < SAME_LENGTH &&
    Math.abs(one.ascent - other.ascent) < SAME_LENGTH &&
    Math.abs(one.descent - other.descent) < SAME_LENGTH
  );
}

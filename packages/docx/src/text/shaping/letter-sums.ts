// Most words are as wide as their letters side by side. So of a long text only those words are
// measured that hold a pair of letters for the first time, or one that makes a single sign. All
// lengths are those of the canvas.

import { forgetOldest } from "@orvane/core/forget-oldest";
import { formsOf, textOfForms } from "./joined-forms.ts";

export interface InkedText {
  readonly width: number;
  /** The ink's edges: to the right from where the text begins, up and down from the baseline. */
  readonly left: number;
  readonly right: number;
  readonly ascent: number;
  readonly descent: number;
}

export function inkedText(metrics: TextMetrics): InkedText {
  return {
    width: metrics.width,
    left: -metrics.actualBoundingBoxLeft,
    right: metrics.actualBoundingBoxRight,
    ascent: metrics.actualBoundingBoxAscent,
    descent: metrics.actualBoundingBoxDescent,
  };
}

/** For fewer texts than that, their letters are the longer way. */
const TEXTS_BEFORE_LETTERS = 25;
/**
 * Letters that join, carry marks of their own, or make signs of three with an "f". The dot of the
 * Catalan "l·l" may sink into its neighbours; where an ellipsis stands, its neighbours decide.
 */
const changesLetters =
  /[^ -~\u00a0-\u00ac\u00ae-\u00b6\u00b8-\u017f\u0386-\u0481\u048a-\u052f\u2013-\u2025]|f[bfhijklt]/;
const CODES = 0x10000;
const SAME_LENGTH = 0.01;
/** What long words may lose by rounding is far less. */
const OTHER_LENGTH = 0.5;
/** Of letters that are one sign, or change each other. */
const NOT_BESIDE = "not beside";

/** Lines that are laid out again, or read letter by letter, ask for the same words many times. */
const MOST_WORDS = 20_000;

/** Texts of one format. */
export class LetterSums {
  readonly #measure: (text: string) => InkedText;
  readonly #letters: SignSums;
  readonly #forms: SignSums;
  /** What letters alone don't tell. */
  readonly #words = new Map<string, InkedText>();
  #texts = 0;

  constructor(measure: (text: string) => InkedText, isKerned: boolean) {
    this.#measure = measure;
    this.#letters = new SignSums(measure, (letters) => letters, isKerned);
    // Arabic fonts move few letters, and only closer to each other.
    this.#forms = new SignSums(measure, textOfForms, false);
  }

  measure(text: string): InkedText {
    this.#texts += 1;
    if (this.#texts <= TEXTS_BEFORE_LETTERS || text.length < 3) return this.#word(text);
    if (!changesLetters.test(text)) return this.#letters.sum(text, text) ?? this.#word(text);
    const known = this.#words.get(text);
    if (known) return known;
    const forms = formsOf(text);
    const sum = forms === undefined ? undefined : this.#forms.sum(text, forms);
    return sum ?? this.#word(text);
  }

  #word(text: string): InkedText {
    const known = this.#words.get(text);
    if (known) return known;
    const word = this.#measure(text);
    this.#words.set(text, word);
    forgetOldest(this.#words, MOST_WORDS);
    return word;
  }
}

/** Words of one script, by signs that are as wide wherever they stand. */
class SignSums {
  readonly #measure: (text: string) => InkedText;
  readonly #textOf: (signs: string) => string;
  readonly #isKerned: boolean;
  readonly #signs = new Map<number, InkedText>();
  /** How much further apart the signs of a pair stand than they would alone. */
  readonly #kernings = new Map<number, number | typeof NOT_BESIDE>();
  /** Some handwriting changes a letter by more than its neighbours. */
  #goesByWords = false;

  constructor(
    measure: (text: string) => InkedText,
    textOf: (signs: string) => string,
    isKerned: boolean,
  ) {
    this.#measure = measure;
    this.#textOf = textOf;
    this.#isKerned = isKerned;
  }

  /** Nothing for a text that has to be measured as a whole. */
  sum(text: string, signs: string): InkedText | undefined {
    if (this.#goesByWords) return undefined;
    const unknown: number[] = [];
    let last = signs.charCodeAt(0);
    let sum = this.#sign(last);
    for (let at = 1; at < signs.length; at++) {
      const code = signs.charCodeAt(at);
      const pair = last * CODES + code;
      const kerning = this.#kernings.get(pair);
      if (kerning === NOT_BESIDE) return undefined;
      if (kerning === undefined) unknown.push(pair);
      sum = beside(sum, this.#sign(code), kerning);
      last = code;
    }
    if (unknown.length === 0) return sum;
    const whole = this.#measure(text);
    // One pair may stand closer by as much as another stands apart.
    const isPlain = (unknown.length === 1 || !this.#isKerned) && isSame(whole, sum);
    for (const pair of unknown) this.#kernings.set(pair, isPlain ? 0 : this.#measureKerning(pair));
    if (!isPlain && !isSame(whole, this.sum(text, signs) ?? whole, OTHER_LENGTH))
      this.#goesByWords = true;
    return whole;
  }

  #sign(code: number): InkedText {
    const known = this.#signs.get(code);
    if (known) return known;
    const sign = this.#measure(this.#textOf(String.fromCharCode(code)));
    this.#signs.set(code, sign);
    return sign;
  }

  #measureKerning(pair: number): number | typeof NOT_BESIDE {
    const codes = [Math.floor(pair / CODES), pair % CODES] as const;
    const [one, other] = [this.#sign(codes[0]), this.#sign(codes[1])];
    const both = this.#measure(this.#textOf(String.fromCharCode(...codes)));
    const kerning = both.width - one.width - other.width;
    return isSame(both, beside(one, other, kerning)) ? kerning : NOT_BESIDE;
  }
}

function beside(text: InkedText, letter: InkedText, kerning = 0): InkedText {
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

function isSame(one: InkedText, other: InkedText, most = SAME_LENGTH): boolean {
  return (
    Math.abs(one.width - other.width) < most &&
    Math.abs(one.left - other.left) < most &&
    Math.abs(one.right - other.right) < most &&
    Math.abs(one.ascent - other.ascent) < most &&
    Math.abs(one.descent - other.descent) < most
  );
}

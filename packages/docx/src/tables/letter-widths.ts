// How wide plain text is, letter by letter. A long table has thousands of cells, but only
// those that may be the widest of their column have to be broken into lines.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph, TextRun } from "@orvane/core/models/word-text";
import type { IntrinsicWidths } from "../paragraph/intrinsic-widths.ts";
import { DEFAULT_FONT_SIZE_PT, isComplexScriptRun } from "../text/segments/run-format.ts";

/** Behind it, letters join, combine or run the other way. */
const LAST_PLAIN_LETTER = 0x24f;
const SPACE = 0x20;

export class LetterWidths {
  readonly #measure: (paragraph: Paragraph) => number;
  readonly #fonts = new Map<string, Map<string, number>>();
  #last: { readonly look: readonly unknown[]; readonly letters: Map<string, number> } | undefined;

  /** `measure`: of a paragraph on one line. */
  constructor(measure: (paragraph: Paragraph) => number) {
    this.#measure = measure;
  }

  /** Undefined when more than letters counts. */
  widthsOf(block: Block): IntrinsicWidths | undefined {
    return block.type === "paragraph" ? this.#paragraph(block) : undefined;
  }

  #paragraph(paragraph: Paragraph): IntrinsicWidths | undefined {
    const { runs, numbering, indentLeft = 0, indentRight = 0, indentFirst = 0 } = paragraph;
    if (numbering || indentLeft < 0 || indentRight < 0 || indentFirst < 0) return undefined;
    let [wordPt, longestPt, linePt] = [0, 0, 0];
    for (const run of runs) {
      if (run.type !== "text" || hasOwnWidth(run)) return undefined;
      const letters = this.#lettersOf(run, paragraph);
      for (const letter of run.text) {
        if (letter < " " || letter.charCodeAt(0) > LAST_PLAIN_LETTER) return undefined;
        const known = letters.get(letter) ?? this.#letter(letter, run, paragraph);
        letters.set(letter, known);
        linePt += known;
        wordPt = letter === " " ? 0 : wordPt + known;
        longestPt = Math.max(longestPt, wordPt);
      }
    }
    const indentPt = indentLeft + indentRight + indentFirst;
    return { minWidthPt: longestPt + indentPt, maxWidthPt: linePt + indentPt };
  }

  #lettersOf(run: TextRun, { styleId, defaultFontFamily, defaultFontSize }: Paragraph) {
    const { fontFamily, fontFamilyHighAnsi, fontSlots, fontSize, bold, italic, lang } = run;
    const { allCaps, smallCaps, vertAlign, charSpacing, charScale, kerning } = run;
    const look = [
      ...[styleId, defaultFontFamily, defaultFontSize, fontFamily, fontFamilyHighAnsi, fontSlots],
      ...[fontSize, bold, italic, lang, allCaps, smallCaps, vertAlign, charSpacing, charScale],
      kerning,
    ];
    // Most cells look like the one before.
    if (this.#last?.look.every((one, at) => one === look[at])) return this.#last.letters;
    const key = JSON.stringify(look);
    const letters = this.#fonts.get(key) ?? new Map<string, number>();
    this.#fonts.set(key, letters);
    this.#last = { look, letters };
    return letters;
  }

  /** A space shows its width only between others. */
  #letter(letter: string, run: TextRun, { numbering: _none, ...paragraph }: Paragraph): number {
    const widthOf = (text: string) =>
      this.#measure({
        ...paragraph,
        runs: [{ ...run, text }],
        indentLeft: 0,
        indentRight: 0,
        indentFirst: 0,
      });
    return letter === " " ? widthOf("n n") - widthOf("nn") : widthOf(letter);
  }
}

/** No plain letter is wider than this multiple of the font size. */
const WIDEST_LETTER = 1.1;

const endless: IntrinsicWidths = {
  minWidthPt: Number.POSITIVE_INFINITY,
  maxWidthPt: Number.POSITIVE_INFINITY,
};

/** What the longest word and line can take at most, seen without their fonts. */
export function mostWidths(blocks: readonly Block[]): IntrinsicWidths {
  let [longestPt, widestPt] = [0, 0];
  for (const block of blocks) {
    if (block.type !== "paragraph" || hasOwnIndents(block)) return endless;
    let [wordPt, linePt] = [0, 0];
    for (const run of block.runs) {
      const isPlain =
        run.type === "text" &&
        !run.charSpacing &&
        !run.charScale &&
        !isComplexScriptRun(run) &&
        !hasOwnWidth(run);
      if (!isPlain) return endless;
      const letterPt = WIDEST_LETTER * (run.fontSize ?? DEFAULT_FONT_SIZE_PT);
      linePt += letterPt * run.text.length;
      for (let at = 0; at < run.text.length; at += 1) {
        const code = run.text.charCodeAt(at);
        if (code < SPACE || code > LAST_PLAIN_LETTER) return endless;
        wordPt = code === SPACE ? 0 : wordPt + letterPt;
        if (wordPt > longestPt) longestPt = wordPt;
      }
    }
    if (linePt > widestPt) widestPt = linePt;
  }
  return { minWidthPt: longestPt, maxWidthPt: widestPt };
}

function hasOwnIndents({ numbering, indentLeft, indentRight, indentFirst }: Paragraph): boolean {
  return Boolean(numbering || indentLeft || indentRight || indentFirst);
}

function hasOwnWidth(run: TextRun): boolean {
  const { ruby, noteRef, fitTextVal, revision, border, eastAsianVert, eastAsianCombine } = run;
  return Boolean(
    ruby || noteRef || fitTextVal || revision || border || eastAsianVert || eastAsianCombine,
  );
}

// How wide plain text is, letter by letter. A long table has thousands of cells, but only
// those that may be the widest of their column have to be broken into lines.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph, TextRun } from "@orvane/core/models/word-text";
import type { IntrinsicWidths } from "../blocks/intrinsic-widths.ts";

/** Behind it, letters join, combine or run the other way. */
const LAST_PLAIN_LETTER = 0x24f;

export class LetterWidths {
  readonly #measure: (paragraph: Paragraph) => number;
  readonly #fonts = new Map<string, Map<string, number>>();

  /** `measure`: of a paragraph on one line. */
  constructor(measure: (paragraph: Paragraph) => number) {
    this.#measure = measure;
  }

  /** Undefined when more than letters counts. */
  widthsOf(blocks: readonly Block[]): IntrinsicWidths | undefined {
    let [minWidthPt, maxWidthPt] = [0, 0];
    for (const block of blocks) {
      const widths = block.type === "paragraph" ? this.#paragraph(block) : undefined;
      if (!widths) return undefined;
      minWidthPt = Math.max(minWidthPt, widths.minWidthPt);
      maxWidthPt = Math.max(maxWidthPt, widths.maxWidthPt);
    }
    return { minWidthPt, maxWidthPt };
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
    const key = JSON.stringify([
      ...[styleId, defaultFontFamily, defaultFontSize, fontFamily, fontFamilyHighAnsi, fontSlots],
      ...[fontSize, bold, italic, lang, allCaps, smallCaps, vertAlign, charSpacing, charScale],
      kerning,
    ]);
    const letters = this.#fonts.get(key) ?? new Map<string, number>();
    this.#fonts.set(key, letters);
    return letters;
  }

  /** A space shows its width only between others. */
  #letter(letter: string, run: TextRun, { numbering: _none, ...paragraph }: Paragraph): number {
    const widthOf = (text: string) =>
      this.#measure({
        ...paragraph,
        ...{ runs: [{ ...run, text }], indentLeft: 0, indentRight: 0, indentFirst: 0 },
      });
    return letter === " " ? widthOf("n n") - widthOf("nn") : widthOf(letter);
  }
}

function hasOwnWidth(run: TextRun): boolean {
  const { ruby, noteRef, fitTextVal, revision, border, eastAsianVert, eastAsianCombine } = run;
  return Boolean(
    ruby || noteRef || fitTextVal || revision || border || eastAsianVert || eastAsianCombine,
  );
}

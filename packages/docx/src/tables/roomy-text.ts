// Whether words surely fit a width, by a glance at their letters. Long tables state the
// widths of their columns; only cells that this leaves in doubt have to be measured.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph, Run } from "@orvane/core/models/word-text";

/** Of the font size; no common font has wider letters. */
const WIDEST_LETTER = 1.1;
const WIDE_LETTER = 0.9;
const PLAIN_LETTER = 0.75;

export function surelyFits(blocks: readonly Block[], widthPt: number): boolean {
  return blocks.every((block) => block.type === "paragraph" && hasRoom(block, widthPt));
}

function hasRoom(paragraph: Paragraph, widthPt: number): boolean {
  const { runs, numbering, indentLeft = 0, indentRight = 0, indentFirst = 0 } = paragraph;
  if (numbering || indentLeft < 0 || indentRight < 0) return false;
  const roomPt = widthPt - indentLeft - indentRight - Math.max(0, indentFirst);
  let wordPt = 0;
  for (const run of runs) {
    const letterPt = letterWidthPt(run, paragraph);
    if (run.type !== "text" || letterPt === undefined) return false;
    for (const character of run.text) {
      if (character === "\t") return false;
      wordPt = character === " " ? 0 : wordPt + letterPt * widthOf(character);
      if (wordPt > roomPt) return false;
    }
  }
  return true;
}

/** Undefined for text with widths of its own. */
function letterWidthPt(run: Run, { defaultFontSize = 10 }: Paragraph): number | undefined {
  if (run.type !== "text" || run.ruby || run.noteRef || run.fitTextVal) return undefined;
  const { fontSize = defaultFontSize, fontSizeCs = 0, charSpacing = 0, charScale = 1 } = run;
  if (charSpacing > 0 || charScale > 1 || run.allCaps || run.smallCaps || run.border)
    return undefined;
  return Math.max(fontSize, fontSizeCs);
}

function widthOf(character: string): number {
  if (/[a-ln-vx-z0-9.,;:'()/-]/.test(character)) return PLAIN_LETTER;
  return /[A-LN-VX-Z]/.test(character) ? WIDE_LETTER : WIDEST_LETTER;
}

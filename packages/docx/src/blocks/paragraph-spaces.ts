/*
 * Turns a body paragraph into the record that paragraphGap compares; styleId is left out when
 * undefined, and two such paragraphs count as of one style.
 */
import type { ParagraphBlockInput } from "./body-layout-input.ts";
import type { ParagraphSpaces } from "./paragraph-gap.ts";

/** What the gap between two paragraphs depends on. */
export function spacesOf(block: ParagraphBlockInput): ParagraphSpaces {
  const { spaceBeforePt, spaceAfterPt, contextualSpacing, styleId } = block;
  return {
    spacing: { beforePt: spaceBeforePt, afterPt: spaceAfterPt },
    contextualSpacing,
    ...(styleId !== undefined && { styleId }),
  };
}

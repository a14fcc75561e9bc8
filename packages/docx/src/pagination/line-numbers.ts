// Numbers beside the lines of the body. Lines of tables and text frames are not counted.

import { fallbackFamilies, familyList } from "@orvane/core/fonts/family-stack";
import type { LineNumber, ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { BodyLayoutInput } from "../prepare/body-layout-input.ts";
import type { FlowPosition } from "./flow-position.ts";
import type { PageDraft } from "./page-draft.ts";
import { regionOf } from "./page-regions.ts";

const families = familyList(fallbackFamilies("sans-serif", [], false), "sans-serif");
/** Numbers stand this far from the text where the document leaves it open. */
const DISTANCE_PT = 18;
const ASCENT_SHARE = 0.8;

/** The number of a page's first line. */
export function firstLineNumber(position: FlowPosition): number {
  const { section, sectionHasPages, reason, nextLineNumber } = position;
  const { start = 1, restart = "newPage" } = section.context.lineNumbering ?? {};
  const isNewSection = restart === "newSection" && !sectionHasPages;
  return restart === "newPage" || isNewSection || reason === "document" ? start : nextLineNumber;
}

export function numberLines(
  { defaultBodyFontSizePt }: BodyLayoutInput,
  page: PageDraft,
  paragraph: ParagraphNode,
): ParagraphNode {
  const { section, columns, columnIndex } = regionOf(page);
  const { lineNumbering } = section.context;
  if (!lineNumbering || paragraph.suppressLineNumbers) return paragraph;
  const { countBy, distancePt: authoredPt } = lineNumbering;
  const xPt = (columns[columnIndex]?.xPt ?? 0) - (authoredPt || DISTANCE_PT);
  const first = page.nextLineNumber;
  const baselines = baselinesOf(paragraph);
  page.nextLineNumber += baselines.length;
  const font = `${defaultBodyFontSizePt}px ${families}`;
  const lineNumbers = baselines.flatMap((yPt, index): LineNumber[] => {
    const number = first + index;
    if (number % countBy !== 0) return [];
    return [
      { text: `${number}`, origin: { xPt, yPt }, font, color: "#000000", textAlign: "right" },
    ];
  });
  return lineNumbers.length > 0 ? { ...paragraph, lineNumbers } : paragraph;
}

/** An empty paragraph counts as a line. */
function baselinesOf({ lines, paragraphMark }: ParagraphNode): readonly number[] {
  if (lines.length > 0 || !paragraphMark || paragraphMark.hidden)
    return lines.map(({ baselinePt }) => baselinePt);
  const { yPt, heightPt } = paragraphMark.bounds;
  return [yPt + heightPt * ASCENT_SHARE];
}

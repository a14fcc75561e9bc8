// Numbers beside the lines of the body. Lines of tables and text frames are not counted.

import { fallbackFamilies, familyList } from "@orvane/core/fonts/family-stack";
import type { LineNumbering } from "@orvane/core/models/word-section";
import type { LineNumber, ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { BodyLayoutInput, BodySectionOwner } from "../prepare/body-layout-input.ts";
import type { FlowPosition } from "./flow-position.ts";
import type { PageDraft } from "./page-draft.ts";
import { regionOf } from "./page-regions.ts";

const families = familyList(fallbackFamilies("sans-serif", [], false), "sans-serif");
/** Numbers stand this far from the text where the document leaves it open. */
const DISTANCE_PT = 18;
const ASCENT_SHARE = 0.8;

type CountedPage = Pick<PageDraft, "regions" | "nextLineNumber">;

/**
 * The number of a page's first line. Where the section has no numbers, the count waits for the
 * next one that has some.
 */
export function firstLineNumber(position: FlowPosition): number | undefined {
  const { section, sectionHasPages, nextLineNumber } = position;
  return numberAfter(section.context.lineNumbering, nextLineNumber, !sectionHasPages, true);
}

/** The same for a section that begins further down the page. */
export function nextSectionNumber(
  { regions, nextLineNumber }: CountedPage,
  { context }: BodySectionOwner,
): number | undefined {
  const isFirst = regions.every(({ section }) => !section.context.lineNumbering);
  return numberAfter(context.lineNumbering, nextLineNumber, true, isFirst);
}

function numberAfter(
  lineNumbering: LineNumbering | undefined,
  next: number | undefined,
  isNewSection: boolean,
  isFirstOnPage: boolean,
): number | undefined {
  if (!lineNumbering) return next;
  const { start = 1, restart = "newPage" } = lineNumbering;
  const begins = restart === "newSection" ? isNewSection : restart === "newPage" && isFirstOnPage;
  return begins ? start : (next ?? start);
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
  const first = page.nextLineNumber ?? 1;
  const baselines = baselinesOf(paragraph);
  page.nextLineNumber = first + baselines.length;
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

// The frame around a page, as its section asks for it.

import { identity } from "@orvane/core/canvas/affine";
import type { Border } from "@orvane/core/models/word-text";
import type { PageBorder } from "../layout/laid-out-page.ts";
import type { BodyLayoutInput } from "../prepare/body-layout-input.ts";
import { sheetOf } from "../prepare/vertical-section.ts";
import { type BorderLine, borderLineOf } from "../text/placement/border-lines.ts";
import type { PageDraft } from "./page-draft.ts";

type BorderedPage = Pick<
  PageDraft,
  "start" | "header" | "footer" | "contentTopPt" | "contentBottomPt"
>;

/**
 * Works out the four edges first, then the lines between their corners. Gives undefined when the
 * section asks for no borders, when this page is left out, or when no side yields a line.
 */
export function planPageBorders(
  input: Pick<BodyLayoutInput, "outsideBorders">,
  page: BorderedPage,
): PageBorder | undefined {
  const { section, opensSection: isFirstOfSection } = page.start;
  const { pageBorders, context } = section;
  if (!pageBorders) return undefined;
  const { display = "allPages", offsetFrom = "page", zOrder = "front" } = pageBorders;
  // "firstPage" wants the page that opens the section, and any other value but "allPages" wants
  // the rest. On a later page "firstPage" compares true with false, so there is no frame.
  if (display !== "allPages" && (display === "firstPage") !== isFirstOfSection) return undefined;
  const { geometry } = sheetOf(context);
  const fromText = offsetFrom === "text";
  // Away from the text, or inwards from the page's edge.
  const direction = fromText ? -1 : 1;
  const offset = (border: Border | null | undefined) => direction * (border?.space ?? 0);
  const { top, bottom, left, right } = pageBorders;
  // With a left margin of 72 and a space of 4, the line stands at 68 when measured from the text,
  // and at 4 when measured from the page.
  const leftPt = (fromText ? geometry.marginLeft : 0) + offset(left);
  const area = fromText ? textArea(input, page) : { topPt: 0, endPt: geometry.pageHeight };
  const topPt = area.topPt + offset(top);
  // Offsets are subtracted at the right and bottom, since inwards means smaller values there. A
  // width of 612 with a margin of 72 and a space of 4 from the text gives 612 - 72 + 4 = 544.
  const rightPt = geometry.pageWidth - (fromText ? geometry.marginRight : 0) - offset(right);
  const bottomPt = area.endPt - offset(bottom);
  const corner = (xPt: number, yPt: number) => ({ xPt, yPt });
  // Neighbouring sides share their corners, so they meet. A side that is missing still sets the
  // ends of the others, with a space of 0.
  const sides = [
    ["top", top, corner(leftPt, topPt), corner(rightPt, topPt)],
    ["bottom", bottom, corner(leftPt, bottomPt), corner(rightPt, bottomPt)],
    ["left", left, corner(leftPt, topPt), corner(leftPt, bottomPt)],
    ["right", right, corner(rightPt, topPt), corner(rightPt, bottomPt)],
  ] as const;
  const lines = sides.flatMap(([edge, border, from, to]): BorderLine[] => {
    const line = border && borderLineOf(border, from, to, edge);
    return line ? [line] : [];
  });
  return lines.length > 0 ? { zOrder, lines, pointToPage: identity } : undefined;
}

/** The header and footer belong to the text, unless the document leaves them out. */
function textArea(
  { outsideBorders = [] }: Pick<BodyLayoutInput, "outsideBorders">,
  { start, header, footer, contentTopPt, contentBottomPt }: BorderedPage,
): { readonly topPt: number; readonly endPt: number } {
  const { context } = start.section;
  const { pageHeight, marginTop, marginBottom } = sheetOf(context).geometry;
  // Where lines run down, the content's heights are places across the page.
  const [topPt, endPt] = context.vertical
    ? [Math.abs(marginTop), pageHeight - Math.abs(marginBottom)]
    : [contentTopPt, contentBottomPt];
  const above = outsideBorders.includes("header") ? undefined : header;
  const below = outsideBorders.includes("footer") ? undefined : footer;
  // Header and footer can only widen the area. With the content's top at 72, a header at 36 gives
  // 36, while one that begins at 80 leaves 72.
  return {
    topPt: Math.min(topPt, above?.origin.yPt ?? topPt),
    endPt: Math.max(endPt, below ? below.origin.yPt + below.story.advancePt : endPt),
  };
}

// The frame around a page, as its section asks for it.

import { identity } from "@orvane/core/canvas/affine";
import type { Border } from "@orvane/core/models/word-text";
import type { PageBorder } from "../layout/laid-out-page.ts";
import type { BodySectionOwner } from "../prepare/body-layout-input.ts";
import { sheetOf } from "../prepare/vertical-section.ts";
import { type BorderLine, borderLineOf } from "../text/placement/border-lines.ts";

export function planPageBorders(
  { pageBorders, context }: BodySectionOwner,
  isFirstOfSection: boolean,
): PageBorder | undefined {
  if (!pageBorders) return undefined;
  const { display = "allPages", offsetFrom = "page", zOrder = "front" } = pageBorders;
  if (display !== "allPages" && (display === "firstPage") !== isFirstOfSection) return undefined;
  const { geometry } = sheetOf(context);
  const fromText = offsetFrom === "text";
  // Away from the text, or inwards from the page's edge.
  const direction = fromText ? -1 : 1;
  const offset = (border: Border | null | undefined) => direction * (border?.space ?? 0);
  const { top, bottom, left, right } = pageBorders;
  const leftPt = (fromText ? geometry.marginLeft : 0) + offset(left);
  const topPt = (fromText ? Math.abs(geometry.marginTop) : 0) + offset(top);
  const rightPt = geometry.pageWidth - (fromText ? geometry.marginRight : 0) - offset(right);
  const bottomPt =
    geometry.pageHeight - (fromText ? Math.abs(geometry.marginBottom) : 0) - offset(bottom);
  const corner = (xPt: number, yPt: number) => ({ xPt, yPt });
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

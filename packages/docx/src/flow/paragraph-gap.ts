import type { ParagraphBlockInput } from "../prepare/body-layout-input.ts";

type Spaces = Pick<
  ParagraphBlockInput,
  "spaceBeforePt" | "spaceAfterPt" | "contextualSpacing" | "styleId"
>;

/**
 * How far the spaces of two neighbours lie over each other: the second one begins so much higher
 * up. The larger space of both parts them, or in old documents their sum.
 */
export function spacesOverlapPt(previous: Spaces, next: Spaces, additive: boolean): number {
  const { spaceAfterPt } = previous;
  const { spaceBeforePt } = next;
  const isSameStyle = previous.styleId === next.styleId;
  const afterPt = isSameStyle && previous.contextualSpacing ? 0 : spaceAfterPt;
  const beforePt = isSameStyle && next.contextualSpacing ? 0 : spaceBeforePt;
  const gapPt = additive ? afterPt + beforePt : Math.max(afterPt, beforePt);
  return spaceAfterPt + spaceBeforePt - gapPt;
}

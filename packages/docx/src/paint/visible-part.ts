import { invert, multiply } from "@orvane/core/canvas/affine";
import { intersectionOf, type RectPt, transformedBounds, unionBounds } from "../text/rects.ts";
import type { PaintFrame } from "./page-visitor.ts";

/** Less than anybody would notice; most clips follow their content closely. */
const BARELY_CUT_PT = 0.5;

/** What is seen of a rectangle; nothing where nothing is cut off. */
export function visiblePart(
  bounds: RectPt,
  { clips, pointToPage }: PaintFrame,
): RectPt | undefined {
  let visible = bounds;
  for (const clip of clips) {
    const back = clip.pointToPage === pointToPage ? undefined : invert(pointToPage);
    const toRun = back && multiply(back, clip.pointToPage);
    const areas = clip.rects
      .map((rect) => intersectionOf(visible, toRun ? transformedBounds(rect, toRun) : rect))
      .filter(({ widthPt, heightPt }) => widthPt > 0 && heightPt > 0);
    visible = areas.length > 0 ? unionBounds(areas) : { ...visible, widthPt: 0 };
  }
  const isWhole =
    visible.widthPt > bounds.widthPt - BARELY_CUT_PT &&
    visible.heightPt > bounds.heightPt - BARELY_CUT_PT;
  return isWhole ? undefined : visible;
}

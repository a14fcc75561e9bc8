// Cells, notes and what stands in them are laid out first and get their place on the page
// later. What the page holds by itself lies elsewhere for them than it seems.

import type { PointPt, RectPt } from "../text/rects.ts";
import type { AnchorOwnership } from "./anchor-records.ts";

export interface TextPlace {
  /** A note knows where it begins across its page, a cell doesn't. */
  readonly unplaced?: "down" | "anywhere" | undefined;
  /** Where on the page the cell's text begins, once that is known. */
  readonly cellPt?: PointPt | undefined;
}

/** What text has to keep clear of. Undefined as long as nobody knows. */
export function seenFromText(
  frame: RectPt,
  { horizontalOwnership, verticalOwnership }: AnchorOwnership,
  { unplaced, cellPt }: TextPlace,
): RectPt | undefined {
  const isAside = horizontalOwnership === "page" && unplaced === "anywhere";
  const isAbove = verticalOwnership === "page" && unplaced !== undefined;
  if (!isAside && !isAbove) return frame;
  if (!cellPt) return undefined;
  const { xPt, yPt } = frame;
  return {
    ...frame,
    xPt: isAside ? xPt - cellPt.xPt : xPt,
    yPt: isAbove ? yPt - cellPt.yPt : yPt,
  };
}

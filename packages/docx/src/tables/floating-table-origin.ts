// Where a floating table stands: by an offset or an alignment in the page, its margins or
// the text, and out of the way of floats that it may not overlap.

import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { FloatRegistry, TableFloat } from "../anchors/float-registry.ts";
import { fits } from "../flow/fit-lines.ts";
import { alignedSide } from "../text/floats/anchor-axis.ts";
import { avoidFloatBlockers } from "../text/floats/float-avoidance.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { BodyAcquisitionLocation } from "./table-measurement.ts";

export interface FloatingTableSite
  extends Pick<BodyAcquisitionLocation, "availableBounds" | "cursorPt"> {
  /** The text stands in a cell or a box: what leaves it would cover others, or be cut off. */
  readonly isEnclosed?: boolean;
}

export function floatingTableOrigin(
  { overlap, cellMarginLeft }: Table,
  position: TablePosition,
  { widthPt, heightPt }: RectPt,
  { availableBounds, cursorPt, isEnclosed = false }: FloatingTableSite,
  frames: PageAnchorFrames,
  floats: FloatRegistry,
  isContinued: boolean,
): PointPt {
  const { horzAnchor, vertAnchor, xAlign, yAlign, xPt = 0, yPt = 0 } = position;
  const text = { ...availableBounds, yPt: cursorPt.yPt, heightPt };
  const across = horzAnchor === "text" ? text : frames[horzAnchor];
  const down = vertAnchor === "text" || isContinued ? text : frames[vertAnchor];
  const sideOf = (align: NonNullable<typeof xAlign | typeof yAlign>) =>
    align === "inline" ? "leading" : alignedSide(align, frames.pageParity);
  // What is higher than its frame begins at the top, where it can be read.
  const spareHeightPt = Math.max(0, down.heightPt - heightPt);
  const shares = { leading: 0, center: 0.5, trailing: 1 };
  const offsetYPt = isContinued ? 0 : yAlign ? shares[sideOf(yAlign)] * spareHeightPt : yPt;
  // An offset may lead off the page, where nobody could read the table.
  const { page, margin } = frames;
  const endPt = down === text ? text.yPt + margin.heightPt : page.yPt + page.heightPt;
  const topPt = down.yPt + offsetYPt;
  const moving = {
    // An offset leads to the text in the first column, not to the line around it.
    xPt:
      across.xPt +
      (xAlign ? shares[sideOf(xAlign)] * (across.widthPt - widthPt) : xPt - cellMarginLeft),
    yPt: topPt < endPt ? topPt : Math.max(down.yPt, endPt - heightPt),
    widthPt,
    heightPt,
  };
  const blockers = floats.flatMap((float) => {
    const isBlocker =
      float.kind === "frame" ||
      (float.kind === "table" && (overlap === "never" || float.overlap === "never"));
    return isBlocker ? [float.exclusionBounds] : [];
  });
  const limit = isEnclosed && across === text ? text : page;
  const by = avoidFloatBlockers({
    moving,
    blockers,
    rightBoundaryPt: limit.xPt + limit.widthPt,
    // A cell grows with what stands in it.
    ...(!(isEnclosed && down === text) && {
      pageVerticalBoundsPt: { topPt: page.yPt, bottomPt: page.yPt + page.heightPt },
    }),
    mayRise: true,
  });
  return { xPt: moving.xPt + by.xPt, yPt: moving.yPt + by.yPt };
}

/** A table that would leave the page ends at the end of this range instead, if it has room there. */
export function keptOnPage(
  origin: PointPt,
  heightPt: number,
  { page }: PageAnchorFrames,
  [topPt, endPt]: readonly [number, number] = [page.yPt, page.yPt + page.heightPt],
): PointPt {
  const isOnPage = fits(origin.yPt + heightPt, page.yPt + page.heightPt);
  return isOnPage || !fits(heightPt, endPt - topPt) ? origin : { ...origin, yPt: endPt - heightPt };
}

/** What stands beside the table has to reckon with this. */
export function tableFloat(
  occurrenceId: string,
  { overlap = "overlap" }: Table,
  position: TablePosition,
  bounds: RectPt,
): TableFloat {
  return {
    kind: "table",
    occurrenceId,
    bounds,
    exclusionBounds: withDistances(bounds, position),
    exclusionMode: position.standsAlone ? "topAndBottom" : "square",
    overlap,
  };
}

/** The table with the room that text leaves around it. */
function withDistances(
  { xPt, yPt, widthPt, heightPt }: RectPt,
  {
    leftFromTextPt: left = 0,
    rightFromTextPt: right = 0,
    topFromTextPt: top = 0,
    bottomFromTextPt: bottom = 0,
  }: TablePosition,
): RectPt {
  return {
    xPt: xPt - left,
    yPt: yPt - top,
    widthPt: widthPt + left + right,
    heightPt: heightPt + top + bottom,
  };
}

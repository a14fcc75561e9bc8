// The area that text keeps out of beside an anchored object: around what is seen of it, so
// turned with the object, and no finer than an eye can tell.

import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import { radians } from "@orvane/core/radians";
import { cornersOf } from "../paragraph/paragraph-wrap.ts";
import { boundsOf, validateWrapPolygon } from "../text/floats/wrap-polygons.ts";
import { intersectionOf, type PointPt, type RectPt, unionBounds } from "../text/rects.ts";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import type { AnchorOwnership } from "./anchor-records.ts";
import { placeInFrame } from "./shape-place.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

/**
 * Works out the rectangle and the polygon that text avoids beside an anchored object or group. The
 * placed frame is first widened to group members that leave it, or turned with a single object;
 * then the wrap distances are added. A usable outline is thinned and turned the same way, and
 * otherwise the corners of the rectangle serve as polygon. Half a point is both the overhang
 * ignored in groups and the first step of thinning.
 */
const FINEST_PT = 0.5;
const MOST_POINTS = 1000;

export type AnchoredRun = Extract<
  ParagraphRun,
  { type: "image" | "chart" | "shape" | "unavailableDrawing" }
>;

export interface AnchoredMember {
  readonly run: AnchoredRun;
  readonly anchor: AnchorAcquisition;
}

export function wrapExclusion(
  paragraphId: string,
  members: readonly AnchoredMember[],
  placed: RectPt,
  { verticalOwnership }: AnchorOwnership,
): WrapExclusion | undefined {
  // The list must not be empty. The first member's anchor speaks for the whole group in wrap,
  // distances and occurrence.
  const { run, anchor } = members[0]!;
  const { occurrenceId, wrap } = anchor;
  if (wrap.kind === "none") return undefined;
  // A group gets no turn here, because boundsBeyond already counts the turn of each member.
  const turnDeg = (!anchor.group && "rotation" in run && run.rotation) || 0;
  const beyond = anchor.group ? boundsBeyond(placed, members) : undefined;
  const frame = beyond ?? placed;
  const { topPt, rightPt, bottomPt, leftPt } = wrap.distances;
  const turned = (points: readonly PointPt[]) => turnedAbout(frame, points, turnDeg);
  const seen = turnDeg % 360 === 0 ? frame : boundsOf(turned(cornersOf(frame)));
  // Distances are added after the turn, so they keep to the sides of the page. A frame of 100 by
  // 40 at (0, 0), turned by 90 degrees, is seen at (30, -30) as 40 by 100; a left distance of 9
  // moves its left edge to 21.
  const bounds = {
    xPt: seen.xPt - leftPt,
    yPt: seen.yPt - topPt,
    widthPt: seen.widthPt + leftPt + rightPt,
    heightPt: seen.heightPt + topPt + bottomPt,
  };
  const { polygon = null, side } = wrap;
  const hasOutline = wrap.kind === "tight" || wrap.kind === "through";
  // That of a group is written for its frame.
  const outline = hasOutline && !beyond ? validateWrapPolygon(polygon, frame) : undefined;
  // An outline with a problem has no points, so the polygon falls back to the rectangle and the
  // problem travels along in the result.
  const points = outline && "points" in outline ? turned(thinned(outline.points)) : undefined;
  return {
    id: `${paragraphId}:anchor-exclusion:${occurrenceId}`,
    wrap: wrap.kind,
    wrapSide: side,
    bounds,
    polygon: points ?? cornersOf(bounds),
    ...(outline && "problem" in outline && outline),
    anchorOccurrenceId: occurrenceId,
    verticalOwnership,
  };
}

/** The members of a group can leave its frame, as all of them do when it is turned. */
function boundsBeyond(frame: RectPt, members: readonly AnchoredMember[]): RectPt | undefined {
  const seen = members.map(({ anchor }) => {
    const { rect, turn } = placeInFrame(frame, anchor);
    return boundsOf(turnedAbout(rect, cornersOf(rect), turn?.rotationDeg ?? 0));
  });
  const bounds = unionBounds(seen);
  // What the cut with the frame takes away is the overhang. Members 200.3 wide in a frame of 200
  // lose 0.3 and count as inside; at 210 their own bounds replace the frame.
  const inside = intersectionOf(frame, bounds);
  const isInside =
    bounds.widthPt - inside.widthPt < FINEST_PT && bounds.heightPt - inside.heightPt < FINEST_PT;
  return isInside ? undefined : bounds;
}

function turnedAbout(
  { xPt, yPt, widthPt, heightPt }: RectPt,
  points: readonly PointPt[],
  degrees: number,
): readonly PointPt[] {
  if (degrees % 360 === 0) return points;
  const [middleX, middleY] = [xPt + widthPt / 2, yPt + heightPt / 2];
  const [cos, sin] = [Math.cos(radians(degrees)), Math.sin(radians(degrees))];
  return points.map((point) => {
    const [x, y] = [point.xPt - middleX, point.yPt - middleY];
    // As y grows downwards, positive degrees turn clockwise: at 90, a point 50 to the right of the
    // middle lands 50 below it.
    return { xPt: middleX + x * cos - y * sin, yPt: middleY + x * sin + y * cos };
  });
}

/** Lines of text are searched against each point. */
function thinned(outline: readonly PointPt[]): readonly PointPt[] {
  let points = outline;
  for (let leastPt = FINEST_PT; points.length > MOST_POINTS; leastPt *= 2) {
    let last: PointPt | undefined;
    points = points.filter((point) => {
      // The distance is taken from the last point kept, so small steps add up. Of points 0.2 apart
      // on a straight line, the first pass keeps every third.
      const isFar = !last || Math.hypot(point.xPt - last.xPt, point.yPt - last.yPt) >= leastPt;
      if (isFar) last = point;
      return isFar;
    });
  }
  // Fewer than three points enclose nothing. A tiny outline with very many points can shrink that
  // far, and then its first points are used as they were.
  return points.length > 2 ? points : outline.slice(0, MOST_POINTS);
}

// Floats that may not overlap: a later one gives way to those that have their place.
// Lengths are points, on the page.

import type { Point, Rect } from "../rects.ts";

export interface FloatAvoidance {
  readonly moving: Rect;
  readonly blockers: readonly Rect[];
  /** Beyond it there is no room beside a blocker. */
  readonly rightBoundaryPt: number;
  /** For tables, which rather go above a blocker than leave the page. */
  readonly pageVerticalBoundsPt?: { readonly topPt: number; readonly bottomPt: number };
}

const tolerance = 1e-6;

/** By how much the float moves: beside what is in its way where it fits, else below. */
export function avoidFloatBlockers(request: FloatAvoidance): Point {
  const { moving, blockers, pageVerticalBoundsPt: page } = request;
  const { xPt, yPt } = freePlace(request);
  if (page && blockers.length > 0 && yPt + moving.heightPt > page.bottomPt + tolerance) {
    const above = freePlaceAbove(moving, blockers, page.topPt);
    return { xPt: 0, yPt: above < page.topPt - tolerance ? 0 : above - moving.yPt };
  }
  return { xPt: xPt - moving.xPt, yPt: yPt - moving.yPt };
}

/** Looks no further than the page's end. */
function freePlace(request: FloatAvoidance): Point {
  const { moving, blockers, rightBoundaryPt, pageVerticalBoundsPt: page } = request;
  const lowestPt = page ? page.bottomPt - moving.heightPt + tolerance : Number.POSITIVE_INFINITY;
  let { yPt } = moving;
  for (;;) {
    const row = blockers
      .filter((blocker) => isBesideRow(blocker, yPt, moving.heightPt))
      .sort((one, other) => one.xPt - other.xPt);
    let { xPt } = moving;
    let nextPt = Number.POSITIVE_INFINITY;
    for (const blocker of row) {
      if (!overlap({ xPt, yPt, widthPt: moving.widthPt, heightPt: moving.heightPt }, blocker))
        continue;
      xPt = blocker.xPt + blocker.widthPt;
      nextPt = Math.min(nextPt, blocker.yPt + blocker.heightPt);
    }
    const isBeside = xPt + moving.widthPt <= rightBoundaryPt + tolerance;
    if (isBeside || nextPt === Number.POSITIVE_INFINITY || yPt > lowestPt) return { xPt, yPt };
    yPt = nextPt;
  }
}

function freePlaceAbove(moving: Rect, blockers: readonly Rect[], topPt: number): number {
  let { yPt } = moving;
  for (;;) {
    const blocker = blockers.find((rect) => overlap({ ...moving, yPt }, rect));
    if (!blocker || yPt < topPt - tolerance) return yPt;
    yPt = blocker.yPt - moving.heightPt;
  }
}

function isBesideRow(rect: Rect, yPt: number, heightPt: number): boolean {
  return rect.yPt + rect.heightPt > yPt + tolerance && yPt + heightPt > rect.yPt + tolerance;
}

function overlap(left: Rect, right: Rect): boolean {
  return (
    left.xPt + left.widthPt > right.xPt + tolerance &&
    right.xPt + right.widthPt > left.xPt + tolerance &&
    left.yPt + left.heightPt > right.yPt + tolerance &&
    right.yPt + right.heightPt > left.yPt + tolerance
  );
}

// Floats that may not overlap: a later one gives way to those that have their place.
// Lengths are points, on the page.

import type { PointPt, RectPt } from "../rects.ts";

export interface FloatAvoidance {
  readonly moving: RectPt;
  readonly blockers: readonly RectPt[];
  /** Beyond it there is no room beside a blocker. */
  readonly rightBoundaryPt: number;
  /** Beyond it nobody would see the float: where it finds no room, it covers others. */
  readonly pageVerticalBoundsPt?: { readonly topPt: number; readonly bottomPt: number };
  /** Tables rather go above a blocker than cover it. */
  readonly mayRise?: boolean;
}

const TOLERANCE = 1e-6;
/**
 * If there are more blockers than this, a float tries its own height, then the last one's,
 * and then goes below all.
 */
const MOST_SEARCHED = 300;

/**
 * Tells by how much the float moves: beside what is in its way where it fits, and otherwise
 * below.
 */
export function avoidFloatBlockers(request: FloatAvoidance): PointPt {
  const { moving, blockers, pageVerticalBoundsPt: page, mayRise = false } = request;
  const { xPt, yPt } = freePlace(request);
  if (page && blockers.length > 0 && yPt + moving.heightPt > page.bottomPt + TOLERANCE) {
    if (!mayRise) return { xPt: 0, yPt: 0 };
    const above = freePlaceAbove(moving, blockers, page.topPt);
    return { xPt: 0, yPt: above < page.topPt - TOLERANCE ? 0 : above - moving.yPt };
  }
  return { xPt: xPt - moving.xPt, yPt: yPt - moving.yPt };
}

/** Looks no further than the page's end. */
function freePlace(request: FloatAvoidance): PointPt {
  const { moving, blockers, rightBoundaryPt, pageVerticalBoundsPt: page } = request;
  const lowestPt = page ? page.bottomPt - moving.heightPt + TOLERANCE : Number.POSITIVE_INFINITY;
  const isCrowded = blockers.length > MOST_SEARCHED;
  let { yPt } = moving;
  for (let tries = 1; ; tries += 1) {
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
    const isBeside = xPt + moving.widthPt <= rightBoundaryPt + TOLERANCE;
    if (isBeside || nextPt === Number.POSITIVE_INFINITY || yPt > lowestPt) return { xPt, yPt };
    if (!isCrowded) yPt = nextPt;
    else if (tries === 1) yPt = Math.max(nextPt, blockers.at(-1)?.yPt ?? 0);
    else yPt = lowestEnd(blockers);
  }
}

function lowestEnd(blockers: readonly RectPt[]): number {
  return blockers.reduce((end, { yPt, heightPt }) => Math.max(end, yPt + heightPt), -Infinity);
}

function freePlaceAbove(moving: RectPt, blockers: readonly RectPt[], topPt: number): number {
  let { yPt } = moving;
  for (;;) {
    const blocker = blockers.find((rect) => overlap({ ...moving, yPt }, rect));
    if (!blocker || yPt < topPt - TOLERANCE) return yPt;
    yPt = blocker.yPt - moving.heightPt;
  }
}

function isBesideRow(rect: RectPt, yPt: number, heightPt: number): boolean {
  return rect.yPt + rect.heightPt > yPt + TOLERANCE && yPt + heightPt > rect.yPt + TOLERANCE;
}

function overlap(left: RectPt, right: RectPt): boolean {
  return (
    left.xPt + left.widthPt > right.xPt + TOLERANCE &&
    right.xPt + right.widthPt > left.xPt + TOLERANCE &&
    left.yPt + left.heightPt > right.yPt + TOLERANCE &&
    right.yPt + right.heightPt > left.yPt + TOLERANCE
  );
}

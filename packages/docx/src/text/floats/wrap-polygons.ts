// The outline that text follows around a picture. A line asks which stretches of its
// height band the outline covers; y grows downwards, lengths are points.

import type { WrapPolygon } from "@orvane/core/models/word-drawings";
import type { PointPt, RectPt } from "../rects.ts";
import type { AnchorProblem } from "./anchor-problem.ts";

export interface Interval {
  readonly from: number;
  readonly to: number;
}

/** The side of the square that outlines are written in. */
const OUTLINE_UNITS = 21600;

/** The polygon surrounds a picture that stands in the given place. */
export function validateWrapPolygon(
  polygon: WrapPolygon | null,
  { xPt, yPt, widthPt, heightPt }: RectPt,
): { readonly points: readonly PointPt[] } | { readonly problem: AnchorProblem } {
  const { coordinateSpace, points = [], invalidPointCount = 0 } = polygon ?? {};
  const isKnown =
    coordinateSpace?.width === OUTLINE_UNITS && coordinateSpace.height === OUTLINE_UNITS;
  if (!isKnown || invalidPointCount > 0 || points.length < 3) {
    const message = "tight and through wrapping require a valid fixed 21600 by 21600 polygon";
    return { problem: { code: "invalid-wrap-polygon", path: "wrap.polygon", message } };
  }
  const broken = points.findIndex(({ x, y }) => !Number.isFinite(x) || !Number.isFinite(y));
  if (broken >= 0) {
    const path = `wrap.polygon.points.${broken}`;
    const message = "polygon coordinates must be finite";
    return { problem: { code: "invalid-wrap-polygon", path, message } };
  }
  return {
    points: points.map(({ x, y }) => ({
      xPt: xPt + (x / OUTLINE_UNITS) * widthPt,
      yPt: yPt + (y / OUTLINE_UNITS) * heightPt,
    })),
  };
}

export function boundsOf(points: readonly PointPt[]): RectPt {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { xPt, yPt } of points) {
    left = Math.min(left, xPt);
    right = Math.max(right, xPt);
    top = Math.min(top, yPt);
    bottom = Math.max(bottom, yPt);
  }
  return { xPt: left, yPt: top, widthPt: right - left, heightPt: bottom - top };
}

/** Where the outline's inside touches the band, from left to right. */
export function outlineIntervals(
  points: readonly PointPt[],
  top: number,
  bottom: number,
): readonly Interval[] {
  const levels = [top, bottom];
  for (const { yPt } of points) if (yPt > top && yPt < bottom) levels.push(yPt);
  levels.sort((left, right) => left - right);
  const intervals: Interval[] = [];
  // Between two levels no edge begins or ends, so edges bound the inside in pairs.
  for (let at = 1; at < levels.length; at++) {
    const [from, to] = [levels[at - 1]!, levels[at]!];
    if (to <= from) continue;
    const edges = edgesBetween(points, from, to);
    for (let pair = 1; pair < edges.length; pair += 2) {
      const [left, right] = [edges[pair - 1]!, edges[pair]!];
      intervals.push({
        from: Math.min(left.upper, left.lower),
        to: Math.max(right.upper, right.lower),
      });
    }
  }
  return mergeIntervals(intervals);
}

interface Edge {
  /** Where it crosses the level above and the one below. */
  readonly upper: number;
  readonly lower: number;
}

function edgesBetween(points: readonly PointPt[], from: number, to: number): readonly Edge[] {
  const middle = (from + to) / 2;
  const edges: Edge[] = [];
  for (let at = 0; at < points.length; at++) {
    const start = points[at]!;
    const end = points[(at + 1) % points.length]!;
    if (start.yPt < middle === end.yPt < middle) continue;
    const slope = (end.xPt - start.xPt) / (end.yPt - start.yPt);
    const crossing = (level: number) => start.xPt + (level - start.yPt) * slope;
    edges.push({ upper: crossing(from), lower: crossing(to) });
  }
  return edges.sort((left, right) => left.upper + left.lower - right.upper - right.lower);
}

export function mergeIntervals(intervals: readonly Interval[]): readonly Interval[] {
  const merged: Interval[] = [];
  for (const interval of intervals.toSorted((left, right) => left.from - right.from)) {
    const last = merged.at(-1);
    if (last && interval.from <= last.to) {
      merged[merged.length - 1] = { from: last.from, to: Math.max(last.to, interval.to) };
    } else {
      merged.push(interval);
    }
  }
  return merged;
}

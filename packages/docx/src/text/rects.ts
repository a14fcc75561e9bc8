// Points and rectangles on the page. Lengths are points; y grows downwards.

import { type Affine, transformPoint } from "@orvane/core/canvas/affine";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { greatest, least } from "./extremes.ts";

export interface PointPt {
  readonly xPt: number;
  readonly yPt: number;
}

export interface RectPt {
  readonly xPt: number;
  readonly yPt: number;
  readonly widthPt: number;
  readonly heightPt: number;
}

/** As the painters of shapes have it. */
export function rectOf({ xPt: x, yPt: y, widthPt: w, heightPt: h }: RectPt): Rect {
  return { x, y, w, h };
}

export function isSamePoint(one: PointPt | undefined, other: PointPt | undefined): boolean {
  return one?.xPt === other?.xPt && one?.yPt === other?.yPt;
}

/** The smallest rectangle around all others. The list must not be empty. */
export function unionBounds(rects: readonly RectPt[]): RectPt {
  const xPt = least(rects.map((rect) => rect.xPt));
  const yPt = least(rects.map((rect) => rect.yPt));
  const right = greatest(rects.map((rect) => rect.xPt + rect.widthPt));
  const bottom = greatest(rects.map((rect) => rect.yPt + rect.heightPt));
  return { xPt, yPt, widthPt: right - xPt, heightPt: bottom - yPt };
}

/** Rectangles that only touch each other do not overlap. */
export function overlap(one: RectPt, other: RectPt): boolean {
  return (
    one.xPt < other.xPt + other.widthPt - 0.01 &&
    other.xPt < one.xPt + one.widthPt - 0.01 &&
    one.yPt < other.yPt + other.heightPt - 0.01 &&
    other.yPt < one.yPt + one.heightPt - 0.01
  );
}

/** Rectangles that don't meet have an intersection without width or height. */
export function intersectionOf(one: RectPt, other: RectPt): RectPt {
  const xPt = Math.max(one.xPt, other.xPt);
  const yPt = Math.max(one.yPt, other.yPt);
  const right = Math.min(one.xPt + one.widthPt, other.xPt + other.widthPt);
  const bottom = Math.min(one.yPt + one.heightPt, other.yPt + other.heightPt);
  return { xPt, yPt, widthPt: Math.max(0, right - xPt), heightPt: Math.max(0, bottom - yPt) };
}

/** The smallest upright rectangle around a transformed one. */
export function transformedBounds(rect: RectPt, transform: Affine): RectPt {
  const { xPt, yPt, widthPt, heightPt } = rect;
  const corners = [xPt, xPt + widthPt].flatMap((x) =>
    [yPt, yPt + heightPt].map((y) => transformPoint(transform, { x, y })),
  );
  return unionBounds(corners.map(({ x, y }) => ({ xPt: x, yPt: y, widthPt: 0, heightPt: 0 })));
}

/** The part of its line that an object may be seen in. Heights count from the object's top. */
export function withinLine(
  { xPt, yPt, widthPt, heightPt }: RectPt,
  { topPt, bottomPt }: { readonly topPt: number; readonly bottomPt: number },
): RectPt {
  // A turned picture may reach out sideways, as far as its diagonal.
  const reachPt = Math.hypot(widthPt, heightPt);
  return {
    xPt: xPt + widthPt / 2 - reachPt,
    yPt: yPt + topPt,
    widthPt: 2 * reachPt,
    heightPt: Math.max(0, bottomPt - topPt),
  };
}

import type { Point } from "../canvas/affine.ts";

export interface MeasuredLine {
  readonly length: number;
  /** The point at a distance along the line. Beyond its ends it goes on straight. */
  readonly pointAt: (at: number) => Point;
}

/**
 * The line has two points or more. Documents have lines of many thousands, and text asks as
 * often.
 */
export function measureLine(
  points: readonly Point[],
  lengthOf: (dx: number, dy: number) => number = Math.hypot,
): MeasuredLine {
  const reached = new Float64Array(points.length);
  for (let index = 1; index < points.length; index++) {
    const [from, to] = [points[index - 1]!, points[index]!];
    reached[index] = reached[index - 1]! + lengthOf(to.x - from.x, to.y - from.y);
  }
  const pointAt = (at: number): Point => {
    let [low, index] = [1, points.length - 1];
    while (low < index) {
      const middle = (low + index) >> 1;
      if (reached[middle]! > at) index = middle;
      else low = middle + 1;
    }
    const [from, to] = [points[index - 1]!, points[index]!];
    const [start, end] = [reached[index - 1]!, reached[index]!];
    const share = end > start ? (at - start) / (end - start) : 0;
    return { x: from.x + share * (to.x - from.x), y: from.y + share * (to.y - from.y) };
  };
  return { length: reached.at(-1) ?? 0, pointAt };
}

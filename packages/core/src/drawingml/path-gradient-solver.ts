// The arithmetic of gradients that follow an outline. Between the focus and the
// outline lie scaled copies of the outline; a point's parameter tells which copy
// passes through it: 0 on the focus, 1 on the outline.

import type { Point } from "../canvas/affine.ts";
import type { Polygon } from "./captured-outline.ts";
import type { Rect } from "./drawing-records.ts";

const NOTHING = 1e-12;
const TOLERANCE = 1e-9;

/** Edges from corner to corner, the one back to the start included. */
export function polygonEdges(polygon: Polygon): { start: Point; end: Point }[] {
  return polygon.map(([x, y], at) => {
    const [endX, endY] = polygon[(at + 1) % polygon.length]!;
    return { start: { x, y }, end: { x: endX, y: endY } };
  });
}

/** Whether the outline winds around the centre once and shows it every edge from inside. */
export function isStarShapedFrom(outline: readonly Polygon[], centre: Point, rect: Rect): boolean {
  const diagonal = Math.hypot(rect.w, rect.h);
  if (!(diagonal > 0)) return false;
  const shortest = TOLERANCE * diagonal;
  let side = 0;
  let turn = 0;
  for (const { start, end } of outline.flatMap(polygonEdges)) {
    const length = Math.hypot(end.x - start.x, end.y - start.y);
    if (length <= shortest) continue;
    const u = { x: start.x - centre.x, y: start.y - centre.y };
    const v = { x: end.x - centre.x, y: end.y - centre.y };
    const cross = u.x * v.y - u.y * v.x;
    if (Math.abs(cross) / length <= shortest) return false;
    if (side !== 0 && Math.sign(cross) !== side) return false;
    side = Math.sign(cross);
    turn += Math.atan2(cross, u.x * v.x + u.y * v.y);
  }
  return side !== 0 && Math.abs(Math.abs(turn) - 2 * Math.PI) <= 1e-6;
}

function isFraction(value: number): boolean {
  return value >= -TOLERANCE && value <= 1 + TOLERANCE;
}

/**
 * The smallest parameter of a scaled copy of the edge that meets the pixel, or −1.
 * The copies run from the edge's image in the focus (`focusOrigin`, `focusSize`) to
 * the edge itself; all in the unit square of the gradient.
 */
export function pathGradientParameter(
  pixel: Point,
  edgeStart: Point,
  edge: Point,
  focusOrigin: Point,
  focusSize: Point,
): number {
  const { x: sx, y: sy } = focusSize;
  const { x: ox, y: oy } = focusOrigin;
  if (sx <= NOTHING || sy <= NOTHING) {
    const w =
      sx > NOTHING && Math.abs(edge.x) > NOTHING
        ? ((pixel.x - ox) / sx - edgeStart.x) / edge.x
        : sy > NOTHING && Math.abs(edge.y) > NOTHING
          ? ((pixel.y - oy) / sy - edgeStart.y) / edge.y
          : 0;
    const onFocus =
      isFraction(w) &&
      Math.abs(ox + sx * (edgeStart.x + w * edge.x) - pixel.x) <= TOLERANCE &&
      Math.abs(oy + sy * (edgeStart.y + w * edge.y) - pixel.y) <= TOLERANCE;
    if (onFocus) return 0;
  }

  // That the pixel, scaled back onto the outline, lies on the edge's line.
  const dx = pixel.x - ox - edgeStart.x * sx;
  const dy = pixel.y - oy - edgeStart.y * sy;
  const cx = ox - edgeStart.x * (1 - sx);
  const cy = oy - edgeStart.y * (1 - sy);
  const square = edge.y * cx * (1 - sy) - edge.x * cy * (1 - sx);
  const linear = edge.y * (dx * (1 - sy) + cx * sy) - edge.x * (dy * (1 - sx) + cy * sx);
  const constant = edge.y * dx * sy - edge.x * dy * sx;

  let smallest = -1;
  for (const a of quadraticRoots(square, linear, constant)) {
    if (!isFraction(a)) continue;
    const scaleX = sx + (1 - sx) * a;
    const scaleY = sy + (1 - sy) * a;
    if (scaleX <= NOTHING || scaleY <= NOTHING) continue;
    const x = (pixel.x - (1 - a) * ox) / scaleX - edgeStart.x;
    const y = (pixel.y - (1 - a) * oy) / scaleY - edgeStart.y;
    const w = (x * edge.x + y * edge.y) / (edge.x * edge.x + edge.y * edge.y);
    if (!isFraction(w)) continue;
    const candidate = Math.min(1, Math.max(0, a));
    if (smallest < 0 || candidate < smallest) smallest = candidate;
  }
  return smallest;
}

function quadraticRoots(square: number, linear: number, constant: number): number[] {
  if (Math.abs(square) < NOTHING) {
    return Math.abs(linear) > NOTHING ? [-constant / linear] : [];
  }
  const discriminant = linear * linear - 4 * square * constant;
  if (discriminant < 0) return [];
  const root = Math.sqrt(discriminant);
  return [(-linear - root) / (2 * square), (-linear + root) / (2 * square)];
}

export type Span = readonly [from: number, to: number];

/** Focus edge from its start to its end, then the outline's edge from its end to its start. */
export type Quad = readonly [
  focusStart: Point,
  focusEnd: Point,
  outlineEnd: Point,
  outlineStart: Point,
];

interface Breakpoint {
  readonly a: number;
  /** Where a side of the patch crosses the scanline there. */
  readonly x?: number;
}

/**
 * Where a scanline runs inside the surface ruled between a focus edge and its outline
 * edge. `a` leads from the focus (0) to the outline (1); at each `a` the scanline
 * meets the ruling at one place, and within a stretch of `a` it covers one span.
 */
export function patchScanlineSpans(
  [focusStart, focusEnd, outlineEnd, outlineStart]: Quad,
  y: number,
): Span[] {
  const across = outlineStart.y - focusStart.y;
  const height = focusEnd.y - focusStart.y;
  const twist = outlineEnd.y - outlineStart.y - height;
  const below = y - focusStart.y;
  const startRun = outlineStart.x - focusStart.x;
  const edgeRun = focusEnd.x - focusStart.x;
  const twistRun = outlineEnd.x - outlineStart.x - edgeRun;

  if (height === 0 && twist === 0 && across !== 0) {
    const a = below / across;
    if (a < 0 || a > 1) return [];
    const one = focusStart.x + startRun * a;
    return [spanOf([one, focusEnd.x + (outlineEnd.x - focusEnd.x) * a])];
  }

  const breakpoints: Breakpoint[] = [{ a: 0 }, { a: 1 }];
  for (const [from, to] of [
    [focusStart, outlineStart],
    [focusEnd, outlineEnd],
  ] as const) {
    const a = (y - from.y) / (to.y - from.y);
    if (to.y !== from.y && a > 0 && a < 1) {
      breakpoints.push({ a, x: from.x + (to.x - from.x) * a });
    }
  }
  const level = -height / twist;
  if (twist !== 0 && level > 0 && level < 1) breakpoints.push({ a: level });
  breakpoints.sort((one, other) => one.a - other.a);

  // x along the scanline is (m + a(n + a·q)) / (height + twist·a).
  const m = focusStart.x * height + edgeRun * below;
  const n = focusStart.x * twist + startRun * height + twistRun * below - edgeRun * across;
  const q = startRun * twist - twistRun * across;
  const xAt = (a: number): number => {
    const denominator = height + twist * a;
    if (Math.abs(denominator) > NOTHING) return (m + a * (n + a * q)) / denominator;
    return twist === 0 ? focusStart.x + startRun * a : (n + 2 * q * a) / twist;
  };
  const edgeX = (from: Point, to: Point): number | undefined =>
    from.y === to.y ? undefined : from.x + ((to.x - from.x) * (y - from.y)) / (to.y - from.y);
  const endX = ({ a, x }: Breakpoint): number =>
    x ??
    (a === 0 ? edgeX(focusStart, focusEnd) : undefined) ??
    (a === 1 ? edgeX(outlineStart, outlineEnd) : undefined) ??
    xAt(a);
  const turningPoints = quadraticRoots(q * twist, 2 * q * height, n * height - m * twist);

  const spans: Span[] = [];
  for (const [at, to] of breakpoints.entries()) {
    const from = breakpoints[at - 1];
    if (!from) continue;
    const middle = (from.a + to.a) / 2;
    const denominator = height + twist * middle;
    if (Math.abs(denominator) <= NOTHING) {
      // The rulings are level here: they lie on the scanline whole, or miss it.
      if (Math.abs(below - across * middle) > NOTHING) continue;
      const corners = [from.a, to.a].flatMap((a) => {
        const x = focusStart.x + startRun * a;
        return [x, x + edgeRun + twistRun * a];
      });
      spans.push(spanOf(corners));
      continue;
    }
    const w = (below - across * middle) / denominator;
    if (w < 0 || w > 1) continue;
    const turns = turningPoints.filter((a) => a > from.a && a < to.a).map(xAt);
    spans.push(spanOf([endX(from), endX(to), ...turns]));
  }
  return spans;
}

function spanOf(xs: readonly number[]): Span {
  return [Math.min(...xs), Math.max(...xs)];
}

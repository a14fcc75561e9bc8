import type { Point } from "../canvas/affine.ts";
import type { Size } from "../image/image-limits.ts";
import { radians } from "../radians.ts";
import type { Edges, Rect } from "./drawing-records.ts";

/** Around the rectangle, from its top left. */
export function cornersOf({ x, y, w, h }: Rect): readonly [Point, Point, Point, Point] {
  return [
    { x, y },
    { x: x + w, y },
    { x: x + w, y: y + h },
    { x, y: y + h },
  ];
}

export function centreOf({ x, y, w, h }: Rect): Point {
  return { x: x + w / 2, y: y + h / 2 };
}

export function squareAround({ x, y }: Point, radius: number): Rect {
  return { x: x - radius, y: y - radius, w: 2 * radius, h: 2 * radius };
}

/** Larger by the margin on each side. */
export function grownRect({ x, y, w, h }: Rect, margin: number): Rect {
  return { x: x - margin, y: y - margin, w: w + 2 * margin, h: h + 2 * margin };
}

/** Endless where there are no points. Outlines have more than a function takes arguments. */
export function boundsOf(points: readonly Point[]): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** What a box takes up once it is turned about its centre. */
export function turnedBounds({ x, y, w, h }: Rect, degrees: number): Rect {
  const angle = radians(degrees);
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const [width, height] = [w * cos + h * sin, w * sin + h * cos];
  return { x: x + (w - width) / 2, y: y + (h - height) / 2, w: width, h: height };
}

/** What the insets leave; its sides are negative where they leave nothing. */
export function insetRect({ x, y, w, h }: Rect, { l = 0, t = 0, r = 0, b = 0 }: Edges = {}): Rect {
  return { x: x + w * l, y: y + h * t, w: w * (1 - l - r), h: h * (1 - t - b) };
}

/** As large as the frame allows for something of that shape, in its middle. */
export function fittedRect({ x, y, w, h }: Rect, { width, height }: Size): Rect {
  const scale = Math.min(w / width, h / height);
  const own = { w: width * scale, h: height * scale };
  return { x: x + (w - own.w) / 2, y: y + (h - own.h) / 2, ...own };
}

/** What two rectangles have in common; nothing where they don't overlap. */
export function rectWithin(one: Rect, other: Rect): Rect | undefined {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)];
  const w = Math.min(one.x + one.w, other.x + other.w) - x;
  const h = Math.min(one.y + one.h, other.y + other.h) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : undefined;
}

/** The smallest rectangle that holds both. */
export function rectAround(one: Rect, other: Rect): Rect {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  const right = Math.max(one.x + one.w, other.x + other.w);
  const bottom = Math.max(one.y + one.h, other.y + other.h);
  return { x, y, w: right - x, h: bottom - y };
}

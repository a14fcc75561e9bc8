// Painting under a bend of the plane. What is painted is cut into upright slices, thin enough
// for a plain transform to bend each of them right.

import { type Affine, type Point, transformPoint } from "../canvas/affine.ts";
import { type Context2d, pixelsToUnit } from "../canvas/context-2d.ts";

/** Where the plane goes around `x`, from its own coordinates to those of the canvas. */
export type Bend = (x: number) => Affine;

export interface BentPlane {
  readonly bend: Bend;
  /** The edges of the ink, in the plane's coordinates. */
  readonly top: number;
  readonly bottom: number;
}

const EDGE_PARTS = 32;

/** Points along the edges of that part of the plane, for the bounds of what is painted there. */
export function bentEdges({ bend, top, bottom }: BentPlane, from: number, width: number): Point[] {
  return Array.from({ length: EDGE_PARTS + 1 }, (_, part) => {
    const x = from + (part / EDGE_PARTS) * width;
    const place = bend(x);
    return [top, bottom].map((y) => transformPoint(place, { x, y }));
  }).flat();
}

const FEWEST_SLICES = 8;
/** Device pixels. Thinner slices would not be seen. */
const THINNEST_SLICE = 1;
const LARGEST_ERROR = 0.2;
/** A large canvas is as many pixels wide. A bend may lead far out of it. */
const MOST_SLICES = 4096;

/**
 * `paint` is called for every slice. On a mask slices may add up: two share the pixels
 * between them, and together they fill them.
 */
export function paintBySlices(
  context: Context2d,
  plane: BentPlane,
  from: number,
  width: number,
  paint: (context: Context2d) => void,
  isMask = false,
): void {
  const devicePixels = pixelsToUnit(context);
  const count = countSlices(plane, from, width, devicePixels);
  for (let index = 0; index < count; index++) {
    const start = from + (index * width) / count;
    const end = from + ((index + 1) * width) / count;
    context.save();
    if (isMask) context.globalCompositeOperation = "lighter";
    clipToSlice(context, plane, start, end);
    const { a, b, c, d, e, f } = plane.bend((start + end) / 2);
    context.transform(a, b, c, d, e, f);
    paint(context);
    context.restore();
  }
}

/** What lies between two bent uprights, so that slices leave nothing out. */
function clipToSlice(
  context: Context2d,
  { bend, top, bottom }: BentPlane,
  start: number,
  end: number,
): void {
  const margin = (bottom - top) / 4;
  const [left, right] = [bend(start), bend(end)];
  context.beginPath();
  for (const { x, y } of [
    transformPoint(left, { x: start, y: top - margin }),
    transformPoint(right, { x: end, y: top - margin }),
    transformPoint(right, { x: end, y: bottom + margin }),
    transformPoint(left, { x: start, y: bottom + margin }),
  ]) {
    context.lineTo(x, y);
  }
  context.clip();
}

/** The fewest in which every point is near enough to its place. */
function countSlices(plane: BentPlane, from: number, width: number, devicePixels: number): number {
  const { a, b } = plane.bend(from + width / 2);
  const seen = Math.ceil((width * Math.hypot(a, b) * devicePixels) / THINNEST_SLICE);
  const most = Math.min(MOST_SLICES, seen || 0);
  let count = Math.min(FEWEST_SLICES, most);
  while (count < most && worstError(plane, from, width, count) * devicePixels > LARGEST_ERROR) {
    count = Math.min(2 * count, most);
  }
  return count;
}

function worstError(
  { bend, top, bottom }: BentPlane,
  from: number,
  width: number,
  count: number,
): number {
  let worst = 0;
  for (let index = 0; index < count; index++) {
    const x = from + (index * width) / count;
    const [exact, drawn] = [bend(x), bend(x + width / count / 2)];
    for (const y of [top, bottom]) {
      const point = { x, y };
      worst = Math.max(worst, distance(transformPoint(exact, point), transformPoint(drawn, point)));
    }
  }
  return worst;
}

function distance(from: Point, to: Point): number {
  return Math.hypot(to.x - from.x, to.y - from.y);
}

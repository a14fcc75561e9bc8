// An outline in pixels of the canvas, made of points in other units: x and y in turn. It
// knows how long its lines are, since painting takes as long: most of it for slanted ones.

import type { Affine } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";

export type Coordinates = ArrayLike<number>;

/** No more of a line is ever seen. */
const LONGEST_SEEN = 4000;

export class Outline<Path extends Path2D | Context2d = Path2D | Context2d> {
  length = 0;
  slantedLength = 0;
  pointCount = 0;
  isEmpty = true;
  #x = 0;
  #y = 0;

  readonly path: Path;

  constructor(path: Path) {
    this.path = path;
  }

  move({ a, b, c, d, e, f }: Affine, x: number, y: number): void {
    this.#x = a * x + c * y + e;
    this.#y = b * x + d * y + f;
    this.path.moveTo(this.#x, this.#y);
    this.isEmpty = false;
  }

  /** Draws a line to each point. */
  lines(toCanvas: Affine, points: Coordinates, from = 0, to = points.length): void {
    const { a, b, c, d, e, f } = toCanvas;
    for (let at = from; at < to; at += 2) {
      const [x, y] = [points[at]!, points[at + 1]!];
      this.#goOn(a * x + c * y + e, b * x + d * y + f);
      this.path.lineTo(this.#x, this.#y);
    }
  }

  /** Three points for each curve. */
  curves(toCanvas: Affine, points: Coordinates, from = 0, to = points.length): void {
    const { a, b, c, d, e, f } = toCanvas;
    const x = (at: number) => a * points[at]! + c * points[at + 1]! + e;
    const y = (at: number) => b * points[at]! + d * points[at + 1]! + f;
    for (let at = from; at + 5 < to; at += 6) {
      const [x1, y1, x2, y2] = [x(at), y(at), x(at + 2), y(at + 2)];
      this.#goOn(x1, y1);
      this.#goOn(x2, y2);
      this.#goOn(x(at + 4), y(at + 4));
      this.path.bezierCurveTo(x1, y1, x2, y2, this.#x, this.#y);
    }
  }

  close(): void {
    this.path.closePath();
  }

  /** Only to outlines of their own: the canvas can add nothing to its path. */
  add(other: Outline<Path2D>, moved?: Affine): void {
    if (!(this.path instanceof Path2D)) throw new TypeError("Not an outline of its own");
    this.path.addPath(other.path, moved);
    this.length += other.length;
    this.slantedLength += other.slantedLength;
    this.pointCount += other.pointCount;
    this.isEmpty &&= other.isEmpty;
  }

  #goOn(x: number, y: number): void {
    const way = Math.abs(x - this.#x) + Math.abs(y - this.#y);
    const seen = Number.isNaN(way) ? LONGEST_SEEN : Math.min(way, LONGEST_SEEN);
    this.length += seen;
    if (x !== this.#x && y !== this.#y) this.slantedLength += seen;
    this.#x = x;
    this.#y = y;
    this.pointCount += 1;
  }
}

/**
 * The outline is there to be filled or clipped to: sides are not closed. Each rectangle has
 * a left, top, right and bottom, in the units that `toCanvas` maps.
 */
export function rectanglesOutline(rectangles: Coordinates, toCanvas: Affine): Outline<Path2D> {
  const outline = new Outline(new Path2D());
  for (let at = 0; at + 3 < rectangles.length; at += 4) {
    const [left, top] = [rectangles[at]!, rectangles[at + 1]!];
    const [right, bottom] = [rectangles[at + 2]!, rectangles[at + 3]!];
    outline.move(toCanvas, left, top);
    outline.lines(toCanvas, [right, top, right, bottom, left, bottom]);
  }
  return outline;
}

export function copyOutline(outline: Outline<Path2D>, moved?: Affine): Outline<Path2D> {
  const copy = new Outline(new Path2D());
  copy.add(outline, moved);
  return copy;
}

// The outline of what a drawing routine draws, as polygons. The routine draws onto a
// stand-in that keeps the points of its path and swallows everything else, so the
// real context stays as it is.

import {
  type Affine,
  identity,
  invert,
  multiply,
  type Point,
  rotation,
  scaling,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import type { Rect } from "./drawing-records.ts";
import { arcSweep, type CornerRadius, cornerRadii, ellipsePoint } from "./ellipse-arc.ts";

/**
 * Closed without saying so: the first corner is not repeated at the end. Those captured here have
 * at least three corners.
 */
export type Polygon = readonly (readonly [x: number, y: number])[];

export type OutlineRoutine = (
  context: Context2d,
  x: number,
  y: number,
  w: number,
  h: number,
) => void;

/**
 * Pieces per Bézier curve, whatever its size.
 */
const CURVE_STEPS = 16;
/**
 * The largest angle that one straight piece of an arc may span, 5.625 degrees. A full circle gets
 * 64 pieces.
 */
const arcStep = Math.PI / 32;
const quarter = Math.PI / 2;

/**
 * The points come back in the coordinates that the routine is called with; the transform of the
 * real context is not applied to them. As with a canvas, beginning a path discards what was there,
 * so the result is the last path that the routine built.
 */
export function captureDrawnOutline(
  draw: OutlineRoutine,
  context: Context2d,
  { x, y, w, h }: Rect,
): Polygon[] {
  const outline = new OutlineCapture();
  // A map has no inherited names, unlike an object, so a property such as toString is not mistaken
  // for a captured method.
  const own: ReadonlyMap<string | symbol, unknown> = new Map(Object.entries(outline.methods));
  const standIn = new Proxy(context, {
    get(real, property) {
      const method = own.get(property);
      if (method) return method;
      // The real context is also passed as the receiver, because the getters of a platform object
      // refuse to run on a proxy.
      const value = Reflect.get(real, property, real);
      // Values such as the line width are readable, but calls that are not captured give
      // undefined. A routine that needs the result of one, for instance of measuring text, can't
      // be captured.
      return typeof value === "function" ? () => undefined : value;
    },
    // Reporting success without writing keeps the real context unchanged; reporting failure would
    // throw in strict code. A value that the routine sets therefore does not read back.
    set: () => true,
  });
  draw(standIn, x, y, w, h);
  return outline.finish();
}

/**
 * Points are transformed as they arrive, so a later change of the transform leaves earlier ones
 * where they are, as on a canvas. The open subpath gathers in one list and moves to the finished
 * polygons when it is flushed.
 */
class OutlineCapture {
  #polygons: Polygon[] = [];
  #points: Point[] = [];
  #transform: Affine = identity;
  readonly #saved: Affine[] = [];

  /**
   * The last subpath may still be open; it is taken as closed, the way filling treats it.
   */
  finish(): Polygon[] {
    this.#flush();
    return this.#polygons;
  }

  readonly methods = {
    beginPath: () => {
      this.#polygons = [];
      this.#points = [];
    },
    moveTo: (x: number, y: number) => {
      this.#flush();
      this.#add({ x, y });
    },
    lineTo: (x: number, y: number) => this.#add({ x, y }),
    closePath: () => {
      // Flushing empties the list, so the start has to be read first. Drawing goes on from there
      // after a close, and the point is already transformed, so it is pushed as it is.
      const start = this.#points[0];
      this.#flush();
      if (start) this.#points.push(start);
    },
    quadraticCurveTo: (cx: number, cy: number, x: number, y: number) =>
      this.#addCurve([
        { x: cx, y: cy },
        { x, y },
      ]),
    bezierCurveTo: (cx: number, cy: number, dx: number, dy: number, x: number, y: number) =>
      this.#addCurve([
        { x: cx, y: cy },
        { x: dx, y: dy },
        { x, y },
      ]),
    // The path goes straight to the corner between the two tangents, so the rounding is left out
    // of the outline.
    arcTo: (x: number, y: number) => this.#add({ x, y }),
    arc: (
      x: number,
      y: number,
      radius: number,
      start: number,
      end: number,
      anticlockwise = false,
    ) => this.#addArc(x, y, radius, radius, 0, start, arcSweep(start, end, anticlockwise)),
    ellipse: (
      x: number,
      y: number,
      radiusX: number,
      radiusY: number,
      turn: number,
      start: number,
      end: number,
      anticlockwise = false,
    ) => this.#addArc(x, y, radiusX, radiusY, turn, start, arcSweep(start, end, anticlockwise)),
    rect: (x: number, y: number, w: number, h: number) => {
      this.#flush();
      for (const point of [
        { x, y },
        { x: x + w, y },
        { x: x + w, y: y + h },
        { x, y: y + h },
      ]) {
        this.#add(point);
      }
      this.#flush();
      // A canvas continues from the rectangle's corner after drawing it. This lone point yields no
      // polygon unless more points follow.
      this.#add({ x, y });
    },
    roundRect: (
      x: number,
      y: number,
      w: number,
      h: number,
      radii?: CornerRadius | readonly CornerRadius[],
    ) => {
      const [topLeft, topRight, bottomRight, bottomLeft] = cornerRadii(w, h, radii);
      const corner = (radius: Point, cx: number, cy: number, start: number) =>
        this.#addArc(cx, cy, radius.x, radius.y, 0, start, quarter);
      this.#flush();
      // The corners run clockwise from the top of the upper right one, each a quarter turn. The
      // straight sides need no calls, as the first point of a corner joins on to the last of the
      // one before.
      corner(topRight, x + w - topRight.x, y + topRight.y, -quarter);
      corner(bottomRight, x + w - bottomRight.x, y + h - bottomRight.y, 0);
      corner(bottomLeft, x + bottomLeft.x, y + h - bottomLeft.y, quarter);
      corner(topLeft, x + topLeft.x, y + topLeft.y, 2 * quarter);
      this.#flush();
      this.#add({ x, y });
    },
    save: () => {
      this.#saved.push(this.#transform);
    },
    restore: () => {
      // Restoring more often than saving changes nothing, as on a canvas.
      this.#transform = this.#saved.pop() ?? this.#transform;
    },
    translate: (x: number, y: number) => this.#compose(translation(x, y)),
    scale: (x: number, y: number) => this.#compose(scaling(x, y)),
    rotate: (angle: number) => this.#compose(rotation(angle)),
    transform: (a: number, b: number, c: number, d: number, e: number, f: number) =>
      this.#compose({ a, b, c, d, e, f }),
    // Takes six numbers or one matrix, and resets when called with nothing. It replaces the
    // transform relative to where the capture began, not to that of the real context.
    setTransform: (a: number | Affine = identity, b = 0, c = 0, d = 1, e = 0, f = 0) => {
      this.#transform = typeof a === "number" ? { a, b, c, d, e, f } : a;
    },
    resetTransform: () => {
      this.#transform = identity;
    },
  };

  #compose(matrix: Affine): void {
    this.#transform = multiply(this.#transform, matrix);
  }

  #add(point: Point): void {
    // A canvas ignores calls with NaN or infinite coordinates, and one such point would spoil the
    // polygon.
    if (!Number.isFinite(point.x) || !Number.isFinite(point.y)) return;
    this.#points.push(transformPoint(this.#transform, point));
  }

  /** Where the path is at, in the coordinates that the routine draws in. */
  #pen(): Point | undefined {
    const last = this.#points.at(-1);
    // Without a point, or when the transform flattens the plane and has no inverse, there is no
    // answer, and the caller picks its own start.
    const inverse = last && invert(this.#transform);
    return inverse && transformPoint(inverse, last);
  }

  #addCurve(controls: readonly [Point, ...Point[]]): void {
    // The controls are in the routine's coordinates while kept points are transformed, hence the
    // way back through the pen. With no path yet, a canvas also starts at the first control point.
    const start = this.#pen() ?? controls[0];
    if (this.#points.length === 0) this.#add(start);
    for (let step = 1; step <= CURVE_STEPS; step++) {
      const t = step / CURVE_STEPS;
      let level: Point[] = [start, ...controls];
      // Each round replaces neighbours by the point at t between them until one is left. For (0,
      // 0), (10, 20), (20, 0) and t = 0.5 that gives (5, 10) and (15, 10), then (10, 10).
      while (level.length > 1) {
        level = level.slice(1).map((to, at) => {
          const from = level[at]!;
          return { x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t };
        });
      }
      this.#add(level[0]!);
    }
  }

  #addArc(
    x: number,
    y: number,
    radiusX: number,
    radiusY: number,
    turn: number,
    start: number,
    sweep: number,
  ): void {
    const ellipse = { x, y, radiusX, radiusY, rotation: turn };
    // A quarter turn makes 16 pieces. At least one avoids a division by zero when the sweep is 0,
    // and the sign of the sweep still decides the direction.
    const steps = Math.max(1, Math.ceil(Math.abs(sweep) / arcStep));
    // Step 0 adds the start of the arc, which also draws the straight line that a canvas puts
    // between the pen and an arc.
    for (let step = 0; step <= steps; step++) {
      this.#add(ellipsePoint(ellipse, start + (sweep * step) / steps));
    }
  }

  #flush(): void {
    const polygon = withoutMiddlePoints(this.#points);
    // Fewer than three corners enclose no area, so a lone move or a single line leaves nothing.
    if (polygon.length >= 3) this.#polygons.push(polygon.map(({ x, y }) => [x, y]));
    this.#points = [];
  }
}

/** Leaves out repeated points and those that lie on the way from one corner to the next. */
function withoutMiddlePoints(points: readonly Point[]): Point[] {
  const kept: Point[] = [];
  for (const point of points) {
    const last = kept.at(-1);
    if (last && isSame(last, point)) continue;
    // The new point can make the last corner superfluous: of (0, 0), (5, 0), (10, 0) the middle
    // one goes. The check is repeated with the corner before it.
    while (kept.length >= 2 && isStraightAhead(kept.at(-2)!, kept.at(-1)!, point)) kept.pop();
    kept.push(point);
  }
  if (kept.length > 1 && isSame(kept[0]!, kept.at(-1)!)) kept.pop();
  // The closing side has been left out so far. The last and the first corner may lie on a straight
  // way across it, and removing one can expose the next, so this goes on until both are real
  // corners.
  while (kept.length >= 3) {
    if (isStraightAhead(kept.at(-2)!, kept.at(-1)!, kept[0]!)) kept.pop();
    else if (isStraightAhead(kept.at(-1)!, kept[0]!, kept[1]!)) kept.shift();
    else break;
  }
  return kept;
}

function isSame(a: Point, b: Point): boolean {
  return a.x === b.x && a.y === b.y;
}

/** A path that turns back on itself does not count. */
function isStraightAhead(from: Point, middle: Point, to: Point): boolean {
  // The cross product is 0 on a line, and the dot product tells ahead from back. For (0, 0), (5,
  // 0), (3, 0) it is 5 × -2 = -10, so the turning point is kept. The comparison is exact, so
  // points of a curve that bend ever so slightly stay.
  const [ax, ay] = [middle.x - from.x, middle.y - from.y];
  const [bx, by] = [to.x - middle.x, to.y - middle.y];
  return ax * by - ay * bx === 0 && ax * bx + ay * by >= 0;
}

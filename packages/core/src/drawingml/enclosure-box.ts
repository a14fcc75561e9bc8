// How far the ink of a path reaches on the device. The box may be larger than the
// ink, never smaller. A stroke is as wide as the transform at box time makes it.

import { type Affine, determinant, type Point, transformPoint } from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import type { Rect } from "./drawing-records.ts";
import {
  createEnclosureRecord,
  type EnclosurePath,
  type EnclosureRecord,
  isZero,
  recordEnclosureOp,
  type Segment,
} from "./enclosure-record.ts";
import type { RetainedPath } from "./retained-path.ts";
import type { ResolvedStroke } from "./stroke.ts";

class BoxBuilder {
  #left = Infinity;
  #top = Infinity;
  #right = -Infinity;
  #bottom = -Infinity;

  /** The point and all that lies up to (halfWidth, halfHeight) away from it. */
  add({ x, y }: Point, halfWidth = 0, halfHeight = 0): void {
    this.#left = Math.min(this.#left, x - halfWidth);
    this.#top = Math.min(this.#top, y - halfHeight);
    this.#right = Math.max(this.#right, x + halfWidth);
    this.#bottom = Math.max(this.#bottom, y + halfHeight);
  }

  get box(): Rect | undefined {
    if (this.#left === Infinity && this.#right === -Infinity) return undefined;
    const box = {
      x: this.#left,
      y: this.#top,
      w: this.#right - this.#left,
      h: this.#bottom - this.#top,
    };
    if (!Object.values(box).every(Number.isFinite))
      throw new RangeError("Non-finite path enclosure");
    return box;
  }
}

export function pathEnclosureBox(
  record: EnclosureRecord,
  transform: Affine,
  stroke: ResolvedStroke,
): Rect | undefined {
  if (record.paths.length === 0) return undefined;
  const area = determinant(transform);
  if (!Number.isFinite(area) || area === 0) {
    throw new RangeError("Invalid path enclosure transform");
  }
  const builder = new BoxBuilder();
  const pen = new StrokePen(builder, transform, stroke);
  for (const path of record.paths) pen.addPath(path);
  return builder.box;
}

/** Adds what a stroke covers. Directions are unit vectors of user space, where strokes are even. */
class StrokePen {
  readonly #builder: BoxBuilder;
  readonly #transform: Affine;
  readonly #stroke: ResolvedStroke;
  readonly #radius: number;
  readonly #dashed: boolean;
  /** Half the size, on the device, of a dot as wide as the line. */
  readonly #dot: { readonly x: number; readonly y: number };

  constructor(builder: BoxBuilder, transform: Affine, stroke: ResolvedStroke) {
    this.#builder = builder;
    this.#transform = transform;
    this.#stroke = stroke;
    this.#radius = stroke.lineWidth / 2;
    this.#dashed = stroke.dash.some((length) => length > 0);
    this.#dot = {
      x: this.#radius * Math.hypot(transform.a, transform.c),
      y: this.#radius * Math.hypot(transform.b, transform.d),
    };
  }

  addPath(path: EnclosurePath): void {
    const segments = path.segments.filter(({ start }) => !isZero(start));
    if (segments.length === 0) {
      // A path that stays in its place shows nothing but its caps.
      if (path.segments.length > 0) this.#addSpot(path.origin);
      return;
    }
    for (const segment of segments) this.#addSegment(segment);
    for (const [index, segment] of segments.entries()) {
      const next = segments[index + 1] ?? (path.closed ? segments[0] : undefined);
      if (next) this.#addJoin(segment.endPoint, segment.end, next.start);
    }
    if (path.closed) return;
    const first = segments[0]!;
    const last = segments.at(-1)!;
    this.#addCap(first.points[0]!, { x: -first.start.x, y: -first.start.y });
    this.#addCap(last.endPoint, last.end);
  }

  #addSegment({ points, start, curved }: Segment): void {
    const squareDashes = this.#dashed && this.#stroke.lineCap === "square";
    if (curved) {
      const reach = squareDashes ? Math.SQRT2 : 1;
      for (const point of points) {
        this.#builder.add(point, this.#dot.x * reach, this.#dot.y * reach);
      }
      return;
    }
    const direction = this.#userDirection(start);
    for (const point of points) {
      this.#addAcross(point, direction, 0);
      if (squareDashes) {
        this.#addAcross(point, direction, 1);
        this.#addAcross(point, direction, -1);
      }
      if (this.#dashed) this.#addSpot(point);
    }
  }

  #addJoin(at: Point, arriving: Point, leaving: Point): void {
    if (this.#stroke.lineJoin === "round") this.#addDot(at);
    if (this.#stroke.lineJoin !== "miter") return;
    const u = this.#userDirection(arriving);
    const v = this.#userDirection(leaving);
    const s = 1 + u.x * v.x + u.y * v.y;
    if (s <= 0 || Math.sqrt(2 / s) > this.#stroke.miterLimit) return;
    const tip = { x: -(u.y + v.y) / s, y: (u.x + v.x) / s };
    this.#addOffset(at, tip.x, tip.y);
    this.#addOffset(at, -tip.x, -tip.y);
  }

  /** `outward` points away from the path, in device space. */
  #addCap(at: Point, outward: Point): void {
    if (this.#stroke.lineCap === "round") this.#addDot(at);
    if (this.#stroke.lineCap === "square") this.#addAcross(at, this.#userDirection(outward), 1);
  }

  /** What a line without length shows: it has no direction, so a square stands upright. */
  #addSpot(at: Point): void {
    if (this.#stroke.lineCap === "round") this.#addDot(at);
    if (this.#stroke.lineCap !== "square") return;
    this.#addAcross(at, { x: 1, y: 0 }, 1);
    this.#addAcross(at, { x: 1, y: 0 }, -1);
  }

  #addDot(at: Point): void {
    this.#builder.add(at, this.#dot.x, this.#dot.y);
  }

  /** Both edges of the line, `forward` half widths ahead of the point. */
  #addAcross(at: Point, direction: Point, forward: number): void {
    const { x, y } = direction;
    this.#addOffset(at, forward * x - y, forward * y + x);
    this.#addOffset(at, forward * x + y, forward * y - x);
  }

  /** The offset is in user space and in half line widths. */
  #addOffset(at: Point, x: number, y: number): void {
    const { a, b, c, d } = this.#transform;
    const r = this.#radius;
    this.#builder.add({ x: at.x + r * (a * x + c * y), y: at.y + r * (b * x + d * y) });
  }

  #userDirection({ x, y }: Point): Point {
    const { a, b, c, d } = this.#transform;
    // The inverse but for its scale, whose sign still counts.
    const sign = Math.sign(determinant(this.#transform));
    const user = { x: sign * (d * x - c * y), y: sign * (a * y - b * x) };
    const length = Math.hypot(user.x, user.y);
    return { x: user.x / length, y: user.y / length };
  }
}

export function opsEnclosureBox(
  operations: RetainedPath,
  transform: Affine,
  stroke: ResolvedStroke,
): Rect | undefined {
  const record = createEnclosureRecord();
  for (const { op, args } of operations) recordEnclosureOp(record, transform, op, args);
  return pathEnclosureBox(record, transform, stroke);
}

/** The device box of a rectangle stroked as the context is set to stroke. */
export function rectStrokeBox(context: Context2d, rect: Rect): Rect | undefined {
  const transform = currentTransform(context);
  if (!transform) return undefined;
  const { a, b, c, d } = transform;
  const half = context.lineWidth / 2;
  const sharp = context.lineJoin === "miter" && context.miterLimit >= Math.SQRT2;
  const reachX = half * (sharp ? Math.abs(a) + Math.abs(c) : Math.hypot(a, c));
  const reachY = half * (sharp ? Math.abs(b) + Math.abs(d) : Math.hypot(b, d));
  const builder = new BoxBuilder();
  for (const x of [rect.x, rect.x + rect.w]) {
    for (const y of [rect.y, rect.y + rect.h]) {
      builder.add(transformPoint(transform, { x, y }), reachX, reachY);
    }
  }
  return builder.box;
}

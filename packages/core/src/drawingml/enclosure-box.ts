// How far the ink of a path reaches on the device. The box may be larger than the
// ink, never smaller: curves count with their control points, arcs with their whole
// ellipse. Path operations are recorded in device space, under the transform of
// their moment, while a stroke is as wide as the transform at box time makes it.

import {
  type Affine,
  determinant,
  isFiniteAffine,
  type Point,
  transformPoint,
} from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import type { Rect } from "./drawing-records.ts";
import { arcSweep, type Ellipse, ellipsePoint } from "./ellipse-arc.ts";
import type { RetainedPath } from "./retained-path.ts";
import type { ResolvedStroke } from "./stroke.ts";

interface Segment {
  readonly points: readonly Point[];
  /** Directions in which the segment leaves its start and arrives at its end; 0, 0 for a point. */
  readonly start: Point;
  readonly end: Point;
  /** Where the next segment joins; for arcs, `points` does not end there. */
  readonly endPoint: Point;
  readonly curved: boolean;
}

interface EnclosurePath {
  readonly origin: Point;
  readonly segments: Segment[];
  closed: boolean;
}

export interface EnclosureRecord {
  paths: EnclosurePath[];
  current: EnclosurePath | undefined;
  pen: Point | undefined;
}

export function createEnclosureRecord(): EnclosureRecord {
  return { paths: [], current: undefined, pen: undefined };
}

/** How many of an operation's arguments say where the path runs. */
const recordedArguments: ReadonlyMap<string, number> = new Map([
  ["beginPath", 0],
  ["moveTo", 2],
  ["lineTo", 2],
  ["closePath", 0],
  ["rect", 4],
  ["roundRect", 4],
  ["quadraticCurveTo", 4],
  ["bezierCurveTo", 6],
  ["arc", 6],
  ["ellipse", 8],
]);

export function buildsPath(operation: string): boolean {
  return recordedArguments.has(operation);
}

/** Operations that build no path are ignored. */
export function recordEnclosureOp(
  record: EnclosureRecord,
  transform: Affine,
  operation: string,
  args: readonly unknown[],
): void {
  const count = recordedArguments.get(operation);
  if (count === undefined) return;
  const numbers = args.slice(0, count).map(Number);
  if (!numbers.every(Number.isFinite) || !isFiniteAffine(transform)) {
    throw new RangeError("Non-finite path enclosure input");
  }
  const [first = 0, second = 0, third = 0, fourth = 0, fifth = 0, sixth = 0, seventh = 0] = numbers;
  const map = (x: number, y: number) => transformPoint(transform, { x, y });
  switch (operation) {
    case "beginPath":
      record.paths = [];
      record.current = undefined;
      record.pen = undefined;
      break;
    case "moveTo":
      startPath(record, map(first, second));
      break;
    case "lineTo":
      addLine(record, map(first, second));
      break;
    case "closePath":
      closePath(record);
      break;
    case "rect":
    case "roundRect": {
      const path = startPath(record, map(first, second));
      addLine(record, map(first + third, second));
      addLine(record, map(first + third, second + fourth));
      addLine(record, map(first, second + fourth));
      closePath(record);
      if (operation === "roundRect") {
        const curved = path.segments.map((segment) => ({ ...segment, curved: true }));
        path.segments.splice(0, curved.length, ...curved);
      }
      break;
    }
    case "quadraticCurveTo":
      addCurve(record, [map(first, second), map(third, fourth)]);
      break;
    case "bezierCurveTo":
      addCurve(record, [map(first, second), map(third, fourth), map(fifth, sixth)]);
      break;
    case "arc": {
      const ellipse = { x: first, y: second, radiusX: third, radiusY: third, rotation: 0 };
      addArc(record, transform, ellipse, fourth, fifth, sixth !== 0);
      break;
    }
    case "ellipse": {
      const ellipse = { x: first, y: second, radiusX: third, radiusY: fourth, rotation: fifth };
      addArc(record, transform, ellipse, sixth, seventh, (numbers[7] ?? 0) !== 0);
      break;
    }
  }
}

function startPath(record: EnclosureRecord, origin: Point): EnclosurePath {
  const path = { origin, segments: [], closed: false };
  record.paths.push(path);
  record.current = path;
  record.pen = origin;
  return path;
}

/** The path that takes the next segment; behind a closed one, another begins at the pen. */
function openPath(record: EnclosureRecord, start: Point): EnclosurePath {
  const { current, pen } = record;
  return current && !current.closed ? current : startPath(record, pen ?? start);
}

function difference(from: Point, to: Point): Point {
  return { x: to.x - from.x, y: to.y - from.y };
}

function isZero({ x, y }: Point): boolean {
  return x === 0 && y === 0;
}

function addLine(record: EnclosureRecord, to: Point): void {
  const path = openPath(record, to);
  const from = record.pen ?? to;
  const direction = difference(from, to);
  path.segments.push({
    points: [from, to],
    start: direction,
    end: direction,
    endPoint: to,
    curved: false,
  });
  record.pen = to;
}

function closePath(record: EnclosureRecord): void {
  if (!record.pen) return;
  const path = openPath(record, record.pen);
  addLine(record, path.origin);
  path.closed = true;
}

function addCurve(record: EnclosureRecord, mapped: readonly [Point, ...Point[]]): void {
  const path = openPath(record, mapped[0]);
  const points = [record.pen ?? mapped[0], ...mapped];
  const first = points[0]!;
  const last = points.at(-1)!;
  const nowhere = { x: 0, y: 0 };
  const leaving = points.map((point) => difference(first, point));
  const arriving = points.map((point) => difference(point, last));
  path.segments.push({
    points,
    start: leaving.find((step) => !isZero(step)) ?? nowhere,
    end: arriving.findLast((step) => !isZero(step)) ?? nowhere,
    endPoint: last,
    curved: true,
  });
  record.pen = last;
}

function addArc(
  record: EnclosureRecord,
  transform: Affine,
  ellipse: Ellipse,
  startAngle: number,
  wantedEnd: number,
  anticlockwise: boolean,
): void {
  // An arc stops after a full turn, wherever its end would lie.
  const endAngle = startAngle + arcSweep(startAngle, wantedEnd, anticlockwise);
  const from = transformPoint(transform, ellipsePoint(ellipse, startAngle));
  const to = transformPoint(transform, ellipsePoint(ellipse, endAngle));
  if (record.pen) addLine(record, from);
  const path = openPath(record, from);
  const { a, b, c, d } = transform;
  const { radiusX, radiusY, rotation } = ellipse;
  const linear = (x: number, y: number): Point => ({ x: a * x + c * y, y: b * x + d * y });
  const along = linear(radiusX * Math.cos(rotation), radiusX * Math.sin(rotation));
  const across = linear(-radiusY * Math.sin(rotation), radiusY * Math.cos(rotation));
  const turn = anticlockwise ? -1 : 1;
  /** At the tip of a flat ellipse the arc turns round, towards the centre or from it. */
  const direction = (angle: number, inward: 1 | -1): Point => {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const tangent = {
      x: turn * (across.x * cos - along.x * sin),
      y: turn * (across.y * cos - along.y * sin),
    };
    const toCentre = {
      x: -inward * (along.x * cos + across.x * sin),
      y: -inward * (along.y * cos + across.y * sin),
    };
    return isZero(tangent) ? toCentre : tangent;
  };
  const centre = transformPoint(transform, ellipse);
  const halfWidth = Math.hypot(along.x, across.x);
  const halfHeight = Math.hypot(along.y, across.y);
  path.segments.push({
    points: [
      from,
      to,
      { x: centre.x - halfWidth, y: centre.y - halfHeight },
      { x: centre.x + halfWidth, y: centre.y + halfHeight },
    ],
    start: direction(startAngle, 1),
    end: direction(endAngle, -1),
    endPoint: to,
    curved: true,
  });
  record.pen = to;
}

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
  const half = (context.lineWidth ?? 1) / 2;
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

/** Undefined for contexts that cannot tell. */
export function currentTransform(context: Context2d): Affine | undefined {
  return typeof context.getTransform === "function" ? context.getTransform() : undefined;
}

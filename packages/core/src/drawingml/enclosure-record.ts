// Where a path has run, in device space, under the transform of each operation's
// moment. Curves are kept with their control points, arcs with their whole ellipse.

import { type Affine, isFiniteAffine, type Point, transformPoint } from "../canvas/affine.ts";
import { arcSweep, type Ellipse, ellipsePoint } from "./ellipse-arc.ts";

/**
 * For a line, `points` holds its two ends; for a curve, the pen and then its control points and
 * end. For an arc it holds start, end and two opposite corners of the box around the ellipse, so
 * the last entries may lie off the arc.
 */
export interface Segment {
  readonly points: readonly Point[];
  /** Directions in which the segment leaves its start and arrives at its end; 0, 0 for a point. */
  readonly start: Point;
  readonly end: Point;
  /** Where the next segment joins; for arcs, `points` does not end there. */
  readonly endPoint: Point;
  readonly curved: boolean;
}

export interface EnclosurePath {
  readonly origin: Point;
  readonly segments: Segment[];
  closed: boolean;
}

/**
 * `current` is the same object as the last of `paths`, and it stays set after it is closed. `pen`
 * is in device space and is undefined only until something is recorded after a fresh start or
 * "beginPath".
 */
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
  // Arguments past the count, such as the radii of a "roundRect", are dropped before conversion. A
  // flag becomes 1 or 0, and one that is left out falls back to 0 below, so an arc without it runs
  // clockwise.
  const numbers = args.slice(0, count).map(Number);
  // This comes before any change, so a record is left as it was when the call throws.
  if (!numbers.every(Number.isFinite) || !isFiniteAffine(transform)) {
    throw new RangeError("Non-finite path enclosure input");
  }
  const [first = 0, second = 0, third = 0, fourth = 0, fifth = 0, sixth = 0, seventh = 0] = numbers;
  const map = (x: number, y: number) => transformPoint(transform, { x, y });
  switch (operation) {
    case "beginPath":
      // A new array takes the place of the old, so a list of paths that was read earlier keeps its
      // contents.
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
      // Corners are mapped one by one, so a turned rectangle stays turned. For 10, 20, 30, 40 they
      // are (10, 20), (40, 20), (40, 60) and (10, 60) before mapping, and closing adds the fourth
      // side.
      const path = startPath(record, map(first, second));
      addLine(record, map(first + third, second));
      addLine(record, map(first + third, second + fourth));
      addLine(record, map(first, second + fourth));
      closePath(record);
      if (operation === "roundRect") {
        // The radii are not recorded, so the square outline stands for the rounded one, flagged as
        // curved. Segments are read-only and are copied; the splice keeps the array that the
        // record already holds.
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
  // Closing leaves the pen at the origin of the closed path, so what follows without a "moveTo"
  // starts there. `start` counts only when there is no pen yet.
  return current && !current.closed ? current : startPath(record, pen ?? start);
}

function difference(from: Point, to: Point): Point {
  return { x: to.x - from.x, y: to.y - from.y };
}

export function isZero({ x, y }: Point): boolean {
  return x === 0 && y === 0;
}

function addLine(record: EnclosureRecord, to: Point): void {
  // This has to come before the pen is read, as it may set it. Without a pen the path starts at
  // `to`, and the line recorded has no length.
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
  // Set only after the last line is added: on a path already marked as closed, `addLine` would
  // begin another one.
  path.closed = true;
}

function addCurve(record: EnclosureRecord, mapped: readonly [Point, ...Point[]]): void {
  const path = openPath(record, mapped[0]);
  const points = [record.pen ?? mapped[0], ...mapped];
  const first = points[0]!;
  const last = points.at(-1)!;
  const nowhere = { x: 0, y: 0 };
  // Control points may coincide with an end and give no direction there, so the nearest one that
  // differs is taken. With (0, 0), (0, 0), (10, 0), (10, 10) the curve leaves along (10, 0) and
  // arrives along (0, 10).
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
  // An arc is joined to the pen by a straight line; without a pen it begins a path of its own.
  if (record.pen) addLine(record, from);
  const path = openPath(record, from);
  const { a, b, c, d } = transform;
  const { radiusX, radiusY, rotation } = ellipse;
  // Without the translation, as it maps half-axes and not places. The point at an angle is then
  // centre + along * cos + across * sin, and the tangent below is the derivative of that, reversed
  // when anticlockwise.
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
    // With radii 10 and 0 and no rotation, the tangent at angle 0 is zero. An arc that leaves
    // there heads for the centre, (-10, 0), and one that arrives there comes from it, (10, 0).
    const toCentre = {
      x: -inward * (along.x * cos + across.x * sin),
      y: -inward * (along.y * cos + across.y * sin),
    };
    return isZero(tangent) ? toCentre : tangent;
  };
  const centre = transformPoint(transform, ellipse);
  // The farthest that along.x * cos + across.x * sin can reach over a full turn: 3 and 4 give 5.
  // Even a short arc gets the box of its whole ellipse.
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

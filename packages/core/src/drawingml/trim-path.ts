// Pulls the open ends of a path back, so that a line stops where its arrowhead
// begins. The distance is measured straight from the path's end, not along it.

import type { Point } from "../canvas/affine.ts";
import { arcSweep, type Ellipse, ellipsePoint } from "./ellipse-arc.ts";
import {
  type PathSink,
  type RetainedOp,
  type RetainedPath,
  RetainedPathRecorder,
  replayRetainedPath,
} from "./retained-path.ts";

/** A piece of a path, run through by a parameter from 0 to 1. */
interface Segment {
  /** Place of its operation in the path. */
  readonly index: number;
  at(t: number): Point;
  /** Operations that draw the piece up to `t`, from where it starts. */
  left(t: number): RetainedOp[];
  /** Operations that draw the piece from `t` on, from the point there. */
  right(t: number): RetainedOp[];
}

interface Subpath {
  readonly segments: Segment[];
  closed: boolean;
}

const SAMPLES = 64;
/**
 * Each halving narrows a stretch of 1/64, which after 50 of them is about as fine as a double can
 * tell apart.
 */
const BISECTIONS = 50;
/** An arc begins where the pen is, unless it is farther off than this. */
const SAME_PLACE = 1e-9;

export function trimPathEnds(operations: RetainedPath, head: number, tail: number): RetainedPath {
  // The tail goes first, and the head is then measured on what remains. A distance of 0 or less
  // leaves its end alone.
  const trimmed = tail > 0 ? trimTail(operations, tail) : operations;
  return head > 0 ? trimHead(trimmed, head) : trimmed;
}

/** Draws what the routine draws, its ends pulled back. */
export function strokeTrimmedPath(
  context: PathSink,
  draw: (sink: PathSink) => void,
  head: number,
  tail: number,
): void {
  const recorder = new RetainedPathRecorder();
  draw(recorder.sink);
  replayRetainedPath(context, trimPathEnds(recorder.commands, head, tail));
}

function trimTail(operations: RetainedPath, distance: number): RetainedPath {
  // Only the last subpath has the tail. A closed one yields no segments, and the operations come
  // back as they were.
  const segments = openSegments(segmentRetainedPath(operations).at(-1));
  const end = segments.at(-1)?.at(1);
  if (!end) return operations;
  // Going backwards, the first piece that gets far enough is cut, and everything after it is
  // dropped. For a path through x = 0, 10 and 12 with distance 5, the last piece is too short, and
  // the one before is cut at t = 0.7, which ends the line at 7.
  for (const segment of segments.toReversed()) {
    const t = findTrimParameter(segment, end, distance, "end");
    if (t !== undefined) return freeze([...operations.slice(0, segment.index), ...segment.left(t)]);
  }
  // The whole subpath lies within the distance, so its drawing operations go. A moveTo before them
  // stays, which draws nothing.
  return freeze(operations.slice(0, segments[0]?.index));
}

function trimHead(operations: RetainedPath, distance: number): RetainedPath {
  const segments = openSegments(segmentRetainedPath(operations)[0]);
  const first = operations[0];
  const last = segments.at(-1);
  // The start point is read from the leading moveTo, so a path that begins otherwise keeps its
  // head.
  if (!last || first?.op !== "moveTo") return operations;
  const start = { x: first.args[0], y: first.args[1] };
  for (const segment of segments) {
    const t = findTrimParameter(segment, start, distance, "start");
    if (t === undefined) continue;
    const { x, y } = segment.at(t);
    const rest = operations.slice(segment.index + 1);
    // The new moveTo replaces all operations before the cut, and later subpaths follow unchanged.
    // A line from 0 to 10 with distance 3 becomes a moveTo to 3 and a lineTo to 10.
    return freeze([{ op: "moveTo", args: [x, y] }, ...segment.right(t), ...rest]);
  }
  // No piece reached the distance: the first subpath goes entirely, its moveTo included, and the
  // other subpaths stay.
  return freeze(operations.slice(last.index + 1));
}

function openSegments(subpath: Subpath | undefined): readonly Segment[] {
  return subpath && !subpath.closed ? subpath.segments : [];
}

function freeze(operations: RetainedPath): RetainedPath {
  // Operations taken over from the input are the same objects, so they are frozen for the caller
  // too. The array is a new one, made by slice or spread.
  for (const operation of operations) {
    Object.freeze(operation.args);
    Object.freeze(operation);
  }
  return Object.freeze(operations);
}

/** Where the segment, run through from the chosen side, first is `distance` away from a point. */
function findTrimParameter(
  segment: Segment,
  { x, y }: Point,
  distance: number,
  from: "start" | "end",
): number | undefined {
  // A run always counts from the end being trimmed. For the tail, a run of 0.25 is the parameter
  // 0.75.
  const parameter = (run: number) => (from === "start" ? run : 1 - run);
  const reaches = (run: number) => {
    const point = segment.at(parameter(run));
    return Math.hypot(point.x - x, point.y - y) >= distance;
  };
  for (let sample = 0; sample <= SAMPLES; sample++) {
    let far = sample / SAMPLES;
    if (!reaches(far)) continue;
    // The piece is already far enough where the run begins, so it is kept whole.
    if (sample === 0) return parameter(0);
    let near = (sample - 1) / SAMPLES;
    // Throughout the halving `far` reaches the distance and `near` does not. Returning `far`
    // therefore never cuts too little.
    for (let step = 0; step < BISECTIONS; step++) {
      const middle = (near + far) / 2;
      if (reaches(middle)) far = middle;
      else near = middle;
    }
    return parameter(far);
  }
  return undefined;
}

function segmentRetainedPath(operations: RetainedPath): Subpath[] {
  const subpaths: Subpath[] = [];
  let current: Subpath | undefined;
  let pen: Point | undefined;
  const open = (closed = false): Subpath => {
    const subpath = { segments: [], closed };
    subpaths.push(subpath);
    return subpath;
  };
  for (const [index, operation] of operations.entries()) {
    switch (operation.op) {
      case "moveTo":
        pen = { x: operation.args[0], y: operation.args[1] };
        current = open();
        break;
      case "closePath":
        // Closing marks the subpath as one without ends, and openSegments then passes over its
        // pieces.
        if (current) current.closed = true;
        break;
      case "rect":
      case "roundRect":
        pen = { x: operation.args[0], y: operation.args[1] };
        // A rectangle is closed from the outset and gets no segments here, but it still counts as
        // a subpath. A path that ends with one thus has no tail to trim, even if an open line came
        // before.
        current = open(true);
        break;
      case "lineTo":
      case "quadraticCurveTo":
      case "bezierCurveTo": {
        const points = pointsOf(operation.args);
        current ??= open();
        // Without a pen, the curve begins at its own first point, as it does in a canvas path.
        current.segments.push(curveSegment(index, [pen ?? points[0]!, ...points]));
        pen = points.at(-1);
        break;
      }
      case "arc":
      case "ellipse": {
        const arc = arcOf(operation);
        const start = ellipsePoint(arc.ellipse, arc.start);
        current ??= open();
        // A context joins the pen to the start of an arc by a line. That line becomes a segment of
        // its own with the index of the arc, because one operation draws both.
        if (pen && Math.hypot(start.x - pen.x, start.y - pen.y) > SAME_PLACE) {
          current.segments.push(connectingSegment(index, pen, start, operation));
        }
        current.segments.push(arcSegment(index, arc));
        pen = ellipsePoint(arc.ellipse, arc.start + arc.sweep);
        break;
      }
    }
  }
  return subpaths;
}

function pointsOf(args: readonly number[]): Point[] {
  const points: Point[] = [];
  for (let at = 0; at < args.length; at += 2) points.push({ x: args[at]!, y: args[at + 1]! });
  return points;
}

function between(from: Point, to: Point, t: number): Point {
  return { x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t };
}

/** Splits a Bézier curve (a line is one of two points) into the two that meet at `t`. */
function splitCurve(points: readonly Point[], t: number): { left: Point[]; right: Point[] } {
  const left: Point[] = [];
  const right: Point[] = [];
  // De Casteljau's construction: each level has one point fewer than the last, and its outer
  // points go to the two halves. For a line from 0 to 10 at t = 0.3, left is 0 and 3, right is 3
  // and 10.
  for (let level = points; level.length > 0; ) {
    left.push(level[0]!);
    right.unshift(level.at(-1)!);
    // After the slice, `at` is the place of the preceding point in the old level, so each new
    // point lies between two neighbours.
    level = level.slice(1).map((point, at) => between(level[at]!, point, t));
  }
  return { left, right };
}

function curveSegment(index: number, points: readonly Point[]): Segment {
  return {
    index,
    // The last point of the left half is the point of the curve at `t`.
    at: (t) => splitCurve(points, t).left.at(-1)!,
    left: (t) => [curveOperation(splitCurve(points, t).left)],
    right: (t) => [curveOperation(splitCurve(points, t).right)],
  };
}

/**
 * The first point is skipped because the pen is already there. The number of points left decides
 * the operation.
 */
function curveOperation([, first, second, third]: readonly Point[]): RetainedOp {
  const { x, y } = first!;
  if (!second) return { op: "lineTo", args: [x, y] };
  if (!third) return { op: "quadraticCurveTo", args: [x, y, second.x, second.y] };
  return { op: "bezierCurveTo", args: [x, y, second.x, second.y, third.x, third.y] };
}

type ArcOperation = Extract<RetainedOp, { op: "arc" | "ellipse" }>;

interface Arc {
  readonly operation: ArcOperation;
  readonly ellipse: Ellipse;
  readonly start: number;
  readonly sweep: number;
}

function arcOf(operation: ArcOperation): Arc {
  if (operation.op === "arc") {
    const [x, y, radius, start, end, anticlockwise] = operation.args;
    const ellipse = { x, y, radiusX: radius, radiusY: radius, rotation: 0 };
    return { operation, ellipse, start, sweep: arcSweep(start, end, anticlockwise === 1) };
  }
  const [x, y, radiusX, radiusY, rotation, start, end, anticlockwise] = operation.args;
  const ellipse = { x, y, radiusX, radiusY, rotation };
  return { operation, ellipse, start, sweep: arcSweep(start, end, anticlockwise === 1) };
}

/** The straight line that a context draws to where an arc begins. */
function connectingSegment(index: number, from: Point, to: Point, arc: RetainedOp): Segment {
  return {
    index,
    at: (t) => between(from, to, t),
    // A cut within the line leaves out the arc, since this lineTo takes the place of the operation
    // that drew both.
    left: (t) => {
      const { x, y } = between(from, to, t);
      return [{ op: "lineTo", args: [x, y] }];
    },
    // The arc alone is enough: the context draws the rest of the line from the new moveTo to where
    // the arc begins.
    right: () => [arc],
  };
}

function arcSegment(index: number, { operation, ellipse, start, sweep }: Arc): Segment {
  // The direction is passed on unchanged, as two angles alone do not tell a context which way
  // round to go.
  const part = (from: number, to: number): RetainedOp => {
    if (operation.op === "arc") {
      const [x, y, radius, , , anticlockwise] = operation.args;
      return { op: "arc", args: [x, y, radius, from, to, anticlockwise] };
    }
    const [x, y, radiusX, radiusY, rotation, , , anticlockwise] = operation.args;
    return {
      op: "ellipse",
      args: [x, y, radiusX, radiusY, rotation, from, to, anticlockwise],
    };
  };
  return {
    index,
    at: (t) => ellipsePoint(ellipse, start + sweep * t),
    left: (t) => [part(start, start + sweep * t)],
    // Both parts take their angles from start and sweep, so they meet at exactly the point that
    // `at` gives for `t`.
    right: (t) => [part(start + sweep * t, start + sweep)],
  };
}

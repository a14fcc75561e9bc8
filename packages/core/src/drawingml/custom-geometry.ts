// Outlines that a document draws itself instead of naming a preset shape. Their
// coordinates run from 0 to 1 across the shape's frame.

import type { Point } from "../canvas/affine.ts";
import type { PathCommand, PathFill, Rect, Subpath, SubpathPaint } from "./drawing-records.ts";
import type { PresetEnd } from "./preset-geometry.ts";
import {
  type Charge,
  type PathSink,
  type RetainedPath,
  RetainedPathRecorder,
} from "./retained-path.ts";
import { strokeTrimmedPath } from "./trim-path.ts";

/**
 * A curve turns into this many straight pieces: 99 points worked out between its ends, then its
 * exact end point.
 */
const CURVE_STEPS = 100;

/**
 * Replays the commands into the sink as one run, scaling each fraction to the frame and then
 * shifting it. With x = 50 and w = 200, a fraction of 0.25 lands at 100. Fractions outside 0 to 1
 * are not clamped, so they reach beyond the frame.
 */
export function emitCustomSubpaths(
  sink: PathSink,
  subpaths: readonly Subpath[],
  x: number,
  y: number,
  w: number,
  h: number,
): void {
  const [atX, atY] = [
    (fraction: number) => x + fraction * w,
    (fraction: number) => y + fraction * h,
  ];
  for (const command of subpaths.flat()) {
    switch (command.cmd) {
      case "moveTo":
      case "lineTo":
        sink[command.cmd](atX(command.x), atY(command.y));
        break;
      case "quadTo":
        sink.quadraticCurveTo(atX(command.x1), atY(command.y1), atX(command.x), atY(command.y));
        break;
      case "cubicTo":
        sink.bezierCurveTo(
          atX(command.x1),
          atY(command.y1),
          atX(command.x2),
          atY(command.y2),
          atX(command.x),
          atY(command.y),
        );
        break;
      case "close":
        sink.closePath();
        break;
    }
  }
}

export interface CustomOutline {
  readonly path: RetainedPath;
  /** Absent means a normal fill. */
  readonly fill?: PathFill | undefined;
  readonly stroke: boolean;
  readonly fillRule?: CanvasFillRule | undefined;
}

/**
 * What to fill and stroke, in turn. Without a paint for each subpath, all are one outline.
 * The trims shorten the open ends of what is stroked.
 */
export function customOutlines(
  subpaths: readonly Subpath[],
  paint: readonly SubpathPaint[] | undefined,
  { x, y, w, h }: Rect,
  headTrim: number,
  tailTrim: number,
  charge: Charge,
): CustomOutline[] {
  // Paints pair with subpaths by index, so a list of another length is dropped as a whole.
  const paints = paint?.length === subpaths.length ? paint : undefined;
  const parts = paints ? subpaths.map((subpath) => [subpath]) : [subpaths];
  return parts.flatMap((part, index): CustomOutline[] => {
    const { fill, stroke = true, fillRule } = paints?.[index] ?? {};
    const addPart = (sink: PathSink) => emitCustomSubpaths(sink, part, x, y, w, h);
    const record = (draw: (sink: PathSink) => void) => {
      // Each call records into its own list, while all of them share the one charge.
      const recorder = new RetainedPathRecorder(charge);
      draw(recorder.sink);
      return Object.freeze(recorder.commands);
    };
    // Only the first part can lose its head and only the last its tail. A single part is both, so
    // it may lose the two of them.
    const head = index === 0 ? headTrim : 0;
    const tail = index === parts.length - 1 ? tailTrim : 0;
    const path = record(addPart);
    if (!stroke || (head === 0 && tail === 0)) return [{ path, fill, stroke, fillRule }];
    const shortened = record((sink) => strokeTrimmedPath(sink, addPart, head, tail));
    // The fill keeps the full path and gives up its stroke; the shortened copy is only stroked.
    // Filling the copy as well would paint the area twice.
    return [
      { path, fill, stroke: false, fillRule },
      { path: shortened, fill: "none", stroke },
    ];
  });
}

export interface PathEnd extends Point {
  /** Points out of the path, in fractions of the frame as the point itself. */
  readonly dx: number;
  readonly dy: number;
}

export interface PathEnds {
  readonly start?: PathEnd | undefined;
  readonly end?: PathEnd | undefined;
}

/** Where arrowheads go. What is closed has no ends. */
export function customPathEnds(subpaths: readonly Subpath[]): PathEnds {
  // Reversing the first line puts its beginning last, so one function finds both ends and both
  // directions point outwards.
  const lines = linesOf(subpaths);
  return { start: endOf(lines[0]?.toReversed()), end: endOf(lines.at(-1)) };
}

/** The same ends where the shape's frame is. */
export function customLineEnds(
  subpaths: readonly Subpath[],
  { x, y, w, h }: Rect,
): { readonly start?: PresetEnd; readonly end?: PresetEnd } {
  // The direction has to be scaled before its angle is taken, as a frame that isn't square bends
  // it. A step of (1, 1) in a frame of 200 by 100 gives atan2(100, 200), about 27 degrees and not
  // 45.
  const place = (end: PathEnd): PresetEnd => ({
    x: x + end.x * w,
    y: y + end.y * h,
    angle: Math.atan2(end.dy * h, end.dx * w),
  });
  const { start, end } = customPathEnds(subpaths);
  // An end that is missing leaves its key out altogether.
  return { ...(start && { start: place(start) }), ...(end && { end: place(end) }) };
}

/** The outline as lines of points, which curves have many of. Each move begins another one. */
export function flattenCustomPath(subpath: Subpath): Point[][] {
  const lines: Point[][] = [];
  let pen: Point = { x: 0, y: 0 };
  for (const command of subpath) {
    if (command.cmd === "close") continue;
    const { x, y } = command;
    // A path that doesn't begin with a move still gets a line to hold its points.
    if (command.cmd === "moveTo" || lines.length === 0) lines.push([]);
    const line = lines.at(-1)!;
    const from = pen;
    const curve =
      command.cmd === "cubicTo"
        ? [from, { x: command.x1, y: command.y1 }, { x: command.x2, y: command.y2 }, { x, y }]
        : command.cmd === "quadTo"
          ? [from, { x: command.x1, y: command.y1 }, { x, y }]
          : undefined;
    // Step 0 is left out because the previous command has already added that point, and the last
    // step because the exact end follows below. Straight commands have no curve and skip the loop.
    for (let step = 1; curve && step < CURVE_STEPS; step++) {
      line.push(pointOnCurve(curve, step / CURVE_STEPS));
    }
    pen = { x, y };
    line.push(pen);
  }
  return lines;
}

/**
 * Moves each point a share t of the way to the next, which leaves one point fewer, and repeats
 * until one is left. For x values 0, 0 and 1 at t = 0.5, the rounds give 0 and 0.5, then 0.25. The
 * same steps serve quadratic and cubic curves.
 */
function pointOnCurve(points: readonly Point[], t: number): Point {
  const [first = { x: 0, y: 0 }, ...others] = points;
  if (others.length === 0) return first;
  const between = others.map((point, index) => {
    const before = points[index]!;
    return { x: before.x + t * (point.x - before.x), y: before.y + t * (point.y - before.y) };
  });
  return pointOnCurve(between, t);
}

/** The points of each line from one move to the next, none for closed ones. */
function linesOf(subpaths: readonly Subpath[]): Point[][] {
  const lines: Point[][] = [];
  let line: Point[] = [];
  for (const command of subpaths.flat()) {
    if (command.cmd === "moveTo" || lines.length === 0) {
      line = [];
      lines.push(line);
    }
    // The empty line keeps its place in the list. Were it removed, a neighbouring open line would
    // pass for the first or last one and get an arrowhead.
    if (command.cmd === "close") lines[lines.length - 1] = [];
    else line.push(...pointsOf(command));
  }
  return lines;
}

/**
 * Control points come before the end point, in drawing order, so the neighbour of a curve's end is
 * the control point that sets its direction there.
 */
function pointsOf(command: Exclude<PathCommand, { cmd: "close" }>): Point[] {
  const points = [{ x: command.x, y: command.y }];
  if (command.cmd === "cubicTo") points.unshift({ x: command.x2, y: command.y2 });
  if (command.cmd === "cubicTo" || command.cmd === "quadTo") {
    points.unshift({ x: command.x1, y: command.y1 });
  }
  return points;
}

function endOf(line: readonly Point[] = []): PathEnd | undefined {
  const tip = line.at(-1);
  // Points that coincide with the tip are passed over, since they would give a direction of zero
  // length. If no other point is left, or the line is empty, there is no end.
  const before = line.findLast(({ x, y }) => x !== tip?.x || y !== tip.y);
  return tip && before && { ...tip, dx: tip.x - before.x, dy: tip.y - before.y };
}

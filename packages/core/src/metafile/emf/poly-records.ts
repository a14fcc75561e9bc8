// Lines, polygons and Bézier curves, one or many in a record. A record may declare more
// points than it holds: what is there is drawn.

import type { Point } from "../../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { mapEmfPoint } from "./mapping.ts";
import { fillPath, penStrokes, strokePath } from "./objects.ts";
import { admitPathCommands, type PathTarget } from "./path-recorder.ts";
import {
  type EmfPlaybackState,
  type EmfRecordHandler,
  type EmfRecordHandlers,
  maxPolyRecordPoints,
  maxRecordPoints,
  maxRecordPolygons,
} from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

/** Older records store a point in two 16-bit numbers. */
type PointBytes = 4 | 8;
type PolyHandler = (state: EmfPlaybackState, cursor: EmfRecordCursor, bytes: PointBytes) => void;

/**
 * Both kinds of records share their handlers; only the bytes that a point takes differ.
 */
const wide =
  (handler: PolyHandler): EmfRecordHandler =>
  (state, cursor) =>
    handler(state, cursor, 8);
const narrow =
  (handler: PolyHandler): EmfRecordHandler =>
  (state, cursor) =>
    handler(state, cursor, 4);
/**
 * These two are constants, so they have to stand before the table that uses them. The functions it
 * names may follow later.
 */
const polyPolyline: PolyHandler = (state, cursor, bytes) =>
  drawFigures(state, cursor, bytes, false);
const polyPolygon: PolyHandler = (state, cursor, bytes) => drawFigures(state, cursor, bytes, true);

/**
 * Keys are the type numbers of the records. 85 to 91 do the same as 2 to 8, with short points.
 */
export const polyRecords: EmfRecordHandlers = {
  2: wide(polyBezier),
  3: wide(polygon),
  4: wide(polyline),
  5: wide(polyBezierTo),
  6: wide(polylineTo),
  7: wide(polyPolyline),
  8: wide(polyPolygon),
  27: moveTo,
  54: lineTo,
  85: narrow(polyBezier),
  86: narrow(polygon),
  87: narrow(polyline),
  88: narrow(polyBezierTo),
  89: narrow(polylineTo),
  90: narrow(polyPolyline),
  91: narrow(polyPolygon),
};

/** Where geometry goes: into the path that is being collected, or onto a new one. */
export function openPath(state: EmfPlaybackState): PathTarget {
  // A path being collected is added to, so it must not be begun anew; whoever calls this leaves
  // filling and stroking to later records then. Otherwise beginPath drops what the context still
  // holds from the shape before.
  if (state.inPath) return state.path;
  state.ctx.beginPath();
  return state.ctx;
}

function moveTo(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  admitPathCommands(state, 1);
  setPosition(state, { x: cursor.i32(), y: cursor.i32() });
  // Outside a path only the position changes, and the next line starts from it.
  if (state.inPath) moveToPosition(state, state.path);
}

function lineTo(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  admitPathCommands(state, 1);
  const point = { x: cursor.i32(), y: cursor.i32() };
  if (state.inPath) {
    addLine(state, state.path, point);
  } else if (penStrokes(state)) {
    // Outside a path each line is a stroke of its own, from the current position to the point.
    const path = openPath(state);
    moveToPosition(state, path);
    addLine(state, path, point);
    strokePath(state);
  }
  // Comes last, as the line above starts from the old position. It also moves when the pen draws
  // nothing, since later records go on from here.
  setPosition(state, point);
}

function setPosition(state: EmfPlaybackState, { x, y }: Point): void {
  state.curX = x;
  state.curY = y;
}

/**
 * The position is kept as the record gave it and mapped only now, so a mapping that changed in
 * between applies to it.
 */
export function moveToPosition(state: EmfPlaybackState, path: PathTarget): void {
  addMove(state, path, { x: state.curX, y: state.curY });
}

export function addMove(state: EmfPlaybackState, path: PathTarget, { x, y }: Point): void {
  const mapped = mapEmfPoint(state, x, y);
  path.moveTo(mapped.x, mapped.y);
}

export function addLine(state: EmfPlaybackState, path: PathTarget, { x, y }: Point): void {
  const mapped = mapEmfPoint(state, x, y);
  path.lineTo(mapped.x, mapped.y);
}

export function addCurve(
  state: EmfPlaybackState,
  path: PathTarget,
  [first, second, end]: readonly [Point, Point, Point],
): void {
  const control1 = mapEmfPoint(state, first.x, first.y);
  const control2 = mapEmfPoint(state, second.x, second.y);
  const { x, y } = mapEmfPoint(state, end.x, end.y);
  path.bezierCurveTo(control1.x, control1.y, control2.x, control2.y, x, y);
}

function readPoint(cursor: EmfRecordCursor, bytes: PointBytes): Point {
  return bytes === 4 ? { x: cursor.i16(), y: cursor.i16() } : { x: cursor.i32(), y: cursor.i32() };
}

function emfPointCount(cursor: EmfRecordCursor, declared: number, bytes: PointBytes): number {
  // Bytes that make no whole point are left out: 50 bytes hold 12 short points.
  return Math.min(declared, Math.floor(cursor.remaining / bytes));
}

/** How many points the record has to draw; 0 for records to be passed over. */
function readCount(cursor: EmfRecordCursor, bytes: PointBytes, fewest: number): number {
  // The 16 bytes that are skipped and the count itself make 20.
  if (cursor.remaining < 20) return 0;
  cursor.skip(16);
  const declared = cursor.u32();
  const available = emfPointCount(cursor, declared, bytes);
  // Too many points are an error only if the record really holds them. One that merely claims them
  // is passed over as damaged.
  if (declared > maxRecordPoints) {
    if (available < declared) return 0;
    throw new OoxmlDecodedImageLimitError("metafile-record-points", maxRecordPoints, declared);
  }
  // The minimum is held against the declared count, not against what is there, so a caller that
  // asks for 2 may still get 1.
  return declared < fewest ? 0 : available;
}

function polyline(state: EmfPlaybackState, cursor: EmfRecordCursor, bytes: PointBytes): void {
  const count = readCount(cursor, bytes, 2);
  admitPathCommands(state, count);
  // Without a path and without a pen a polyline leaves no trace, so its points need not be read.
  // It does not move the current position either.
  if (count === 0 || !(state.inPath || penStrokes(state))) return;
  addFigure(state, openPath(state), cursor, bytes, count);
  if (!state.inPath) strokePath(state);
}

function polygon(state: EmfPlaybackState, cursor: EmfRecordCursor, bytes: PointBytes): void {
  const count = readCount(cursor, bytes, 2);
  if (count === 0) return;
  // One more than the points, for closing the figure.
  admitPathCommands(state, count + 1);
  const path = openPath(state);
  addFigure(state, path, cursor, bytes, count);
  path.closePath();
  if (state.inPath) return;
  // Filled first, so that the stroke lies on top of the area.
  fillPath(state);
  strokePath(state);
}

function addFigure(
  state: EmfPlaybackState,
  path: PathTarget,
  cursor: EmfRecordCursor,
  bytes: PointBytes,
  count: number,
): void {
  // The cursor has to stand at the first point of the figure; exactly as many points as counted
  // are read, so it ends at the next one.
  addMove(state, path, readPoint(cursor, bytes));
  for (let index = 1; index < count; index++) addLine(state, path, readPoint(cursor, bytes));
}

function polylineTo(state: EmfPlaybackState, cursor: EmfRecordCursor, bytes: PointBytes): void {
  const count = readCount(cursor, bytes, 1);
  if (count === 0) return;
  admitPathCommands(state, count);
  const path = openPath(state);
  // A path being collected goes on from its last point. A move there would begin a new figure and
  // break the line.
  if (!state.inPath) moveToPosition(state, path);
  for (let index = 0; index < count; index++) {
    const point = readPoint(cursor, bytes);
    addLine(state, path, point);
    setPosition(state, point);
  }
  if (!state.inPath) strokePath(state);
}

function polyBezier(state: EmfPlaybackState, cursor: EmfRecordCursor, bytes: PointBytes): void {
  const count = readCount(cursor, bytes, 1);
  // The smallest curve is a start and three more points.
  if (count < 4) return;
  // After the start, points count in threes and a rest is dropped: 9 points give 2 curves and
  // leave 2 unused.
  const curves = Math.floor((count - 1) / 3);
  admitPathCommands(state, 1 + curves);
  const path = openPath(state);
  addMove(state, path, readPoint(cursor, bytes));
  for (let index = 0; index < curves; index++) addCurve(state, path, readCurve(cursor, bytes));
  if (!state.inPath) strokePath(state);
}

function polyBezierTo(state: EmfPlaybackState, cursor: EmfRecordCursor, bytes: PointBytes): void {
  const count = readCount(cursor, bytes, 1);
  const curves = Math.floor(count / 3);
  if (curves === 0) {
    // One or two points make no curve, yet the position goes to the last of them.
    for (let index = 0; index < count; index++) setPosition(state, readPoint(cursor, bytes));
    return;
  }
  admitPathCommands(state, curves);
  const path = openPath(state);
  if (!state.inPath) moveToPosition(state, path);
  for (let index = 0; index < curves; index++) {
    const curve = readCurve(cursor, bytes);
    addCurve(state, path, curve);
    // Only the end of a curve becomes the position, not its control points.
    setPosition(state, curve[2]);
  }
  if (!state.inPath) strokePath(state);
}

function readCurve(cursor: EmfRecordCursor, bytes: PointBytes): [Point, Point, Point] {
  return [readPoint(cursor, bytes), readPoint(cursor, bytes), readPoint(cursor, bytes)];
}

/** All figures are one shape: where they overlap, the fill rule decides. */
function drawFigures(
  state: EmfPlaybackState,
  cursor: EmfRecordCursor,
  bytes: PointBytes,
  isClosed: boolean,
): void {
  const counts = readFigureCounts(cursor, bytes);
  let available = Math.floor(cursor.remaining / bytes);
  // Deals out the points that are there in order. If three figures declare 4 each and the record
  // holds 6, they get 4, 2 and 0, and the last is not drawn.
  const figures = counts.map((declared) => {
    const count = Math.min(declared, available);
    available -= count;
    return { count, isDrawn: declared >= 2 && count > 0 };
  });
  const drawn = figures.filter(({ isDrawn }) => isDrawn);
  if (drawn.length === 0) return;
  const points = drawn.reduce((sum, { count }) => sum + count, 0);
  admitPathCommands(state, points + (isClosed ? drawn.length : 0));
  const path = openPath(state);
  for (const { count, isDrawn } of figures) {
    if (!isDrawn) {
      // A figure that is not drawn still has its points in the record; without the skip the next
      // one would begin with them.
      cursor.skip(count * bytes);
      continue;
    }
    addFigure(state, path, cursor, bytes, count);
    if (isClosed) path.closePath();
  }
  if (state.inPath) return;
  // Runs once after the last figure, as the fill rule has to see them all in one path.
  if (isClosed) fillPath(state);
  strokePath(state);
}

/** None for records whose numbers do not add up. */
function readFigureCounts(cursor: EmfRecordCursor, bytes: PointBytes): readonly number[] {
  // 16 bytes that are skipped, then the counts of figures and of points.
  if (cursor.remaining < 24) return [];
  cursor.skip(16);
  const figures = cursor.u32();
  const total = cursor.u32();
  // Each figure needs 4 bytes for its count, so more figures than that can't be there, and the
  // loop below stays within the record.
  if (total === 0 || figures > cursor.remaining / 4) return [];
  // Has to be worked out before the loop, which uses up the bytes it is measured against.
  const isWhole = figures * 4 + total * bytes <= cursor.remaining;
  const counts: number[] = [];
  let sum = 0;
  for (let index = 0; index < figures && sum <= total; index++) {
    const count = cursor.u32();
    counts.push(count);
    sum += count;
  }
  // Counts that miss the total can't tell which point belongs to which figure.
  if (sum !== total) return [];
  if (figures > maxRecordPolygons) {
    // As with single figures, an incomplete record is passed over and only a whole one goes over
    // the limit. Below the limits, one with missing points keeps its counts, and drawFigures makes
    // do with what is there.
    if (!isWhole) return [];
    throw new OoxmlDecodedImageLimitError("metafile-record-polygons", maxRecordPolygons, figures);
  }
  if (total > maxPolyRecordPoints) {
    if (!isWhole) return [];
    throw new OoxmlDecodedImageLimitError("metafile-record-points", maxPolyRecordPoints, total);
  }
  return counts;
}

// Arcs of ellipses, drawn as Bézier curves in logical units, so that the mapping may
// stretch and turn them. A mapping that mirrors would turn their direction round: such
// arcs are reported and left out.

import type { Point } from "../../canvas/affine.ts";
import { isReflected } from "./mapping.ts";
import { fillPath, strokePath } from "./objects.ts";
import { admitPathCommands, type PathTarget } from "./path-recorder.ts";
import type { EmfPlaybackState, EmfRecordHandlers } from "./playback-state.ts";
import { addCurve, addLine, addMove, moveToPosition, openPath } from "./poly-records.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

export const clockwise = 2;
/**
 * Angles are radians throughout; only angleArc reads degrees, and it converts them before it
 * builds an arc.
 */
const fullTurn = 2 * Math.PI;

export interface EllipseArc {
  /**
   * Centre and half axes in logical units. The angles below belong to the circle before it is
   * stretched by rx and ry, so they match the angles seen on the picture only where both are
   * equal.
   */
  readonly cx: number;
  readonly cy: number;
  readonly rx: number;
  readonly ry: number;
  /** Radians; a positive sweep runs clockwise where the y axis runs down. */
  readonly start: number;
  readonly sweep: number;
}

export interface ArcBeziers {
  /**
   * Callers draw their joining line to the start, and the records that move the current position
   * take it from the end.
   */
  readonly start: Point;
  readonly end: Point;
  /** Two control points and an end point each. */
  readonly curves: readonly (readonly [Point, Point, Point])[];
}

type ArcRecord = "EMR_ARC" | "EMR_ARCTO" | "EMR_CHORD" | "EMR_PIE";

export const arcRecords: EmfRecordHandlers = {
  41: angleArc,
  45: (state, cursor) => drawArc(state, cursor, "EMR_ARC"),
  46: (state, cursor) => drawArc(state, cursor, "EMR_CHORD"),
  47: (state, cursor) => drawArc(state, cursor, "EMR_PIE"),
  55: (state, cursor) => drawArc(state, cursor, "EMR_ARCTO"),
  57: (state, cursor) => {
    // Other values leave the direction as it was.
    const direction = cursor.u32();
    if (direction === 1 || direction === clockwise) state.arcDirection = direction;
  },
};

export function emfArcBeziers({ cx, cy, rx, ry, start, sweep }: EllipseArc): ArcBeziers {
  // One curve spans a quarter turn at most, as a single Bézier strays too far from a longer arc.
  // Taking off 1e-9 keeps a rounding error from adding a piece: a sweep of 3π/2 gives exactly 3. A
  // sweep of 0 still gives one curve, which has no length.
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9));
  const step = sweep / count;
  // How far the control points lie from the ends along the tangent, on a circle of radius 1: about
  // 0.552 for a quarter turn. It takes the sign of the step, so that the handles follow the
  // direction of the arc.
  const reach = (4 / 3) * Math.tan(step / 4);
  // The point at an angle, moved along the tangent there; 0 stays on the ellipse. Stretching by rx
  // and ry comes last, which keeps the curves right for any ellipse.
  const point = (angle: number, along: number): Point => ({
    x: cx + rx * (Math.cos(angle) - along * Math.sin(angle)),
    y: cy + ry * (Math.sin(angle) + along * Math.cos(angle)),
  });
  const curves = Array.from({ length: count }, (_, index) => {
    const from = start + index * step;
    return [point(from, reach), point(from + step, -reach), point(from + step, 0)] as const;
  });
  return { start: point(start, 0), end: point(start + sweep, 0), curves };
}

/** The arc between two rays from the centre of a box; undefined for a box without area. */
export function emfBoxArc(
  [left, top, right, bottom]: readonly [number, number, number, number],
  from: Point,
  to: Point,
  arcDirection: number,
): EllipseArc | undefined {
  const [cx, cy] = [(left + right) / 2, (top + bottom) / 2];
  const [rx, ry] = [Math.abs(right - left) / 2, Math.abs(bottom - top) / 2];
  // The angles below divide by both radii.
  if (rx === 0 || ry === 0) return undefined;
  // Dividing by the radii makes the ellipse a circle first. In a box from 0, 0 to 200, 100 the
  // corner 200, 100 becomes 1, 1 and so lies at π/4, not at the flatter angle that is seen.
  const angleOf = ({ x, y }: Point) => Math.atan2((y - cy) / ry, (x - cx) / rx);
  const start = angleOf(from);
  let sweep = angleOf(to) - start;
  // The sign of the sweep must fit the direction. From 0 to -π/2 the difference is -π/2: clockwise
  // it becomes 3π/2, else it stays. Two equal rays give a full turn, not an empty arc.
  if (arcDirection === clockwise) {
    if (sweep <= 0) sweep += fullTurn;
  } else if (sweep >= 0) {
    sweep -= fullTurn;
  }
  return { cx, cy, rx, ry, start, sweep };
}

export function addArc(state: EmfPlaybackState, path: PathTarget, { curves }: ArcBeziers): void {
  for (const curve of curves) addCurve(state, path, curve);
}

/**
 * True tells the caller to stop. Both callers ask before they open a path, so that a refused arc
 * leaves no part of itself behind.
 */
export function refusesReflected(state: EmfPlaybackState, record: string): boolean {
  if (!isReflected(state)) return false;
  state.unsupported.add(`${record} (reflected mapping)`);
  return true;
}

export function readBox(cursor: EmfRecordCursor): [number, number, number, number] {
  return [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()];
}

function drawArc(state: EmfPlaybackState, cursor: EmfRecordCursor, record: ArcRecord): void {
  const box = readBox(cursor);
  const from = { x: cursor.i32(), y: cursor.i32() };
  const to = { x: cursor.i32(), y: cursor.i32() };
  if (refusesReflected(state, record)) return;
  const ellipse = emfBoxArc(box, from, to, state.arcDirection);
  if (!ellipse) return;
  const arc = emfArcBeziers(ellipse);
  // What is added besides the curves: a pie has a move, a line and a close, a chord a move and a
  // close.
  const extra = record === "EMR_PIE" ? 3 : record === "EMR_CHORD" ? 2 : 1;
  admitPathCommands(state, arc.curves.length + extra);

  const path = openPath(state);
  if (record === "EMR_ARCTO") {
    // Outside a path the line needs a place to start from; inside one it goes on from what was
    // collected.
    if (!state.inPath) moveToPosition(state, path);
    addLine(state, path, arc.start);
  } else if (record === "EMR_PIE") {
    addMove(state, path, { x: ellipse.cx, y: ellipse.cy });
    addLine(state, path, arc.start);
  } else {
    addMove(state, path, arc.start);
  }
  addArc(state, path, arc);
  const isArea = record === "EMR_CHORD" || record === "EMR_PIE";
  if (isArea) path.closePath();
  // Of the four records only this one moves the current position.
  if (record === "EMR_ARCTO") [state.curX, state.curY] = [arc.end.x, arc.end.y];
  // Inside a path nothing is painted yet. Outside, the area is filled first, so that the outline
  // lies on top of it.
  if (state.inPath) return;
  if (isArea) fillPath(state);
  strokePath(state);
}

/** A line from the current position to a part of a circle, then that part. */
function angleArc(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const [cx, cy, radius] = [cursor.i32(), cursor.i32(), cursor.u32()];
  const [startDegrees, sweepDegrees] = [cursor.f32(), cursor.f32()];
  if (!Number.isFinite(startDegrees) || !Number.isFinite(sweepDegrees)) return;
  if (refusesReflected(state, "EMR_ANGLEARC")) return;
  // Outside a path, a longer sweep is cut to one turn below; inside one the record is given up
  // instead.
  if (state.inPath && Math.abs(sweepDegrees) > 360) {
    state.unsupported.add("EMR_ANGLEARC (multiple sweeps in a path)");
    return;
  }
  // The record's angles run the other way.
  const start = (-startDegrees * Math.PI) / 180;
  // 450 degrees are cut to 360 and become -2π, which emfArcBeziers splits into four curves.
  const sweep = (-Math.min(Math.max(sweepDegrees, -360), 360) * Math.PI) / 180;
  const arc = emfArcBeziers({ cx, cy, rx: radius, ry: radius, start, sweep });
  // Without a sweep only the line to the start remains, and the curve without length is neither
  // counted nor added.
  admitPathCommands(state, 1 + (sweep === 0 ? 0 : arc.curves.length));
  const path = openPath(state);
  if (!state.inPath) moveToPosition(state, path);
  addLine(state, path, arc.start);
  if (sweep !== 0) addArc(state, path, arc);
  [state.curX, state.curY] = [arc.end.x, arc.end.y];
  if (!state.inPath) strokePath(state);
}

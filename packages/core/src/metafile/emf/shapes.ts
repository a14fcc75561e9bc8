// Rectangles, with and without round corners, and ellipses.

import { addArc, clockwise, emfArcBeziers, readBox, refusesReflected } from "./arcs.ts";
import { mapEmfPoint } from "./mapping.ts";
import { fillPath, strokePath } from "./objects.ts";
import { admitPathCommands } from "./path-recorder.ts";
import type { EmfPlaybackState, EmfRecordHandlers } from "./playback-state.ts";
import { addLine, addMove, openPath } from "./poly-records.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

/**
 * The corners may come in either order; only the round rectangle sorts them.
 */
type Box = readonly [left: number, top: number, right: number, bottom: number];

export const shapeRecords: EmfRecordHandlers = {
  42: ellipse,
  43: (state, cursor) => drawRectangle(state, readBox(cursor)),
  44: roundRectangle,
};

/**
 * While a path is being recorded the outline just stays in it, and nothing is filled or stroked
 * here.
 */
function paint(state: EmfPlaybackState): void {
  if (state.inPath) return;
  fillPath(state);
  strokePath(state);
}

function drawRectangle(state: EmfPlaybackState, [left, top, right, bottom]: Box): void {
  // One move, three lines and the closing make five. They are admitted before the first is added.
  admitPathCommands(state, 5);
  const path = openPath(state);
  addMove(state, path, { x: left, y: top });
  addLine(state, path, { x: right, y: top });
  addLine(state, path, { x: right, y: bottom });
  addLine(state, path, { x: left, y: bottom });
  path.closePath();
  paint(state);
}

/**
 * Outside a path the canvas draws the ellipse itself, from a mapped centre and radii. Inside one
 * it has to become Bézier curves, which the path recorder can count and keep.
 */
function ellipse(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const [left, top, right, bottom] = readBox(cursor);
  const [cx, cy] = [(left + right) / 2, (top + bottom) / 2];
  if (!state.inPath) {
    const center = mapEmfPoint(state, cx, cy);
    // The radius is the mapped distance from centre to edge, absolute because the mapping may flip
    // an axis. A box from 0 to 100 at a scale of 2 has its centre at 100 and its edge at 200, so
    // the radius is 100.
    const rx = Math.abs(mapEmfPoint(state, right, cy).x - center.x);
    const ry = Math.abs(mapEmfPoint(state, cx, bottom).y - center.y);
    state.ctx.beginPath();
    state.ctx.ellipse(center.x, center.y, rx, ry, 0, 0, 2 * Math.PI);
    paint(state);
    return;
  }
  if (refusesReflected(state, "EMR_ELLIPSE")) return;
  const [rx, ry] = [Math.abs(right - left) / 2, Math.abs(bottom - top) / 2];
  // An ellipse without width or height adds nothing to the path.
  if (rx === 0 || ry === 0) return;
  // A full turn from angle 0; its sign sets the direction of the outline in the path.
  const sweep = state.arcDirection === clockwise ? 2 * Math.PI : -2 * Math.PI;
  const outline = emfArcBeziers({ cx, cy, rx, ry, start: 0, sweep });
  // The two extra commands are the move and the closing.
  admitPathCommands(state, outline.curves.length + 2);
  addMove(state, state.path, outline.start);
  addArc(state, state.path, outline);
  state.path.closePath();
}

const quarter = Math.PI / 2;

function roundRectangle(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const box = readBox(cursor);
  const [cornerWidth, cornerHeight] = [cursor.i32(), cursor.i32()];
  if (refusesReflected(state, "EMR_ROUNDRECT")) return;
  // Sorting keeps the sides from being negative, which the radii and corner centres below rely on.
  const [left, right] = [Math.min(box[0], box[2]), Math.max(box[0], box[2])];
  const [top, bottom] = [Math.min(box[1], box[3]), Math.max(box[1], box[3])];
  // The record gives the whole width of the corner ellipse, at most the side of the box. A corner
  // width of 40 in a box 30 wide is cut to 30, so the radius is 15 and the arcs meet in the
  // middle.
  const rx = Math.min(Math.abs(cornerWidth), right - left) / 2;
  const ry = Math.min(Math.abs(cornerHeight), bottom - top) / 2;
  if (rx === 0 || ry === 0) {
    drawRectangle(state, [left, top, right, bottom]);
    return;
  }
  // One move, three lines, four quarter arcs of one curve each, and the closing.
  admitPathCommands(state, 9);
  // Each angle is where the corner's arc starts when drawn clockwise: the top left one runs from
  // its left point, at pi, to its top.
  const topLeft = { cx: left + rx, cy: top + ry, angle: Math.PI };
  const topRight = { cx: right - rx, cy: top + ry, angle: -quarter };
  const bottomRight = { cx: right - rx, cy: bottom - ry, angle: 0 };
  const bottomLeft = { cx: left + rx, cy: bottom - ry, angle: quarter };
  const isClockwise = state.arcDirection === clockwise;
  const corners = isClockwise
    ? [topRight, bottomRight, bottomLeft, topLeft]
    : [topLeft, bottomLeft, bottomRight, topRight];
  const path = openPath(state);
  corners.forEach(({ cx, cy, angle }, index) => {
    // The other way round an arc starts at its far end and sweeps back: the top left one goes from
    // 3/2 pi to pi.
    const start = isClockwise ? angle : angle + quarter;
    const arc = emfArcBeziers({ cx, cy, rx, ry, start, sweep: isClockwise ? quarter : -quarter });
    // Lines join each arc to the one before; closing the path draws the last side.
    if (index === 0) addMove(state, path, arc.start);
    else addLine(state, path, arc.start);
    addArc(state, path, arc);
  });
  path.closePath();
  paint(state);
}

// Lines, curves and areas. Coordinates are logical units, x and y in turn.

import type { Point } from "../canvas/affine.ts";
import { applyClip, rectanglesOutline } from "./clip.ts";
import type { Box, DeviceContext } from "./device-context.ts";
import { isReflected, meanScale } from "./mapping.ts";
import { drawMixed, findMix } from "./mix.ts";
import { type Brush, brushColor } from "./objects.ts";
import {
  addCurves,
  addLines,
  addMove,
  beginOutline,
  type Coordinates,
  continueOutline,
  type Outline,
} from "./outline.ts";

const clockwise = 2;
const quarter = Math.PI / 2;
const fullTurn = 2 * Math.PI;

/** Paints what was begun on the canvas; a path that is being collected waits. */
function finish(dc: DeviceContext, isArea: boolean): void {
  if (dc.now.path?.isOpen) return;
  if (isArea) fillOutline(dc);
  strokeOutline(dc);
}

/** Without an outline, the canvas's own path. */
export function fillOutline(
  dc: DeviceContext,
  outline?: Path2D,
  color = dc.now.brush && colorOf(dc, dc.now.brush),
  mixCode = dc.now.mix,
): void {
  const mix = findMix(mixCode);
  if (!mix || (color ?? mix.color) === undefined) return;
  applyClip(dc);
  const { ctx } = dc;
  drawMixed(ctx, mix, color, (style) => {
    ctx.fillStyle = style;
    if (outline) ctx.fill(outline, dc.now.fillRule);
    else ctx.fill(dc.now.fillRule);
  });
  dc.drew = true;
}

function colorOf({ now }: DeviceContext, brush: Brush): string | undefined {
  return brushColor(brush, now.textColor, now.backColor);
}

export function fillRegion(
  dc: DeviceContext,
  rectangles: Coordinates,
  brush = dc.now.brush,
  mixCode = dc.now.mix,
): void {
  const outline = rectanglesOutline(rectangles, dc.now.toCanvas);
  fillOutline(dc, outline, brush && colorOf(dc, brush), mixCode);
}

export function strokeOutline(dc: DeviceContext, outline?: Path2D): void {
  const { ctx, now } = dc;
  const { pen } = now;
  const mix = findMix(now.mix);
  if (pen?.color === undefined || !mix) return;
  applyClip(dc);
  // The thinnest line is a pixel wide.
  const width = Math.max(1, pen.width * meanScale(dc));
  ctx.lineWidth = width;
  ctx.lineCap = pen.cap;
  ctx.lineJoin = pen.join;
  if (pen.dashes) ctx.setLineDash(pen.dashes.map((length) => length * Math.max(width, 3)));
  drawMixed(ctx, mix, pen.color, (style) => {
    ctx.strokeStyle = style;
    if (outline) ctx.stroke(outline);
    else ctx.stroke();
  });
  if (pen.dashes) ctx.setLineDash([]);
  dc.drew = true;
}

function draws(dc: DeviceContext): boolean {
  return dc.now.path?.isOpen === true || dc.now.pen?.color !== undefined;
}

export function moveTo(dc: DeviceContext, x: number, y: number): void {
  dc.now.position = { x, y };
  if (dc.now.path?.isOpen) addMove(dc, beginOutline(dc, 1), dc.now.position);
}

export function lineTo(dc: DeviceContext, x: number, y: number): void {
  drawLinesTo(dc, [x, y]);
}

export function drawLinesTo(dc: DeviceContext, points: Coordinates): void {
  if (points.length === 0) return;
  if (draws(dc)) {
    addLines(dc, continueOutline(dc, points.length / 2), points);
    finish(dc, false);
  }
  dc.now.position = lastPoint(points);
}

function lastPoint(points: Coordinates): Point {
  return { x: points[points.length - 2]!, y: points[points.length - 1]! };
}

export function drawLines(dc: DeviceContext, points: Coordinates): void {
  if (draws(dc)) drawFigures(dc, points, [points.length / 2], false);
}

export function drawPolygon(dc: DeviceContext, points: Coordinates): void {
  drawFigures(dc, points, [points.length / 2], true);
}

/** All figures are one shape: where they overlap, the fill rule decides. */
export function drawFigures(
  dc: DeviceContext,
  points: Coordinates,
  counts: readonly number[],
  areAreas: boolean,
): void {
  const outline = beginOutline(dc, points.length / 2 + counts.length);
  let from = 0;
  for (const count of counts) {
    const to = Math.min(from + count * 2, points.length);
    if (count >= 2 && to > from) {
      addMove(dc, outline, { x: points[from]!, y: points[from + 1]! });
      addLines(dc, outline, points, from + 2, to);
      if (areAreas) outline.closePath();
    }
    from = to;
  }
  finish(dc, areAreas);
}

export function drawCurves(dc: DeviceContext, points: Coordinates): void {
  if (points.length < 8 || !draws(dc)) return;
  const outline = beginOutline(dc, points.length / 2);
  addMove(dc, outline, { x: points[0]!, y: points[1]! });
  addCurves(dc, outline, points, 2);
  finish(dc, false);
}

export function drawCurvesTo(dc: DeviceContext, points: Coordinates): void {
  if (points.length === 0) return;
  if (points.length >= 6 && draws(dc)) {
    addCurves(dc, continueOutline(dc, points.length / 2), points);
    finish(dc, false);
  }
  dc.now.position = lastPoint(points);
}

const closesFigure = 1;
const startsFigure = 6;
const continuesCurve = 4;

/** `kinds` say for each point what leads to it. */
export function drawMixedFigures(
  dc: DeviceContext,
  points: Coordinates,
  kinds: ArrayLike<number>,
): void {
  if (kinds.length === 0) return;
  const outline = continueOutline(dc, kinds.length);
  for (let index = 0; index < kinds.length; index++) {
    const kind = kinds[index]! & ~closesFigure;
    const from = index * 2;
    if (kind === startsFigure) {
      addMove(dc, outline, { x: points[from]!, y: points[from + 1]! });
    } else if (kind === continuesCurve) {
      addCurves(dc, outline, points, from, from + 6);
      index += 2;
    } else {
      addLines(dc, outline, points, from, from + 2);
    }
    if (kinds[index]! & closesFigure) outline.closePath();
  }
  dc.now.position = lastPoint(points);
  finish(dc, false);
}

export function drawRectangle(dc: DeviceContext, { left, top, right, bottom }: Box): void {
  drawPolygon(dc, [left, top, right, top, right, bottom, left, bottom]);
}

interface Arc {
  readonly cx: number;
  readonly cy: number;
  readonly rx: number;
  readonly ry: number;
  /** Radians; a positive sweep runs from the x axis to the y axis. */
  readonly start: number;
  readonly sweep: number;
}

/** The first point, then three for each curve. */
function arcPoints({ cx, cy, rx, ry, start, sweep }: Arc): number[] {
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / quarter - 1e-9));
  const step = sweep / count;
  const reach = (4 / 3) * Math.tan(step / 4);
  const points: number[] = [];
  const add = (angle: number, along: number) => {
    points.push(cx + rx * (Math.cos(angle) - along * Math.sin(angle)));
    points.push(cy + ry * (Math.sin(angle) + along * Math.cos(angle)));
  };
  add(start, 0);
  for (let index = 0; index < count; index++) {
    const from = start + index * step;
    add(from, reach);
    add(from + step, -reach);
    add(from + step, 0);
  }
  return points;
}

function ellipseIn({ left, top, right, bottom }: Box) {
  return {
    cx: (left + right) / 2,
    cy: (top + bottom) / 2,
    rx: Math.abs(right - left) / 2,
    ry: Math.abs(bottom - top) / 2,
  };
}

function addArc(dc: DeviceContext, outline: Outline, points: readonly number[]): void {
  addLines(dc, outline, points, 0, 2);
  addCurves(dc, outline, points, 2);
}

export function drawEllipse(dc: DeviceContext, box: Box): void {
  const points = arcPoints({ ...ellipseIn(box), start: 0, sweep: fullTurn });
  const outline = beginOutline(dc, points.length / 2);
  addMove(dc, outline, { x: points[0]!, y: points[1]! });
  addCurves(dc, outline, points, 2);
  outline.closePath();
  finish(dc, true);
}

export function drawRoundRectangle(
  dc: DeviceContext,
  box: Box,
  cornerWidth: number,
  cornerHeight: number,
): void {
  const { cx, cy, rx: halfWidth, ry: halfHeight } = ellipseIn(box);
  const rx = Math.min(Math.abs(cornerWidth) / 2, halfWidth);
  const ry = Math.min(Math.abs(cornerHeight) / 2, halfHeight);
  const [across, down] = [halfWidth - rx, halfHeight - ry];
  const outline = beginOutline(dc, 20);
  addMove(dc, outline, { x: cx + halfWidth, y: cy + down });
  [
    [1, 1],
    [-1, 1],
    [-1, -1],
    [1, -1],
  ].forEach(([x = 0, y = 0], index) => {
    const corner = { cx: cx + x * across, cy: cy + y * down, rx, ry };
    addArc(dc, outline, arcPoints({ ...corner, start: index * quarter, sweep: quarter }));
  });
  outline.closePath();
  finish(dc, true);
}

export type ArcForm = "line" | "line to" | "pie" | "chord";

/** A part of the ellipse in a box, between two rays from its centre. */
export function drawArc(dc: DeviceContext, box: Box, from: Point, to: Point, form: ArcForm): void {
  const ellipse = ellipseIn(box);
  const { cx, cy, rx, ry } = ellipse;
  if (rx === 0 || ry === 0) return;
  const angleOf = ({ x, y }: Point) => Math.atan2((y - cy) / ry, (x - cx) / rx);
  const start = angleOf(from);
  let sweep = angleOf(to) - start;
  // The direction is that on the screen, whatever way the axes run.
  if ((dc.now.arcDirection === clockwise) !== isReflected(dc)) {
    if (sweep <= 0) sweep += fullTurn;
  } else if (sweep >= 0) {
    sweep -= fullTurn;
  }
  const points = arcPoints({ ...ellipse, start, sweep });
  const commands = points.length / 2 + 2;
  if (form === "line to") {
    addArc(dc, continueOutline(dc, commands), points);
    dc.now.position = lastPoint(points);
    finish(dc, false);
    return;
  }
  const outline = beginOutline(dc, commands);
  addMove(dc, outline, form === "pie" ? { x: cx, y: cy } : { x: points[0]!, y: points[1]! });
  addArc(dc, outline, points);
  if (form !== "line") outline.closePath();
  finish(dc, form !== "line");
}

/** A line from the current position to a part of a circle, then that part; in degrees. */
export function drawAngleArc(
  dc: DeviceContext,
  { x, y }: Point,
  radius: number,
  startDegrees: number,
  sweepDegrees: number,
): void {
  if (!Number.isFinite(startDegrees) || !Number.isFinite(sweepDegrees)) return;
  // The record's angles run the other way.
  const start = (-startDegrees * Math.PI) / 180;
  const sweep = (-Math.min(Math.max(sweepDegrees, -360), 360) * Math.PI) / 180;
  const points = arcPoints({ cx: x, cy: y, rx: radius, ry: radius, start, sweep });
  addArc(dc, continueOutline(dc, points.length / 2), points);
  dc.now.position = lastPoint(points);
  finish(dc, false);
}

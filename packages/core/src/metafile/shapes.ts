// Lines, curves and areas. Coordinates are logical units, x and y in turn.

import type { Affine, Point } from "../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import { radians } from "../radians.ts";
import type { Box, CollectedPath, DeviceContext } from "./device-context.ts";
import { figureTarget, finishSteps } from "./gradient-steps.ts";
import { isReflected } from "./mapping.ts";
import { COPY_PEN } from "./mix.ts";
import { type Coordinates, Outline } from "./outline.ts";
import { fillOutline, strokeOutline } from "./painting.ts";

/** A record of many polygons at both of its limits just fits. */
const MOST_PATH_COMMANDS = 2_162_688;
const CLOCKWISE = 2;
const quarter = Math.PI / 2;
const fullTurn = 2 * Math.PI;

/** Paints what is built, or adds it to the path that is being collected. */
function draw(
  dc: DeviceContext,
  form: "line" | "area",
  pointCount: number,
  build: (outline: Outline, toCanvas: Affine) => void,
  own?: Outline,
): void {
  const { path, pen, toCanvas } = dc.now;
  if (path?.isOpen) {
    admit(dc, path, pointCount);
    build(path.outline, toCanvas);
    return;
  }
  if (form === "line" && pen?.color === undefined) return;
  const target = form === "area" ? figureTarget(dc) : dc;
  const outline = own ?? new Outline(target.ctx);
  target.ctx.beginPath();
  build(outline, toCanvas);
  if (form === "area")
    fillOutline(target, outline, undefined, target === dc ? undefined : COPY_PEN);
  strokeOutline(target, outline);
  finishSteps(dc);
}

function admit({ savedPathCommands }: DeviceContext, path: CollectedPath, count: number): void {
  path.commands += count;
  const kept = path.commands + savedPathCommands;
  if (kept > MOST_PATH_COMMANDS) {
    throw new OoxmlDecodedImageLimitError("metafile-path-commands", MOST_PATH_COMMANDS, kept);
  }
}

/** Figures go on where the last one ended, also into a path that is new. */
function continueFigure({ now }: DeviceContext, outline: Outline): void {
  if (outline.isEmpty) outline.move(now.toCanvas, now.position.x, now.position.y);
}

export function moveTo(dc: DeviceContext, x: number, y: number): void {
  dc.now.position = { x, y };
  if (dc.now.path?.isOpen) draw(dc, "line", 1, (outline, toCanvas) => outline.move(toCanvas, x, y));
}

export function lineTo(dc: DeviceContext, x: number, y: number): void {
  drawLinesTo(dc, [x, y]);
}

export function drawLinesTo(dc: DeviceContext, points: Coordinates): void {
  if (points.length === 0) return;
  draw(dc, "line", points.length / 2, (outline, toCanvas) => {
    continueFigure(dc, outline);
    outline.lines(toCanvas, points);
  });
  dc.now.position = lastPoint(points);
}

function lastPoint(points: Coordinates): Point {
  return { x: points[points.length - 2]!, y: points[points.length - 1]! };
}

export function drawLines(dc: DeviceContext, points: Coordinates): void {
  drawFigures(dc, "line", points, [points.length / 2]);
}

export function drawPolygon(dc: DeviceContext, points: Coordinates): void {
  drawFigures(dc, "area", points, [points.length / 2]);
}

/** All figures are one shape: where they overlap, the fill rule decides. */
export function drawFigures(
  dc: DeviceContext,
  form: "line" | "area",
  points: Coordinates,
  counts: ArrayLike<number>,
): void {
  // The canvas looks at all that is in the path when it closes a figure. So each is closed
  // apart.
  const isApart = form === "area" && counts.length > 1;
  const build = (outline: Outline, toCanvas: Affine) => {
    let from = 0;
    for (let index = 0; index < counts.length; index++) {
      const count = counts[index]!;
      const to = Math.min(from + count * 2, points.length);
      if (count >= 2 && to > from) {
        const figure = isApart ? new Outline(new Path2D()) : outline;
        figure.move(toCanvas, points[from]!, points[from + 1]!);
        figure.lines(toCanvas, points, from + 2, to);
        if (form === "area") figure.close();
        if (isApart) outline.add(figure as Outline<Path2D>);
      }
      from = to;
    }
  };
  draw(dc, form, points.length / 2, build, isApart ? new Outline(new Path2D()) : undefined);
}

export function drawCurves(dc: DeviceContext, points: Coordinates): void {
  if (points.length < 8) return;
  draw(dc, "line", points.length / 2, (outline, toCanvas) => {
    outline.move(toCanvas, points[0]!, points[1]!);
    outline.curves(toCanvas, points, 2);
  });
}

export function drawCurvesTo(dc: DeviceContext, points: Coordinates): void {
  if (points.length === 0) return;
  draw(dc, "line", points.length / 2, (outline, toCanvas) => {
    continueFigure(dc, outline);
    outline.curves(toCanvas, points);
  });
  dc.now.position = lastPoint(points);
}

const CLOSES_FIGURE = 1;
const STARTS_FIGURE = 6;
const CONTINUES_CURVE = 4;

/** `kinds` say for each point what leads to it. */
export function drawMixedFigures(
  dc: DeviceContext,
  points: Coordinates,
  kinds: ArrayLike<number>,
): void {
  if (kinds.length === 0) return;
  draw(dc, "line", kinds.length, (outline, toCanvas) => {
    continueFigure(dc, outline);
    for (let index = 0; index < kinds.length; index++) {
      const from = index * 2;
      const kind = kinds[index]! & ~CLOSES_FIGURE;
      if (kind === STARTS_FIGURE) {
        outline.move(toCanvas, points[from]!, points[from + 1]!);
      } else if (kind === CONTINUES_CURVE) {
        outline.curves(toCanvas, points, from, Math.min(from + 6, points.length));
        index += 2;
      } else {
        outline.lines(toCanvas, points, from, from + 2);
      }
      if (kinds[index]! & CLOSES_FIGURE) outline.close();
    }
  });
  dc.now.position = lastPoint(points);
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
export function arcPoints({ cx, cy, rx, ry, start, sweep }: Arc): number[] {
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

/** The arc comes after a line to its start. */
function addArc(outline: Outline, toCanvas: Affine, points: readonly number[]): void {
  outline.lines(toCanvas, points, 0, 2);
  outline.curves(toCanvas, points, 2);
}

function ellipseIn({ left, top, right, bottom }: Box) {
  return {
    cx: (left + right) / 2,
    cy: (top + bottom) / 2,
    rx: Math.abs(right - left) / 2,
    ry: Math.abs(bottom - top) / 2,
  };
}

export function drawEllipse(dc: DeviceContext, box: Box): void {
  const points = arcPoints({ ...ellipseIn(box), start: 0, sweep: fullTurn });
  draw(dc, "area", points.length / 2, (outline, toCanvas) => {
    outline.move(toCanvas, points[0]!, points[1]!);
    outline.curves(toCanvas, points, 2);
    outline.close();
  });
}

/**
 * Corners begin with the lower right one, and go on clockwise where the axes run right and
 * down.
 */
const cornerDirections = [
  { x: 1, y: 1 },
  { x: -1, y: 1 },
  { x: -1, y: -1 },
  { x: 1, y: -1 },
];

export function drawRoundRectangle(
  dc: DeviceContext,
  box: Box,
  cornerWidth: number,
  cornerHeight: number,
): void {
  const { cx, cy, rx: halfWidth, ry: halfHeight } = ellipseIn(box);
  const rx = Math.min(Math.abs(cornerWidth) / 2, halfWidth);
  const ry = Math.min(Math.abs(cornerHeight) / 2, halfHeight);
  draw(dc, "area", 20, (outline, toCanvas) => {
    outline.move(toCanvas, cx + halfWidth, cy + halfHeight - ry);
    cornerDirections.forEach(({ x, y }, index) => {
      const corner = { cx: cx + x * (halfWidth - rx), cy: cy + y * (halfHeight - ry), rx, ry };
      const arc = { ...corner, start: index * quarter, sweep: quarter };
      addArc(outline, toCanvas, arcPoints(arc));
    });
    outline.close();
  });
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
  if ((dc.now.arcDirection === CLOCKWISE) !== isReflected(dc)) {
    if (sweep <= 0) sweep += fullTurn;
  } else if (sweep >= 0) {
    sweep -= fullTurn;
  }
  const points = arcPoints({ ...ellipse, start, sweep });
  const isArea = form === "pie" || form === "chord";
  draw(dc, isArea ? "area" : "line", points.length / 2 + 2, (outline, toCanvas) => {
    if (form === "line to") continueFigure(dc, outline);
    else if (form === "pie") outline.move(toCanvas, cx, cy);
    else outline.move(toCanvas, points[0]!, points[1]!);
    addArc(outline, toCanvas, points);
    if (isArea) outline.close();
  });
  if (form === "line to") dc.now.position = lastPoint(points);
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
  const start = radians(-startDegrees);
  const sweep = radians(-Math.min(Math.max(sweepDegrees, -360), 360));
  const points = arcPoints({ cx: x, cy: y, rx: radius, ry: radius, start, sweep });
  draw(dc, "line", points.length / 2, (outline, toCanvas) => {
    continueFigure(dc, outline);
    addArc(outline, toCanvas, points);
  });
  dc.now.position = lastPoint(points);
}

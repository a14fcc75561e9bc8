// Arithmetic of elliptical arcs and rounded corners, by the 2D context's own rules,
// so that what is measured is what gets painted. Angles are radians.

import type { Point } from "../canvas/affine.ts";

const fullTurn = 2 * Math.PI;

export interface Ellipse {
  readonly x: number;
  readonly y: number;
  readonly radiusX: number;
  readonly radiusY: number;
  readonly rotation: number;
}

export function ellipsePoint(ellipse: Ellipse, angle: number): Point {
  const along = ellipse.radiusX * Math.cos(angle);
  const across = ellipse.radiusY * Math.sin(angle);
  const [cos, sin] = [Math.cos(ellipse.rotation), Math.sin(ellipse.rotation)];
  return { x: ellipse.x + along * cos - across * sin, y: ellipse.y + along * sin + across * cos };
}

/** Negative when the arc runs anticlockwise; a full turn at most. */
export function arcSweep(start: number, end: number, anticlockwise: boolean): number {
  const span = anticlockwise ? start - end : end - start;
  const sweep = span >= fullTurn ? fullTurn : span - fullTurn * Math.floor(span / fullTurn);
  return anticlockwise ? -sweep : sweep;
}

/** The parameter at which an ellipse's point is seen under `angle` from its centre. */
export function visualToEllipseAngle(angle: number, radiusX: number, radiusY: number): number {
  return Math.atan2(radiusX * Math.sin(angle), radiusY * Math.cos(angle));
}

/** How far the parameter runs while the visual angle sweeps; whole turns count as they are. */
export function visualToEllipseSweep(
  start: number,
  sweep: number,
  radiusX: number,
  radiusY: number,
): number {
  const turns = Math.trunc(sweep / fullTurn);
  const rest = sweep - turns * fullTurn;
  let part =
    visualToEllipseAngle(start + rest, radiusX, radiusY) -
    visualToEllipseAngle(start, radiusX, radiusY);
  if (rest > 0 && part < 0) part += fullTurn;
  if (rest < 0 && part > 0) part -= fullTurn;
  return part + turns * fullTurn;
}

export type CornerRadius = number | { readonly x?: number; readonly y?: number };

/** Clockwise from the top left; all shrink together until neighbours fit their side. */
export type Corners = readonly [Point, Point, Point, Point];

export function cornerRadii(
  width: number,
  height: number,
  radii: CornerRadius | readonly CornerRadius[] | undefined,
): Corners {
  const given: readonly CornerRadius[] = isList(radii) ? radii : [radii ?? 0];
  const [first = { x: 0, y: 0 }, second = first, third = first, fourth = second] =
    given.map(radiusPair);
  const [w, h] = [Math.abs(width), Math.abs(height)];
  const fit = Math.min(
    1,
    ...[
      [w, first.x + second.x],
      [h, second.y + third.y],
      [w, third.x + fourth.x],
      [h, fourth.y + first.y],
    ].map(([side = 0, wanted = 0]) => (wanted > 0 ? side / wanted : 1)),
  );
  const shrink = ({ x, y }: Point) => ({ x: x * fit, y: y * fit });
  return [shrink(first), shrink(second), shrink(third), shrink(fourth)];
}

function isList(
  radii: CornerRadius | readonly CornerRadius[] | undefined,
): radii is readonly CornerRadius[] {
  return Array.isArray(radii);
}

function radiusPair(radius: CornerRadius): Point {
  const { x = 0, y = 0 } = typeof radius === "number" ? { x: radius, y: radius } : radius;
  return { x: usableRadius(x), y: usableRadius(y) };
}

function usableRadius(radius: number): number {
  return Number.isFinite(radius) && radius > 0 ? radius : 0;
}

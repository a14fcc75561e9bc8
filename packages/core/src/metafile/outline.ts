// Where geometry goes: onto the canvas, to be painted at once, or into the path that is
// being collected between two records. Coordinates are logical units, x and y in turn.

import type { Point } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import type { DeviceContext } from "./device-context.ts";

export type Outline = Path2D | Context2d;
export type Coordinates = ArrayLike<number>;

/** A record of many polygons at both of its limits just fits. */
export const mostPathCommands = 2_162_688;

/** `commands` is what will be added to it. */
export function beginOutline(dc: DeviceContext, commands: number): Outline {
  const { path } = dc.now;
  if (!path?.isOpen) {
    dc.ctx.beginPath();
    return dc.ctx;
  }
  path.commands += commands;
  const kept = path.commands + dc.savedPathCommands;
  if (kept > mostPathCommands) {
    throw new OoxmlDecodedImageLimitError("metafile-path-commands", mostPathCommands, kept);
  }
  return path.outline;
}

/** Figures go on where the last one ended, also into a path that is new. */
export function continueOutline(dc: DeviceContext, commands: number): Outline {
  const isBeginning = !dc.now.path?.isOpen || dc.now.path.commands === 0;
  const outline = beginOutline(dc, commands);
  if (isBeginning) addMove(dc, outline, dc.now.position);
  return outline;
}

export function addMove({ now }: DeviceContext, outline: Outline, { x, y }: Point): void {
  const { a, b, c, d, e, f } = now.toCanvas;
  outline.moveTo(a * x + c * y + e, b * x + d * y + f);
}

/** Lines to each point. */
export function addLines(
  { now }: DeviceContext,
  outline: Outline,
  points: Coordinates,
  from = 0,
  to = points.length,
): void {
  const { a, b, c, d, e, f } = now.toCanvas;
  for (let at = from; at < to; at += 2) {
    const [x, y] = [points[at]!, points[at + 1]!];
    outline.lineTo(a * x + c * y + e, b * x + d * y + f);
  }
}

/** Three points for each curve. */
export function addCurves(
  { now }: DeviceContext,
  outline: Outline,
  points: Coordinates,
  from = 0,
  to = points.length,
): void {
  const { a, b, c, d, e, f } = now.toCanvas;
  const x = (at: number) => a * points[at]! + c * points[at + 1]! + e;
  const y = (at: number) => b * points[at]! + d * points[at + 1]! + f;
  for (let at = from; at + 5 < to; at += 6) {
    outline.bezierCurveTo(x(at), y(at), x(at + 2), y(at + 2), x(at + 4), y(at + 4));
  }
}

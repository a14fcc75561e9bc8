// Every fill becomes what a 2D context takes as its style: a colour, a gradient or a
// pattern. Gradients are laid over the filled rectangle in the context's user space;
// those that keep upright are turned back by as much as the shape is turned.

import {
  type Affine,
  determinant,
  multiply,
  rotationAbout,
  scaling,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import { patternTransformOf } from "../canvas/pattern-frame.ts";
import { createSurface, type Surface } from "../canvas/surfaces.ts";
import { radians } from "../radians.ts";
import { brushSurfaceUnavailable, surfacePattern } from "./brush-surface.ts";
import type { OutlineRoutine } from "./captured-outline.ts";
import { colorToCss } from "./colours.ts";
import type { Fill, GradientFill, GradientStop, Rect } from "./drawing-records.ts";
import { rectStrokeBox } from "./enclosure-box.ts";
import { isRectOrShapeRadialGradient, rasterisePathGradient } from "./path-gradient.ts";
import { patternBrush } from "./pattern-brush.ts";
import { centreOf, insetRect, turnedBounds } from "./rect-bounds.ts";

export type Brush = string | CanvasGradient | CanvasPattern;

/** Where the user unit is a CSS pixel. */
const PIXELS_PER_POINT = 4 / 3;
const LARGEST_TILE = 512;
const SMALLEST_LENGTH = 1e-9;

/** Where a fill lies. */
export interface FillPlace {
  readonly rect: Rect;
  /** The turn of the shape, in degrees. */
  readonly rotation?: number | undefined;
  /** The context's user units to a point, in which patterns are measured. */
  readonly patternScale?: number | undefined;
  /** Some gradients follow the outline, and need to know how far they are seen. */
  readonly drawOutline?: OutlineRoutine | undefined;
  readonly enclosure?: Rect | undefined;
}

export function fillBrush(
  fill: Fill | null | undefined,
  context: Context2d,
  place: FillPlace,
): Brush | undefined {
  switch (fill?.fillType) {
    case "solid":
      return colorToCss(fill.color);
    case "pattern":
      return patternBrush(
        fill,
        context,
        place.patternScale ?? PIXELS_PER_POINT,
        patternTransformOf(context),
      );
    case "gradient": {
      const { rect, rotation = 0 } = place;
      const [first, second] = fill.stops;
      if (!first) return undefined;
      if (!second) return colorToCss(first.color);
      const turn = isMirrored(context) ? -rotation : rotation;
      return (
        tiledGradient(fill, context, rect, turn) ??
        untiledGradient(fill, context, { ...place, rotation: turn })
      );
    }
    default:
      return undefined;
  }
}

function isMirrored(context: Context2d): boolean {
  const transform = currentTransform(context);
  return transform !== undefined && determinant(transform) < 0;
}

/** Degrees by which a fill that keeps upright is turned back. */
function counterRotation({ rotWithShape }: GradientFill, rotation: number): number {
  return rotWithShape === false ? rotation : 0;
}

function turnBack(frame: Rect, degrees: number): Affine {
  return rotationAbout(centreOf(frame), radians(-degrees));
}

function addStops(gradient: CanvasGradient, stops: readonly GradientStop[]): CanvasGradient {
  for (const { position, color } of stops) {
    gradient.addColorStop(Math.min(1, Math.max(0, position)), colorToCss(color));
  }
  return gradient;
}

function untiledGradient(
  fill: GradientFill,
  context: Context2d,
  { rect: frame, rotation = 0, drawOutline, enclosure }: FillPlace,
): Brush | undefined {
  // One that keeps upright runs over all that the turned shape takes up.
  const covered = turnedBounds(frame, counterRotation(fill, rotation));
  const rect = insetRect(covered, fill.tileRect);
  if (fill.gradType !== "radial") return linearGradient(fill, context, rect, frame, rotation);
  const raster = isRectOrShapeRadialGradient(fill)
    ? rasterisePathGradient(
        fill,
        context,
        rect,
        frame,
        drawOutline,
        enclosure ?? rectStrokeBox(context, frame),
        counterRotation(fill, rotation),
      )
    : undefined;
  return raster ?? radialGradient(fill, context, rect, rotation, frame);
}

/** Runs from corner to opposite corner, so that both end colours are seen. */
function linearGradient(
  fill: GradientFill,
  context: Context2d,
  rect: Rect,
  frame: Rect,
  rotation: number,
): CanvasGradient {
  // A level or upright line has no height or width, but its stroke has colours to show.
  const [w, h] = [rect.w || 1, rect.h || 1];
  const angle = radians(fill.angle);
  let direction = { x: Math.cos(angle), y: Math.sin(angle) };
  if (fill.scaled === true) {
    direction = { x: w > 0 ? direction.x / w : 0, y: h > 0 ? direction.y / h : 0 };
    const length = Math.hypot(direction.x, direction.y);
    if (length > 0) direction = { x: direction.x / length, y: direction.y / length };
  }
  const half = (Math.abs(direction.x) * w + Math.abs(direction.y) * h) / 2;
  const centre = centreOf(rect);
  const upright = turnBack(frame, counterRotation(fill, rotation));
  const end = (along: number) =>
    transformPoint(upright, {
      x: centre.x + along * direction.x,
      y: centre.y + along * direction.y,
    });
  const [from, to] = [end(-half), end(half)];
  return addStops(context.createLinearGradient(from.x, from.y, to.x, to.y), fill.stops);
}

/** A path gradient as a circle: "rect" reaches the farthest side, the others the farthest corner. */
function radialGradient(
  fill: GradientFill,
  context: Context2d,
  rect: Rect,
  rotation: number,
  frame: Rect = rect,
): CanvasGradient {
  const focus = centreOf(insetRect(rect, fill.fillToRect));
  const reachX = Math.max(Math.abs(focus.x - rect.x), Math.abs(rect.x + rect.w - focus.x));
  const reachY = Math.max(Math.abs(focus.y - rect.y), Math.abs(rect.y + rect.h - focus.y));
  const radius = fill.path === "rect" ? Math.max(reachX, reachY) : Math.hypot(reachX, reachY);
  const { x, y } = transformPoint(turnBack(frame, counterRotation(fill, rotation)), focus);
  const gradient = context.createRadialGradient(x, y, 0, x, y, Math.max(radius, SMALLEST_LENGTH));
  return addStops(gradient, fill.stops);
}

function isTiled({ tileRect: { l = 0, t = 0, r = 0, b = 0 } = {} }: GradientFill): boolean {
  return l !== 0 || t !== 0 || r !== 0 || b !== 0;
}

/** Nothing for gradients without tiles, and for those whose tile cannot be drawn. */
function tiledGradient(
  fill: GradientFill,
  context: Context2d,
  frame: Rect,
  rotation: number,
): CanvasPattern | undefined {
  if (!isTiled(fill)) return undefined;
  const tile = insetRect(frame, fill.tileRect);
  const [width, height] = [Math.abs(tile.w), Math.abs(tile.h)];
  const drawable = [width, height].every(
    (length) => Number.isFinite(length) && length >= SMALLEST_LENGTH,
  );
  if (!drawable) return undefined;

  const resolution = Math.min(1, LARGEST_TILE / width, LARGEST_TILE / height);
  const surface = createSurface(
    Math.max(1, Math.ceil(width * resolution)),
    Math.max(1, Math.ceil(height * resolution)),
  );
  if (!surface) return brushSurfaceUnavailable();
  const { canvas } = surface;
  const cell = { x: 0, y: 0, w: canvas.width, h: canvas.height };
  const inner: GradientFill = { ...fill, tileRect: undefined, flip: undefined, rotWithShape: true };
  const brush =
    fill.gradType === "radial"
      ? radialGradient(inner, surface.context, cell, rotation)
      : fillBrush(inner, surface.context, { rect: cell, rotation });
  if (!brush) return brushSurfaceUnavailable();
  surface.context.fillStyle = brush;
  surface.context.fillRect(0, 0, cell.w, cell.h);

  const mirrored = mirrorTile(surface, fill.flip);
  if (!mirrored) return brushSurfaceUnavailable();
  const placed = multiply(
    turnBack(frame, counterRotation(fill, rotation)),
    multiply(translation(tile.x, tile.y), scaling(tile.w / cell.w, tile.h / cell.h)),
  );
  return surfacePattern(context, mirrored, "repeat", placed) ?? brushSurfaceUnavailable();
}

/** The tile beside its mirror images, where it is to be mirrored. */
function mirrorTile(tile: Surface, flip: GradientFill["flip"]): Surface | undefined {
  if (!flip) return tile;
  const { width, height } = tile.canvas;
  const columns = flip.includes("x") ? 2 : 1;
  const rows = flip.includes("y") ? 2 : 1;
  const surface = createSurface(width * columns, height * rows);
  for (let row = 0; surface && row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const [flipX, flipY] = [column === 0 ? 1 : -1, row === 0 ? 1 : -1];
      // A mirrored cell is drawn back from its far edge.
      surface.context.setTransform(flipX, 0, 0, flipY, 2 * column * width, 2 * row * height);
      surface.context.drawImage(tile.canvas, 0, 0);
    }
  }
  return surface;
}

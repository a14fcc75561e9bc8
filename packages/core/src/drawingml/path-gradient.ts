// Gradients that run from a focus inside a shape out to its outline. A 2D context has
// none, so the shades are computed pixel by pixel on a bounded surface, which becomes
// a pattern. The pattern fits the transform that the context has at this moment:
// paint with it before the transform changes.

import {
  type Affine,
  invert,
  isFiniteAffine,
  multiply,
  type Point,
  rotationAbout,
  scaling,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import { createSurface, releaseSurface } from "../canvas/surfaces.ts";
import { radians } from "../radians.ts";
import { brushSurfaceUnavailable, surfacePattern } from "./brush-surface.ts";
import { captureDrawnOutline, type OutlineRoutine, type Polygon } from "./captured-outline.ts";
import { colorToCss, parseColor } from "./colours.ts";
import type { Fill, GradientFill, GradientStop, Rect } from "./drawing-records.ts";
import { type Edge, type Focus, ParameterField, SHADE_STEPS } from "./path-gradient-field.ts";
import { isStarShapedFrom, polygonEdges } from "./path-gradient-solver.ts";
import { boundsOf, centreOf } from "./rect-bounds.ts";

/** Pixels of a side without its margins; one is lost to rounding outwards. */
const LARGEST_INNER = 508;
const MARGIN = 2;
const SMALLEST_LENGTH = 1e-9;

/** Path gradients whose shades follow the outline, not a circle. */
export function isRectOrShapeRadialGradient(fill: Fill): fill is GradientFill {
  if (fill.fillType !== "gradient" || fill.gradType !== "radial") return false;
  const { l = 0, t = 0, r = 0, b = 0 } = fill.tileRect ?? {};
  return (
    (fill.path === "rect" || fill.path === "shape") && l === 0 && t === 0 && r === 0 && b === 0
  );
}

/** The pattern made last for each fill, and the place it was made for. */
const lastPatterns = new WeakMap<GradientFill, { place: string; pattern: CanvasPattern }>();

/** Nothing for gradients that are better drawn as a circle. */
export function rasterisePathGradient(
  fill: GradientFill,
  context: Context2d,
  gradientRect: Rect,
  fillRect: Rect,
  drawOutline: OutlineRoutine | undefined,
  enclosure: Rect | undefined,
  counterRotation: number,
): CanvasPattern | undefined {
  const focus = focusOf(fill);
  const userToDevice = currentTransform(context);
  const deviceToUser = userToDevice && invert(userToDevice);
  if (
    !focus ||
    !isUsableRect(gradientRect) ||
    !isUsableRect(fillRect) ||
    !deviceToUser ||
    !isFiniteAffine(userToDevice) ||
    fill.stops.length === 0
  ) {
    return undefined;
  }
  const centre = centreOf(fillRect);
  const turn = radians(counterRotation);
  // An upright gradient follows the outline as it is seen, turned.
  const toUpright = rotationAbout(centre, turn);
  const outline = outlineOf(drawOutline, context, fillRect).map((polygon) =>
    polygon.map(([x, y]) => {
      const seen = transformPoint(toUpright, { x, y });
      return [seen.x, seen.y] as const;
    }),
  );
  if (!isStarShapedFrom(outline, centre, fillRect)) return undefined;

  // A page that is painted again has its shapes in the same place.
  const { a, b, c, d, e, f } = userToDevice;
  const transform = [a, b, c, d, e, f];
  const place = JSON.stringify([
    transform,
    gradientRect,
    fillRect,
    enclosure,
    counterRotation,
    outline,
  ]);
  const last = lastPatterns.get(fill);
  if (last?.place === place) return last.pattern;

  const covered = [
    ...[...outline, cornersOf(gradientRect)]
      .flat()
      .map(([x, y]) => transformPoint(userToDevice, { x, y })),
    ...(enclosure ? cornersOf(enclosure).map(([x, y]) => ({ x, y })) : []),
  ];
  const turned = multiply(userToDevice, multiply(toUpright, deviceToUser));
  const raster = placeRaster(covered, counterRotation === 0 ? undefined : turned);
  const rasterToDevice = raster?.toDevice;
  const deviceToRaster = rasterToDevice && invert(rasterToDevice);
  if (!raster || !rasterToDevice || !deviceToRaster) return undefined;
  const unitToUser = multiply(
    translation(gradientRect.x, gradientRect.y),
    scaling(gradientRect.w, gradientRect.h),
  );
  const unitToRaster = multiply(deviceToRaster, multiply(userToDevice, unitToUser));
  const rasterToUnit = invert(unitToRaster);
  if (!rasterToUnit) return undefined;

  const surface = createSurface(raster.width, raster.height);
  const stops = fill.stops.toSorted((one, other) => one.position - other.position);
  const shades = surface && sampleStops(stops);
  if (!shades) return brushSurfaceUnavailable();

  const field = new ParameterField(raster.width, raster.height, unitToRaster, rasterToUnit, focus);
  const userToUnit = ([x, y]: readonly [number, number]): [number, number] => [
    (x - gradientRect.x) / gradientRect.w,
    (y - gradientRect.y) / gradientRect.h,
  ];
  const edges: Edge[] =
    fill.path === "rect"
      ? polygonEdges(cornersOf({ x: 0, y: 0, w: 1, h: 1 }))
      : outline.flatMap((polygon) => polygonEdges(polygon.map(userToUnit)));
  if (focus.size.x > 0 && focus.size.y > 0) field.fillFocus(edges);
  if (!field.fillBands(edges)) return undefined;

  const image = surface.context.createImageData(raster.width, raster.height);
  field.paint(image.data, shades);
  surface.context.putImageData(image, 0, 0);
  const placed = multiply(rotationAbout(centre, -turn), multiply(deviceToUser, rasterToDevice));
  const pattern = surfacePattern(context, surface, "no-repeat", placed);
  if (!pattern) return brushSurfaceUnavailable();
  lastPatterns.set(fill, { place, pattern });
  return pattern;
}

/** Nothing where the gradient has no focus to follow the outline from. */
function focusOf({ fillToRect }: GradientFill): Focus | undefined {
  const { l = 0, t = 0, r = 0, b = 0 } = fillToRect ?? { l: 0.5, t: 0.5, r: 0.5, b: 0.5 };
  const size = { x: 1 - l - r, y: 1 - t - b };
  const isLine = (size.x === 0) !== (size.y === 0);
  if (!(size.x >= 0 && size.y >= 0) || isLine) return undefined;
  return { origin: { x: l, y: t }, size };
}

function isUsableRect({ x, y, w, h }: Rect): boolean {
  return [x, y, w, h].every(Number.isFinite) && w > 0 && h > 0;
}

function cornersOf({ x, y, w, h }: Rect): Polygon {
  return [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ];
}

function outlineOf(
  drawOutline: OutlineRoutine | undefined,
  context: Context2d,
  rect: Rect,
): Polygon[] {
  const outline = drawOutline ? captureDrawnOutline(drawOutline, context, rect) : [];
  return outline.length > 0 ? outline : [cornersOf(rect)];
}

interface Raster {
  readonly width: number;
  readonly height: number;
  readonly toDevice: Affine;
}

/** `turned` tells where a pattern that is turned back later takes its pixels from. */
function placeRaster(points: readonly Point[], turned: Affine | undefined): Raster | undefined {
  let bounds = boundsOf(points);
  if (turned) {
    const corners = cornersOf(bounds).map(([x, y]) => ({ x, y }));
    bounds = boundsOf([...corners, ...corners.map((corner) => transformPoint(turned, corner))]);
  }
  const { x, y, w, h } = bounds;
  if (![x, y, w, h].every(Number.isFinite)) return undefined;
  const scale = Math.min(
    1,
    (LARGEST_INNER - 1) / Math.max(w, SMALLEST_LENGTH),
    (LARGEST_INNER - 1) / Math.max(h, SMALLEST_LENGTH),
  );
  const [left, top] = scale === 1 ? [Math.floor(x), Math.floor(y)] : [x, y];
  const pixels = (end: number, start: number) =>
    Math.max(1, Math.min(LARGEST_INNER, Math.ceil((end - start) * scale))) + 2 * MARGIN;
  return {
    width: pixels(x + w, left),
    height: pixels(y + h, top),
    toDevice: {
      a: 1 / scale,
      b: 0,
      c: 0,
      d: 1 / scale,
      e: left - MARGIN / scale,
      f: top - MARGIN / scale,
    },
  };
}

/** RGBA bytes of the gradient at even steps, the first and the last stop at its ends. */
function sampleStops(stops: readonly GradientStop[]): Uint8ClampedArray | undefined {
  const strip = createSurface(SHADE_STEPS, 1);
  if (!strip) return undefined;
  const gradient = strip.context.createLinearGradient(0, 0, SHADE_STEPS, 0);
  for (const { position, color } of stops) {
    gradient.addColorStop(Math.min(1, Math.max(0, position)), colorToCss(color));
  }
  strip.context.fillStyle = gradient;
  strip.context.fillRect(0, 0, SHADE_STEPS, 1);
  const { data } = strip.context.getImageData(0, 0, SHADE_STEPS, 1);
  releaseSurface(strip);
  const shades = new Uint8ClampedArray((SHADE_STEPS + 2) * 4);
  shades.set(data, 4);
  for (const [at, stop] of [
    [0, stops[0]],
    [SHADE_STEPS + 1, stops.at(-1)],
  ] as const) {
    if (!stop) continue;
    const { r, g, b, alpha } = parseColor(stop.color);
    shades.set([r, g, b, Math.round(alpha * 255)], at * 4);
  }
  return shades;
}

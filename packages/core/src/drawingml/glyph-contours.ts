// The contours of what was painted, traced between its pixels. Letters that are stretched or
// bent get their line along them: a pen that draws the letters themselves would be stretched
// and bent as they are.

import { contours } from "d3-contour";
import { identity, invert, type Point } from "../canvas/affine.ts";
import { type Context2d, currentTransform, pixelsToUnit } from "../canvas/context-2d.ts";
import { releaseSurface } from "../canvas/surfaces.ts";
import type { Rect } from "./drawing-records.ts";
import { boundsUnder, type LayerPainter } from "./effect-layer.ts";
import { paintFlatPicture } from "./flat-picture.ts";
import { strokePath } from "./long-strokes.ts";
import { grownRect, rectWithin } from "./rect-bounds.ts";
import { type RetainedOp, replayRetainedPath } from "./retained-path.ts";

/** Outer ones turn the other way than holes. */
export type Ring = readonly Point[];

export interface PixelDensities {
  /** From 0 to 255, row by row. */
  readonly values: Uint8ClampedArray;
  readonly width: number;
  readonly height: number;
}

/** Tracing takes as long as there are pixels. */
const LONGEST_SIDE = 2046;

/** Strokes around the letters with the context's own pen. `room` holds all that they cover. */
export function strokeGlyphContours(
  context: Context2d,
  room: Rect,
  fillGlyphs: LayerPainter,
): void {
  const toUnits = invert(currentTransform(context) ?? identity);
  if (!toUnits) return;
  const { width, height } = context.canvas;
  // Where letters are cut off they seem to end, which must not be seen.
  const canvas = grownRect(
    boundsUnder(toUnits, { x: 0, y: 0, w: width, h: height }),
    context.lineWidth,
  );
  const seen = rectWithin(room, canvas);
  if (!seen) return;
  const density = Math.min(pixelsToUnit(context), LONGEST_SIDE / Math.max(seen.w, seen.h));
  const { textAlign, textBaseline, textRendering } = context;
  const picture = paintFlatPicture(seen, density, (layer) => {
    Object.assign(layer, { textAlign, textBaseline, textRendering });
    fillGlyphs(layer);
  });
  if (!picture) return;
  const path = traceRings(densitiesOf(picture.context), picture.box).flatMap(pathAlong);
  releaseSurface(picture);
  context.beginPath();
  replayRetainedPath(context, path, 0, 0);
  strokePath(context, path, 0, 0);
}

function densitiesOf(context: OffscreenCanvasRenderingContext2D): PixelDensities {
  const { width, height } = context.canvas;
  const { data } = context.getImageData(0, 0, width, height);
  const values = new Uint8ClampedArray(width * height);
  for (let index = 0; index < values.length; index++) values[index] = data[4 * index + 3]!;
  return { values, width, height };
}

/** Around all that is denser than half. `box` is where the pixels lie. */
export function traceRings({ values, width, height }: PixelDensities, box: Rect): readonly Ring[] {
  const place = ([x = 0, y = 0]: readonly number[]): Point => ({
    x: box.x + (x * box.w) / width,
    y: box.y + (y * box.h) / height,
  });
  return (
    contours()
      .size([width, height])
      // It reads them only, whatever kind of list they are in.
      .contour(values as unknown as number[], 127.5)
      .coordinates.flat()
      .map((ring) => ring.slice(1).map(place))
  );
}

function pathAlong([first, ...others]: Ring): readonly RetainedOp[] {
  if (!first) return [];
  return [
    { op: "moveTo", args: [first.x, first.y] },
    ...others.map(({ x, y }): RetainedOp => ({ op: "lineTo", args: [x, y] })),
    { op: "closePath", args: [] },
  ];
}

// Surfaces on which the effects of a shape are worked out. They cover the part of the
// target that the shape can be seen on, and what its blurs reach from there. Lengths
// are device pixels of the target: a painter gets a context whose transform only
// moves, and adds whatever places its shape.

import {
  type Affine,
  identity,
  invert,
  multiply,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import { paintWithPatternFrame } from "../canvas/pattern-frame.ts";
import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import type { Rect } from "./drawing-records.ts";
import { boundsOf, cornersOf } from "./rect-bounds.ts";
import type { PathSink } from "./retained-path.ts";

export type LayerPainter = (context: Context2d) => void;

const LARGEST_SIDE = 32_767;
const LARGEST_AREA = 2 ** 24;

/** What a rectangle takes up once it is transformed. */
export function boundsUnder(transform: Affine, rect: Rect): Rect {
  return boundsOf(cornersOf(rect).map((corner) => transformPoint(transform, corner)));
}

/** Nothing for what lies beside the target. */
export function effectArea(
  bounds: Rect,
  reach: number,
  targetWidth: number,
  targetHeight: number,
): Rect | undefined {
  const x = Math.floor(Math.max(0, bounds.x) - reach) - 1;
  const y = Math.floor(Math.max(0, bounds.y) - reach) - 1;
  const right = Math.ceil(Math.min(targetWidth, bounds.x + bounds.w) + reach) + 1;
  const bottom = Math.ceil(Math.min(targetHeight, bounds.y + bounds.h) + reach) + 1;
  return right > x && bottom > y ? { x, y, w: right - x, h: bottom - y } : undefined;
}

/** The caller releases it. */
export function paintLayer(
  target: Context2d,
  area: Rect,
  paint: LayerPainter,
): Surface | undefined {
  const layer = createSurface(area.w, area.h);
  if (!layer) return undefined;
  const { context } = layer;
  const targetToDevice = currentTransform(target) ?? identity;
  const toLayer = translation(-area.x, -area.y);
  const deviceToTarget = invert(targetToDevice) ?? identity;
  context.save();
  context.translate(-area.x, -area.y);
  paintWithPatternFrame(target, context, multiply(toLayer, deviceToTarget), () => paint(context));
  context.restore();
  return layer;
}

export interface PlacedLayer extends Surface {
  /** Where it lies on the device. */
  readonly area: Rect;
}

/**
 * Some drawings have to be cut, coloured or faded as a whole. They are painted under the
 * transform of the context, pixel on pixel. `box` is in the context's own units, and the
 * caller releases the surface. What cannot be seen or is too large has no surface.
 */
export function paintPlacedLayer(
  context: Context2d,
  box: Rect,
  paint: LayerPainter,
): PlacedLayer | undefined {
  const transform = currentTransform(context) ?? identity;
  const { width, height } = context.canvas;
  const area = effectArea(boundsUnder(transform, box), 0, width, height);
  if (!area || Math.max(area.w, area.h) > LARGEST_SIDE || area.w * area.h > LARGEST_AREA) {
    return undefined;
  }
  context.save();
  context.resetTransform();
  try {
    const surface = paintLayer(context, area, (layer) => {
      const { a, b, c, d, e, f } = transform;
      layer.transform(a, b, c, d, e, f);
      paint(layer);
    });
    return surface && { ...surface, area };
  } finally {
    context.restore();
  }
}

/** Puts the layer where it was painted for, and releases it. */
export function drawPlacedLayer(context: Context2d, layer: PlacedLayer): void {
  context.save();
  context.resetTransform();
  context.drawImage(layer.canvas, layer.area.x, layer.area.y);
  context.restore();
  releaseSurface(layer);
}

/** What takes several steps lands on the context in one. False for what is unseen or too large. */
export function paintAsOne(context: Context2d, box: Rect, paint: LayerPainter): boolean {
  const layer = paintPlacedLayer(context, box, paint);
  if (layer) drawPlacedLayer(context, layer);
  return layer !== undefined;
}

/** Shows what is painted only where the mask covers it. The mask is drawn in one step. */
export function paintMasked(
  context: Context2d,
  box: Rect,
  drawMask: LayerPainter,
  paint: LayerPainter,
): boolean {
  return paintAsOne(context, box, (layer) => {
    layer.save();
    paint(layer);
    layer.restore();
    layer.globalCompositeOperation = "destination-in";
    drawMask(layer);
  });
}

/**
 * Keeps to the box, too. A clip alone would leave jagged edges on every canvas that is not
 * part of a page, which are all that effects are worked out on.
 */
export function paintInside(
  context: Context2d,
  box: Rect,
  addOutline: (sink: PathSink) => void,
  paint: LayerPainter,
  fillRule: CanvasFillRule,
): void {
  const drawMask = (layer: Context2d) => {
    layer.beginPath();
    addOutline(layer);
    layer.fill(fillRule);
  };
  if (paintMasked(context, box, drawMask, paint)) return;
  context.save();
  context.beginPath();
  addOutline(context);
  context.clip(fillRule);
  paint(context);
  context.restore();
}

/** A shape that lets light through casts a whole shadow like this. */
export function makeOpaque({ canvas, context }: Surface): void {
  // Laid over itself, what is there grows denser each time.
  for (let doubling = 0; doubling < 5; doubling++) context.drawImage(canvas, 0, 0);
}

/** A blur reaches as far as its radius. */
export function blurFilter(radius: number): string {
  return radius > 0 ? `blur(${radius / 3}px)` : "none";
}

/**
 * Makes the layer cover half the radius around it as well. Drawn under `fadeFilter` it
 * then covers what it did before, and fades out over the whole radius.
 */
export function growLayer(layer: Surface, radius: number): void {
  const { canvas, context } = layer;
  context.globalCompositeOperation = "copy";
  context.filter = blurFilter(radius * 0.75);
  context.drawImage(canvas, 0, 0);
  context.filter = "none";
  context.globalCompositeOperation = "source-over";
  makeOpaque(layer);
}

export function fadeFilter(radius: number): string {
  return blurFilter(radius * 0.6);
}

// Effects that change a shape itself: a shadow on its inside, edges that fade, a fill over
// all of it, and a blur.
// Where the platform refuses a surface, the shape stays as it is.

import type { Context2d } from "../canvas/context-2d.ts";
import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import { radians } from "../radians.ts";
import { colorToCss } from "./colours.ts";
import type { Rect } from "./drawing-records.ts";
import {
  blurFilter,
  effectArea,
  fadeFilter,
  growLayer,
  type LayerPainter,
  makeOpaque,
  paintLayer,
} from "./effect-layer.ts";
import type { BlendMode, Shadow, SoftEdge } from "./effect-records.ts";

/** Painted over the shape. `scale` is the target's pixels to an EMU. */
export function drawInnerShadow(
  target: Context2d,
  paintSilhouette: LayerPainter,
  bounds: Rect,
  { blur, dist, dir, color, alpha }: Pick<Shadow, "blur" | "dist" | "dir" | "color" | "alpha">,
  scale: number,
  targetWidth: number,
  targetHeight: number,
): void {
  const [radius, distance] = [blur * scale, dist * scale];
  const area = effectArea(bounds, radius + distance, targetWidth, targetHeight);
  const shade = area && paintLayer(target, area, paintSilhouette);
  const silhouette = shade && createSurface(area.w, area.h);
  if (silhouette) {
    silhouette.context.drawImage(shade.canvas, 0, 0);
    makeOpaque(silhouette);
    const { canvas, context } = shade;
    context.globalCompositeOperation = "source-in";
    context.fillStyle = colorToCss(color, alpha);
    context.fillRect(0, 0, area.w, area.h);
    // What stays is where the shape, once moved, no longer covers itself.
    const angle = radians(dir);
    context.globalCompositeOperation = "destination-out";
    context.filter = blurFilter(radius);
    context.drawImage(silhouette.canvas, distance * Math.cos(angle), distance * Math.sin(angle));
    target.drawImage(canvas, area.x, area.y);
    releaseSurface(silhouette);
  }
  if (shade) releaseSurface(shade);
}

const blends = {
  over: "source-over",
  mult: "multiply",
  screen: "screen",
  darken: "darken",
  lighten: "lighten",
} as const satisfies Record<BlendMode, GlobalCompositeOperation>;

/** Lays what is painted over the content, and nowhere else. */
export function layOver(content: Surface, blend: BlendMode, paint: LayerPainter): void {
  const { canvas, context } = content;
  const shape = createSurface(canvas.width, canvas.height);
  if (!shape) return;
  shape.context.drawImage(canvas, 0, 0);
  // Edges that are half there would let the fill through as it is.
  makeOpaque(content);
  context.globalCompositeOperation = blends[blend];
  paint(context);
  context.globalCompositeOperation = "destination-in";
  context.drawImage(shape.canvas, 0, 0);
  context.globalCompositeOperation = "source-over";
  releaseSurface(shape);
}

/** Nothing is left beyond the bounds, if there are any. */
export function blurContent({ canvas, context }: Surface, radius: number, bounds?: Rect): void {
  context.globalCompositeOperation = "copy";
  context.filter = blurFilter(radius);
  context.drawImage(canvas, 0, 0);
  context.filter = "none";
  if (bounds) {
    context.globalCompositeOperation = "destination-in";
    context.fillRect(bounds.x, bounds.y, bounds.w, bounds.h);
  }
  context.globalCompositeOperation = "source-over";
}

/** Painted in place of the shape, which fades out within the radius of its edges. */
export function drawSoftEdge(
  target: Context2d,
  paintContent: LayerPainter,
  bounds: Rect,
  softEdge: SoftEdge,
  scale: number,
  targetWidth: number,
  targetHeight: number,
  paintSilhouette = paintContent,
): void {
  const radius = softEdge.radius * scale;
  const area = effectArea(bounds, radius, targetWidth, targetHeight);
  if (!area) return;
  const content = radius > 0 ? paintLayer(target, area, paintContent) : undefined;
  if (!content) {
    paintContent(target);
    return;
  }
  const outside = paintLayer(target, area, paintSilhouette);
  if (outside) {
    makeOpaque(outside);
    outside.context.globalCompositeOperation = "source-out";
    outside.context.fillRect(0, 0, area.w, area.h);
    growLayer(outside, radius);
    content.context.globalCompositeOperation = "destination-out";
    content.context.filter = fadeFilter(radius);
    content.context.drawImage(outside.canvas, 0, 0);
    releaseSurface(outside);
  }
  target.drawImage(content.canvas, area.x, area.y);
  releaseSurface(content);
}

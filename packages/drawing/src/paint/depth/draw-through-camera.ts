// Draws a shape as the camera of its scene shows it. A face that is only slanted is painted
// that way at once, with sharp text; one with bevels or in perspective is painted flat first.

import { identity } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform, pixelsToUnit } from "@orvane/core/canvas/context-2d";
import { withPatternTransform } from "@orvane/core/canvas/pattern-frame";
import {
  chain,
  flat,
  type Projection,
  projectPoint,
  tangentAt,
  unproject,
} from "@orvane/core/canvas/projection";
import { releaseSurface } from "@orvane/core/canvas/surfaces";
import { colorToCss } from "@orvane/core/drawingml/colours";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder, effectArea, paintAsOne } from "@orvane/core/drawingml/effect-layer";
import { paintFlatPicture, paintOnPicture } from "@orvane/core/drawingml/flat-picture";
import { drawProjectedImage, projectedBounds } from "@orvane/core/drawingml/projected-image";
import { boundsOf, cornersOf } from "@orvane/core/drawingml/rect-bounds";
import { paintBevelPass } from "./bevel-pass.ts";
import { addSide, traceExtrusion } from "./extrusion.ts";
import { outlineOf } from "./outline.ts";
import type { Scene } from "./scene.ts";
import type { SolidContent } from "./solid-content.ts";

/** Pixels. A body that is seen from less far aside is not worth its outline. */
const LEAST_OFFSET = 0.75;
const LARGEST_AREA = 2 ** 22;
/** Parts of a face that lie near the camera are painted with up to this many times the pixels. */
const MOST_MAGNIFIED = 2;

/** False when nothing was drawn. */
export function drawThroughCamera(
  context: Context2d,
  scene: Scene,
  content: SolidContent,
): boolean {
  const { allowance, bevel, bodyColor, paint, paintEdges, fineness = 1 } = content;
  const { near, far } = scene;
  const pixels = pixelsToUnit(context);
  const hasBody = bodyColor !== undefined && scene.offset * pixels >= LEAST_OFFSET;
  const isSlanted = near.g === 0 && near.h === 0 && !bevel;
  if (isSlanted && !hasBody) {
    paintSlanted(context, near, content);
    return true;
  }
  const ink = content.measureInk();
  const seen = projectedBounds([near, far], ink);
  if (!isSeen(context, seen)) return true;
  if (hasBody && context.globalAlpha < 1) {
    return paintAsOne(context, seen, (layer) => drawThroughCamera(layer, scene, content));
  }
  if (isSlanted) {
    drawBody(context, scene, content, pixels);
    paintSlanted(context, near, content);
    return true;
  }
  // A bevel must not take the border of the canvas for an edge.
  const part = seenPart(context, near, ink, (bevel?.w ?? 0) * content.scale + 2 / pixels);
  const density = Math.min(
    pixels * magnification(near, part) * fineness,
    Math.sqrt(LARGEST_AREA / (part.w * part.h)),
  );
  const picture = paintFlatPicture(part, density, paint, allowance);
  if (!picture) return false;
  if (bevel) {
    const size = density * content.scale;
    const shape = { widthPx: bevel.w * size, heightPx: bevel.h * size, prst: bevel.prst };
    paintBevelPass(picture, shape, { looks: bevel.looks, level: { x: 1, y: 0 } });
  }
  if (paintEdges) paintOnPicture(picture, paintEdges);
  if (hasBody) drawBody(context, scene, content, pixels);
  context.save();
  context.imageSmoothingQuality = "high";
  drawProjectedImage(context, picture.canvas, picture.box, near);
  context.restore();
  releaseSurface(picture);
  return true;
}

function isSeen(context: Context2d, box: Rect): boolean {
  const { width, height } = context.canvas;
  const bounds = boundsUnder(currentTransform(context) ?? identity, box);
  return effectArea(bounds, 0, width, height) !== undefined;
}

/** What of a plane lies on the canvas, with as much around it as asked for. */
function seenPart(context: Context2d, near: Projection, ink: Rect, reach: number): Rect {
  const { a, b, c, d, e, f } = currentTransform(context) ?? identity;
  const toPlane = unproject(chain({ a, b, c, d, e, f, ...flat }, near));
  const { width, height } = context.canvas;
  const corners = cornersOf({ x: 0, y: 0, w: width, h: height }).flatMap(
    (corner) => (toPlane && projectPoint(toPlane, corner)) ?? [],
  );
  // If a corner is missing, the plane comes to its horizon within the canvas.
  if (corners.length < 4) return ink;
  const seen = boundsOf(corners);
  const x = Math.max(ink.x, seen.x - reach);
  const y = Math.max(ink.y, seen.y - reach);
  const w = Math.min(ink.x + ink.w, seen.x + seen.w + reach) - x;
  const h = Math.min(ink.y + ink.h, seen.y + seen.h + reach) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : ink;
}

/** How much larger than flat some part of the face is seen. */
function magnification(near: Projection, ink: Rect): number {
  const largest = cornersOf(ink).map((corner) => {
    const { a, b, c, d } = tangentAt(near, corner);
    return Math.max(Math.hypot(a, b), Math.hypot(c, d));
  });
  return Math.min(MOST_MAGNIFIED, Math.max(...largest));
}

function paintSlanted(
  context: Context2d,
  near: Projection,
  { paint, paintEdges }: SolidContent,
): void {
  const { a, b, c, d, e, f } = tangentAt(near, { x: 0, y: 0 });
  context.save();
  context.transform(a, b, c, d, e, f);
  // Patterns are slanted too.
  withPatternTransform(context, context.getTransform(), () => {
    paint(context);
    paintEdges?.(context);
  });
  context.restore();
}

function drawBody(context: Context2d, scene: Scene, content: SolidContent, pixels: number): void {
  const { measureInk, bodyColor } = content;
  const outline = bodyColor && outlineOf(content, pixels);
  if (!outline) return;
  const { rings, isTranslucent } = outline;
  const fill = (target: Context2d) => {
    traceExtrusion(target, scene, rings);
    target.fillStyle = colorToCss(bodyColor);
    // Where sides all but meet, one layer of them would let the slide shine through.
    for (let layer = 0; layer < 2; layer++) target.fill();
  };
  if (!isTranslucent) {
    context.save();
    fill(context);
    context.restore();
    return;
  }
  // Through a face that lets light through one sees the slide, not the body.
  paintAsOne(context, projectedBounds([scene.near, scene.far], measureInk()), (layer) => {
    fill(layer);
    layer.globalCompositeOperation = "destination-out";
    layer.beginPath();
    addSide(layer, scene.near, rings);
    layer.fill();
    layer.globalCompositeOperation = "source-over";
    layer.strokeStyle = layer.fillStyle;
    layer.lineWidth = 1 / pixels;
    layer.stroke();
  });
}

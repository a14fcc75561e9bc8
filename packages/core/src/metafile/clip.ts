// What a metafile clips its drawing to. Layers are never changed, so saved contexts share
// them. The canvas gets a clip only when something is drawn after a change; to widen it,
// all remaining layers are applied anew. A budget bounds that work.

import { type Affine, type Point, transformPoint, translation } from "../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import type { Box, ClipLayer, DeviceContext } from "./device-context.ts";

const mostLayers = 131_072;
const mostRectangles = 65_536;
const mostClipWork = 8_650_752;
/** With the even-odd rule, it turns an outline into everything around it. */
const farAway = 10_000_000;

type NewLayer = Pick<ClipLayer, "outline" | "cost"> & Partial<Pick<ClipLayer, "rule" | "box">>;

/** The outline is in pixels of the canvas; `cost` counts its commands. */
export function clipTo(
  { now }: Pick<DeviceContext, "now">,
  { outline, cost, rule = "nonzero", box }: NewLayer,
): void {
  const depth = (now.clip?.depth ?? 0) + 1;
  if (depth > mostLayers) {
    throw new OoxmlDecodedImageLimitError("metafile-record-polygons", mostLayers, depth);
  }
  now.clip = { outline, rule, box, cost, below: now.clip, depth };
}

/** In place of any clip before. */
export function selectClip(dc: DeviceContext, rectangles: ArrayLike<number>, toCanvas: Affine) {
  const outline = rectanglesOutline(rectangles, toCanvas);
  dc.now.clip = undefined;
  clipTo(dc, { outline, cost: rectangles.length });
}

export function clipAround(dc: DeviceContext, { outline, cost }: NewLayer): void {
  const around = new Path2D(outline);
  around.rect(-farAway, -farAway, 2 * farAway, 2 * farAway);
  clipTo(dc, { outline: around, cost: cost + 5, rule: "evenodd" });
}

/** Left, top, right and bottom of each rectangle, in the units that `toCanvas` maps. */
export function rectanglesOutline(rectangles: ArrayLike<number>, toCanvas: Affine): Path2D {
  const count = rectangles.length / 4;
  if (count > mostRectangles) {
    throw new OoxmlDecodedImageLimitError("metafile-record-rectangles", mostRectangles, count);
  }
  const outline = new Path2D();
  const { a, b, c, d, e, f } = toCanvas;
  for (let at = 0; at + 3 < rectangles.length; at += 4) {
    const [left, top] = [rectangles[at]!, rectangles[at + 1]!];
    const [right, bottom] = [rectangles[at + 2]!, rectangles[at + 3]!];
    outline.moveTo(a * left + c * top + e, b * left + d * top + f);
    outline.lineTo(a * right + c * top + e, b * right + d * top + f);
    outline.lineTo(a * right + c * bottom + e, b * right + d * bottom + f);
    outline.lineTo(a * left + c * bottom + e, b * left + d * bottom + f);
    outline.closePath();
  }
  return outline;
}

export function clipToRectangle(dc: DeviceContext, rectangle: Box): void {
  const { left, top, right, bottom } = rectangle;
  const { clip, toCanvas } = dc.now;
  if (toCanvas.b !== 0 || toCanvas.c !== 0) {
    const outline = rectanglesOutline([left, top, right, bottom], toCanvas);
    clipTo(dc, { outline, cost: 5 });
    return;
  }
  const own = boxBetween(
    transformPoint(toCanvas, { x: left, y: top }),
    transformPoint(toCanvas, { x: right, y: bottom }),
  );
  const box = clip?.box ? overlap(own, clip.box) : own;
  if (clip?.box) dc.now.clip = clip.below;
  const outline = new Path2D();
  const [width, height] = [box.right - box.left, box.bottom - box.top];
  if (width > 0 && height > 0) outline.rect(box.left, box.top, width, height);
  clipTo(dc, { outline, cost: 5, box });
}

function boxBetween(from: Point, to: Point): Box {
  return {
    left: Math.min(from.x, to.x),
    top: Math.min(from.y, to.y),
    right: Math.max(from.x, to.x),
    bottom: Math.max(from.y, to.y),
  };
}

function overlap(one: Box, other: Box): Box {
  return {
    left: Math.max(one.left, other.left),
    top: Math.max(one.top, other.top),
    right: Math.min(one.right, other.right),
    bottom: Math.min(one.bottom, other.bottom),
  };
}

/** By an offset in logical units. */
export function moveClip(dc: DeviceContext, x: number, y: number): void {
  const { a, b, c, d } = dc.now.toCanvas;
  const [dx, dy] = [a * x + c * y, b * x + d * y];
  const layers = layersAbove(dc.now.clip, undefined);
  charge(dc, layers);
  dc.now.clip = undefined;
  for (const { outline, rule, cost, box } of layers) {
    const moved = new Path2D();
    moved.addPath(outline, translation(dx, dy));
    clipTo(dc, { outline: moved, cost, rule, box: box && moveBox(box, dx, dy) });
  }
}

function moveBox({ left, top, right, bottom }: Box, x: number, y: number): Box {
  return { left: left + x, top: top + y, right: right + x, bottom: bottom + y };
}

/** Before each drawing. The canvas has a saved state to go back to, from before any clip. */
export function applyClip(dc: DeviceContext): void {
  const { clip } = dc.now;
  if (clip === dc.appliedClip) return;
  const layers = layersAbove(clip, dc.appliedClip);
  charge(dc, layers);
  if (dc.appliedClip && layers[0]?.below !== dc.appliedClip) {
    dc.ctx.restore();
    dc.ctx.save();
  }
  for (const { outline, rule } of layers) dc.ctx.clip(outline, rule);
  dc.appliedClip = clip;
}

/** The oldest first; all of them where `base` is not below. */
function layersAbove(clip: ClipLayer | undefined, base: ClipLayer | undefined): ClipLayer[] {
  const layers: ClipLayer[] = [];
  for (let layer = clip; layer && layer !== base; layer = layer.below) layers.push(layer);
  return layers.reverse();
}

function charge(dc: DeviceContext, layers: readonly ClipLayer[]): void {
  for (const { cost } of layers) dc.clipWork += cost + 2;
  if (dc.clipWork > mostClipWork) {
    throw new OoxmlDecodedImageLimitError("metafile-path-commands", mostClipWork, dc.clipWork);
  }
}

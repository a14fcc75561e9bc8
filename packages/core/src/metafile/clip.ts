// What a metafile clips its drawing to. Layers are never changed, so saved contexts share
// them. The canvas gets a clip only when something is drawn after a change; to widen it,
// all remaining layers are applied anew.

import {
  type Affine,
  identity,
  type Point,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import type { Box, ClipLayer, DeviceContext } from "./device-context.ts";
import { abandonSteps } from "./gradient-steps.ts";
import { COPY_PEN } from "./mix.ts";
import { type Coordinates, copyOutline, type Outline, rectanglesOutline } from "./outline.ts";

const MOST_LAYERS = 131_072;
/** An outline with this box around it turns into everything else, by the even-odd rule. */
const FAR_AWAY = 10_000_000;

/** The outline is given in pixels of the canvas. */
export function clipTo(
  { now }: DeviceContext,
  outline: Outline<Path2D>,
  rule: CanvasFillRule = "nonzero",
  box?: Box,
): void {
  const depth = (now.clip?.depth ?? 0) + 1;
  if (depth > MOST_LAYERS) {
    throw new OoxmlDecodedImageLimitError("metafile-record-polygons", MOST_LAYERS, depth);
  }
  const pointCount = (now.clip?.pointCount ?? 0) + (box ? 0 : outline.pointCount);
  now.clip = { outline, rule, box, below: now.clip, depth, pointCount };
}

/** This takes the place of any clip before. */
export function selectClip(dc: DeviceContext, rectangles: Coordinates, toCanvas: Affine): void {
  dc.now.clip = undefined;
  clipTo(dc, rectanglesOutline(rectangles, toCanvas));
}

export function clipAround(dc: DeviceContext, outline: Outline<Path2D>): void {
  const around = copyOutline(outline);
  around.path.rect(-FAR_AWAY, -FAR_AWAY, 2 * FAR_AWAY, 2 * FAR_AWAY);
  clipTo(dc, around, "evenodd");
}

export function clipToRectangle(dc: DeviceContext, rectangle: Box): void {
  const { left, top, right, bottom } = rectangle;
  const { clip, toCanvas } = dc.now;
  if (toCanvas.b !== 0 || toCanvas.c !== 0) {
    clipTo(dc, rectanglesOutline([left, top, right, bottom], toCanvas));
    return;
  }
  const own = boxBetween(
    transformPoint(toCanvas, { x: left, y: top }),
    transformPoint(toCanvas, { x: right, y: bottom }),
  );
  const box = clip?.box ? overlap(own, clip.box) : own;
  if (clip?.box) dc.now.clip = clip.below;
  const hasArea = box.left < box.right && box.top < box.bottom;
  const sides = hasArea ? [box.left, box.top, box.right, box.bottom] : [];
  clipTo(dc, rectanglesOutline(sides, identity), "nonzero", box);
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

/** The clip is moved by an offset in logical units. */
export function moveClip(dc: DeviceContext, x: number, y: number): void {
  const { a, b, c, d } = dc.now.toCanvas;
  const [dx, dy] = [a * x + c * y, b * x + d * y];
  const layers = layersAbove(dc.now.clip, undefined);
  dc.now.clip = undefined;
  for (const { outline, rule, box } of layers) {
    dc.paintBudget.copy(outline);
    const moved = copyOutline(outline, translation(dx, dy));
    clipTo(dc, moved, rule, box && moveBox(box, dx, dy));
  }
}

function moveBox({ left, top, right, bottom }: Box, x: number, y: number): Box {
  return { left: left + x, top: top + y, right: right + x, bottom: bottom + y };
}

/** Called before each drawing. The canvas has a saved state to go back to, from before any clip. */
export function applyClip(dc: DeviceContext): void {
  if (dc.steps && (dc.steps.shape || dc.now.mix === COPY_PEN)) abandonSteps(dc);
  const { clip } = dc.now;
  if (clip) dc.paintBudget.drawUnder(clip.pointCount);
  if (clip === dc.appliedClip) return;
  const layers = layersAbove(clip, dc.appliedClip);
  if (dc.appliedClip && layers[0]?.below !== dc.appliedClip) {
    dc.ctx.restore();
    dc.ctx.save();
  }
  for (const { outline, rule, box } of layers) {
    if (!box) dc.paintBudget.clip(outline);
    dc.ctx.clip(outline.path, rule);
  }
  dc.appliedClip = clip;
}

/** The oldest first; all of them where `base` is not below. */
function layersAbove(clip: ClipLayer | undefined, base: ClipLayer | undefined): ClipLayer[] {
  const layers: ClipLayer[] = [];
  for (let layer = clip; layer && layer !== base; layer = layer.below) layers.push(layer);
  return layers.reverse();
}

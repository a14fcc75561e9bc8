// Shadow, glow, reflection, soft edges and the like of shapes and pictures. What casts them is
// painted once, on a surface of the device's own pixels; they are made from there and
// laid behind it. Without surfaces it is painted as it is.

import {
  type Affine,
  determinant,
  identity,
  invert,
  multiply,
  type Point,
  transformPoint,
  translation,
} from "../canvas/affine.ts";
import { type Context2d, clipToRect, currentTransform } from "../canvas/context-2d.ts";
import { releaseSurface, type Surface } from "../canvas/surfaces.ts";
import { cornerShares } from "../image/picture-tiles.ts";
import { radians } from "../radians.ts";
import { colorToCss } from "./colours.ts";
import type { ShapePainting } from "./draw-shape.ts";
import type { Fill, Rect } from "./drawing-records.ts";
import {
  blurFilter,
  boundsUnder,
  effectArea,
  fadeFilter,
  growLayer,
  type LayerPainter,
  paintLayer,
} from "./effect-layer.ts";
import type { FillOverlay, Glow, Reflection, Shadow, ShapeEffects } from "./effect-records.ts";
import { EMU_PER_POINT } from "./emu.ts";
import { fillBrush } from "./fill-brush.ts";
import { cornersOf } from "./rect-bounds.ts";
import { blurContent, drawInnerShadow, drawSoftEdge, layOver } from "./shadow-passes.ts";

/** Where something stands, in the units that its context draws in. */
export interface EffectPlacement {
  /** Shadows and reflections are anchored to it. */
  readonly frame: Rect;
  /** All that is painted, lines and arrowheads included. */
  readonly ink: Rect;
  /** Units to an EMU. */
  readonly scale: number;
}

/**
 * Text is mirrored with its shape, and casts the shadow of one that has no fill. What changes
 * the shape itself leaves it as it is.
 */
export function textSharesEffects(
  { fillOverlay, blur, shadow, glow, reflection, softEdge }: ShapeEffects,
  fill: Fill | null | undefined,
): boolean {
  const isFilled = fill !== null && fill !== undefined && fill.fillType !== "none";
  const isChanged = softEdge ?? blur ?? fillOverlay;
  return !isChanged && Boolean(reflection || (!isFilled && (shadow || glow)));
}

/**
 * The painter may get another context than this one, with the same units. An inner
 * shadow lies between fill and line, so whoever paints both adds it there.
 */
export function paintWithEffects(
  context: Context2d,
  { fillOverlay, blur, shadow, glow, reflection, softEdge }: ShapeEffects,
  placement: EffectPlacement,
  paint: LayerPainter,
  { pictureOf }: Pick<ShapePainting, "pictureOf"> = {},
): void {
  if (!fillOverlay && !blur && !shadow && !glow && !reflection && !softEdge) {
    paint(context);
    return;
  }
  const stage = stageOf(context, placement);
  const { ink, pixelsPerEmu, width, height } = stage;
  const paintPlain = onStage(stage, paint);
  context.save();
  context.resetTransform();
  const blurRadius = (blur?.radius ?? 0) * pixelsPerEmu;
  const area = contentArea(stage, blur?.grow ? blurRadius : 0);
  const content = paintLayer(context, area, (layer) => {
    if (softEdge) drawSoftEdge(layer, paintPlain, ink, softEdge, pixelsPerEmu, width, height);
    else paintPlain(layer);
  });
  if (content) {
    if (fillOverlay) layFillOver(content, area, stage, placement, fillOverlay, pictureOf);
    if (blurRadius > 0) {
      const bounds = { ...ink, x: ink.x - area.x, y: ink.y - area.y };
      blurContent(content, blurRadius, blur?.grow ? undefined : bounds);
    }
    const caster = { context, stage, content, area };
    if (reflection) castReflection(caster, reflection);
    if (shadow) castShadow(caster, shadow);
    if (glow) castGlow(caster, glow);
    context.drawImage(content.canvas, area.x, area.y);
    releaseSurface(content);
  } else {
    paintPlain(context);
  }
  context.restore();
}

/**
 * The shadow lies over a fill that is already there. The painter draws all that is filled,
 * in any colour.
 */
export function paintInnerShadow(
  context: Context2d,
  shadow: Shadow,
  placement: EffectPlacement,
  paintFilled: LayerPainter,
): void {
  const stage = stageOf(context, placement);
  const { ink, pixelsPerEmu, width, height } = stage;
  const { e: x, f: y } = castTransform(stage, { ...shadow, sx: 1, sy: 1, kx: 0, ky: 0 });
  const dir = (Math.atan2(y, x) * 180) / Math.PI;
  context.save();
  context.resetTransform();
  const moved = { ...shadow, dir };
  drawInnerShadow(context, onStage(stage, paintFilled), ink, moved, pixelsPerEmu, width, height);
  context.restore();
}

/** The device that a shape is painted on. */
interface Stage {
  readonly toDevice: Affine;
  /** The part of that which turns and mirrors the shape. */
  readonly orientation: Affine;
  readonly pixelsPerEmu: number;
  /** In the shape's own units. */
  readonly frame: Rect;
  readonly ownInk: Rect;
  /** In pixels, as the other lengths. */
  readonly ink: Rect;
  readonly width: number;
  readonly height: number;
}

function stageOf(context: Context2d, { frame, ink, scale }: EffectPlacement): Stage {
  const toDevice = currentTransform(context) ?? identity;
  const { a, b, c, d } = toDevice;
  const size = Math.sqrt(Math.abs(determinant(toDevice))) || 1;
  const { width, height } = context.canvas;
  return {
    toDevice,
    orientation: { a: a / size, b: b / size, c: c / size, d: d / size, e: 0, f: 0 },
    pixelsPerEmu: scale * size,
    frame,
    ownInk: ink,
    ink: boundsUnder(toDevice, ink),
    width,
    height,
  };
}

function onStage({ toDevice }: Stage, paint: LayerPainter): LayerPainter {
  const { a, b, c, d, e, f } = toDevice;
  return (context) => {
    context.save();
    context.transform(a, b, c, d, e, f);
    paint(context);
    context.restore();
  };
}

/** What may be seen of the content, itself or as a shadow: no more than a screen away. */
function contentArea({ ink, width, height }: Stage, reach: number): Rect {
  const x = Math.floor(Math.max(ink.x - reach, -width)) - 1;
  const y = Math.floor(Math.max(ink.y - reach, -height)) - 1;
  const right = Math.ceil(Math.min(ink.x + ink.w + reach, 2 * width)) + 1;
  const bottom = Math.ceil(Math.min(ink.y + ink.h + reach, 2 * height)) + 1;
  return { x, y, w: right - x, h: bottom - y };
}

function layFillOver(
  content: Surface,
  area: Rect,
  stage: Stage,
  { frame, ink, scale }: EffectPlacement,
  { fill, blend }: FillOverlay,
  pictureOf: ShapePainting["pictureOf"],
): void {
  const { a, b } = stage.toDevice;
  const rotation = (Math.atan2(b, a) * 180) / Math.PI;
  const picture = fill.fillType === "image" ? pictureOf?.(fill) : undefined;
  const paint = onStage(stage, (layer) => {
    picture?.(layer, frame, { rotationDeg: rotation, flipH: false, flipV: false });
    const place = { rect: frame, rotation, patternScale: scale * EMU_PER_POINT };
    const brush = fillBrush(fill, layer, place);
    if (!brush) return;
    layer.fillStyle = brush;
    layer.fillRect(ink.x, ink.y, ink.w, ink.h);
  });
  layOver(content, blend, (layer) => {
    layer.save();
    layer.translate(-area.x, -area.y);
    paint(layer);
    layer.restore();
  });
}

interface Caster {
  readonly context: Context2d;
  readonly stage: Stage;
  readonly content: Surface;
  /** Where the content lies on the device. */
  readonly area: Rect;
}

function castShadow(caster: Caster, shadow: Shadow): void {
  const blur = shadow.blur * caster.stage.pixelsPerEmu;
  layCopy(caster, castTransform(caster.stage, shadow), blur, blurFilter(blur), (copy) =>
    tint(copy, colorToCss(shadow.color, shadow.alpha)),
  );
}

function castGlow(caster: Caster, glow: Glow): void {
  const radius = glow.radius * caster.stage.pixelsPerEmu;
  layCopy(caster, identity, radius, fadeFilter(radius), (copy) => {
    growLayer(copy, radius);
    tint(copy, colorToCss(glow.color, glow.alpha));
  });
}

function castReflection(caster: Caster, reflection: Reflection): void {
  const { stage } = caster;
  const { stA, endA, stPos, endPos, fadeDir = 90, rotWithShape } = reflection;
  const blur = reflection.blur * stage.pixelsPerEmu;
  const place = castTransform(stage, reflection);
  const toReflection = multiply(place, stage.toDevice);
  const corners = cornersOf(stage.ownInk).map((corner) => transformPoint(toReflection, corner));
  layCopy(caster, place, blur, blurFilter(blur), ({ canvas, context }, area) => {
    const along = unitVector(fadeDir);
    const { x: dx, y: dy } =
      rotWithShape === false ? along : transformPoint(stage.orientation, along);
    const distances = corners.map(({ x, y }) => (x - area.x) * dx + (y - area.y) * dy);
    const [from, to] = [Math.min(...distances), Math.max(...distances)];
    const fade = context.createLinearGradient(dx * from, dy * from, dx * to, dy * to);
    fade.addColorStop(stPos, colorToCss("000000", stA));
    fade.addColorStop(endPos, colorToCss("000000", endA));
    context.globalCompositeOperation = "destination-in";
    context.fillStyle = fade;
    context.fillRect(0, 0, canvas.width, canvas.height);
  });
}

/** Lays a copy of the content on the device, once it has been changed. */
function layCopy(
  { context, stage, content, area }: Caster,
  place: Affine,
  reach: number,
  filter: string,
  change: (copy: Surface, area: Rect) => void,
): void {
  const seen = effectArea(boundsUnder(place, area), reach, stage.width, stage.height);
  const copy =
    seen &&
    paintLayer(context, seen, (layer) => {
      const { a, b, c, d, e, f } = place;
      layer.transform(a, b, c, d, e, f);
      layer.drawImage(content.canvas, area.x, area.y);
    });
  if (!copy) return;
  change(copy, seen);
  context.save();
  // A filter without bounds goes over the whole canvas, which takes ten times as long.
  clipToRect(context, seen.x, seen.y, seen.w, seen.h);
  context.filter = filter;
  context.drawImage(copy.canvas, seen.x, seen.y);
  context.restore();
  releaseSurface(copy);
}

function tint({ canvas, context }: Surface, color: string): void {
  context.globalCompositeOperation = "source-in";
  context.fillStyle = color;
  context.fillRect(0, 0, canvas.width, canvas.height);
}

/** Leads from where something is on the device to where its shadow is. */
function castTransform(stage: Stage, effect: Shadow | Reflection): Affine {
  const { sx = 1, sy = 1, kx = 0, ky = 0, algn = "b", dist, dir, rotWithShape } = effect;
  const { toDevice, orientation, pixelsPerEmu } = stage;
  const { x, y } = unitVector(dir);
  const away = dist * pixelsPerEmu;
  const cast = { a: sx, b: tangent(ky), c: tangent(kx), d: sy, e: away * x, f: away * y };
  const [alongWidth, alongHeight] = cornerShares[algn];
  const cornerOf = (box: Rect): Point => ({
    x: box.x + box.w * alongWidth,
    y: box.y + box.h * alongHeight,
  });
  // A shadow that keeps upright falls from the shape as it is seen on the page.
  if (rotWithShape === false) return about(cornerOf(boundsUnder(toDevice, stage.frame)), cast);
  const turned = multiply(orientation, multiply(cast, invert(orientation) ?? identity));
  return about(transformPoint(toDevice, cornerOf(stage.frame)), turned);
}

function about({ x, y }: Point, transform: Affine): Affine {
  return multiply(multiply(translation(x, y), transform), translation(-x, -y));
}

function unitVector(degrees: number): Point {
  const angle = radians(degrees);
  return { x: Math.cos(angle), y: Math.sin(angle) };
}

function tangent(degrees: number): number {
  return Math.tan(radians(degrees));
}

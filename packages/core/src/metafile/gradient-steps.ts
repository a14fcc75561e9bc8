// Some programs paint a gradient within a shape in three steps: bands of colours around the
// shape that can be taken back, the shape in black, and the same bands again, which leave their
// colours on the black alone. That works where single bits are mixed, as a canvas doesn't. So
// the last bands are painted through the shape, onto what was there before the first. Shadows
// come the same way, with black dots on white instead of the shape: as many as there are, so
// dense is the shadow.

import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import type { DeviceContext } from "./device-context.ts";
import { COPY_PEN, DARKENS_BELOW } from "./mix.ts";

const XOR_PEN = 7;
const BLACK = "#000000";
/** Bands that no shape follows cost a copy of the canvas: a file with many has no gradients. */
const MOST_VAIN_TRIES = 20;

/** A canvas of its own, with the settings of the device. */
interface Layer {
  readonly surface: Surface;
  readonly dc: DeviceContext;
}

export interface GradientSteps {
  readonly before: Surface;
  /** How many bands have to come again. */
  bands: number;
  shape?: Layer | undefined;
  colors?: Layer | undefined;
}

/** Where the next filled figure is painted. */
export function figureTarget(dc: DeviceContext): DeviceContext {
  const { steps } = dc;
  const { mix, pen, brush } = dc.now;
  if (brush?.color === undefined || brush.hatch) return dc;
  if (mix === XOR_PEN && pen?.color === undefined) {
    if (steps?.shape) {
      steps.bands -= 1;
      // Where bands meet, each has its share of the pixel.
      steps.colors ??= createLayer(dc, "lighter");
      return nowOn(steps.colors, dc);
    }
    dc.steps ??= beginSteps(dc);
    if (dc.steps) dc.steps.bands += 1;
  } else if (steps && !steps.colors) {
    const blackShare = mix === DARKENS_BELOW ? blackShareOf(brush.color) : undefined;
    if (blackShare === undefined && (mix !== COPY_PEN || brush.color !== BLACK)) return dc;
    steps.shape ??= createLayer(dc, "source-over", blackShare);
    return nowOn(steps.shape, dc);
  }
  return dc;
}

/** Of a pattern in black and white, whose colour from afar is a grey. */
function blackShareOf(color: string): number | undefined {
  const grey = /^#(..)\1\1$/.exec(color)?.[1];
  return grey === undefined ? undefined : 1 - Number.parseInt(grey, 16) / 255;
}

function nowOn(layer: Layer | undefined, dc: DeviceContext): DeviceContext {
  if (!layer) return dc;
  layer.dc.now = dc.now;
  return layer.dc;
}

function beginSteps(dc: DeviceContext): GradientSteps | undefined {
  if (dc.vainSteps >= MOST_VAIN_TRIES) return undefined;
  const before = createSurface(dc.width, dc.height);
  if (!before) return undefined;
  dc.vainSteps += 1;
  dc.paintBudget.clear();
  before.context.drawImage(dc.ctx.canvas, 0, 0);
  return { before, bands: 0 };
}

function createLayer(
  dc: DeviceContext,
  composite: GlobalCompositeOperation,
  alpha = 1,
): Layer | undefined {
  const surface = createSurface(dc.width, dc.height);
  if (!surface) return undefined;
  dc.paintBudget.clear();
  const { context: ctx } = surface;
  ctx.globalCompositeOperation = composite;
  ctx.globalAlpha = alpha;
  ctx.save();
  return { surface, dc: { ...dc, ctx, appliedClip: undefined, steps: undefined } };
}

/** Called after each figure: with the last band, the gradient is there. */
export function finishSteps(dc: DeviceContext): void {
  const { steps } = dc;
  if (!steps?.shape || !steps.colors || steps.bands > 0) return;
  const { before, shape, colors } = steps;
  dc.vainSteps = 0;
  const { context } = colors.surface;
  context.restore();
  context.globalCompositeOperation = "destination-in";
  context.drawImage(shape.surface.canvas, 0, 0);
  paintSteps(dc, [
    [before, "copy"],
    [colors.surface, "source-over"],
  ]);
}

/** Something else is to be painted: what was kept back comes first. */
export function abandonSteps(dc: DeviceContext): void {
  const { shape, colors } = dc.steps ?? {};
  paintSteps(dc, [
    [shape?.surface, "source-over"],
    [colors?.surface, "difference"],
  ]);
}

type Painted = readonly [Surface | undefined, GlobalCompositeOperation];

function paintSteps(dc: DeviceContext, layers: readonly Painted[]): void {
  const { ctx, steps } = dc;
  dc.steps = undefined;
  // Layers are clipped already.
  ctx.restore();
  ctx.save();
  dc.appliedClip = undefined;
  for (const [surface, composite] of layers) {
    if (!surface) continue;
    ctx.globalCompositeOperation = composite;
    ctx.drawImage(surface.canvas, 0, 0);
    dc.drew = true;
    ctx.globalCompositeOperation = "source-over";
  }
  for (const surface of [steps?.before, steps?.shape?.surface, steps?.colors?.surface]) {
    if (surface) releaseSurface(surface);
  }
}

// Paints a shape path by path: fill, shade, line. How fills and lines look is the
// caller's business.

import type { Context2d } from "../canvas/context-2d.ts";
import type { CustomOutline } from "./custom-geometry.ts";
import type { Brush } from "./fill-brush.ts";
import { type Adjustments, evaluatePresetGeometry, pathFillShade } from "./preset-geometry.ts";
import { type RetainedPath, replayRetainedPath } from "./retained-path.ts";

export interface PresetPassOptions {
  /** For fills that no brush can express; paints inside the path and tells whether it did. */
  paintFill?:
    | ((context: Context2d, path: RetainedPath, fillRule?: CanvasFillRule) => boolean)
    | undefined;
  /** Leaves out the open line that ends a connector's outline, for callers that shorten it. */
  readonly skipTrailingStroke?: boolean | undefined;
}

/** False when the name is not known; nothing is painted then. */
export function drawPresetGeometry(
  context: Context2d,
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  adjustments: Adjustments,
  fillStyle: Brush | null | undefined,
  stroke: (() => void) | null | undefined,
  onFilled?: () => void,
  options?: PresetPassOptions,
): boolean {
  const outlines = evaluatePresetGeometry(name, w, h, adjustments, undefined, x, y);
  if (outlines) drawOutlines(context, outlines, fillStyle, stroke, onFilled, options);
  return outlines !== undefined;
}

export function drawOutlines(
  context: Context2d,
  outlines: readonly CustomOutline[],
  fillStyle: Brush | null | undefined,
  stroke: (() => void) | null | undefined,
  onFilled?: () => void,
  { paintFill, skipTrailingStroke }: PresetPassOptions = {},
): void {
  let isFilled = false;
  for (const [index, { path, fill, stroke: isStroked, fillRule }] of outlines.entries()) {
    context.beginPath();
    replayRetainedPath(context, path);
    if (fill !== "none" && fillPath(context, path, fillStyle, paintFill, fillRule)) {
      const shade = pathFillShade(fill);
      if (shade) {
        context.fillStyle = shade;
        context.fill(fillRule);
      }
      if (!isFilled) onFilled?.();
      isFilled = true;
    }
    const isTrailing = index === outlines.length - 1 && fill === "none";
    if (isStroked && !(isTrailing && skipTrailingStroke)) stroke?.();
  }
}

function fillPath(
  context: Context2d,
  path: RetainedPath,
  fillStyle: Brush | null | undefined,
  paintFill: PresetPassOptions["paintFill"],
  fillRule: CanvasFillRule | undefined,
): boolean {
  if (paintFill) {
    context.save();
    try {
      return paintFill(context, path, fillRule);
    } finally {
      context.restore();
    }
  }
  if (!fillStyle) return false;
  context.fillStyle = fillStyle;
  context.fill(fillRule);
  return true;
}

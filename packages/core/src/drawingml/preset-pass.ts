// Paints a preset shape path by path: fill, shade, line. How fills and lines look is
// the caller's business.

import type { Context2d } from "../canvas/context-2d.ts";
import type { Brush } from "./fill-brush.ts";
import { type Adjustments, evaluatePresetGeometry, pathFillShade } from "./preset-geometry.ts";
import { replayRetainedPath } from "./retained-path.ts";

export interface PresetPassOptions {
  /** For fills that no brush can express; paints inside the context's path and tells whether it did. */
  readonly paintFill?: ((context: Context2d) => boolean) | undefined;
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
  { paintFill, skipTrailingStroke }: PresetPassOptions = {},
): boolean {
  const outlines = evaluatePresetGeometry(name, w, h, adjustments, undefined, x, y);
  if (!outlines) return false;
  let isFilled = false;
  for (const [index, outline] of outlines.entries()) {
    context.beginPath();
    replayRetainedPath(context, outline.path);
    if (outline.fill !== "none" && fillPath(context, fillStyle, paintFill)) {
      const shade = pathFillShade(outline.fill);
      if (shade) {
        context.fillStyle = shade;
        context.fill();
      }
      if (!isFilled) onFilled?.();
      isFilled = true;
    }
    const isTrailing = index === outlines.length - 1 && outline.fill === "none";
    if (outline.stroke && !(isTrailing && skipTrailingStroke)) stroke?.();
  }
  return true;
}

function fillPath(
  context: Context2d,
  fillStyle: Brush | null | undefined,
  paintFill: PresetPassOptions["paintFill"],
): boolean {
  if (paintFill) {
    context.save();
    try {
      return paintFill(context);
    } finally {
      context.restore();
    }
  }
  if (!fillStyle) return false;
  context.fillStyle = fillStyle;
  context.fill();
  return true;
}

// The colour, gradient or pattern of a piece of text.

import { identity } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder } from "@orvane/core/drawingml/effect-layer";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import { isRectOrShapeRadialGradient } from "@orvane/core/drawingml/path-gradient";
import type { TextStyle } from "./text-style.ts";

export interface TextFillFrame {
  readonly pxPerPt: number;
  /** Over which a gradient runs; without one it stays unseen. */
  readonly gradientBox?: Rect | undefined;
  /** All that the letters can reach, for gradients that are painted no further. */
  readonly room?: Rect | undefined;
}

export function textFillStyle(
  context: Context2d,
  { gradientFill, patternFill, color }: TextStyle,
  { pxPerPt, gradientBox, room }: TextFillFrame,
): Brush {
  if (gradientFill) {
    if (!gradientBox) return "transparent";
    const { x, y, w, h } = gradientBox;
    const enclosure =
      room && isRectOrShapeRadialGradient(gradientFill)
        ? boundsUnder(currentTransform(context) ?? identity, room)
        : undefined;
    return (
      fillBrush(gradientFill, context, x, y, w, h, 0, pxPerPt, undefined, undefined, enclosure) ??
      "transparent"
    );
  }
  return fillBrush(patternFill, context, 0, 0, 0, 0, 0, pxPerPt) ?? color;
}

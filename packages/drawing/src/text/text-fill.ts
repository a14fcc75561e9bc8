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
  /** A gradient runs over this box. Without one it stays unseen. */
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
    const enclosure =
      room && isRectOrShapeRadialGradient(gradientFill)
        ? boundsUnder(currentTransform(context) ?? identity, room)
        : undefined;
    const place = { rect: gradientBox, patternScale: pxPerPt, enclosure };
    return fillBrush(gradientFill, context, place) ?? "transparent";
  }
  const rect = { x: 0, y: 0, w: 0, h: 0 };
  return fillBrush(patternFill, context, { rect, patternScale: pxPerPt }) ?? color;
}

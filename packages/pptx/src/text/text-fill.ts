// The colour, gradient or pattern of a piece of text.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import type { TextStyle } from "./text-style.ts";

export interface TextFillFrame {
  readonly pxPerPt: number;
  /** Over which a gradient runs; without one it stays unseen. */
  readonly gradientBox?: Rect | undefined;
  /** On the device: what a gradient reaches that follows the outline. */
  readonly enclosure?: Rect | undefined;
}

export function textFillStyle(
  context: Context2d,
  { gradientFill, patternFill, color }: TextStyle,
  { pxPerPt, gradientBox, enclosure }: TextFillFrame,
): Brush {
  if (gradientFill) {
    if (!gradientBox) return "transparent";
    const { x, y, w, h } = gradientBox;
    return (
      fillBrush(gradientFill, context, x, y, w, h, 0, pxPerPt, undefined, undefined, enclosure) ??
      "transparent"
    );
  }
  return fillBrush(patternFill, context, 0, 0, 0, 0, 0, pxPerPt) ?? color;
}

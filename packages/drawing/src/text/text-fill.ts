// The colour, gradient, pattern or picture of a piece of text.

import { identity } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder } from "@orvane/core/drawingml/effect-layer";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import { isRectOrShapeRadialGradient } from "@orvane/core/drawingml/path-gradient";
import type { LetterPictures } from "./letter-pictures.ts";
import type { TextStyle } from "./text-style.ts";

export interface TextFillFrame {
  readonly pictures?: LetterPictures | undefined;
  readonly pxPerPt: number;
  /** A gradient or picture runs over this box. Without one it stays unseen. */
  readonly spreadBox?: Rect | undefined;
  /** All that the letters can reach, for gradients that are painted no further. */
  readonly room?: Rect | undefined;
}

export function textFillStyle(
  context: Context2d,
  { spreadFill, patternFill, color }: TextStyle,
  { pxPerPt, spreadBox, room, pictures }: TextFillFrame,
): Brush {
  if (spreadFill?.fillType === "image") {
    return (spreadBox && pictures?.brush(context, spreadFill, spreadBox)) ?? color;
  }
  if (spreadFill) {
    if (!spreadBox) return "transparent";
    const enclosure =
      room && isRectOrShapeRadialGradient(spreadFill)
        ? boundsUnder(currentTransform(context) ?? identity, room)
        : undefined;
    const place = { rect: spreadBox, patternScale: pxPerPt, enclosure };
    return fillBrush(spreadFill, context, place) ?? "transparent";
  }
  const rect = { x: 0, y: 0, w: 0, h: 0 };
  return fillBrush(patternFill, context, { rect, patternScale: pxPerPt }) ?? color;
}

// The colour, gradient, pattern or picture of a piece of text.

import { determinant, identity, multiply, scaling, translation } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import { createBrushSurface, surfacePattern } from "@orvane/core/drawingml/brush-surface";
import type { PicturePainter, ShapePainting } from "@orvane/core/drawingml/draw-shape";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder } from "@orvane/core/drawingml/effect-layer";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import { isRectOrShapeRadialGradient } from "@orvane/core/drawingml/path-gradient";
import type { TextStyle } from "./text-style.ts";

/** A picture needs no more pixels than this in either direction. */
const MOST_PICTURE_PIXELS = 4096;

export interface TextFillFrame extends Pick<ShapePainting, "pictureOf"> {
  readonly pxPerPt: number;
  /** A gradient or picture runs over this box. Without one it stays unseen. */
  readonly spreadBox?: Rect | undefined;
  /** All that the letters can reach, for gradients that are painted no further. */
  readonly room?: Rect | undefined;
}

export function textFillStyle(
  context: Context2d,
  { spreadFill, patternFill, color }: TextStyle,
  { pxPerPt, spreadBox, room, pictureOf }: TextFillFrame,
): Brush {
  if (spreadFill?.fillType === "image") {
    const paint = pictureOf?.(spreadFill);
    return (paint && spreadBox && pictureBrush(context, paint, spreadBox)) ?? color;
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

/** Letters that reach beyond the box find the picture there once more. */
function pictureBrush(
  context: Context2d,
  paint: PicturePainter,
  { x, y, w, h }: Rect,
): Brush | undefined {
  if (!(w > 0 && h > 0)) return undefined;
  const pixels = Math.sqrt(Math.abs(determinant(currentTransform(context) ?? identity)));
  const pixelsAlong = (length: number) =>
    Math.min(MOST_PICTURE_PIXELS, Math.max(1, Math.ceil(length * pixels)));
  const [across, down] = [pixelsAlong(w), pixelsAlong(h)];
  const surface = createBrushSurface(across, down);
  if (!surface) return undefined;
  surface.context.scale(across / w, down / h);
  paint(surface.context, { x: 0, y: 0, w, h }, { rotationDeg: 0, flipH: false, flipV: false });
  const place = multiply(translation(x, y), scaling(w / across, h / down));
  return surfacePattern(context, surface, "repeat", place);
}

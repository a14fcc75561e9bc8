// Fills whole rectangles: slides, tables and their cells. Pictures that fill shapes are
// painted here too, and cut to their outline by others.

import { type Context2d, clipToRect } from "@orvane/core/canvas/context-2d";
import type { Fill, ImageFill, Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { fillBrush } from "@orvane/core/drawingml/fill-brush";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import { paintPictureFill } from "@orvane/core/image/picture-fill";
import type { SlidePainting } from "./slide-painting.ts";

type FillPainting = Pick<SlidePainting, "scale" | "pictures">;

/**
 * Gives turn to the brush or picture only; the rectangle itself is not rotated here.
 */
export function fillBox(
  context: Context2d,
  fill: Fill | null | undefined,
  turn: ShapeTransform,
  box: Rect,
  painting: FillPainting,
): void {
  const { x, y, w, h } = box;
  if (fill?.fillType === "image") {
    // The picture may reach beyond the box, and without the restore the clip would also cut
    // whatever is painted later.
    context.save();
    clipToRect(context, x, y, w, h);
    paintImageFill(context, fill, turn, box, painting);
    context.restore();
    return;
  }
  const patternScale = EMU_PER_POINT * painting.scale;
  const brush = fillBrush(fill, context, { rect: box, rotation: turn.rotationDeg, patternScale });
  // What was there before stays visible; a slide's background relies on this to remain white.
  if (!brush) return;
  context.fillStyle = brush;
  context.fillRect(x, y, w, h);
}

/** The fill may reach beyond the box. */
export function paintImageFill(
  context: Context2d,
  fill: ImageFill,
  turn: ShapeTransform,
  box: Rect,
  { scale, pictures }: FillPainting,
): void {
  // Looked up by the fill object itself, so the copy with a resolution made below would not do as
  // a key.
  const picture = pictures.get(fill);
  // Written as a negation so that NaN sizes are turned away along with zero and negative ones.
  if (!picture || !("image" in picture) || !(box.w > 0 && box.h > 0)) return;
  const { image, header } = picture;
  // A resolution of 0 counts as missing: with 0 in the fill and 144 in the header, 144 is used.
  const dpi = fill.dpi || header?.resolution?.dpiX;
  paintPictureFill(context, dpi ? { ...fill, dpi } : fill, image, {
    box,
    unitsPerPoint: EMU_PER_POINT * scale,
    turn,
    ownSize: header?.dimensions,
  });
}

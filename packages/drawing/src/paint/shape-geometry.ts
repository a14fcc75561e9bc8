// Fill, line and arrowheads of the elements of a slide.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { drawUprightShape, type ShapePainting } from "@orvane/core/drawingml/draw-shape";
import type { Fill, Line, Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { shownImage } from "@orvane/core/image/shown-pictures";
import type { ElementBase } from "@orvane/core/models/slide";
import { paintImageFill } from "./box-fill.ts";
import type { ElementOutline } from "./element-outline.ts";
import type { SlidePainting } from "./slide-painting.ts";

/**
 * Only what the drawing needs of an element, so that callers can pass parts that aren't whole
 * elements. A fill or stroke that is null or missing is left out of the shape.
 */
type Look = Pick<ElementBase, "rotation" | "flipH" | "flipV"> & {
  readonly fill?: Fill | null | undefined;
  readonly stroke?: Line | null | undefined;
};

export function paintShapeGeometry(
  context: Context2d,
  { fill, stroke, rotation: rotationDeg, flipH, flipV }: Look,
  geometry: ElementOutline,
  rect: Rect,
  painting: Pick<SlidePainting, "scale" | "pictures">,
  onFilled?: ShapePainting["onFilled"],
): void {
  // The stroke's width goes from EMU to points because the scale handed on below is pixels to a
  // point: 25400 EMU become 2, and at one pixel to a point the line is 2 pixels wide.
  const shape = {
    rect,
    geometry,
    transform: { rotationDeg, flipH, flipV },
    ...(fill && { fill }),
    ...(stroke && { stroke: { ...stroke, width: stroke.width / EMU_PER_POINT } }),
  };
  const fillPictures = picturesForFills(painting);
  drawUprightShape(context, shape, painting.scale * EMU_PER_POINT, { onFilled, ...fillPictures });
}

export function picturesForFills(
  painting: Pick<SlidePainting, "scale" | "pictures">,
): Pick<ShapePainting, "pictureOf"> {
  // Gives nothing for a picture that has no image to show. Otherwise the result is a function that
  // paints the image later, into whichever layer and box the shape drawing passes to it.
  return {
    pictureOf: (picture) =>
      shownImage(painting.pictures, picture) &&
      ((layer, box, turn) => paintImageFill(layer, picture, turn, box, painting)),
  };
}

// A fill as an image of its own, as large as the picture that it covers or replaces.
// Only the picture's frame is filled, not what other effects have added around it.

import { clipToRect } from "../../canvas/context-2d.ts";
import { createSurface, releaseSurface } from "../../canvas/surfaces.ts";
import { withStrictBrushSurfaces } from "../../drawingml/brush-surface.ts";
import { parseColor } from "../../drawingml/colours.ts";
import type { Fill, ImageFill } from "../../drawingml/drawing-records.ts";
import { EMU_PER_POINT } from "../../drawingml/emu.ts";
import { fillBrush } from "../../drawingml/fill-brush.ts";
import { paintPictureFill } from "../picture-fill.ts";
import { type EffectGeometry, type EffectImage, transparentImage } from "./composite.ts";
import { type ImageEffectRecipe, samplingOf } from "./recipe.ts";
import { unsupportedEffect } from "./work-budget.ts";

/** The pictures of image fills, each in an image of its own. */
export type FillImages = ReadonlyMap<ImageFill, ImageBitmap>;

/** What patterns and gradients may draw on: two by two tiles. */
const BRUSH_PIXELS = 4 * 512 * 512;

/**
 * Told from the kind of fill alone, before anything is painted. The planner passes the pixels of
 * the whole image, not just of its frame, because the result is made and read back at that size.
 */
export function effectFillCost(
  fill: Fill,
  pixels: number,
): { readonly work: number; readonly extraPixels: number } {
  switch (fill.fillType) {
    case "none":
      return { work: 0, extraPixels: 0 };
    case "solid":
      return { work: pixels, extraPixels: 0 };
    case "image":
      return { work: 2 * pixels, extraPixels: 0 };
    case "pattern":
      return { work: 2 * pixels + BRUSH_PIXELS, extraPixels: BRUSH_PIXELS };
    case "gradient": {
      const { length } = fill.stops;
      // Grows as n log n: four stops give 2 * 4 * (1 + 2) = 24. The maximum keeps one stop, whose
      // logarithm is 0, at 4, and an empty list at 0 where the logarithm of 0 would lead to NaN.
      const sorting = 2 * length * (1 + Math.max(1, Math.ceil(Math.log2(length))));
      return { work: 2 * pixels + BRUSH_PIXELS + sorting, extraPixels: BRUSH_PIXELS };
    }
  }
}

export function renderEffectFill(
  fill: Fill,
  geometry: EffectGeometry,
  recipe: ImageEffectRecipe,
  images: FillImages,
): EffectImage {
  if (fill.fillType === "none") return transparentImage(geometry);
  if (fill.fillType === "solid") return solidImage(fill.color, geometry);

  const { width, height, frame } = geometry;
  const surface = createSurface(width, height, { willReadFrequently: true });
  // Thrown before the try block, so the finally clause only ever sees a surface that exists.
  if (!surface) throw unsupportedEffect("Image fill surface unavailable");
  const { context } = surface;
  try {
    const { ex, ey } = samplingOf(recipe);
    // Drawing is done in points. With ex at half of EMU_PER_POINT there are two pixels to a point,
    // so a frame 300 pixels wide becomes a box of 150 points, which the scale brings back to 300.
    const [pixelsAcross, pixelsDown] = [EMU_PER_POINT / ex, EMU_PER_POINT / ey];
    context.translate(frame.x, frame.y);
    context.scale(pixelsAcross, pixelsDown);
    const box = { x: 0, y: 0, w: frame.width / pixelsAcross, h: frame.height / pixelsDown };
    const rotation = fillRotation(recipe);
    if (fill.fillType === "image") {
      const image = images.get(fill);
      if (!image) throw unsupportedEffect("Image fill source unavailable");
      clipToRect(context, 0, 0, box.w, box.h);
      const turn = { rotationDeg: rotation, flipH: false, flipV: false };
      const isPainted = paintPictureFill(context, fill, image, { box, unitsPerPoint: 1, turn });
      // A tiled fill that could not be painted fails the effect; a stretched one that paints
      // nothing leaves the frame transparent.
      if (!isPainted && fill.tile) throw unsupportedEffect("Image fill surface unavailable");
    } else {
      const brush = withStrictBrushSurfaces(() =>
        fillBrush(fill, context, { rect: box, rotation, patternScale: 1 }),
      );
      // A string is a plain colour. That is accepted for a gradient, but for a pattern it would
      // mean that the pattern was lost.
      if (!brush || (fill.fillType === "pattern" && typeof brush === "string")) {
        throw unsupportedEffect("Malformed or unavailable image-effect fill brush");
      }
      context.fillStyle = brush;
      context.fillRect(0, 0, box.w, box.h);
    }
    // Reading pixels ignores the translation and scale set above, so this takes the whole image.
    // The data is a copy and outlives the surface.
    const { data } = context.getImageData(0, 0, width, height);
    return { data, width, height, frame };
  } finally {
    releaseSurface(surface);
  }
}

function solidImage(color: string, geometry: EffectGeometry): EffectImage {
  const image = transparentImage(geometry);
  const { r, g, b, alpha } = parseColor(color);
  // The four bytes are written in memory order and read back as one word on the same machine, so
  // its byte order does not matter. An alpha of 0.5 becomes 128.
  const [pixel = 0] = new Uint32Array(Uint8Array.of(r, g, b, Math.round(alpha * 255)).buffer);
  const pixels = new Uint32Array(image.data.buffer);
  const { frame, width } = geometry;
  const left = Math.max(0, frame.x);
  const right = Math.min(width, frame.x + frame.width);
  const bottom = Math.min(geometry.height, frame.y + frame.height);
  // Needed for a frame that lies wholly to the side. With x = -60 and a width of 50, right is -10,
  // and in row 0 `fill` would count that from the end of the array and paint almost the whole
  // image.
  if (left >= right) return image;
  for (let y = Math.max(0, frame.y); y < bottom; y++) {
    pixels.fill(pixel, y * width + left, y * width + right);
  }
  return image;
}

/** A mirrored shape turns the other way. */
function fillRotation({ hostRotation = 0, hostFlipH, hostFlipV }: ImageEffectRecipe): number {
  // Flips in both directions amount to a half turn and keep the sense of rotation; a single one
  // turns 30 degrees into -30. An absent flip must count as false, or undefined and false would
  // look like a mirrored shape.
  return (hostFlipH ?? false) === (hostFlipV ?? false) ? hostRotation : -hostRotation;
}

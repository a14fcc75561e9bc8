// The outline of a face, as rings of points between the pixels that it is painted with.

import { releaseSurface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { paintFlatPicture } from "@orvane/core/drawingml/flat-picture";
import { type Ring, traceRings } from "@orvane/core/drawingml/glyph-contours";
import { cornersOf } from "@orvane/core/drawingml/rect-bounds";
import { type Coverage, silhouetteOf } from "./silhouette.ts";
import type { SolidContent } from "./solid-content.ts";

/** Where a picture is all specks, tracing each of them would take too long. */
const MOST_CROSSINGS = 6000;

/** Points lie between the pixels, so that these need not be as many as the device has. */
const LONGEST_SIDE = 512;

export interface Outline {
  readonly rings: readonly Ring[];
  /** Light shines through the face. */
  readonly isTranslucent: boolean;
  readonly picture: ImageData;
}

/** `pixels` is what the device has for each unit. */
export function outlineOf(
  { measureInk, paint, allowance }: SolidContent,
  pixels: number,
): Outline | undefined {
  const ink = measureInk();
  const density = Math.min(pixels, LONGEST_SIDE / Math.max(ink.w, ink.h));
  const flat = paintFlatPicture(ink, density, paint, allowance);
  if (!flat) return undefined;
  const { canvas, context, box } = flat;
  const picture = context.getImageData(0, 0, canvas.width, canvas.height);
  releaseSurface(flat);
  const silhouette = silhouetteOf(picture);
  const { isTranslucent } = silhouette;
  return { rings: ringsOf(silhouette, box), isTranslucent, picture };
}

/** One of nothing but specks counts as a whole. */
function ringsOf(silhouette: Coverage, box: Rect): readonly Ring[] {
  return countCrossings(silhouette.values) > MOST_CROSSINGS
    ? [cornersOf(box)]
    : traceRings(silhouette, box);
}

function countCrossings(values: Uint8ClampedArray): number {
  let crossings = 0;
  for (let index = 1; index < values.length; index++) {
    if (values[index]! < 128 !== values[index - 1]! < 128) crossings++;
  }
  return crossings;
}

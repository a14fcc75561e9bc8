// The outline of a face, as rings of points between the pixels that it is painted with.

import type { Point } from "@orvane/core/canvas/affine";
import { releaseSurface } from "@orvane/core/canvas/surfaces";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { contours } from "d3-contour";
import { paintFlatPicture } from "./flat-picture.ts";
import { type Coverage, silhouetteOf } from "./silhouette.ts";
import type { SolidContent } from "./solid-content.ts";

/** Outer ones turn the other way than holes. */
export type Ring = readonly Point[];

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
  const flat = paintFlatPicture(ink, density, allowance, paint);
  if (!flat) return undefined;
  const { canvas, context, box } = flat;
  const picture = context.getImageData(0, 0, canvas.width, canvas.height);
  releaseSurface(flat);
  const silhouette = silhouetteOf(picture);
  const { isTranslucent } = silhouette;
  return { rings: traceRings(silhouette, box), isTranslucent, picture };
}

/** `box` is where the picture lies. One of nothing but specks counts as a whole. */
function traceRings({ values, width, height }: Coverage, box: Rect): readonly Ring[] {
  const isSpeckled = countCrossings(values) > MOST_CROSSINGS;
  const traced = contours().size([width, height]);
  const whole = [
    [0, 0],
    [width, 0],
    [width, height],
    [0, height],
  ];
  // It reads them only, whatever kind of list they are in.
  const rings = isSpeckled
    ? [whole]
    : traced
        .contour(values as unknown as number[], 127.5)
        .coordinates.flat()
        .map((ring) => ring.slice(1));
  return rings.map((ring) =>
    ring.map(([x = 0, y = 0]) => ({
      x: box.x + (x * box.w) / width,
      y: box.y + (y * box.h) / height,
    })),
  );
}

function countCrossings(values: Uint8ClampedArray): number {
  let crossings = 0;
  for (let index = 1; index < values.length; index++) {
    if (values[index]! < 128 !== values[index - 1]! < 128) crossings++;
  }
  return crossings;
}

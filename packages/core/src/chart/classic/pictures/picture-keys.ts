// The names under which the pictures of charts are kept. A picture with effects looks
// different in every host and at every size, and has a name for each.

import type { ImageFill } from "../../../drawingml/drawing-records.ts";
import { imageKey } from "../../../image/image-targets.ts";
import type { ChartHost } from "../../chart-pictures.ts";
import type { ChartFillOccurrence } from "./fill-lookup.ts";

/** Whether the fill is made ready for each size at which it shows, not once for its chart. */
export function chartImageFillNeedsRenderedSize({ blipEffects = [] }: ImageFill): boolean {
  return blipEffects.length > 0;
}

export function chartFillRenderedSize(
  _fill: ImageFill,
  widthPt: number,
  heightPt: number,
): ChartFillOccurrence {
  return { widthPt, heightPt };
}

export function chartImageFillKey({ imagePath, blipEffects, duotone }: ImageFill): string {
  const isPlain = !blipEffects?.length && !duotone;
  return imageKey(imagePath, isPlain ? undefined : { blipEffects, duotone });
}

export function chartImageFillHostKey(fill: ImageFill, host?: ChartHost): string {
  const key = chartImageFillKey(fill);
  if (!host || !chartImageFillNeedsRenderedSize(fill)) return key;
  return JSON.stringify([key, host.rotation, host.flipH, host.flipV, fill.rotWithShape]);
}

export function chartFillRenderedSizeKey(
  fill: ImageFill,
  host?: ChartHost,
  occurrence?: ChartFillOccurrence,
): string {
  const key = chartImageFillHostKey(fill, host);
  return occurrence ? JSON.stringify([key, occurrence.widthPt, occurrence.heightPt]) : key;
}

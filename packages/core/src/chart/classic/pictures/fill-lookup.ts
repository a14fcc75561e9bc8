// Pictures are made ready before a chart is painted. Whoever has it painted hands in
// where to find them, and that holds for all painters until the chart is done.

import type { ImageFill } from "../../../drawingml/drawing-records.ts";

/** The size at which a fill is drawn, in points. */
export interface ChartFillOccurrence {
  readonly widthPt: number;
  readonly heightPt: number;
}

/** Null for a picture that is known to be unavailable, nothing for one that is not known. */
export type ChartImageFillLookup = (
  fill: ImageFill,
  occurrence?: ChartFillOccurrence,
) => ImageBitmap | OffscreenCanvas | null | undefined;

let current: ChartImageFillLookup | undefined;

export function withFillLookup<Result>(
  lookup: ChartImageFillLookup | undefined,
  paint: () => Result,
): Result {
  const outer = current;
  current = lookup;
  try {
    return paint();
  } finally {
    current = outer;
  }
}

export function currentFillLookup(): ChartImageFillLookup | undefined {
  return current;
}

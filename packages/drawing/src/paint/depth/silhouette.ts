// What a painted picture covers, as if it were opaque.

import type { PixelDensities } from "@orvane/core/drawingml/glyph-contours";

export interface Coverage extends PixelDensities {
  /** Light shines through what was painted. */
  readonly isTranslucent: boolean;
}

/** If a picture fades out everywhere, what is denser than half of this counts. */
const FAINTEST = 64;
/** Every so many pixels tell how dense a picture is. */
const SAMPLED = 7;

export function silhouetteOf({ data, width, height }: ImageData): Coverage {
  const values = new Uint8ClampedArray(width * height);
  const counts = new Uint32Array(256);
  for (let index = 0; index < values.length; index++) {
    const alpha = data[4 * index + 3]!;
    values[index] = alpha;
    if (index % SAMPLED === 0) counts[alpha]!++;
  }
  const covered = Math.ceil(values.length / SAMPLED) - counts[0]!;
  const density = counts.findIndex((count, alpha) => alpha > 8 && count > covered / 32);
  const full = density < 0 ? FAINTEST : density;
  const isTranslucent = full < 250;
  if (isTranslucent) {
    for (let index = 0; index < values.length; index++) {
      values[index] = (values[index]! * 255) / full;
    }
  }
  return { values, width, height, isTranslucent };
}

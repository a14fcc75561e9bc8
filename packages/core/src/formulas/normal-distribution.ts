// The bell curve of chance, around 0 and with a width of 1.

import { endOf } from "./distributions.ts";

export const normalDensity = (place: number): number =>
  Math.exp(-(place ** 2) / 2) / Math.sqrt(2 * Math.PI);

/** Up to here, the sum of growing powers is exact; farther out, a fraction of fractions is. */
const FAR = 3;
const FRACTIONS = 60;

/** How much of all lies below a place. */
export function normalShare(place: number): number {
  const size = Math.abs(place);
  if (size < FAR) {
    let [term, total] = [size, size];
    for (let power = 3; Math.abs(term) > 1e-17; power += 2) {
      term *= size ** 2 / power;
      total += term;
    }
    return 0.5 + Math.sign(place) * total * normalDensity(size);
  }
  let below = size;
  for (let step = FRACTIONS; step > 0; step -= 1) below = size + step / below;
  const tail = normalDensity(size) / below;
  return place < 0 ? tail : 1 - tail;
}

/** The place below which so much lies. The share is more than 0 and less than 1. */
export const normalPlace = (share: number): number =>
  endOf((place) => normalShare(place) < share, -40, 40);

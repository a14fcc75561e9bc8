// Numbers are rounded as they look, not as they are stored: 2.345 is a bit less than that.

import { exact } from "./totals.ts";

export type Rounding = (number: number) => number;

/** Halves go away from zero, as they look: 2.345 becomes 2.35. */
export function rounded(number: number, digits: number, way: Rounding): number {
  const places = Math.trunc(digits);
  const shifted = withPointMoved(exact(Math.abs(number)), places);
  if (!Number.isFinite(shifted)) return number;
  return Math.sign(number) * withPointMoved(way(exact(shifted)), -places);
}

/** A product with a power of ten would not be exact. */
function withPointMoved(number: number, places: number): number {
  // Very small and very large numbers are written with a power of their own.
  const [digits, power = 0] = String(number).split("e");
  return Number(`${digits}e${Number(power) + places}`);
}

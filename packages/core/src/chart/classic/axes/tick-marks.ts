// The short strokes across an axis. "Out" is the side of the labels.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { TickMark } from "../../axis-model.ts";

/** Points on one side of the axis. */
const lengths = { major: 4, minor: 2.5 };

export type TickKind = keyof typeof lengths;

/** How far the marks reach on each side of their axis. */
export function tickExtent(mark: TickMark = "none", kind: TickKind, scale: number) {
  const length = lengths[kind] * scale;
  return {
    outside: mark === "out" || mark === "cross" ? length : 0,
    inside: mark === "in" || mark === "cross" ? length : 0,
  };
}

/** Points out from the axis, as a unit vector. */
export interface Outward {
  readonly dx: number;
  readonly dy: number;
}

/** Adds the tick to the path that the context has begun. */
export function traceTick(
  context: Context2d,
  x: number,
  y: number,
  { dx, dy }: Outward,
  { outside, inside }: ReturnType<typeof tickExtent>,
): void {
  if (outside === 0 && inside === 0) return;
  context.moveTo(x - dx * inside, y - dy * inside);
  context.lineTo(x + dx * outside, y + dy * outside);
}

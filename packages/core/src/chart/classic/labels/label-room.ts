// Keeps data labels off each other: one that would lie on another moves up or down by as many
// lines as it takes, but not far, since it must still be seen where it belongs.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import { rectWithin } from "../../../drawingml/rect-bounds.ts";

/** Where there are more, no place is free anyway. */
const MOST_LABELS = 400;
const FARTHEST = 3;
/** Labels that overlap no more than this only touch. */
const TOLERANCE = 0.5;

/** `taken` learns of the place. */
export function findLabelRoom(box: Rect, taken: Rect[], { y: top, h: height }: Rect): Rect {
  if (taken.length >= MOST_LABELS) return box;
  const steps = Array.from({ length: FARTHEST }, (_, at) => [-(at + 1), at + 1]).flat();
  const free = [0, ...steps]
    .map((step) => ({ ...box, y: box.y + step * box.h }))
    .filter(({ y, h }) => y === box.y || (y >= top && y + h <= top + height))
    .find((place) => !taken.some((other) => overlap(place, other)));
  const place = free ?? box;
  taken.push(place);
  return place;
}

function overlap(one: Rect, other: Rect): boolean {
  const { w = 0, h = 0 } = rectWithin(one, other) ?? {};
  return Math.min(w, h) > TOLERANCE;
}

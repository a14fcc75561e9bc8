// How far the labels of a category axis stand from it.

import type { CategoryAxis } from "../../axis-model.ts";

const AUTOMATIC_GAP_PT = 3;

/** Grows with letters whose size the author chose, and by the author's own percentage. */
export function labelGap(
  { fontSizeHpt, labelOffsetPercent = 100 }: CategoryAxis,
  fontPx: number,
  scale: number,
): number {
  const gap = fontSizeHpt === undefined ? AUTOMATIC_GAP_PT * scale : fontPx * 0.4;
  return (gap * labelOffsetPercent) / 100;
}

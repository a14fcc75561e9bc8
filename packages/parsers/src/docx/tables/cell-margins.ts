// Which of the margins stated for a cell, its row, its table and its style count. A file
// names sides by the page or by the direction of reading.

import type { MarginSet, MarginSide } from "../styles/table-look.ts";
import { pointsOf } from "./preferred-width.ts";

/** The strongest set comes first. */
export function marginOf(
  side: MarginSide,
  sets: readonly (MarginSet | undefined)[],
  isRightToLeft = false,
): number | undefined {
  const [start, end] = isRightToLeft ? (["right", "left"] as const) : (["left", "right"] as const);
  for (const set of sets) {
    const read = side === start ? set?.start : side === end ? set?.end : undefined;
    const width = read ?? set?.[side];
    const points = width?.type === "nil" ? 0 : pointsOf(width);
    if (points !== undefined) return points;
  }
  return undefined;
}

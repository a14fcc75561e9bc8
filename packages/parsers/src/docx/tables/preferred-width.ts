/*
 * Turns stated widths into points or shares of the whole: `dxa` counts twentieths of a point, so
 * 1000 gives 50, and `pct` 2500 gives 0.5.
 */
import type { PreferredWidth } from "@orvane/core/models/word-tables";
import type { Width } from "../styles/table-look.ts";

/** Nothing for widths that are no length. */
export function pointsOf(width: Width | undefined): number | undefined {
  return width?.type === "dxa" ? width.value / 20 : undefined;
}

export function preferredWidth(width: Width | undefined): PreferredWidth | undefined {
  if (!width || width.value <= 0) return undefined;
  if (width.type === "pct") return { widthPct: width.value / 5000 };
  return width.type === "dxa" ? { widthPt: width.value / 20 } : undefined;
}

// Dots and dashes that fill a tab. They stand on one grid for the whole page, so that
// those of neighbouring lines lie below each other.

import type { RectPt } from "../rects.ts";
import type { PositionedGlyph, RetainedTabSegment } from "./placement-records.ts";

type LeaderShape = NonNullable<RetainedTabSegment["leaderShape"]>;

export function planLeaderGlyphs(
  interval: RectPt,
  baselinePt: number,
  { advancePt, text, ...look }: LeaderShape,
): PositionedGlyph[] {
  const first = Math.ceil(interval.xPt / advancePt - 1e-6);
  const end = Math.floor((interval.xPt + interval.widthPt) / advancePt + 1e-6);
  if (end <= first) return [];
  const origin = { xPt: first * advancePt, yPt: baselinePt };
  return [{ ...look, text: text.repeat(end - first), origin }];
}

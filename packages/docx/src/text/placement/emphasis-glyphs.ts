// Marks above or below each character of an emphasized text, all at one height.

import { greatest } from "../extremes.ts";
import type { Point } from "../rects.ts";
import type { PositionedGlyph, RetainedCluster, RetainedTypography } from "./placement-records.ts";

type Emphasis = NonNullable<RetainedTypography["emphasis"]>;

/** From the characters, as a share of the size. */
const DISTANCE = 0.06;

export function planEmphasisGlyphs(
  { authored, mark, clusterInk }: Emphasis,
  origin: Point,
  clusters: readonly RetainedCluster[],
): PositionedGlyph[] {
  const { inkBounds, ...look } = mark;
  const gapPt = mark.fontSizePt * DISTANCE;
  const yPt =
    authored === "underDot"
      ? origin.yPt + greatest(clusterInk.map((ink) => ink.descentPt)) + gapPt + inkBounds.ascentPt
      : origin.yPt - greatest(clusterInk.map((ink) => ink.ascentPt)) - gapPt - inkBounds.descentPt;
  const markCentrePt = (inkBounds.xMinPt + inkBounds.xMaxPt) / 2;
  return clusters.flatMap(({ offsetPt, advancePt, glyphAdvancePt = advancePt }, index) => {
    const ink = clusterInk[index];
    // Blank characters are not marked.
    if (!ink || ink.xMaxPt <= ink.xMinPt) return [];
    const centrePt = origin.xPt + offsetPt + glyphAdvancePt / 2;
    return [{ ...look, origin: { xPt: centrePt - markCentrePt, yPt } }];
  });
}

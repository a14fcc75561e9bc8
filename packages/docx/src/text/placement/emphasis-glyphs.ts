// Marks above or below each character of an emphasized text, at one height for all its words.

import { greatest } from "../extremes.ts";
import type { PointPt } from "../rects.ts";
import type { PositionedGlyph, RetainedCluster, RetainedTypography } from "./placement-records.ts";

type Emphasis = NonNullable<RetainedTypography["emphasis"]>;

/** The distance from the characters, as a share of the font size. */
const DISTANCE = 0.06;

/** `uprightMiddlePt`: of characters that stand upright in a vertical line. */
export function planEmphasisGlyphs(
  { authored, mark, clusterInk, lineInk }: Emphasis,
  origin: PointPt,
  clusters: readonly RetainedCluster[],
  uprightMiddlePt: number | undefined,
): PositionedGlyph[] {
  const { inkBounds, ...look } = mark;
  const gapPt = mark.fontSizePt * DISTANCE;
  if (uprightMiddlePt !== undefined) {
    const widthPt = greatest(clusters.map((own) => own.glyphAdvancePt ?? own.advancePt));
    const markWidthPt = inkBounds.xMaxPt - inkBounds.xMinPt;
    const yPt = uprightMiddlePt - (widthPt + markWidthPt) / 2 - gapPt;
    return centresOf(clusters, clusterInk).map((centrePt) => ({
      ...look,
      origin: { xPt: origin.xPt + centrePt, yPt },
      glyphOrientation: "upright",
    }));
  }
  const ink = [lineInk, ...clusterInk];
  const yPt =
    authored === "underDot"
      ? origin.yPt + greatest(ink.map(({ descentPt }) => descentPt)) + gapPt + inkBounds.ascentPt
      : origin.yPt - greatest(ink.map(({ ascentPt }) => ascentPt)) - gapPt - inkBounds.descentPt;
  const markCentrePt = (inkBounds.xMinPt + inkBounds.xMaxPt) / 2;
  return centresOf(clusters, clusterInk).map((centrePt) => ({
    ...look,
    origin: { xPt: origin.xPt + centrePt - markCentrePt, yPt },
  }));
}

/** Blank characters are not marked. */
function centresOf(
  clusters: readonly RetainedCluster[],
  clusterInk: Emphasis["clusterInk"],
): number[] {
  return clusters.flatMap(({ offsetPt, advancePt, glyphAdvancePt = advancePt }, index) => {
    const ink = clusterInk[index];
    return ink && ink.xMaxPt > ink.xMinPt ? [offsetPt + glyphAdvancePt / 2] : [];
  });
}

// The graphemes of a text with all that widens and narrows them on their line.

import { autoSpaceLeading } from "./add-to-line.ts";
import type { RetainedCluster } from "./placement-records.ts";
import { segmentAdvance } from "./segment-advance.ts";
import type { TextSegment } from "./segment-records.ts";
import type { VisibleTextContext } from "./visible-text.ts";

/** Raised and lowered signs, as shares of the run's own font size. */
const superscriptRaise = 0.33;
const subscriptDrop = 0.08;

export function glyphScale({ style, fitText }: TextSegment): number {
  return style.charScale * (fitText?.glyphScale ?? 1);
}

/** From the baseline of the line, downwards. */
export function baselineShift({ style, lineRelativePosition = 0 }: TextSegment): number {
  const { vertAlign, fontSize } = style;
  const drop =
    vertAlign === "superscript" ? -superscriptRaise : vertAlign === "subscript" ? subscriptDrop : 0;
  return drop * fontSize - lineRelativePosition;
}

export function retainClusters(
  segment: TextSegment,
  start: number,
  { characterGrid }: VisibleTextContext,
): RetainedCluster[] {
  const scale = glyphScale(segment);
  const yPt = baselineShift(segment);
  let xPt = (segment.leadingWordBoundaryPt ?? 0) + autoSpaceLeading(segment);
  const clusters = (segment.shapedClusters ?? []).map(({ range, advancePt }) => {
    const natural = advancePt * scale;
    const own = segmentAdvance(segment, range.start, range.end, advancePt, characterGrid);
    const offset = { xPt, yPt };
    // A joining letter may narrow the one before it by more than its own width.
    xPt += natural < 0 ? own : Math.max(0, own);
    return {
      range: { start: start + range.start, end: start + range.end },
      offset,
      advancePt: Math.max(0, own),
      glyphAdvancePt: Math.max(0, natural),
    };
  });
  return compressTrailingSpaces(segment, clusters);
}

/** Spaces at the end of a Latin word share what the line takes from them. */
function compressTrailingSpaces(
  { text, latinSpaceCompressionPt }: TextSegment,
  clusters: RetainedCluster[],
): RetainedCluster[] {
  const spaces = text.length - text.replace(/ +$/, "").length;
  if (!latinSpaceCompressionPt || spaces === 0) return clusters;
  const sharePt = latinSpaceCompressionPt / spaces;
  const first = clusters.length - spaces;
  return clusters.map((cluster, index) => {
    if (index < first) return cluster;
    const { offset, advancePt } = cluster;
    return {
      ...cluster,
      offset: { ...offset, xPt: offset.xPt - (index - first) * sharePt },
      advancePt: Math.max(0, advancePt - sharePt),
    };
  });
}

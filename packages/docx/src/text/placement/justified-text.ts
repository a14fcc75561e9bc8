// Opens a text at the places where its line is stretched: graphemes move apart, and the
// calls that draw them are cut there.

import type { SegmentStretch } from "@orvane/core/text/justification-gaps";
import { codePointOffsets } from "./justification-plans.ts";
import type { RetainedCluster, RetainedTextSegment, TextPaintOp } from "./placement-records.ts";

export interface SplitText {
  readonly clusters: readonly RetainedCluster[];
  readonly paintOps: readonly TextPaintOp[];
}

export function splitForJustification(
  segment: RetainedTextSegment,
  stretch: SegmentStretch | undefined,
): SplitText {
  const { clusters, basePaintOps } = segment;
  if (!stretch?.splitBefore.length) return { clusters, paintOps: basePaintOps };
  const { splitBefore, gapDeltas } = stretch;
  const offsets = codePointOffsets(segment.text);
  // splitBefore and gapDeltas run in parallel. Each split is an index into offsets, and the map
  // holds its delta under the position found there, so that it can be matched with where clusters
  // and ops start.
  const deltas = new Map(splitBefore.map((split, at) => [offsets[split]!, gapDeltas[at]!]));
  // Gaps add up along the text: with deltas of 2 and 3 before the second and the third cluster,
  // the first stays, the second moves by 2 and the third by 5.
  let shiftPt = 0;
  const shifted = clusters.map((cluster) => {
    shiftPt += deltas.get(cluster.range.start) ?? 0;
    return { ...cluster, offsetPt: cluster.offsetPt + shiftPt };
  });
  return {
    clusters: shifted,
    paintOps: spreadEvenly(segment, stretch) ?? cutOps(segment, shifted, deltas),
  };
}

/** Equal gaps between all characters are no more than letter spacing. */
function spreadEvenly(
  { basePaintOps, clusters }: RetainedTextSegment,
  { splitBefore, gapDeltas }: SegmentStretch,
): TextPaintOp[] | undefined {
  const [op] = basePaintOps;
  const [delta] = gapDeltas;
  // Four clusters need three splits of one size here. Anything else, such as a second op, gives
  // undefined, and cutOps does the work.
  const isEven =
    op !== undefined &&
    basePaintOps.length === 1 &&
    splitBefore.length === clusters.length - 1 &&
    gapDeltas.every((other) => other === delta);
  return isEven ? [{ ...op, letterSpacingPt: op.letterSpacingPt + delta! }] : undefined;
}

function cutOps(
  { basePaintOps, clusters: before }: RetainedTextSegment,
  clusters: readonly RetainedCluster[],
  deltas: ReadonlyMap<number, number>,
): TextPaintOp[] {
  const placeOf = new Map(clusters.map(({ range, offsetPt }) => [range.start, offsetPt]));
  const placeBefore = new Map(before.map(({ range, offsetPt }) => [range.start, offsetPt]));
  const cuts = [...deltas.keys()];
  return basePaintOps.flatMap((op) => {
    const { start, end } = op.range;
    // A cut at the op's start is left out, as the first piece finds its shifted place in placeOf.
    // Over 0 to 6, cuts at 2 and 6 give the starts 0 and 2, so the pieces cover 0 to 2 and 2 to 6.
    const starts = [start, ...cuts.filter((cut) => cut > start && cut < end)];
    // Upright characters hang on the middle of their cell.
    const fromCellPt = op.offset.xPt - (placeBefore.get(start) ?? op.offset.xPt);
    return starts.map((from, index) => {
      const range = { start: from, end: starts[index + 1] ?? end };
      const text = op.text.slice(range.start - start, range.end - start);
      const xPt = (placeOf.get(from) ?? op.offset.xPt) + fromCellPt;
      return { ...op, text, range, offset: { ...op.offset, xPt } };
    });
  });
}

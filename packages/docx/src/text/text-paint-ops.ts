// The calls that draw a text. One is enough as long as all its graphemes are spaced
// alike; where one is narrower or wider than its neighbours, the next call begins.

import type { RetainedCluster, TextPaintOp } from "./placement-records.ts";
import { baselineShift, glyphScale } from "./retained-clusters.ts";
import type { TextSegment } from "./segment-records.ts";

const sameSpacing = 1e-6;

export function textPaintOps(
  segment: TextSegment,
  start: number,
  clusters: readonly RetainedCluster[],
): TextPaintOp[] {
  const { text, textShapeRequest } = segment;
  const spacings = clusters.map(spacingAfter);
  const opOf = (first: number, end: number): TextPaintOp => {
    const range = { start: clusters[first]!.range.start, end: clusters[end - 1]!.range.end };
    return {
      text: text.slice(range.start - start, range.end - start),
      range,
      offset: { xPt: clusters[first]!.offset.xPt, yPt: baselineShift(segment) },
      direction: "ltr",
      letterSpacingPt: spacings[first]!,
      kerning: textShapeRequest.kerning ? "normal" : "none",
      scaleX: glyphScale(segment),
      writingMode: "horizontal-tb",
    };
  };

  const ops: TextPaintOp[] = [];
  let first = 0;
  for (let at = 1; at <= clusters.length; at++) {
    const isLast = at === clusters.length;
    if (!isLast && Math.abs(spacings[at - 1]! - spacings[first]!) <= sameSpacing) continue;
    ops.push(opOf(first, at));
    first = at;
  }
  return ops;
}

function spacingAfter({ advancePt, glyphAdvancePt = advancePt }: RetainedCluster): number {
  const spacing = advancePt - glyphAdvancePt;
  return Math.abs(spacing) <= sameSpacing ? 0 : spacing;
}

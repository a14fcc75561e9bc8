// The calls that draw a text. One is enough as long as all its graphemes are spaced
// alike; where one is narrower or wider than its neighbours, the next call begins.

import type { RetainedCluster, TextPaintOp } from "./placement-records.ts";
import { baselineShift, glyphScale } from "./retained-clusters.ts";
import type { TextSegment } from "./segment-records.ts";
import { sideBySidePaintOp, verticalPaintOps } from "./vertical-text-ops.ts";
import type { VisibleTextContext } from "./visible-text.ts";

const sameSpacing = 1e-6;

export function textPaintOps(
  segment: TextSegment,
  clusters: readonly RetainedCluster[],
  { text: service, verticalGlyphMeasurement, characterGrid }: VisibleTextContext,
): TextPaintOp[] {
  const { text, style, textShapeRequest } = segment;
  const spacings = clusters.map(spacingAfter);
  // `end` is exclusive, and the spacing of the first cluster speaks for the whole call.
  const opOf = (first: number, end: number): TextPaintOp => {
    const range = { start: clusters[first]!.range.start, end: clusters[end - 1]!.range.end };
    return {
      text: text.slice(range.start, range.end),
      range,
      offset: { xPt: clusters[first]!.offsetPt, yPt: baselineShift(segment) },
      direction: "ltr",
      letterSpacingPt: spacings[first]!,
      kerning: textShapeRequest.kerning ? "normal" : "none",
      scaleX: glyphScale(segment),
      writingMode: "horizontal-tb",
    };
  };

  // This has to come before any call of `opOf`, which reads the first and the last cluster
  // unchecked.
  if (clusters.length === 0) return [];
  if (style.tateChuYoko) return [sideBySidePaintOp(segment, opOf(0, clusters.length), service)];
  if (style.verticalRun) {
    const whole = opOf(0, clusters.length);
    return verticalPaintOps(segment, clusters, whole, verticalGlyphMeasurement, characterGrid);
  }
  const ops: TextPaintOp[] = [];
  let first = 0;
  // A cluster that is spaced differently still ends the call before it, since the space behind the
  // last grapheme only moves what follows, and the next call has its own offset. Spacings of 0,
  // 1.5 and 0 give the clusters 0 to 1 and then 2. The loop runs one past the last index to close
  // the last call.
  for (let at = 1; at <= clusters.length; at++) {
    const isLast = at === clusters.length;
    if (!isLast && Math.abs(spacings[at - 1]! - spacings[first]!) <= sameSpacing) continue;
    ops.push(opOf(first, at));
    first = at;
  }
  return ops;
}

/**
 * Without a glyph advance the spacing is 0. Rounding noise is set to exactly 0, so that it does
 * not reach the drawing as letter spacing.
 */
function spacingAfter({ advancePt, glyphAdvancePt = advancePt }: RetainedCluster): number {
  const spacing = advancePt - glyphAdvancePt;
  return Math.abs(spacing) <= sameSpacing ? 0 : spacing;
}

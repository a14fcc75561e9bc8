// The calls that draw a guide over its base. They belong to the piece of the base that is
// seen first, and count from its pen and the line's baseline.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import type { RetainedRuby } from "../../text/placement/placement-records.ts";
import { rubyDistribution } from "../../text/rubies/ruby-cells.ts";
import { autoSpaceLeading } from "../../text/segments/segment-advance.ts";
import type { RubyCell, RubyGroup, TextSegment } from "../../text/segments/segment-records.ts";
import { baselineShift } from "./retained-clusters.ts";

export function retainRuby(segment: TextSegment): RetainedRuby | undefined {
  const { rubyGroup: group, rubyPieceIndex } = segment;
  const cell = group?.cell;
  if (!cell || rubyPieceIndex !== cell.firstPieceIndex) return undefined;
  const { ruby } = group;
  const [startPt, widthPt] = guideRoom(group, cell);
  const { leadPt, gapPt } = rubyDistribution(ruby.align, widthPt - cell.guidePt, cell.units.length);
  const isVertical = cell.units.some(({ orientation }) => orientation !== undefined);
  const guidePt = baselineShift(segment) - cell.raisePt;
  const paintOps = cell.units.map((unit, index) => {
    const { start, end, penPt, drawOffsetPt, orientation, ...look } = unit;
    return {
      ...look,
      range: { start, end },
      origin: {
        xPt: startPt + leadPt + penPt + index * gapPt + (drawOffsetPt?.xPt ?? 0),
        yPt: guidePt + (drawOffsetPt?.yPt ?? 0),
      },
      fontSizePt: ruby.fontSizePt,
      direction: hasRtlText(unit.text) ? ("rtl" as const) : ("ltr" as const),
      scaleX: 1,
      writingMode: isVertical ? ("vertical-rl" as const) : ("horizontal-tb" as const),
      glyphOrientation: orientation,
    };
  });
  return { text: ruby.text, paintOps };
}

/** Where the guide may stand: over its base as that came to lie on the line. */
function guideRoom({ pieces }: RubyGroup, cell: RubyCell): readonly [startPt: number, number] {
  if (cell.advancePt > cell.basePt) return [0, cell.advancePt];
  const startPt = autoSpaceLeading(pieces[0]!) + (latinPads(pieces[0])?.leadingPadPt ?? 0);
  const behindPt = latinPads(pieces.at(-1))?.trailingPadPt ?? 0;
  const widthPt = pieces.reduce((sum, piece) => sum + piece.measuredWidth, 0);
  return [startPt, widthPt - startPt - behindPt];
}

function latinPads(piece: TextSegment | undefined) {
  return piece?.snapGrid?.class === "latin" ? piece.snapGrid : undefined;
}

// How wide a text with a guide over it is, and where the two stand to each other. The
// wider one decides; the other is centred, spread or put to a side, as the author chose.

import { roundVerticalLength } from "../line-heights/line-box-height.ts";
import { effectiveFontSize } from "../segments/segment-advance.ts";
import type { RubyCell, RubyGroup, RubyText, TextSegment } from "../segments/segment-records.ts";
import type { LayoutServices } from "../shaping/layout-services.ts";
import { rubyGuideShapeRequest } from "../shaping/shape-request.ts";
import type { ShapedSpan } from "../shaping/shaping-records.ts";
import { hasEastAsianCharacter } from "../shaping/text-classes.ts";
import { shapeRubyGuide } from "./ruby-guides.ts";
import { visualOrderWithRubyGroups } from "./visual-order.ts";

const TOLERANCE = 1e-9;

export interface RubyMeasures {
  readonly services: LayoutServices;
  readonly baseAdvance: (piece: TextSegment) => number;
  /** The base fills cells of this grid. */
  readonly cellPitchPt?: number;
}

export function computeRubyCell(
  { ruby, pieces, baseRtl }: RubyGroup,
  { services, baseAdvance, cellPitchPt }: RubyMeasures,
): RubyCell {
  const [first] = pieces;
  const { style, textShapeRequest } = first!;
  const isVertical = Boolean(style.verticalRun || style.tateChuYoko);
  const guide = shapeRubyGuide(textShapeRequest, ruby, services, { baseRtl, isVertical });
  const basePt = pieces.reduce((sum, piece) => sum + baseAdvance(piece), 0);
  // Without an alignment the guide hangs over its base.
  const widestPt = ruby.align ? Math.max(basePt, guide.advancePt) : basePt;
  const advancePt =
    cellPitchPt && widestPt > basePt
      ? Math.ceil(widestPt / cellPitchPt - TOLERANCE) * cellPitchPt
      : widestPt;
  const { order } = visualOrderWithRubyGroups(
    pieces.map(({ text, style: { rtl }, digitsAsAN }) => ({ text, rtl, digitsAsAN })),
    baseRtl,
    "line-level",
  );
  const isBeside = isVertical && ruby.align === "rightVertical";
  return {
    basePt,
    guidePt: guide.advancePt,
    advancePt,
    baseOffsetPt: baseOffset(ruby.align, widestPt - basePt),
    raisePt: raiseOf(first!, ruby, services) - (isBeside ? ruby.fontSizePt / 2 : 0),
    headPt: isVertical ? halfBox(guide.spans, ruby.fontSizePt) : ruby.fontSizePt,
    units: guide.units,
    firstPieceIndex: order[0]!,
    lastPieceIndex: order.at(-1)!,
  };
}

function baseOffset(align: string | undefined, extraPt: number): number {
  if (extraPt <= 0 || align === "left") return 0;
  return align === "right" ? extraPt : extraPt / 2;
}

/** Unless the author says how high, the guide stands on the ink of its base. */
function raiseOf(base: TextSegment, ruby: RubyText, { text }: LayoutServices): number {
  if (typeof ruby.hpsRaisePt === "number") return ruby.hpsRaisePt;
  const request = base.textShapeRequest;
  const below = text.shape({ ...request, fontSizePt: effectiveFontSize(base) });
  const guide = rubyGuideShapeRequest(request, ruby.text);
  const above = text.shape({ ...guide, fontSizePt: ruby.fontSizePt });
  if (!below.inkBounds || !above.inkBounds) return below.ascentPt;
  return below.inkBounds.ascentPt + above.inkBounds.descentPt;
}

function halfBox(spans: readonly ShapedSpan[], fontSizePt: number): number {
  const boxes = spans.map(({ text, ascentPt, descentPt }) =>
    roundVerticalLength(ascentPt + descentPt, fontSizePt, hasEastAsianCharacter(text)),
  );
  return Math.max(0, ...boxes) / 2;
}

/** What a piece of the base takes beyond its own width, because the guide is wider. */
export function rubyPieceExtra(piece: TextSegment): number {
  const cell = piece.rubyGroup?.cell;
  if (!cell) return 0;
  const behindPt = cell.advancePt - cell.basePt - cell.baseOffsetPt;
  return rubyLeadingOffset(piece) + (piece.rubyPieceIndex === cell.lastPieceIndex ? behindPt : 0);
}

export function rubyLeadingOffset(piece: TextSegment): number {
  const cell = piece.rubyGroup?.cell;
  return cell && piece.rubyPieceIndex === cell.firstPieceIndex ? cell.baseOffsetPt : 0;
}

/** How the units of a guide share what is left of its room. */
export function rubyDistribution(
  align: string | undefined,
  extraPt: number,
  units: number,
): { readonly leadPt: number; readonly gapPt: number } {
  if (align === "left" || units === 0) return { leadPt: 0, gapPt: 0 };
  if (align === "right") return { leadPt: extraPt, gapPt: 0 };
  if (extraPt > 0 && align === "distributeLetter" && units > 1) {
    return { leadPt: 0, gapPt: extraPt / (units - 1) };
  }
  if (extraPt > 0 && align === "distributeSpace") {
    return { leadPt: extraPt / (2 * units), gapPt: extraPt / units };
  }
  return { leadPt: extraPt / 2, gapPt: 0 };
}

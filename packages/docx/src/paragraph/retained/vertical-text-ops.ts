// Text of vertical lines. Such a line is laid out as if it were horizontal and turned as
// a whole, so what shall stand upright is drawn turned back, about the middle of the line.

import type { FaceStyle } from "@orvane/core/fonts/font-metric-profile";
import type { RetainedCluster, TextPaintOp } from "../../text/placement/placement-records.ts";
import type { LineGrid } from "../../text/runs/text-environment.ts";
import { effectiveFontSize, gridDelta } from "../../text/segments/segment-advance.ts";
import type { TextSegment } from "../../text/segments/segment-records.ts";
import { routeCanvasFont } from "../../text/shaping/font-routes.ts";
import type {
  VerticalGlyphMeasurement,
  VerticalRunRequest,
} from "../../text/shaping/layout-services.ts";
import type { FontBox, FontRoute, TextLayoutService } from "../../text/shaping/shaping-records.ts";

export interface VerticalText
  extends Pick<VerticalRunRequest, "text" | "fontSizePt" | "characterGridDeltaPt"> {
  readonly fontRoute: FontRoute;
  readonly weight: number;
  readonly style: FaceStyle;
  readonly letterSpacingPt?: number;
}

export function verticalTextOf(segment: TextSegment, grid: LineGrid): VerticalText {
  const { text, face, textShapeRequest, style } = segment;
  const characterGridDeltaPt = gridDelta(segment, grid);
  return {
    text,
    fontRoute: face.fontRoute,
    fontSizePt: effectiveFontSize(segment),
    weight: textShapeRequest.weight,
    style: textShapeRequest.style,
    letterSpacingPt: characterGridDeltaPt + style.charSpacing,
    characterGridDeltaPt,
  };
}

/** One call for each glyph that stands by itself; sideways text stays together. */
export function verticalPaintOps(
  { fontRoute, weight, style, letterSpacingPt = 0, ...text }: VerticalText,
  clusters: readonly RetainedCluster[],
  op: TextPaintOp,
  measurement: VerticalGlyphMeasurement,
): TextPaintOp[] {
  const cells = measurement.planRun({
    ...text,
    lang: fontRoute.lang,
    font: routeCanvasFont(fontRoute, text.fontSizePt, weight, style),
    fontKerning: op.kerning,
    letterSpacingPt,
    charScale: op.scaleX,
  });
  let cellStartPt = 0;
  let at = 0;
  return cells.map((cell): TextPaintOp => {
    const { range, orientation, drawOffsetPt, blockAxisInkBounds, verticalFeature } = cell;
    while (at < clusters.length && clusters[at]!.range.start < range.start) at++;
    const xPt = (clusters[at]?.offsetPt ?? 0) + cell.originPt - cellStartPt;
    cellStartPt += cell.advancePt;
    return {
      ...op,
      text: cell.text,
      range,
      offset: { xPt, yPt: op.offset.yPt },
      letterSpacingPt: orientation === "sideways" ? op.letterSpacingPt : 0,
      writingMode: "vertical-rl",
      glyphOrientation: orientation,
      glyphOffsetPt: drawOffsetPt,
      verticalFeature,
      blockAxisInkBounds,
    };
  });
}

/** A few characters side by side, as wide as the line allows and one em long. */
export function sideBySidePaintOp(
  segment: TextSegment,
  op: TextPaintOp,
  service: TextLayoutService,
): TextPaintOp {
  const { style, measuredWidth, textShapeRequest } = segment;
  const fontSizePt = effectiveFontSize(segment);
  const { ascentPt, descentPt } = service.shape({ ...textShapeRequest, fontSizePt });
  const heightPt = ascentPt + descentPt;
  return {
    ...op,
    offset: { xPt: measuredWidth / 2, yPt: op.offset.yPt },
    glyphOrientation: "upright",
    scaleY: style.tateChuYokoCompress && heightPt > fontSizePt ? fontSizePt / heightPt : undefined,
  };
}

/** What vertical lines call their baseline is their middle; this far below it the font has its own. */
export function middleAbove(box: FontBox | undefined): number {
  return box ? (box.ascentPt - box.descentPt) / 2 : 0;
}

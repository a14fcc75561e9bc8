// What a paragraph's lines flow around, from the page's records to the breaker's.

import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { FloatRegistry } from "../tables/float-registry.ts";
import type { FloatRecord, Rect, WrapFrame } from "../text/float-records.ts";
import { compileFloatExclusions } from "../text/float-windows.ts";
import type { ParagraphWrap } from "./paragraph-line-layout.ts";

export function buildParagraphWrap(
  exclusions: readonly WrapExclusion[],
  frame: WrapFrame,
): ParagraphWrap | undefined {
  // Without exclusions there is no wrap at all, rather than one with an empty list.
  if (exclusions.length === 0) return undefined;
  return { exclusions: compileFloatExclusions(exclusions.map(floatRecord)), frame };
}

function floatRecord(exclusion: WrapExclusion): FloatRecord {
  // Exclusions built below for frames and tables name no side, so text may stand on both sides of
  // them.
  const { wrap, wrapSide = "bothSides", bounds, polygon, anchorOccurrenceId } = exclusion;
  const { xPt, yPt, widthPt, heightPt } = bounds;
  const { anchorLineExemptTopPt, topEdgeInclusiveFromYPt } = exclusion;
  // Tight and through go on as "square" with their real wrap and polygon beside it; for other
  // modes the polygon is dropped and the bounds alone count.
  const isTight = wrap === "tight" || wrap === "through";
  return {
    kind: "shape",
    mode: wrap === "topAndBottom" ? "topAndBottom" : "square",
    side: wrapSide,
    imageX: xPt,
    imageY: yPt,
    imageW: widthPt,
    imageH: heightPt,
    xLeft: xPt,
    xRight: xPt + widthPt,
    yTop: yPt,
    yBottom: yPt + heightPt,
    ...(isTight && { authoredWrap: wrap, wrapPolygon: polygon }),
    ...(anchorLineExemptTopPt !== undefined && { exemptLineTopPt: anchorLineExemptTopPt }),
    ...(topEdgeInclusiveFromYPt !== undefined && { topEdgeInclusiveFromYPt }),
    ...(anchorOccurrenceId !== undefined && { anchorOccurrenceId }),
  };
}

/** The floats of a page as the paragraphs around them see them. */
export function buildFloatWrapExclusions(floats: FloatRegistry): readonly WrapExclusion[] {
  // Shapes bring their exclusion with them. For the rest one is made from the bounds: a frame says
  // itself how text goes around it, and what is neither shape nor frame is wrapped as a square.
  return floats.map((float): WrapExclusion => {
    if (float.kind === "shape") return float.exclusion;
    const { occurrenceId, exclusionBounds } = float;
    return {
      id: occurrenceId,
      wrap: float.kind === "frame" ? float.exclusionMode : "square",
      bounds: exclusionBounds,
      polygon: cornersOf(exclusionBounds),
    };
  });
}

/**
 * The corners run from the top left by way of the top right, as y grows downwards.
 */
export function cornersOf({ xPt, yPt, widthPt, heightPt }: Rect) {
  return [
    { xPt, yPt },
    { xPt: xPt + widthPt, yPt },
    { xPt: xPt + widthPt, yPt: yPt + heightPt },
    { xPt, yPt: yPt + heightPt },
  ];
}

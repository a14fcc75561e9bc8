// What a paragraph's lines flow around, from the page's records to the breaker's.

import type { FloatRegistry } from "../anchors/float-registry.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { FloatRecord, WrapFrame } from "../text/floats/float-records.ts";
import { compileFloatExclusions, floatLineWindow } from "../text/floats/float-windows.ts";
import { hasLinePitchGrid, lineBoxHeight } from "../text/line-heights/line-box-height.ts";
import type { NumberingFirstLine, WrapContext } from "../text/lines/line-records.ts";
import type { RectPt } from "../text/rects.ts";
import { paragraphFontSize } from "./font-shape-input.ts";
import { allocateLineAdvances } from "./line-advances.ts";
import { type LinesRequest, textBandOf } from "./lines-request.ts";
import type { ParagraphWrap } from "./paragraph-line-layout.ts";

/**
 * With no exclusions the result is undefined, so a paragraph beside nothing has no wrap at all.
 * The exclusions are compiled once here, and wrapContextOf then asks the compiled form for the
 * window of one line after another.
 */
export function buildParagraphWrap(
  exclusions: readonly WrapExclusion[],
  frame: WrapFrame,
  numberingFirstLine?: NumberingFirstLine,
): ParagraphWrap | undefined {
  if (exclusions.length === 0) return undefined;
  return {
    exclusions: compileFloatExclusions(exclusions.map(floatRecord)),
    frame,
    numberingFirstLine,
  };
}

/** The wrap of one paragraph as its line breaker asks for it. */
export function wrapContextOf(
  request: LinesRequest,
  { exclusions, frame, numberingFirstLine }: ParagraphWrap,
  startYPt: number,
): WrapContext {
  const { paragraph, context, placement, environment, continuation } = request;
  const { lineSpacing, grid, hasRuby, hasEastAsianText } = context;
  const { compat } = environment;
  // Spacing that is absent counts as single, just like an automatic multiple of exactly 1. A
  // multiple of 1.15 or an exact height does not.
  const isSingle = !lineSpacing || (lineSpacing.rule === "auto" && lineSpacing.value === 1);
  const excludesLeading =
    compat.gridLineWrapBandExcludesTrailingLeading && isSingle && hasLinePitchGrid(grid);
  // The window, advance and height callbacks work on the request's own spacing and grid, so the
  // breaker measures with the values that placing uses later. The label's first-line record is
  // left out on a continuation, whose first line is not the paragraph's first.
  return {
    startPageY: startYPt,
    paraX: textBandOf(context, placement).xPt,
    columnXPt: placement.paragraphXPt,
    columnWidthPt: placement.availableWidthPt,
    paragraphMarkLineStartWidth: paragraphFontSize(paragraph),
    preservePre15AnchorLine: compat.preservePre15AnchorLine,
    ...(numberingFirstLine && !continuation && { numberingFirstLine }),
    lineWindow: (line) => floatLineWindow(exclusions, line, frame),
    resolveLineAdvances: (lines) =>
      allocateLineAdvances(lines, request).advanced.map(({ advancePt }) => advancePt),
    lineBoxH: (line) => {
      // Where the paragraph has ruby, the script of the whole paragraph decides for each line.
      // Otherwise each line answers for itself.
      const eastAsian = hasRuby ? hasEastAsianText : line.eastAsian;
      return lineBoxHeight({ ...line, hasRuby, eastAsian }, lineSpacing, grid);
    },
    ...(excludesLeading && {
      // Half of what the advance has beyond the single line counts as trailing leading. With
      // ascent 9, descent 3, an intended single of 14 and an advance of 18 that is (18 - 14) / 2 =
      // 2. An advance below the single line gives 0.
      probeTrailingLeading: ({ ascent, descent, intendedSingle }, advancePt) =>
        Math.max(0, (advancePt - Math.max(ascent + descent, intendedSingle)) / 2),
    }),
  };
}

function floatRecord(exclusion: WrapExclusion): FloatRecord {
  const { wrap, wrapSide = "bothSides", bounds, polygon, exemptLinePt } = exclusion;
  const { xPt, yPt, widthPt, heightPt } = bounds;
  const isTight = wrap === "tight" || wrap === "through";
  // Tight and through wraps also go in as square, but carry their authored mode and polygon along.
  // Top-and-bottom keeps its own mode.
  return {
    mode: wrap === "topAndBottom" ? "topAndBottom" : "square",
    side: wrapSide,
    xLeft: xPt,
    xRight: xPt + widthPt,
    yTop: yPt,
    yBottom: yPt + heightPt,
    ...(isTight && { authoredWrap: wrap, wrapPolygon: polygon }),
    exemptLinePt,
  };
}

/** The floats of a page as the paragraphs around them see them. */
export function buildFloatWrapExclusions(floats: FloatRegistry): readonly WrapExclusion[] {
  // Shapes bring a finished exclusion; other floats get theirs from their bounds, with the four
  // corners as polygon. A wrap of "none" leaves no exclusion, and only tables pass on a vertical
  // ownership.
  return floats.flatMap((float): WrapExclusion | [] => {
    if (float.kind === "shape") return float.exclusion;
    const { occurrenceId: id, exclusionBounds: bounds, exclusionMode: wrap } = float;
    if (wrap === "none") return [];
    const verticalOwnership = float.kind === "table" ? float.verticalOwnership : undefined;
    return { id, wrap, bounds, polygon: cornersOf(bounds), verticalOwnership };
  });
}

/**
 * The corners run from the top left to the top right, then down and back to the left, with y
 * growing downwards.
 */
export function cornersOf({ xPt, yPt, widthPt, heightPt }: RectPt) {
  return [
    { xPt, yPt },
    { xPt: xPt + widthPt, yPt },
    { xPt: xPt + widthPt, yPt: yPt + heightPt },
    { xPt, yPt: yPt + heightPt },
  ];
}

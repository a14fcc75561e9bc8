// How high a line is, from what its text asks for, the paragraph's spacing and the grid
// of the page. Lengths are points.

import type { LineGrid, LineSpacing } from "../runs/text-environment.ts";
import { EAST_ASIAN_SINGLE_LINE_FACTOR } from "./line-box-defaults.ts";

/** What a line's height is made of. */
export interface LineBoxFacts {
  readonly ascent: number;
  readonly descent: number;
  /** The single line that the fonts of the line ask for. */
  readonly intendedSingle: number;
  readonly gridCountSingle: number;
  readonly latinGridCountSingle: number;
  readonly inlinePictureTextSingle: number;
  readonly uniformPositionAuto?: UniformPosition;
  readonly hasRuby: boolean;
  readonly eastAsian: boolean;
}
export interface UniformPosition {
  readonly normalSinglePt: number;
  readonly positionPt: number;
  readonly designDescentPt: number;
}

/** The box of a line that holds only the paragraph mark. */
export interface LineBoxMetrics {
  readonly advancePt: number;
  readonly gridAfterLeadingPt: number;
  /** What a multiple of the single line adds to it, where there is no grid. */
  readonly multipleLeadingPt: number;
  readonly ascentPt: number;
  readonly descentPt: number;
  readonly intendedSinglePt: number;
}

/** An exact line has this share of its height above the baseline. */
export const EXACT_BASELINE_SHARE = 4 / 5;

const TOLERANCE = 1e-9;

type BoxFacts = Pick<LineBoxFacts, "ascent" | "descent"> & Partial<LineBoxFacts>;

export function isMultiple(spacing: LineSpacing | undefined): boolean {
  return spacing?.rule === "auto" && spacing.value > 1;
}

export function hasLinePitchGrid(grid: LineGrid | undefined): boolean {
  return gridPitch(grid) > 0;
}

export function lineBoxHeight(
  facts: BoxFacts,
  spacing: LineSpacing | undefined,
  grid: LineGrid | undefined,
): number {
  const { eastAsian = false, hasRuby = false } = facts;
  const single = Math.max(facts.ascent + facts.descent, facts.intendedSingle ?? 0);
  const pitch = gridPitch(grid);
  if (!spacing || (spacing.rule !== "atLeast" && spacing.value <= 0)) {
    return pitch > 0 ? gridSingle(facts, single, pitch) : single;
  }
  const { rule, value, explicit = false } = spacing;
  switch (rule) {
    case "exact":
      return value;
    case "atLeast": {
      const followsGrid = hasRuby || !explicit;
      const onGrid = pitch > 0 && followsGrid ? gridSingle(facts, single, pitch) : pitch;
      return Math.max(single, value, onGrid);
    }
    case "auto":
      if (pitch === 0) return multipleOf(facts, single, value);
      if (explicit && value !== 1) return Math.max(single, pitch * value);
      return Math.max(gridSingle(facts, single, pitch), eastAsian ? pitch * value : 0);
  }
}

function gridPitch(grid: LineGrid | undefined): number {
  return grid?.type === undefined ? 0 : Math.max(0, grid.linePitchPt ?? 0);
}

/** What a multiple adds to a picture's line comes from the text beside it. */
function multipleOf(facts: BoxFacts, single: number, value: number): number {
  const { inlinePictureTextSingle = 0, uniformPositionAuto: raised } = facts;
  if (inlinePictureTextSingle > 0 && value >= 1) {
    return single + inlinePictureTextSingle * (value - 1);
  }
  if (!raised) return single * value;
  const { normalSinglePt, positionPt, designDescentPt } = raised;
  return normalSinglePt * value + Math.max(0, positionPt - designDescentPt);
}

/** East Asian lines take whole rows of the grid; others only when one row is too low. */
function gridSingle(facts: BoxFacts, single: number, pitch: number): number {
  const { gridCountSingle, latinGridCountSingle = 0, intendedSingle = 0 } = facts;
  if (facts.eastAsian) {
    const wanted = gridCountSingle ?? (intendedSingle || pitch);
    const natural = facts.ascent + facts.descent;
    return snapToPitch(facts.hasRuby ? Math.max(natural, wanted) : wanted, pitch);
  }
  const rows = latinGridCountSingle > 0 ? snapToPitch(latinGridCountSingle, pitch) : pitch;
  return single > rows && snapToPitch(single, pitch) > rows ? single : rows;
}

/** Up to whole rows. */
export function snapToPitch(height: number, pitch: number): number {
  const rows = Math.max(1, Math.ceil(height / pitch - TOLERANCE));
  return Math.round(rows * pitch * 1e6) / 1e6;
}

/** Lines of vertical text have some air, and lengths of whole twentieths. */
export function roundVerticalLength(length: number, size: number, isFarEast: boolean): number {
  const air = (size / 30) * (isFarEast ? EAST_ASIAN_SINGLE_LINE_FACTOR : 1);
  return Math.round((length + air) * 20) / 20;
}

// A paragraph's measured lines, one below the other. Points, in the coordinates of the
// flow that the paragraph stands in.

import type { FloatExclusionSet, WrapFrame } from "../text/floats/float-records.ts";
import type { MeasuredLine, NumberingFirstLine } from "../text/lines/line-records.ts";
import type { RectPt } from "../text/rects.ts";
import type { SourceBoundary } from "../text/segments/segment-records.ts";

export interface ParagraphPlacement {
  /** The paragraph begins here, above the space before it. */
  readonly startYPt: number;
  /** The left edge of the column or cell. */
  readonly paragraphXPt: number;
  readonly availableWidthPt: number;
  /** Nobody asks for lines that begin below it, so some may be left out. */
  readonly neededYPt: number;
  /** The text behind this place was too far down before anything stood beside the lines. */
  readonly textEnd?: SourceBoundary;
  readonly suppressSpaceBefore: boolean;
  /** Lines are as long as their text. */
  readonly noWrap?: true;
  readonly wrap?: ParagraphWrap;
}

/** What the lines flow around, and the band that it is measured in. */
export interface ParagraphWrap {
  readonly exclusions: FloatExclusionSet;
  readonly frame: WrapFrame;
  /** Only a list paragraph that begins here has it. */
  readonly numberingFirstLine?: NumberingFirstLine;
}

/** Where a paragraph goes on in the next column or on the next page. */
export interface ParagraphContinuation {
  readonly boundary: SourceBoundary;
  /** The same place in the paragraph's text. */
  readonly sourceRangeStart: number;
  readonly uniformRubyAdvancePt?: number;
}

export interface PositionedLine {
  readonly layout: MeasuredLine;
  readonly topYPt: number;
  readonly advancePt: number;
}

export interface ParagraphLineLayout {
  /** Empty when the paragraph is nothing but its mark. */
  readonly lines: readonly PositionedLine[];
  readonly mark?: MarkLine;
  /** More lines follow, further down than anybody asked for. */
  readonly goesOn?: true;
  readonly requestedSpaceBeforePt: number;
  readonly requestedSpaceAfterPt: number;
  readonly uniformRubyAdvancePt: number;
  readonly contentStartYPt: number;
  readonly contentEndYPt: number;
  readonly lastLineBelowBaselinePt: number;
  readonly placement: ParagraphPlacement;
}

/** The line of a paragraph without text. */
export interface MarkLine {
  /** The window that floats left for it. */
  readonly wrapBounds?: RectPt;
  readonly numberingLeadingEdgePt?: number;
  readonly pictureBaselineOffsetPt?: number;
  /** The grid's share below the mark, which may hang over the foot of a page. */
  readonly gridAfterLeadingPt?: number;
  /** The same for what a multiple adds to the line. */
  readonly multipleLeadingPt?: number;
}

// The lines that a paragraph breaks into, and what the line breaker has to be told.
// Lengths are points.

import type { Paragraph, TabStop } from "@orvane/core/models/word-text";
import type { JustificationGap } from "@orvane/core/text/justification-gaps";
import type { KinsokuRules } from "@orvane/core/text/kinsoku";
import type { LineWindow, LineWindowRequest } from "../floats/float-records.ts";
import type { LineBoxFacts } from "../line-heights/line-box-height.ts";
import type { LineGrid } from "../runs/text-environment.ts";
import type { MeasuredSegment, SourceBoundary } from "../segments/segment-records.ts";
import type { LayoutServices } from "../shaping/layout-services.ts";

export interface MeasuredLine extends LineBoxFacts {
  /** In logical order. */
  readonly segments: readonly MeasuredSegment[];
  readonly height: number;
  readonly visibleAscent: number;
  readonly visibleDescent: number;
  readonly visibleIntendedSingle: number;
  /** From the paragraph's leading edge; beside floats a line starts further in. */
  readonly xOffset: number;
  readonly availWidth: number;
  readonly marginExtension?: number;
  /** Pieces on both sides of a float share the index. */
  readonly physicalLineIndex: number;
  /** On the page; only among floats. */
  readonly topY?: number;
  readonly wrapAffected?: true;
  /** The line's height as it was while room beside the floats was sought. */
  readonly wrapAdvancePt?: number;
  readonly endsWithBreak: boolean;
  readonly consumedEnd: SourceBoundary;
  /** Interword space that the line gives up, and the gaps it comes from. */
  readonly justifiedCompressionPt?: number;
  readonly gapPlan?: LineGapPlan;
  readonly numberingFirstLine?: NumberingWindow;
}

/** The gaps of a line that can be squeezed. */
export interface LineGapModel {
  readonly gaps: readonly JustificationGap[];
  readonly naturalGapSum: number;
  readonly visibleWidthPt: number;
  /** Spaces that hang at the line's end. */
  readonly lineEndSeparatorPt: number;
}
export interface LineGapPlan extends LineGapModel {
  /** Where the line can be stretched. */
  readonly expansionGaps: readonly JustificationGap[];
}

/** The place of a number whose first line a float pushes in. */
export interface NumberingWindow {
  readonly leadingEdgePt: number;
  readonly bodyIndentPt: number;
  readonly lineStartOffsetPt: number;
}
export interface NumberingFirstLine {
  readonly authoredFirstIndentPt: number;
  /** How far a right-aligned or centred label reaches back from its edge. */
  readonly labelReachPt: number;
  readonly columnOriginInsetPt?: number;
  readonly bodyIndentAt: (leadingEdgePt: number) => number;
}

/** For a paragraph among floats; its own layout provides it. */
export interface WrapContext {
  readonly startPageY: number;
  readonly paraX: number;
  readonly columnXPt: number;
  readonly columnWidthPt: number;
  readonly paragraphMarkLineStartWidth: number;
  readonly preservePre15AnchorLine: boolean;
  readonly numberingFirstLine?: NumberingFirstLine;
  readonly lineWindow: (request: LineWindowRequest) => LineWindow;
  /** One for each line. */
  readonly resolveLineAdvances: (lines: readonly MeasuredLine[]) => readonly number[];
  readonly lineBoxH: (line: LineBoxFacts) => number;
  /** The part of a line's height that may reach beside a float. */
  readonly probeTrailingLeading?: (line: LineBoxFacts, advancePt: number) => number;
}

export interface BreakRequest {
  readonly segments: readonly MeasuredSegment[];
  readonly layoutServices: LayoutServices;
  /** Only "bounded" lines have an end. */
  readonly widthPolicy: "bounded" | "intrinsic" | "unwrapped";
  readonly maxWidth: number;
  readonly firstIndent: number;
  /** From the column's left edge to the paragraph's. */
  readonly tabOrigin: number;
  /** From the paragraph's left edge to the column's right one. */
  readonly marginRight: number;
  readonly tabStops: readonly TabStop[];
  readonly defaultTab: number;
  readonly characterGrid?: LineGrid;
  readonly baseRtl: boolean;
  readonly alignment?: Paragraph["alignment"];
  readonly isJustified: boolean;
  readonly stretchLastLine: boolean;
  readonly runDirectionUnauthored: boolean;
  /** Latin words may be cut anywhere, as East Asian text is. */
  readonly breaksWords?: true;
  readonly endsAtHardBreak: boolean;
  readonly lineEndJustificationBeforeMode15: boolean;
  readonly doNotExpandShiftReturn: boolean;
  readonly kinsoku: KinsokuRules;
  readonly overflowPunct: boolean;
  readonly cjkClosingMarkHang?: ClosingMarkHang;
  readonly justifiedCompression?: JustifiedCompression;
  readonly lineFit?: KashidaLineFit;
  readonly startBoundary?: SourceBoundary;
  readonly wrap?: WrapContext;
}

export type ClosingMarkHang = "none" | "one";

export interface JustifiedCompression {
  readonly admissionOnly: boolean;
  readonly lineEndIdeographicSpaceHangs: boolean;
}
/** Keeps room for the strokes that will stretch Arabic words. */
export interface KashidaLineFit {
  readonly fraction: number;
  readonly reserveShare: number;
  readonly rtlVisiblePrefix: boolean;
}

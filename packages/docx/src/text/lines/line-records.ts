// The lines that a paragraph breaks into, and what the line breaker has to be told.
// Lengths are points.

import type { TabStop } from "@orvane/core/models/word-text";
import type { JustificationGap } from "@orvane/core/text/justification-gaps";
import type { KinsokuRules } from "@orvane/core/text/kinsoku";
import type { LineWindow, LineWindowRequest } from "../floats/float-records.ts";
import type { LineBoxFacts } from "../line-heights/line-box-height.ts";
import type { LineGrid } from "../runs/text-environment.ts";
import type { MeasuredSegment, SourceBoundary } from "../segments/segment-records.ts";
import type { LayoutServices } from "../shaping/layout-services.ts";

export interface MeasuredLine extends LineBoxFacts {
  /** What stands on the line, in logical order. */
  readonly segments: readonly MeasuredSegment[];
  readonly height: number;
  /** The three `visible` members leave out what gives the line a height and shows nothing. */
  readonly visibleAscent: number;
  readonly visibleDescent: number;
  readonly visibleIntendedSingle: number;
  /** Where the line starts, from the paragraph's leading edge. Beside floats that is further in. */
  readonly xOffset: number;
  readonly availWidth: number;
  /** A tab took the text of this line beyond the paragraph's far indent by up to this much. */
  readonly marginExtension?: number;
  /** A float can cut a line in two. Both parts have the same index. */
  readonly physicalLineIndex: number;
  /** The line's place on the page, which is known only among floats. */
  readonly topY?: number;
  readonly wrapAffected?: true;
  readonly endsWithBreak: boolean;
  /** Where the next line goes on. */
  readonly consumedEnd: SourceBoundary;
  /** So much do the spaces between words give up, so that the last word fits. */
  readonly justifiedCompressionPt?: number;
  readonly gapPlan?: LineGapPlan;
  readonly numberingFirstLine?: NumberingWindow;
}

/** The gaps of a line that can be squeezed. */
export interface LineGapModel {
  readonly gaps: readonly JustificationGap[];
  readonly naturalGapSum: number;
  readonly visibleWidthPt: number;
  /** The width of the spaces that hang over the line's end. */
  readonly lineEndSeparatorPt: number;
}
export interface LineGapPlan extends LineGapModel {
  /** The gaps at which the line can be stretched. */
  readonly expansionGaps: readonly JustificationGap[];
}

/** Where the number and the text of a first line stand that a float pushes in. */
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

/**
 * What the line breaker asks about the floats around a paragraph. The paragraph's layout
 * answers.
 */
export interface WrapContext {
  readonly startPageY: number;
  readonly paraX: number;
  readonly columnXPt: number;
  readonly columnWidthPt: number;
  readonly paragraphMarkLineStartWidth: number;
  readonly preservePre15AnchorLine: boolean;
  readonly numberingFirstLine?: NumberingFirstLine;
  readonly lineWindow: (request: LineWindowRequest) => LineWindow;
  /** How far each of these lines moves the text on. */
  readonly resolveLineAdvances: (lines: readonly MeasuredLine[]) => readonly number[];
  readonly lineBoxH: (line: LineBoxFacts) => number;
  /** The part of a line's height that may reach beside a float. */
  readonly probeTrailingLeading?: (line: LineBoxFacts, advancePt: number) => number;
}

export interface BreakRequest {
  readonly segments: readonly MeasuredSegment[];
  readonly layoutServices: LayoutServices;
  /**
   * Only "bounded" lines end when they are full. The others tell how wide a text would like
   * to be.
   */
  readonly widthPolicy: "bounded" | "intrinsic" | "unwrapped";
  readonly maxWidth: number;
  readonly firstIndent: number;
  /** The first line's indent is the end of a label, beside which a word may have no room. */
  readonly startsBehindLabel?: true;
  /** The distance from the column's left edge to the paragraph's. */
  readonly tabOrigin: number;
  /** The distance from the paragraph's left edge to the column's right one. */
  readonly marginRight: number;
  /** Those that text goes to, in their order. */
  readonly tabStops: readonly TabStop[];
  readonly defaultTab: number;
  readonly characterGrid?: LineGrid;
  readonly baseRtl: boolean;
  readonly isJustified: boolean;
  /** Latin words may be cut anywhere, as East Asian text is. */
  readonly breaksWords?: true;
  readonly kinsoku: KinsokuRules;
  /** Punctuation may hang over the end of a line. */
  readonly overflowPunct: boolean;
  readonly cjkClosingMarkHang?: ClosingMarkHang;
  readonly justifiedCompression?: JustifiedCompression;
  readonly lineFit?: KashidaLineFit;
  /** Lines begin here. What comes before stands on an earlier page already. */
  readonly startBoundary?: SourceBoundary;
  readonly wrap?: WrapContext;
}

/** How many closing marks may hang over the end of a line. */
export type ClosingMarkHang = "none" | "one";

/** A justified line may take one more word when its spaces can make room for it. */
export interface JustifiedCompression {
  /** Spaces shrink only for such a word, and for nothing else. */
  readonly admissionOnly: boolean;
  readonly lineEndIdeographicSpaceHangs: boolean;
}
/** Arabic words are justified by long strokes, for which each line keeps some room. */
export interface KashidaLineFit {
  readonly fraction: number;
  readonly reserveShare: number;
  readonly rtlVisiblePrefix: boolean;
}

// What the placing of a line is told, and the line with its items in visual order.

import type { MathRun } from "@orvane/core/models/word-text";
import type { JustificationRequest } from "../lines/line-edge-policy.ts";
import type { LineGapPlan } from "../lines/line-records.ts";
import type { VisualOrder } from "../rubies/visual-order.ts";
import type { TextLayoutService, TextRange } from "../shaping/shaping-records.ts";
import type { RetainedSegment } from "./placement-records.ts";

export interface LinePlacementRequest extends JustificationRequest {
  readonly line: LineToPlace;
  /** The room of the paragraph's text, between its indents. */
  readonly textXPt: number;
  readonly availableWidthPt: number;
  readonly baseRtl: boolean;
  /** The indent of this line. It is negative where the line hangs. */
  readonly indentPt: number;
  readonly exactLineSpacing: boolean;
  readonly ulTrailSpace: boolean;
  readonly runDirectionUnauthored: boolean;
  readonly wordWrap: boolean;
  readonly thaiProportionalSpread: boolean;
  readonly underlineOverSide: boolean;
  /** Content ends there, counted from the text's start: numbers in a column of their own. */
  readonly decimalTabPt?: number;
  /** The line is nothing but a formula of its own. */
  readonly displayMath?: NonNullable<MathRun["jc"]>;
  readonly text: TextLayoutService;
}

export interface LineToPlace {
  readonly range: TextRange;
  readonly topPt: number;
  readonly baselinePt: number;
  readonly advancePt: number;
  readonly xOffsetPt: number;
  readonly availableWidthPt: number;
  readonly marginExtensionPt?: number;
  readonly justifiedCompressionPt?: number;
  readonly gapPlan?: LineGapPlan;
  readonly endsWithBreak: boolean;
  readonly segments: readonly RetainedSegment[];
}

export interface OrderedLine extends VisualOrder {
  readonly segments: readonly RetainedSegment[];
  readonly isRtlLine: boolean;
}

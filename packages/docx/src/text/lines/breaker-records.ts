// The working state of the line breaker. One pass over a paragraph owns one `Breaker`,
// and every operation of the breaker takes it first. Lengths are points.

import type { LineWindow } from "../floats/float-records.ts";
import type {
  BreakSegment,
  MeasuredSegment,
  SourceBoundary,
  TextSegment,
} from "../segments/segment-records.ts";
import type { FontBox, ShapedCluster } from "../shaping/shaping-records.ts";
import type { BreakRequest, MeasuredLine, NumberingWindow } from "./line-records.ts";
import type { QueueCursor, SegmentQueue } from "./segment-queue.ts";

export interface Breaker {
  readonly request: BreakRequest;
  readonly state: BreakerState;
  readonly measurer: SegmentMeasurer;
  /**
   * Among floats, a paragraph is broken several times. These are the heights that the last
   * pass found, by physical line.
   */
  readonly probes?: LineProbes;
  /** Lines of this paragraph may narrow the spaces between East Asian and other text. */
  readonly mixesSpaces: boolean;
}

export interface LineProbes {
  readonly heights: readonly number[];
  readonly floors: readonly number[];
  readonly leadings?: readonly number[];
}

export interface BreakerState {
  readonly lines: MeasuredLine[];
  /** What is still to be placed. */
  readonly queue: SegmentQueue;
  /** What stands on the line so far, in logical order. `currentBoxes` has one box for each. */
  currentLine: MeasuredSegment[];
  currentBoxes: ItemBox[];
  currentWidth: number;
  /** How high the line has to be for what stands on it. */
  running: RunningLine;
  /** A float can cut a line in two. This is what the second part begins with. */
  runningBefore?: RunningLine;

  /** The line is the first of the paragraph. */
  isFirst: boolean;
  physicalLineIndex: number;
  /** The next members are the room that the line has, which floats may have narrowed. */
  lineXOffset: number;
  lineMaxWidth: number;
  lineMarginExtension: number;
  lineWrapAffected: boolean;
  currentLineTopY: number;
  firstIndentOverride?: number;
  numberingFirstLine?: NumberingWindow;
  /** Where the line goes on behind a float that cuts it in two. */
  fragmentCursor?: FragmentCursor;
  /** The search for room beside floats that led to this line. */
  gapTransaction?: GapTransaction;

  /** The segment that is being placed. It is no longer in the queue. */
  inHand?: MeasuredSegment;
  /** Up to this many items the line has no place for a break, so that nobody looks there again. */
  kinsokuBlockedLength: number;
  /** The last line break, when nothing stands behind it. */
  trailingBreak?: BreakSegment;

  snapBlock?: SnapBlock;
  /** So much do the gaps of a justified line have to give up. */
  justifiedCompressionPt: number;
  /** The line holds more than fits. Its spaces will be narrowed for that. */
  narrowsSpaces?: "latin" | "mixed";
  /** Text behind a tab goes on over the float that the line stands beside. */
  runsOverFloat: boolean;
}

/** The heights that the items of a line ask for. Each member is the greatest so far. */
export interface RunningLine {
  lineHeight: number;
  lineAscent: number;
  lineDescent: number;
  /**
   * Raised or lowered text can lie wholly on one side of the baseline. Only these two
   * members tell that; the others are never negative.
   */
  lineSignedAscent: number;
  lineSignedDescent: number;
  /** The single line that the fonts ask for. */
  lineIntendedSingle: number;
  /** The `visible` members leave out items that only give the line a height. */
  lineVisibleAscent: number;
  lineVisibleDescent: number;
  lineVisibleIntendedSingle: number;
  lineHasVisibleMetrics: boolean;
  /** The height by which it is counted how many rows of the page's grid the line fills. */
  lineGridCountSingle: number;
  lineLatinGridCountSingle: number;
  lineHasInlinePicture: boolean;
  /** The largest font size of its formulas. */
  lineFormulaSize: number;
  /** A line with a picture is no lower than this line of text. */
  linePictureMarkSingle: number;
  lineObjectBaselineMinimum: number;
  lineObjectAdvanceMinimum: number;
  lineMarkerHeight: number;
  lineMarkerAscent: number;
  lineHasRuby: boolean;
  lineEastAsian: boolean;
}

/** The height that one item asks for. */
export interface ItemBox {
  /** The size of the font, or the height of a picture. */
  readonly height: number;
  readonly ascent: number;
  readonly descent: number;
}

/** Neighbours that share whole cells of a character grid. */
interface SnapBlock {
  readonly kind: "latin" | "complexScript";
  readonly naturalWidthPt: number;
  readonly allocatedWidthPt: number;
  readonly first: TextSegment;
  readonly last: TextSegment;
}

/**
 * The gap between two parts of a line: where the line stands, and where the float begins
 * and ends.
 */
interface FragmentCursor {
  readonly topY: number;
  readonly left: number;
  readonly right: number;
}

/** The search for room beside floats that is wide enough for what must stand first on the line. */
export interface GapTransaction {
  readonly cursor?: FragmentCursor;
  readonly requestTopY: number;
  /** The room has to be this wide. */
  readonly requirement: number;
  /** On a numbered line, this much has to fit behind the number. */
  readonly numberingHead?: number;
  readonly retries: number;
  /** The room that the floats leave, before a hanging indent is taken off. */
  readonly window?: LineWindow;
  readonly narrowed: boolean;
  readonly endsAtExclusion: boolean;
  /** The state to return to when the room proves too narrow. */
  readonly snapshot?: GapSnapshot;
  readonly stopBefore?: SourceBoundary;
}
interface GapSnapshot {
  readonly state: Omit<BreakerState, "lines" | "queue" | "gapTransaction" | "inHand">;
  readonly linesLength: number;
  readonly cursor: QueueCursor;
}

export interface LinePosition {
  readonly index: number;
  readonly offset: number;
}
/** What a line gives back, so that it can end at an earlier place. */
export type Retraction =
  | { readonly kind: "none" | "blocked" }
  | {
      readonly kind: "retracted";
      readonly tail: MeasuredSegment;
      readonly followers: readonly MeasuredSegment[];
    };

/** Widths of segments and of parts of them, as they stand on a line. */
export interface SegmentMeasurer {
  /** The segment's whole text as its font draws it. The segment remembers the answer. */
  measureSegment(segment: TextSegment): FontBox & { readonly advancePt: number };
  /** The graphemes of the segment, which it remembers as well. */
  clusters(segment: TextSegment): readonly ShapedCluster[];
  /** The width before spacing, scale and compression are applied. */
  rawAdvance(segment: TextSegment, start: number, end: number): number;
  /** The width with spacing, scale and compression. */
  naturalAdvance(segment: TextSegment, start?: number, end?: number): number;
  /**
   * The width on the line. On a grid with cells that is a number of whole cells; elsewhere
   * it is the natural one.
   */
  advance(segment: TextSegment, start?: number, end?: number): number;
  /** The kerning between two segments, one of which has a space at the seam. */
  seamAdvance(previous: TextSegment, next: TextSegment): number;
}

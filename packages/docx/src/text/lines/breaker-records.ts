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

export interface Breaker {
  readonly request: BreakRequest;
  readonly state: BreakerState;
  readonly measurer: SegmentMeasurer;
  /** Of the pass before, by physical line; absent on the first. */
  readonly probes?: LineProbes;
  /** Lines of the paragraph may narrow the spaces between East Asian and other text. */
  readonly mixesSpaces: boolean;
}

export interface LineProbes {
  readonly heights: readonly number[];
  readonly floors: readonly number[];
  readonly leadings?: readonly number[];
}

export interface BreakerState {
  readonly lines: MeasuredLine[];
  readonly queue: SegmentQueue;
  /** Logical order; `currentBoxes` has one for each. */
  currentLine: MeasuredSegment[];
  currentBoxes: ItemBox[];
  currentWidth: number;
  /** What the items of the line add up to. */
  running: RunningLine;
  /** What it begins with, beside a float that cuts the line in two. */
  runningBefore?: RunningLine;

  isFirst: boolean;
  physicalLineIndex: number;
  /** The window that the line stands in. */
  lineXOffset: number;
  lineMaxWidth: number;
  lineMarginExtension: number;
  lineWrapAffected: boolean;
  currentLineTopY: number;
  firstIndentOverride?: number;
  numberingFirstLine?: NumberingWindow;
  /** The rest of a physical line that a float cuts in two. */
  fragmentCursor?: FragmentCursor;
  gapTransaction?: GapTransaction;

  inHand?: MeasuredSegment;
  /** Below this many items no break is looked for again. */
  kinsokuBlockedLength: number;
  /** A line break with nothing behind it. */
  trailingBreak?: BreakSegment;

  snapBlock?: SnapBlock;
  /** What the gaps of a justified line have to give up. */
  justifiedCompressionPt: number;
  /** The line holds more than fits, for which its spaces will be narrowed. */
  narrowsSpaces?: "latin" | "mixed";
}

export interface RunningLine {
  lineHeight: number;
  lineAscent: number;
  lineDescent: number;
  lineSignedAscent: number;
  lineSignedDescent: number;
  lineIntendedSingle: number;
  lineVisibleAscent: number;
  lineVisibleDescent: number;
  lineVisibleIntendedSingle: number;
  lineHasVisibleMetrics: boolean;
  lineGridCountSingle: number;
  lineLatinGridCountSingle: number;
  lineHasInlinePicture: boolean;
  linePictureMarkSingle: number;
  lineObjectBaselineMinimum: number;
  lineObjectAdvanceMinimum: number;
  lineMarkerHeight: number;
  lineMarkerAscent: number;
  lineHasRuby: boolean;
  lineEastAsian: boolean;
}

/** What an item asks of the line's height. */
export interface ItemBox {
  /** The font size, or a picture's height. */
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

interface FragmentCursor {
  readonly topY: number;
  readonly left: number;
  readonly right: number;
}

/** The search for a window beside floats that holds what must head the line. */
export interface GapTransaction {
  readonly cursor?: FragmentCursor;
  readonly requestTopY: number;
  readonly requirement: number;
  /** What has to fit behind the number of a first line. */
  readonly numberingHead?: number;
  readonly retries: number;
  /** The room that the floats leave, before an indent that hangs is taken off. */
  readonly window?: LineWindow;
  readonly narrowed: boolean;
  readonly endsAtExclusion: boolean;
  /** The state to go back to when the window proves too narrow. */
  readonly snapshot?: GapSnapshot;
  readonly stopBefore?: SourceBoundary;
}
interface GapSnapshot {
  readonly state: Omit<BreakerState, "lines" | "queue" | "gapTransaction" | "inHand">;
  readonly linesLength: number;
  readonly cursor: QueueCursor;
}

/** A place in the queue that stays good while the queue moves on. */
export interface QueueCursor {
  readonly index: number;
  readonly front?: QueuedSegment;
}
interface QueuedSegment {
  readonly segment: MeasuredSegment;
  readonly next?: QueuedSegment;
}
export interface SegmentQueue extends Iterable<MeasuredSegment> {
  readonly isEmpty: boolean;
  cursor: QueueCursor;
  peek(): MeasuredSegment | undefined;
  shift(): MeasuredSegment | undefined;
  unshift(segment: MeasuredSegment): void;
  /** The cursor that there would be with the segment put back in front. */
  cursorWith(segment: MeasuredSegment): QueueCursor;
}

export interface LinePosition {
  readonly index: number;
  readonly offset: number;
}
/** What a line gives back so that it can end elsewhere. */
export type Retraction =
  | { readonly kind: "none" | "blocked" }
  | {
      readonly kind: "retracted";
      readonly tail: MeasuredSegment;
      readonly followers: readonly MeasuredSegment[];
    };

/** Widths of segments and of parts of them, as they stand on a line. */
export interface SegmentMeasurer {
  /** The segment's whole text as its font draws it, which the segment remembers. */
  measureSegment(segment: TextSegment): FontBox & { readonly advancePt: number };
  /** Its graphemes, which it remembers as well. */
  clusters(segment: TextSegment): readonly ShapedCluster[];
  /** Before spacing, scale and compression. */
  rawAdvance(segment: TextSegment, start: number, end: number): number;
  /** With them. */
  naturalAdvance(segment: TextSegment, start?: number, end?: number): number;
  /** In whole cells, on a grid that has them; elsewhere the same. */
  advance(segment: TextSegment, start?: number, end?: number): number;
  /** The kerning between two segments with a space on one side of the seam. */
  seamAdvance(previous: TextSegment, next: TextSegment): number;
}

// The state that one pass of the line breaker begins with, and each of its lines.

import type {
  BreakerState,
  MixedSpaceRecord,
  RunningLine,
  SegmentQueue,
} from "./breaker-records.ts";
import type { BreakRequest } from "./line-records.ts";
import type { MeasuredSegment } from "./segment-records.ts";

/** Members without a value stand here too: a state taken back must forget later ones. */
export function createBreakerState(request: BreakRequest, queue: SegmentQueue): BreakerState {
  // The line starts with the full width of the request, and at the top of the page where no floats
  // give a start. A mixedSpace record exists only where the segments call for one;
  // emptyCurrentLine goes by its presence.
  return {
    lines: [],
    queue,
    currentLine: [],
    currentWidth: 0,
    currentBoxes: [],
    running: createRunningLine(),
    runningBefore: undefined,
    isFirst: true,
    physicalLineIndex: 0,
    lineXOffset: 0,
    lineMaxWidth: request.maxWidth,
    lineMarginExtension: 0,
    lineWrapAffected: false,
    currentLineTopY: request.wrap?.startPageY ?? 0,
    firstIndentOverride: undefined,
    numberingFirstLine: undefined,
    fragmentCursor: undefined,
    gapTransaction: undefined,
    inHand: undefined,
    kinsokuBlockedLength: 0,
    trailingBreakFontSize: undefined,
    snapBlock: undefined,
    justifiedCompressionPt: 0,
    latinLineGaps: [],
    latinAppliedGapCount: 0,
    latinAppliedPerGap: 0,
    mixedSpace: mixesSpaces(request.segments) ? emptyMixedSpaces() : undefined,
  };
}

/**
 * The signed ascent and descent start below every number, so that a maximum taken from them can
 * come out negative. From 0 it could not.
 */
export function createRunningLine(): RunningLine {
  return {
    lineHeight: 0,
    lineAscent: 0,
    lineDescent: 0,
    lineSignedAscent: -Infinity,
    lineSignedDescent: -Infinity,
    lineIntendedSingle: 0,
    lineVisibleAscent: 0,
    lineVisibleDescent: 0,
    lineVisibleIntendedSingle: 0,
    lineHasVisibleMetrics: false,
    lineGridCountSingle: 0,
    lineLatinGridCountSingle: 0,
    lineHasInlinePicture: false,
    linePictureMarkSingle: 0,
    lineObjectBaselineMinimum: 0,
    lineObjectAdvanceMinimum: 0,
    lineMarkerHeight: 0,
    lineMarkerAscent: 0,
    lineHasRuby: false,
    lineEastAsian: false,
    justifiedGapModel: undefined,
    justifiedUnitEnd: undefined,
    latinLineFace: undefined,
    latinLineHomogeneous: true,
    latinUniformGapCapacity: undefined,
  };
}

/** Empties the line. What the parts of one physical line share in height goes on. */
export function emptyCurrentLine(state: BreakerState): void {
  // New arrays instead of emptied ones: whoever still holds those of the line before keeps their
  // contents.
  state.currentLine = [];
  state.currentBoxes = [];
  state.currentWidth = 0;
  state.kinsokuBlockedLength = 0;
  state.justifiedCompressionPt = 0;
  state.latinLineGaps = [];
  state.latinAppliedGapCount = 0;
  state.latinAppliedPerGap = 0;
  // An absent record stays absent, so the choice made for the whole paragraph holds on each line.
  if (state.mixedSpace) state.mixedSpace = emptyMixedSpaces();
  // Only these members of the running line are reset. A new one from createRunningLine would also
  // lose the heights that the next part of the same physical line needs.
  state.running.justifiedGapModel = undefined;
  state.running.justifiedUnitEnd = undefined;
  state.running.latinLineFace = undefined;
  state.running.latinLineHomogeneous = true;
  state.running.latinUniformGapCapacity = undefined;
}

function emptyMixedSpaces(): MixedSpaceRecord {
  return { compressed: false, contributions: [] };
}

/**
 * One ideographic space in any text decides against mixing, even after a segment that spoke for
 * it, so the loop may not stop at the first yes. Without text the answer is no.
 */
function mixesSpaces(segments: readonly MeasuredSegment[]): boolean {
  let mixes = false;
  for (const segment of segments) {
    if (segment.kind !== "text") continue;
    if (segment.text.includes("\u3000")) return false;
    // A ratio of 0 counts as none.
    mixes ||= Boolean(segment.mixedSpaceAverageWidthRatio || segment.autoSpaceCompressible);
  }
  return mixes;
}

// The state that one pass of the line breaker begins with, and each of its lines.

import type { BreakerState, RunningLine } from "./breaker-records.ts";
import type { BreakRequest } from "./line-records.ts";
import type { SegmentQueue } from "./segment-queue.ts";

/** Members without a value stand here too: a state taken back must forget later ones. */
export function createBreakerState(request: BreakRequest, queue: SegmentQueue): BreakerState {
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
    trailingBreak: undefined,
    snapBlock: undefined,
    justifiedCompressionPt: 0,
    narrowsSpaces: undefined,
    runsOverFloat: false,
  };
}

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
    lineFormulaSize: 0,
    linePictureMarkSingle: 0,
    lineObjectBaselineMinimum: 0,
    lineObjectAdvanceMinimum: 0,
    lineMarkerHeight: 0,
    lineMarkerAscent: 0,
    lineHasRuby: false,
    lineEastAsian: false,
  };
}

/** Empties the line. What the parts of one physical line share in height goes on. */
export function emptyCurrentLine(state: BreakerState): void {
  state.currentLine = [];
  state.currentBoxes = [];
  state.currentWidth = 0;
  state.kinsokuBlockedLength = 0;
  state.snapBlock = undefined;
  state.justifiedCompressionPt = 0;
  state.narrowsSpaces = undefined;
  state.runsOverFloat = false;
}

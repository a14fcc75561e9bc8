// The state that one pass of the line breaker begins with, and the log by which items
// leave the end of a line again as if they had never stood there.

import type {
  Admission,
  BreakerState,
  MixedSpaceRecord,
  RunningLine,
  SegmentQueue,
} from "./breaker-records.ts";
import type { BreakRequest } from "./line-records.ts";
import type { MeasuredSegment } from "./segment-records.ts";

/** Members without a value stand here too: a state taken back must forget later ones. */
export function createBreakerState(request: BreakRequest, queue: SegmentQueue): BreakerState {
  return {
    lines: [],
    queue,
    currentLine: [],
    currentWidth: 0,
    admissions: [],
    running: createRunningLine(),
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
  state.currentLine = [];
  state.admissions = [];
  state.currentWidth = 0;
  state.kinsokuBlockedLength = 0;
  state.justifiedCompressionPt = 0;
  state.latinLineGaps = [];
  state.latinAppliedGapCount = 0;
  state.latinAppliedPerGap = 0;
  if (state.mixedSpace) state.mixedSpace = emptyMixedSpaces();
  state.running.justifiedGapModel = undefined;
  state.running.justifiedUnitEnd = undefined;
  state.running.latinLineFace = undefined;
  state.running.latinLineHomogeneous = true;
  state.running.latinUniformGapCapacity = undefined;
}

function emptyMixedSpaces(): MixedSpaceRecord {
  return { compressed: false, contributions: [] };
}

function mixesSpaces(segments: readonly MeasuredSegment[]): boolean {
  let mixes = false;
  for (const segment of segments) {
    if (segment.kind !== "text") continue;
    if (segment.text.includes("\u3000")) return false;
    mixes ||= Boolean(segment.mixedSpaceAverageWidthRatio || segment.autoSpaceCompressible);
  }
  return mixes;
}

export type AdmissionStart = Omit<Admission, "advancePt" | "measuredPt"> & {
  readonly widthPt: number;
};

/** To be taken before an item changes anything about its line. */
export function captureAdmission(
  { running, snapBlock, latinLineGaps, currentWidth }: BreakerState,
  height: number,
  ascentPt: number,
  descentPt: number,
): AdmissionStart {
  return {
    running: { ...running },
    snapBlock,
    snapPads: snapBlock && {
      leadingPt: snapBlock.first.snapGrid?.leadingPadPt ?? 0,
      trailingPt: snapBlock.last.snapGrid?.trailingPadPt ?? 0,
    },
    latinLineGapCount: latinLineGaps.length,
    height,
    ascentPt,
    descentPt,
    widthPt: currentWidth,
  };
}

/** Once the item stands at the end of the line. */
export function recordAdmission(state: BreakerState, start: AdmissionStart): void {
  const { widthPt, ...before } = start;
  state.admissions.push({
    ...before,
    advancePt: state.currentWidth - widthPt,
    measuredPt: state.currentLine.at(-1)?.measuredWidth ?? 0,
  });
}

/** Takes the items from the index on off the line, and returns them in its order. */
export function retractAdmissions(state: BreakerState, index: number): readonly MeasuredSegment[] {
  const { currentLine, admissions } = state;
  const first = admissions[index];
  if (!first) return [];
  for (let at = currentLine.length - 1; at >= index; at--) {
    const { advancePt, measuredPt } = admissions[at]!;
    // Pads and compressions may have changed the item's width since.
    state.currentWidth -= advancePt + currentLine[at]!.measuredWidth - measuredPt;
  }
  state.running = first.running;
  state.snapBlock = first.snapBlock;
  if (first.snapBlock && first.snapPads) restorePads(first.snapBlock, first.snapPads);
  state.latinLineGaps.length = first.latinLineGapCount;
  state.running.latinLineHomogeneous = false;
  if (state.mixedSpace) state.mixedSpace.contributions.length = index;
  state.kinsokuBlockedLength = Math.min(state.kinsokuBlockedLength, index);
  admissions.length = index;
  return currentLine.splice(index);
}

function restorePads(
  { first, last }: NonNullable<Admission["snapBlock"]>,
  { leadingPt, trailingPt }: NonNullable<Admission["snapPads"]>,
): void {
  if (first.snapGrid) {
    first.measuredWidth += leadingPt - first.snapGrid.leadingPadPt;
    first.snapGrid.leadingPadPt = leadingPt;
  }
  if (last.snapGrid) {
    last.measuredWidth += trailingPt - last.snapGrid.trailingPadPt;
    last.snapGrid.trailingPadPt = trailingPt;
  }
}

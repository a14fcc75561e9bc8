// Breaks a paragraph's segments into lines. Among floats the whole paragraph is broken
// again until its lines are as high as the room beside the floats was searched for.

import type { Breaker, LineProbes } from "../lines/breaker-records.ts";
import { createBreakerState } from "../lines/breaker-state.ts";
import { cellPitch, closeAutoSpaces } from "../lines/character-grid.ts";
import { commonPosition, flush } from "../lines/flush-line.ts";
import type { BreakRequest, MeasuredLine } from "../lines/line-records.ts";
import {
  availW,
  fitsMeasuredWidth,
  isNarrowed,
  minimalLegalTextWidth,
} from "../lines/line-widths.ts";
import {
  captureGapSnapshot,
  LineGapRejection,
  lineHeadRequirement,
  rejectGap,
  startLine,
} from "../lines/line-window.ts";
import { mixesSpaces } from "../lines/mixed-spaces.ts";
import { createSegmentMeasurer } from "../lines/segment-measurer.ts";
import { SegmentQueue, seedSegmentQueue } from "../lines/segment-queue.ts";
import { spaceFitText } from "../segments/fit-text.ts";
import { standsVertically } from "../segments/segment-advance.ts";
import type { MeasuredSegment, SourceBoundary, TextSegment } from "../segments/segment-records.ts";
import { breakableEastAsianText } from "../shaping/text-classes.ts";
import { placeTextSegment } from "../words/place-text.ts";
import { convergeLineProbes } from "./line-probes.ts";
import { placeImageSegment, placeMathSegment } from "./place-objects.ts";
import { placeTab } from "./place-tab.ts";

/** The segments themselves end up on the lines, cut where lines end. */
export function breakParagraphLines(request: BreakRequest): readonly MeasuredLine[] {
  const { segments, wrap, widthPolicy } = request;
  if (widthPolicy === "intrinsic" || !wrap) return runLineBreaker(request);
  // Each pass writes to its own copies.
  const breakLines = (probes?: LineProbes) =>
    runLineBreaker({ ...request, segments: segments.map((segment) => ({ ...segment })) }, probes);
  return convergeLineProbes(breakLines, wrap);
}

function runLineBreaker(request: BreakRequest, probes?: LineProbes): readonly MeasuredLine[] {
  const { segments, startBoundary, characterGrid } = request;
  const measurer = createSegmentMeasurer(request);
  const queued = seedSegmentQueue(segments, startBoundary);
  if (cellPitch(characterGrid) !== undefined) closeAutoSpaces(queued);
  spaceFitText(queued, (segment) => measurer.rawAdvance(segment, 0, segment.text.length));
  const state = createBreakerState(request, new SegmentQueue(queued));
  const last = segments.at(-1);
  if (startBoundary?.trailingEmptyLine && last?.kind === "break") {
    state.trailingBreak = last;
  }

  const breaker: Breaker = {
    request,
    state,
    measurer,
    probes,
    mixesSpaces: mixesSpaces(segments),
  };
  startLine(breaker, lineHeadRequirement(breaker));
  if (request.startsBehindLabel && !hasRoomBehindLabel(breaker)) leaveLabelLine(breaker);
  drainSegmentQueue(breaker);
  if (state.currentLine.length > 0) flush(breaker);
  else if (state.trailingBreak) flush(breaker, { lineBreak: state.trailingBreak });
  return sharePhysicalLines(state.lines);
}

/** A word that no line holds begins behind the label all the same. */
function hasRoomBehindLabel(breaker: Breaker): boolean {
  const { request, state } = breaker;
  if (request.firstIndent >= request.maxWidth) return false;
  if (isNarrowed(breaker) || request.breaksWords) return true;
  let wordPt = 0;
  for (const segment of state.queue) {
    if (segment.kind !== "text" || (wordPt > 0 && !segment.joinPrev)) break;
    wordPt += minimalLegalTextWidth(breaker, segment);
    if (wordPt > state.lineMaxWidth || breakableEastAsianText(segment.text)) break;
  }
  return wordPt > state.lineMaxWidth || fitsMeasuredWidth(breaker, wordPt, availW(breaker));
}

/** The label stands alone on a line that is as high as the text would make it. */
function leaveLabelLine(breaker: Breaker): void {
  const first = breaker.state.queue.peek();
  if (first?.kind !== "text" || breaker.request.widthPolicy !== "bounded") return;
  const metricProbe: TextSegment = {
    ...first,
    text: "",
    metricOnly: true,
    metricProbeText: first.text,
  };
  const { fontSize } = first.style;
  flush(breaker, { lineBreak: { kind: "break", fontSize, measuredWidth: 0, metricProbe } });
}

/** The parts of a line on both sides of a float are as high as each other. */
function sharePhysicalLines(lines: readonly MeasuredLine[]): readonly MeasuredLine[] {
  const shared: MeasuredLine[] = [];
  for (let from = 0, to = 0; from < lines.length; from = to) {
    const { physicalLineIndex } = lines[from]!;
    while (lines[to]?.physicalLineIndex === physicalLineIndex) to++;
    if (to === from + 1) {
      settlePositions(lines[from]!.segments);
      shared.push(lines[from]!);
      continue;
    }
    const parts = lines.slice(from, to);
    settlePositions(parts.flatMap((part) => part.segments));
    const last = parts.at(-1)!;
    for (const part of parts) {
      shared.push(part === last ? part : { ...last, ...ownMeasures(part) });
    }
  }
  return shared;
}

/** What a part of a line does not take over from the others. */
function ownMeasures(part: MeasuredLine): Partial<MeasuredLine> {
  return {
    segments: part.segments,
    xOffset: part.xOffset,
    availWidth: part.availWidth,
    marginExtension: part.marginExtension,
    consumedEnd: part.consumedEnd,
    gapPlan: part.gapPlan,
    justifiedCompressionPt: part.justifiedCompressionPt,
    numberingFirstLine: part.numberingFirstLine,
  };
}

/** Raised text stands in relation to what the whole line has in common. */
function settlePositions(items: readonly MeasuredSegment[]): void {
  const common = commonPosition(items);
  for (const item of items) {
    if (item.kind !== "text") continue;
    const { position } = item.style;
    if (position === 0 && common === 0) continue;
    item.lineRelativePosition = position - (standsVertically(item) ? common : common / 2);
  }
}

/**
 * Takes one segment after the other out of the queue and hands it to those who know where its kind
 * goes.
 */
function drainSegmentQueue(breaker: Breaker): void {
  const { state } = breaker;
  while (!state.queue.isEmpty) {
    if (state.gapTransaction?.narrowed) {
      const { stopBefore } = state.gapTransaction;
      const next = state.queue.peek()?.src;
      if (state.currentLine.length === 0) {
        captureGapSnapshot(breaker);
      } else if (next && isSamePlace(stopBefore, next)) {
        flush(breaker, { consumedEnd: next });
        continue;
      }
    }
    const segment = state.queue.shift()!;
    state.inHand = segment;
    try {
      dispatchSegment(breaker, segment);
    } catch (error) {
      if (!(error instanceof LineGapRejection)) throw error;
      rejectGap(breaker, error);
    }
    state.inHand = undefined;
  }
}

function isSamePlace(stop: SourceBoundary | undefined, next: SourceBoundary): boolean {
  return stop?.segIndex === next.segIndex && stop.charOffset === next.charOffset;
}

function dispatchSegment(breaker: Breaker, segment: MeasuredSegment): void {
  const { state } = breaker;
  state.trailingBreak = undefined;
  switch (segment.kind) {
    case "break":
      flush(breaker, { lineBreak: segment, endsWithBreak: true });
      state.trailingBreak = segment;
      break;
    case "tab":
      placeTab(breaker, segment);
      break;
    case "picture":
      placeImageSegment(breaker, segment);
      break;
    case "math":
      placeMathSegment(breaker, segment);
      break;
    case "text":
      placeTextSegment(breaker, segment);
  }
}

// Takes one segment after the other out of the queue and hands it to those who know
// where its kind goes.

import type { Breaker } from "../lines/breaker-records.ts";
import { flush } from "../lines/flush-line.ts";
import { captureGapSnapshot, LineGapRejection, rejectGap } from "../lines/line-window.ts";
import type { MeasuredSegment, SourceBoundary } from "../segments/segment-records.ts";
import { placeTextSegment } from "../words/place-text.ts";
import { placeImageSegment, placeMathSegment } from "./place-objects.ts";
import { placeTab } from "./place-tab.ts";

/**
 * Runs until the queue is empty, but does not flush a last line that has no break; that is left to
 * the caller.
 */
export function drainSegmentQueue(breaker: Breaker): void {
  const { state } = breaker;
  while (!state.queue.isEmpty) {
    if (state.gapTransaction?.narrowed) {
      const { stopBefore } = state.gapTransaction;
      const next = state.queue.peek()?.src;
      if (state.currentLine.length === 0) {
        // Taken while the next segment is still in the queue and nothing stands on the line.
        captureGapSnapshot(breaker);
      } else if (next && isSamePlace(stopBefore, next)) {
        // Nothing has been shifted yet, so the same segment is met again on the next turn, now for
        // the line after.
        flush(breaker, { consumedEnd: next });
        continue;
      }
    }
    const segment = state.queue.shift()!;
    // Stays set while a rejection is handled and is cleared only afterwards.
    state.inHand = segment;
    try {
      dispatchSegment(breaker, segment);
    } catch (error) {
      // Only a rejected gap is part of normal work; any other error goes on to the caller.
      if (!(error instanceof LineGapRejection)) throw error;
      rejectGap(breaker, error);
    }
    state.inHand = undefined;
  }
}

function isSamePlace(stop: SourceBoundary | undefined, next: SourceBoundary): boolean {
  // Without a stop the comparison fails at the first half, so no place matches.
  return stop?.segIndex === next.segIndex && stop.charOffset === next.charOffset;
}

function dispatchSegment(breaker: Breaker, segment: MeasuredSegment): void {
  const { state } = breaker;
  // Each segment clears it and a break sets it again after its flush, so at the end it is set only
  // if a break came last.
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

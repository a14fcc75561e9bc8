// Puts a text on the line, or a part of it, or ends the line before it.

import { addToLine } from "../lines/add-to-line.ts";
import type { Breaker, ItemBox, Retraction } from "../lines/breaker-records.ts";
import { gridCellClass } from "../lines/character-grid.ts";
import { flush } from "../lines/flush-line.ts";
import { fitsMeasuredWidth, lineWidthAt, visibleLength } from "../lines/line-widths.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { TextSegment } from "../segments/segment-records.ts";
import { firstCharacterEnd, sliceSegment } from "../segments/slice-segment.ts";
import {
  requeueTail,
  retractCurrentLineForLeadingKinsoku,
  retractLineEndForbidden,
} from "./kinsoku-retraction.ts";
import { emergencyTextSplit, queueEmergencyTail } from "./text-splits.ts";

export interface TextCandidate {
  readonly segment: TextSegment;
  /** The width with what kerning adds before it. */
  readonly width: number;
  readonly box: ItemBox;
}

export function placeWhole(breaker: Breaker, candidate: TextCandidate): void {
  addToLine(breaker, candidate.segment, candidate.width, candidate.box);
}

/** The rest of the text comes next. */
export function placeHead(breaker: Breaker, candidate: TextCandidate, end: number): void {
  const { segment, box } = candidate;
  if (end >= segment.text.length) {
    placeWhole(breaker, candidate);
    return;
  }
  const head = sliceSegment(segment, 0, end);
  queueEmergencyTail(breaker, segment, end);
  addToLine(breaker, head, breaker.measurer.advance(head) + autoSpaceLeading(head), box);
}

/** Ends the line, earlier where it may not end as it does. */
export function breakLineBefore(breaker: Breaker, segment: TextSegment, width: number): void {
  const { state } = breaker;
  const retraction = retractLineEndForbidden(breaker, segment, (taken) =>
    fitsMeasuredWidth(breaker, taken + width, lineWidthAt(breaker, state.lineMaxWidth)),
  );
  endLineAt(breaker, segment, retraction);
}

function endLineAt(breaker: Breaker, segment: TextSegment, retraction: Retraction): void {
  const { state } = breaker;
  const end = retraction.kind === "retracted" ? retraction.tail.src : segment.src;
  flush(breaker, { consumedEnd: end });
  state.queue.unshift(segment);
  requeueTail(state.queue, retraction);
}

/** Nothing of the text fits; what it begins with may have to take others along. */
export function leaveLine(breaker: Breaker, { segment }: TextCandidate, width: number): void {
  const retraction = retractCurrentLineForLeadingKinsoku(breaker, segment);
  if (retraction.kind === "none") {
    breakLineBefore(breaker, segment, width);
  } else {
    // Where nothing on the line may begin the next one, the text does after all.
    endLineAt(breaker, segment, retraction);
  }
}

/** Called for a line that holds nothing before the text, so that a part of it has to go there. */
export function placeEmergencyHead(breaker: Breaker, candidate: TextCandidate, room: number): void {
  const { segment } = candidate;
  const end = emergencyTextSplit(breaker, segment, room) || firstCharacterEnd(segment);
  placeHead(breaker, candidate, end);
}

export function trailingSpaceOf(
  { measurer, request }: Breaker,
  segment: TextSegment,
  width: number,
): number {
  const visible = visibleLength(segment.text);
  if (visible === segment.text.length) return 0;
  if (gridCellClass(segment, request.characterGrid)) return 0;
  if (visible === 0) return width;
  const ownWidth = width - (segment.leadingWordBoundaryPt ?? 0) - autoSpaceLeading(segment);
  return ownWidth - measurer.advance(segment, 0, visible);
}

// Decides whether a word goes on the line, as a whole or in part, or begins the next one.

import { addToLine, textSegmentBox } from "./add-to-line.ts";
import type { Breaker, ItemBox } from "./breaker-records.ts";
import { flush } from "./flush-line.ts";
import { measureJoinedWord } from "./joined-words.ts";
import {
  continuedGraphemeLength,
  requeueTail,
  retractLineEndForbidden,
} from "./kinsoku-retraction.ts";
import {
  availW,
  endsWithText,
  fitsMeasuredWidth,
  isInvisible,
  lineWidthAt,
  minimalLegalTextWidth,
  rtlWithoutVisiblePrefix,
  visibleLength,
} from "./line-widths.ts";
import { forcedPlacement } from "./line-window.ts";
import type { TextSegment } from "./segment-records.ts";
import { sliceSegment } from "./slice-segment.ts";
import { splitAtSeaBreaks, splitEastAsianText } from "./split-east-asian.ts";
import { breakableEastAsianText } from "./text-classes.ts";
import { emergencyTextSplit, explicitTextSplit, queueEmergencyTail } from "./text-splits.ts";

/**
 * One segment on trial, with its measures, so that each step of the decision can use them without
 * measuring again.
 */
export interface TextCandidate {
  readonly segment: TextSegment;
  /** With what kerning adds before it. */
  readonly width: number;
  readonly box: ItemBox;
}

/**
 * A continued grapheme is placed at once. Otherwise a word made of several segments is tried as a
 * whole first, and only if that has not ended the line is the segment fitted by itself.
 */
export function placeTextSegment(breaker: Breaker, segment: TextSegment): void {
  const { state, measurer } = breaker;
  if (segment.autoSpaceBeforePt) {
    // Zero takes away the space before the segment where no text stands ahead of it on the line.
    // It is decided anew for every line, and before the box is measured.
    segment.autoSpaceLeadingPt = endsWithText(breaker) ? undefined : 0;
  }
  const box = textSegmentBox(breaker, segment);
  const previous = state.currentLine.at(-1);
  const seam = previous?.kind === "text" ? measurer.seamAdvance(previous, segment) : 0;
  // Kept on the segment because trailingSpaceOf has to take it off the width again. Undefined
  // clears what a try on an earlier line left.
  segment.leadingWordBoundaryPt = seam || undefined;
  const candidate: TextCandidate = { segment, width: box.width + seam, box };

  // A line cannot end within a grapheme, so the room is not even looked at.
  if (continuedGraphemeLength(state.currentLine, segment.text) > 0) {
    placeWhole(breaker, candidate);
  } else if (!fitWholeWordAhead(breaker, candidate)) {
    fitTextSegment(breaker, candidate);
  }
}

/** A word in several segments moves to the next line as a whole. */
function fitWholeWordAhead(breaker: Breaker, { segment, width }: TextCandidate): boolean {
  const { state } = breaker;
  // A later part of a word is not judged again, and on a line with nothing visible a break would
  // gain nothing.
  if (segment.joinPrev || state.currentLine.every(isInvisible)) return false;
  const next = state.queue.peek();
  if (next?.kind !== "text" || !next.joinPrev) return false;
  // A text that may break inside itself need not move as a whole, unless the next segment is bound
  // hard to it.
  if (!next.hardJoinPrev && (segment.seaBreaks || breakableEastAsianText(segment.text))) {
    return false;
  }
  const word = measureJoinedWord(breaker, segment, {
    width,
    trailingSpace: trailingSpaceOf(breaker, segment, width),
  });
  // The word's last spaces may hang over the end of the line, but not while a right-to-left line
  // has nothing visible yet.
  const hangs = rtlWithoutVisiblePrefix(breaker) ? 0 : word.trailingSpace;
  if (fits(breaker, word.width - hangs)) return false;
  breakLineBefore(breaker, segment, word.width - hangs);
  return true;
}

/**
 * Tries the gentlest way first: whole, whole with its last spaces hanging, cut where its script
 * allows, cut at a break of its own, and only then cut by force or moved to the next line.
 */
function fitTextSegment(breaker: Breaker, candidate: TextCandidate): void {
  const { state } = breaker;
  const { segment, width } = candidate;
  // The spaces are measured only if the full width fails.
  if (fits(breaker, width) || fits(breaker, fitWidthOf(breaker, candidate))) {
    placeWhole(breaker, candidate);
    return;
  }
  // A hard join to the segment before rules out both cuts by script.
  if (!segment.hardJoinPrev && segment.seaBreaks) {
    splitAtSeaBreaks(breaker, candidate);
    return;
  }
  if (!segment.hardJoinPrev && breakableEastAsianText(segment.text)) {
    splitEastAsianText(breaker, candidate);
    return;
  }

  const room = availW(breaker) - state.currentWidth;
  const ownBreak = explicitTextSplit(breaker, segment, room);
  if (state.currentLine.every(isInvisible)) {
    if (ownBreak === 0) forcedPlacement(breaker, minimalLegalTextWidth(breaker, segment));
    // Nothing visible stands on the line, so moving the text on would not help. It is cut here, at
    // its own break if there is one, else wherever the room ends.
    placeHead(breaker, candidate, ownBreak || emergencyTextSplit(breaker, segment, room));
  } else if (ownBreak > 0) {
    placeHead(breaker, candidate, ownBreak);
  } else if (segment.joinPrev) {
    // The start of the word is already placed, so the rest follows it instead of leaving it
    // behind.
    goOnWithWord(breaker, candidate, room);
  } else {
    breakLineBefore(breaker, segment, fitWidthOf(breaker, candidate));
  }
}

/** The word began on this line, since no whole line would hold it. */
function goOnWithWord(breaker: Breaker, candidate: TextCandidate, room: number): void {
  const { currentLine } = breaker.state;
  let first = currentLine.length - 1;
  // Walks back over the joined segments to the one that begins the word. In a line of A, B and C,
  // with C joined to B, it stops at B.
  for (let item = currentLine[first]; first > 0; item = currentLine[--first]) {
    if (item?.kind !== "text" || !item.joinPrev) break;
  }
  const began = currentLine.slice(first).reduce((sum, item) => sum + item.measuredWidth, 0);
  // The line has to hold the started word and the least legal piece of the rest: parts of 40 and
  // 25 with a piece of 6 ask for 71.
  forcedPlacement(breaker, began + minimalLegalTextWidth(breaker, candidate.segment), first);
  placeHead(breaker, candidate, emergencyTextSplit(breaker, candidate.segment, room));
}

export function placeWhole(breaker: Breaker, candidate: TextCandidate): void {
  addToLine(breaker, candidate.segment, candidate.width, candidate.box);
}

/** The rest of the text comes next. */
export function placeHead(breaker: Breaker, candidate: TextCandidate, end: number): void {
  const { segment, box } = candidate;
  // Without this, a cut at the very end would queue an empty tail.
  if (end >= segment.text.length) {
    placeWhole(breaker, candidate);
    return;
  }
  const head = sliceSegment(segment, 0, end);
  queueEmergencyTail(breaker, segment, end);
  // The head has its own width, but keeps the box of the whole segment.
  addToLine(breaker, head, breaker.measurer.advance(head), box);
}

/** Ends the line, earlier where it may not end as it does. */
export function breakLineBefore(breaker: Breaker, segment: TextSegment, width: number): void {
  // The width is what the segment needs on the next line. Content is drawn back from this line
  // only if it fits there together with the segment.
  const { state } = breaker;
  const retraction = retractLineEndForbidden(breaker, segment, (taken) =>
    fitsMeasuredWidth(breaker, taken + width, lineWidthAt(breaker, state.lineMaxWidth)),
  );
  // The line has used up its source only as far as the part drawn back, if there is one.
  const end = retraction.kind === "retracted" ? retraction.tail.src : segment.src;
  flush(breaker, { consumedEnd: end });
  // The queue is filled from the front, so the segment goes in first and the tail after it. The
  // next line then reads the tail, then the segment.
  state.queue.unshift(segment);
  requeueTail(state.queue, retraction);
}

function fits(breaker: Breaker, width: number): boolean {
  return fitsMeasuredWidth(breaker, breaker.state.currentWidth + width, availW(breaker));
}

/** Spaces at the end of a line need no room. */
function fitWidthOf(breaker: Breaker, { segment, width }: TextCandidate): number {
  // Before anything visible stands on a right-to-left line, the spaces count in full.
  if (rtlWithoutVisiblePrefix(breaker)) return width;
  return width - trailingSpaceOf(breaker, segment, width);
}

/**
 * Needs the seam that placeTextSegment has set. A width of 53 with a seam of 1 and 46 for the
 * visible part leaves 6 for the spaces, so that 47 has to fit. A text of spaces alone is all
 * trailing space.
 */
function trailingSpaceOf({ measurer }: Breaker, segment: TextSegment, width: number): number {
  const visible = visibleLength(segment.text);
  if (visible === segment.text.length) return 0;
  if (visible === 0) return width;
  return width - (segment.leadingWordBoundaryPt ?? 0) - measurer.advance(segment, 0, visible);
}

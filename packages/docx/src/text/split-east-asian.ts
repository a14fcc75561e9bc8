// Text without spaces between its words: East Asian text may be cut between any two
// characters that the rules let part, Thai and its kin between words.

import { kinsokuBreakAdjust } from "@orvane/core/text/kinsoku";
import { graphemeClusterOffsets } from "@orvane/core/text/sea-break";
import type { Breaker } from "./breaker-records.ts";
import { flush } from "./flush-line.ts";
import {
  keepLeadingKinsokuWithCurrentLine,
  requeueTail,
  retractCurrentLineForLeadingKinsoku,
} from "./kinsoku-retraction.ts";
import { closingMarkHangBlocked, isOverflowPunctuation } from "./line-edge-policy.ts";
import { availW, isInvisible, minimalLegalTextWidth } from "./line-widths.ts";
import { forcedPlacement } from "./line-window.ts";
import { breakLineBefore, placeHead, type TextCandidate } from "./place-text.ts";
import { isNoBreakOffset } from "./slice-segment.ts";
import { emergencyTextSplit, lastFitting } from "./text-splits.ts";

/**
 * Works in counts of characters, not offsets: a count of n means the line takes the first n, and
 * the cut falls at ends[n].
 */
export function splitEastAsianText(breaker: Breaker, candidate: TextCandidate): void {
  const { state, lineEdgeRules } = breaker;
  const { segment } = candidate;
  const { text } = segment;
  const isEmpty = state.currentLine.every(isInvisible);
  const ends = [0, ...graphemeClusterOffsets(text), text.length];
  const characters = ends.slice(1).map((end, at) => text.slice(ends[at], end));
  const room = availW(breaker) - state.currentWidth;
  // The list begins with 0, so an offset of 0, when nothing fits, becomes a count of 0.
  const fitting = ends.indexOf(lastFitting(breaker, segment, ends.slice(1), room));
  // On a line with nothing visible the adjustments may not give up the last character, since
  // moving it to another line would gain nothing.
  const lowest = isEmpty ? 1 : 0;

  // A hanging mark is taken whole and skips the line-edge adjustment. If two characters of "東京。"
  // fit and the mark may hang, the count is 3.
  let count = hangs(breaker, candidate, characters, fitting)
    ? fitting + 1
    : kinsokuBreakAdjust(characters, fitting, lineEdgeRules, lowest);
  // Ideographic spaces behind the cut stay on this line even without room, so that the next one
  // does not begin with them.
  while (count > 0 && characters[count] === "\u3000") count++;
  // This comes after the spaces are added, so the final cut is the one tested and may move back
  // over them.
  while (count > lowest && isNoBreakOffset(segment, ends[count]!)) count--;
  if (count > 0) {
    placeHead(breaker, candidate, ends[count]!);
  } else if (isEmpty) {
    // At least one character must be placed on an empty line, or the same text would come back
    // without end.
    forcedPlacement(breaker, minimalLegalTextWidth(breaker, segment));
    placeHead(breaker, candidate, ends[1]!);
  } else {
    leaveLine(breaker, candidate);
  }
}

/** The mark behind the last character that fits may stand beyond the margin. */
function hangs(
  { request, state }: Breaker,
  { segment }: TextCandidate,
  characters: readonly string[],
  at: number,
): boolean {
  // When everything fits there is no character at this index, and so nothing to hang.
  const mark = characters[at];
  if (!request.overflowPunct || !mark || state.gapTransaction?.endsAtExclusion) return false;
  // A mark needs something before it on the line to hang from.
  if (state.currentLine.length === 0 && at === 0) return false;
  const { style, script, metricEastAsian } = segment;
  // The mark may end its segment, so what follows is then looked up in the queue. Anything but
  // text there counts as nothing.
  const next = () => {
    const queued = state.queue.peek();
    return characters[at + 1] ?? (queued?.kind === "text" ? queued.text : undefined);
  };
  const isVertical = Boolean(style.verticalRun);
  if (closingMarkHangBlocked(request.cjkClosingMarkHang, mark, next, request.kinsoku, isVertical)) {
    return false;
  }
  return isOverflowPunctuation(mark, {
    eastAsiaLanguage: style.langEastAsia,
    bidiLanguage: style.langBidi,
    slot: script,
    isEastAsianRun: script === "eastAsia" || metricEastAsian === true,
  });
}

export function splitAtSeaBreaks(breaker: Breaker, candidate: TextCandidate): void {
  const { state } = breaker;
  const { segment } = candidate;
  const room = availW(breaker) - state.currentWidth;
  // Only the listed word breaks are tried here. Without any, the text is handled as if nothing
  // fitted.
  const end = lastFitting(breaker, segment, segment.seaBreaks ?? [], room);
  if (end > 0) {
    placeHead(breaker, candidate, end);
  } else if (state.currentLine.every(isInvisible)) {
    forcedPlacement(breaker, minimalLegalTextWidth(breaker, segment));
    // Not even one word fits an empty line, so the cut may fall inside a word.
    placeHead(breaker, candidate, emergencyTextSplit(breaker, segment, room));
  } else {
    leaveLine(breaker, candidate);
  }
}

/** Nothing of the text fits; what it begins with may have to take others along. */
function leaveLine(breaker: Breaker, { segment, box }: TextCandidate): void {
  const { state } = breaker;
  const retraction = retractCurrentLineForLeadingKinsoku(breaker, segment);
  switch (retraction.kind) {
    case "none":
      breakLineBefore(breaker, segment, minimalLegalTextWidth(breaker, segment));
      break;
    case "blocked":
      // What precedes cannot be taken along, so the text stays on this line rather than start the
      // next one.
      keepLeadingKinsokuWithCurrentLine(breaker, segment, box);
      break;
    case "retracted":
      // The line is closed only up to where the tail begins, as the tail is laid out again on the
      // next line.
      flush(breaker, { consumedEnd: retraction.tail.src });
      // The segment goes back before the tail does, because the tail precedes it in the text and
      // has to come out of the queue first.
      state.queue.unshift(segment);
      requeueTail(state.queue, retraction);
  }
}

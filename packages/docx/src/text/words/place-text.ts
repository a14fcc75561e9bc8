// Decides whether a word goes on the line, as a whole or in part, or begins the next one.

import { textSegmentBox } from "../lines/add-to-line.ts";
import type { Breaker } from "../lines/breaker-records.ts";
import { advanceOnLine, cellPitch, gridCellClass } from "../lines/character-grid.ts";
import { fitsLatinSpaces } from "../lines/latin-spaces.ts";
import {
  endsWithText,
  fitsLine,
  isInvisible,
  minimalLegalTextWidth,
  roomBehind,
  rtlWithoutVisiblePrefix,
  visibleLength,
} from "../lines/line-widths.ts";
import { forcedPlacement } from "../lines/line-window.ts";
import { boundPieces, fitsMixedSpaces } from "../lines/mixed-spaces.ts";
import { decimalPlace } from "../segments/decimal-place.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { TextSegment } from "../segments/segment-records.ts";
import { sliceSegment } from "../segments/slice-segment.ts";
import {
  breakableEastAsianText,
  hasEastAsianCharacter,
  hasHangul,
} from "../shaping/text-classes.ts";
import { placeOptionalHyphenWord } from "./hyphenated-words.ts";
import { admitJustifiedUnit } from "./interword-compression.ts";
import { defersWordAfterClassChange } from "./joined-words.ts";
import { continuedGraphemeLength } from "./kinsoku-retraction.ts";
import { fitsBeforeMark, splitAtSeaBreaks, splitEastAsianText } from "./split-east-asian.ts";
import {
  breakLineBefore,
  leaveLine,
  placeEmergencyHead,
  placeHead,
  placeWhole,
  type TextCandidate,
  trailingSpaceOf,
} from "./text-on-line.ts";
import { emergencyTextSplit, explicitTextSplit } from "./text-splits.ts";
import { isWholeWordSegment } from "./whole-words.ts";
import { fitWholeWordAhead, isFreshLine } from "./words-ahead.ts";

/**
 * Finds a place for one text segment: whole on the current line, with its head there and the rest
 * put back at the front of the queue, or on the next line. The segment is measured into a
 * candidate, which passes through an ordered chain of handlers. The first to return true has dealt
 * with the text, be it by placing, cutting or requeueing it, and fitTextSegment takes what they
 * decline. They share the breaker's state, so what one puts on the line or in the queue decides
 * what the next call sees.
 */
export function placeTextSegment(breaker: Breaker, segment: TextSegment): void {
  const { state, measurer } = breaker;
  // Space before this text counts behind other text and is zero elsewhere. A segment put back in
  // the queue comes through here again on its next line, so the undefined clears a zero kept from
  // before.
  if (segment.autoSpaceBeforePt) {
    segment.autoSpaceLeadingPt = endsWithText(breaker) ? undefined : 0;
  }
  const box = textSegmentBox(breaker, segment);
  const previous = state.currentLine.at(-1);
  const seam = previous?.kind === "text" ? measurer.seamAdvance(previous, segment) : 0;
  segment.leadingWordBoundaryPt = seam || undefined;
  const hasCells = cellPitch(breaker.request.characterGrid) !== undefined;
  const width = hasCells ? advanceOnLine(breaker, segment) : box.width + seam;
  const candidate: TextCandidate = { segment, width, box };

  const continued = continuedGraphemeLength(state.currentLine, segment.text);
  // Text that merely continues the last grapheme goes on the line without a look at its width,
  // since a break here would cut through one character.
  if (isInvisible(segment) || continued === segment.text.length) {
    placeWhole(breaker, candidate);
  } else if (continued > 0 && !fitsLine(breaker, candidate.width)) {
    // Just the part that completes the grapheme is forced on. With 1 of 5 characters continuing
    // it, the other 4 return to the queue and are judged afresh.
    placeHead(breaker, candidate, continued);
  } else if (segment.placedUnit) {
    placeUnitSegment(breaker, candidate);
  } else if (segment.fitText) {
    placeFittedText(breaker, candidate);
  } else if (
    !keepFinalSpaces(breaker, candidate) &&
    !admitJustifiedUnit(breaker, candidate) &&
    !placeOptionalHyphenWord(breaker, segment) &&
    !cutWordAnywhere(breaker, candidate) &&
    !fitWholeWordAhead(breaker, candidate)
  ) {
    fitTextSegment(breaker, candidate);
  }
}

function cutWordAnywhere(breaker: Breaker, candidate: TextCandidate): boolean {
  const { segment } = candidate;
  const isWord = !segment.hardJoinPrev && !breakableEastAsianText(segment.text);
  if (!breaker.request.breaksWords || !isWord) return false;
  if (fitsLine(breaker, fitWidthOf(breaker, candidate))) return false;
  if (hasHangul(segment.text)) {
    // The split may also end the line or force a character on, so the text is settled whatever it
    // did.
    splitEastAsianText(breaker, candidate);
    return true;
  }
  const end = emergencyTextSplit(breaker, segment, roomBehind(breaker, segment));
  if (end > 0) placeHead(breaker, candidate, end);
  return end > 0;
}

function fitTextSegment(breaker: Breaker, candidate: TextCandidate): void {
  const { state } = breaker;
  const { segment } = candidate;
  if (fitsLine(breaker, candidate.width)) {
    placeWhole(breaker, candidate);
    return;
  }
  const width = fitWidthOf(breaker, candidate);
  if (fitsWhole(breaker, candidate, width) || hangsBehindText(breaker, segment)) {
    placeWhole(breaker, candidate);
    return;
  }
  if (!segment.joinPrev && segment.seaBreaks) {
    splitAtSeaBreaks(breaker, candidate);
    return;
  }
  if (!segment.hardJoinPrev && breakableEastAsianText(segment.text)) {
    splitEastAsianText(breaker, candidate);
    return;
  }

  const room = roomBehind(breaker, segment);
  const isFresh = isFreshLine(breaker, width);
  // On a fresh line the text's own breaks count at once. Elsewhere a word held back by
  // defersWordAfterClassChange gets 0, and the branches below treat it as having no break that
  // fits.
  const ownBreak =
    isFresh || !defersWordAfterClassChange(breaker, segment)
      ? explicitTextSplit(breaker, segment, room)
      : 0;
  if (ownBreak > 0) {
    placeHead(breaker, candidate, ownBreak);
  } else if (isFresh) {
    forcedPlacement(breaker, minimalLegalTextWidth(breaker, segment));
    placeEmergencyHead(breaker, candidate, room);
  } else if (segment.joinPrev) {
    goOnWithWord(breaker, candidate, room);
  } else if (standsBehindTabs(breaker, segment)) {
    forcedPlacement(breaker, state.currentWidth + minimalLegalTextWidth(breaker, segment));
    placeEmergencyHead(breaker, candidate, room);
  } else {
    breakLineBefore(breaker, segment, width);
  }
}

/**
 * Goes from plain fitting to narrowed spaces to a hanging mark and stops at the first that works.
 * A narrowing is noted in the state along with the true result, so the caller has to place the
 * text after it.
 */
function fitsWhole(breaker: Breaker, candidate: TextCandidate, width: number): boolean {
  const { state } = breaker;
  const { segment } = candidate;
  if (fitsLine(breaker, width)) return true;
  if (fitsLatinSpaces(breaker, segment, width)) {
    state.narrowsSpaces = "latin";
    return true;
  }
  const bound = breaker.mixesSpaces && boundPieces(breaker, { segment, text: segment.text });
  if (bound && fitsMixedSpaces(breaker, bound.pieces, width + bound.followingPt)) {
    state.narrowsSpaces = "mixed";
    return true;
  }
  return fitsBeforeMark(breaker, { segment, text: segment.text }, width);
}

/** Spaces hang over the line's end, however many there are, and also behind a mark that does. */
function hangsBehindText(breaker: Breaker, segment: TextSegment): boolean {
  const previous = breaker.state.currentLine.at(-1);
  if (!segment.joinPrev || previous?.kind !== "text") return false;
  if (rtlWithoutVisiblePrefix(breaker) || visibleLength(segment.text) > 0) return false;
  const hasCells = gridCellClass(segment, breaker.request.characterGrid) !== undefined;
  // In a character grid a space hangs only behind another space: after a letter the first one
  // still has to fit, a second one joined to it does not.
  return !hasCells || previous.text.endsWith(" ");
}

/** The word began on this line, since no whole line would hold it. */
function goOnWithWord(breaker: Breaker, candidate: TextCandidate, room: number): void {
  const { first, width } = lastWordOfLine(breaker);
  forcedPlacement(breaker, width + minimalLegalTextWidth(breaker, candidate.segment), first);
  const end = emergencyTextSplit(breaker, candidate.segment, room);
  if (end > 0) placeHead(breaker, candidate, end);
  else leaveLine(breaker, candidate, candidate.width);
}

/**
 * Walks back from the line's last item while items are joined to the one before them. In a line A,
 * B, C with C joined to B, it stops at B, giving first 1 and the widths of B and C. The item that
 * stops the walk is counted too, even if it is not text.
 */
function lastWordOfLine({ state: { currentLine } }: Breaker) {
  let first = currentLine.length - 1;
  for (let item = currentLine[first]; first > 0; item = currentLine[--first]) {
    if (item?.kind !== "text" || !item.joinPrev) break;
  }
  const width = currentLine.slice(first).reduce((sum, item) => sum + item.measuredWidth, 0);
  return { first, width };
}

/** A line that holds nothing but tabs is filled with the word's beginning. */
function standsBehindTabs({ state, request }: Breaker, segment: TextSegment): boolean {
  const { currentLine, queue, lineXOffset, lineMaxWidth } = state;
  const last = currentLine.at(-1);
  const isFullWidth = lineXOffset === 0 && lineMaxWidth === request.maxWidth;
  if (!isFullWidth || !currentLine.every((item) => item.kind === "tab" && !item.ptab)) return false;
  const isDecimal = last?.kind === "tab" && last.resolvedAlignment === "decimal";
  if (isDecimal && !decimalPlace([segment])?.isSign) return false;
  return isWholeWordSegment(segment, queue.peek(), request);
}

/** Ruby and its base, and fitted text with them, are placed on one line or not at all. */
function placeUnitSegment(breaker: Breaker, candidate: TextCandidate): void {
  const { state, measurer } = breaker;
  const { segment, width } = candidate;
  // The first member was placed with the width of the unit in view, so later ones go on the line
  // even when they do not fit; a break here would tear the unit apart.
  if (segment.placedUnitIndex! > 0) {
    if (!fitsLine(breaker, width)) {
      const word = lastWordOfLine(breaker);
      forcedPlacement(breaker, word.width + width, word.first);
    }
    placeWhole(breaker, candidate);
    return;
  }
  // The queue is read, not emptied. The sum ends at the first item outside the unit, so its
  // members have to stand in a row: 12 pt here and 5 and 8 pt queued make 25.
  let unitWidth = width;
  for (const next of state.queue) {
    if (next.kind !== "text" || next.placedUnit !== segment.placedUnit) break;
    unitWidth += measurer.advance(next) + autoSpaceLeading(next);
  }
  placeTogether(breaker, candidate, unitWidth);
}

/** All runs of one region stand on one line, however wide they are. */
function placeFittedText(breaker: Breaker, candidate: TextCandidate): void {
  const { state, measurer } = breaker;
  const { segment, width } = candidate;
  if (!segment.fitText!.isStart) {
    placeWhole(breaker, candidate);
    return;
  }
  let regionWidth = width;
  for (const next of state.queue) {
    if (next.kind !== "text" || next.fitText?.regionIndex !== segment.fitText!.regionIndex) break;
    regionWidth += measurer.advance(next);
  }
  placeTogether(breaker, candidate, regionWidth);
}

/**
 * Judges the group's width but places just its first segment; the others stay queued until their
 * turn. A group too wide for a fresh line is put there all the same. Elsewhere the segment goes
 * back to the queue, and the group is summed up again on the next line.
 */
function placeTogether(breaker: Breaker, candidate: TextCandidate, width: number): void {
  if (fitsLine(breaker, width)) {
    placeWhole(breaker, candidate);
  } else if (isFreshLine(breaker, width)) {
    forcedPlacement(breaker, width);
    placeWhole(breaker, candidate);
  } else {
    leaveLine(breaker, candidate, width);
  }
}

/** Several wide spaces at a paragraph's end go to the next line together. */
function keepFinalSpaces(breaker: Breaker, candidate: TextCandidate): boolean {
  const { state, measurer } = breaker;
  const { segment, width } = candidate;
  const { finalIdeographicSpaces: tail, text } = segment;
  if (!tail || fitsLine(breaker, width)) return false;
  if (tail.toEnd === 1) return hangFinalSpace(breaker, candidate);
  const start = text.length - tail.own;
  if (start > 0) {
    const spaces = sliceSegment(segment, start, text.length);
    // The later part enters the queue first, so that the words come out before it. For 5
    // characters with 2 final spaces of their own, the words are 0 to 3 and the spaces 3 to 5.
    // Nothing is placed yet: the words return without the tail, the spaces as its start.
    state.queue.unshift({ ...spaces, finalIdeographicSpaces: { ...tail, isStart: true } });
    const words = sliceSegment(segment, 0, start);
    state.queue.unshift({ ...words, finalIdeographicSpaces: undefined });
    return true;
  }
  // Just the piece that starts the tail may end the line, and only behind something visible.
  // Without that, a tail wider than a whole line would be sent on again and again.
  if (!tail.isStart || state.currentLine.every(isInvisible)) return false;
  let tailWidth = width;
  for (const next of state.queue) {
    if (next.kind === "text") tailWidth += measurer.advance(next);
  }
  breakLineBefore(breaker, segment, tailWidth);
  return true;
}

/** A single one, in a run of its own, stays with the ideograph before it. */
function hangFinalSpace(breaker: Breaker, candidate: TextCandidate): boolean {
  const { text, joinPrev } = candidate.segment;
  const previous = breaker.state.currentLine.at(-1);
  if (text.length > 1 || !joinPrev || previous?.kind !== "text") return false;
  if (!hasEastAsianCharacter(previous.text.slice(-1))) return false;
  placeWhole(breaker, candidate);
  return true;
}

/** Spaces at the end of a line need no room. */
function fitWidthOf(breaker: Breaker, { segment, width }: TextCandidate): number {
  // Where rtlWithoutVisiblePrefix holds, the spaces do take room. Otherwise 30 pt with 4 pt of
  // spaces at the end is judged as 26.
  if (rtlWithoutVisiblePrefix(breaker)) return width;
  return width - trailingSpaceOf(breaker, segment, width);
}

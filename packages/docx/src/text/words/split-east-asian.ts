// Text without spaces between its words: East Asian text may be cut between any two
// characters that the rules let part, Thai and its kin between words.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { kinsokuBreakAdjust } from "@orvane/core/text/kinsoku";
import type { Breaker } from "../lines/breaker-records.ts";
import { closingMarkHangBlocked, isOverflowPunctuation } from "../lines/line-edge-policy.ts";
import { justifiedCompressionEligible } from "../lines/line-gaps.ts";
import {
  fitsLine,
  isInvisible,
  minimalLegalTextWidth,
  roomBehind,
  visibleLength,
} from "../lines/line-widths.ts";
import { forcedPlacement } from "../lines/line-window.ts";
import { roomOfMarks } from "../lines/marks-of-line.ts";
import { boundPieces, fitsMixedSpaces } from "../lines/mixed-spaces.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { isNoBreakOffset } from "../segments/slice-segment.ts";
import { hasEastAsianCharacter } from "../shaping/text-classes.ts";
import { justifiedCompressionFor } from "./interword-compression.ts";
import type { WordPiece } from "./joined-words.ts";
import { leaveLine, placeEmergencyHead, placeHead, type TextCandidate } from "./text-on-line.ts";
import { lastFitting } from "./text-splits.ts";

/**
 * Cuts text that has no spaces between its words so that its head stays on the line and the rest
 * is queued again. Both splitters let lastFitting find the longest head for the room left, then
 * place it, put a minimal piece on a line with nothing visible, or leave the line. For East Asian
 * text the cut is first moved for line-edge rules, hanging marks and wide spaces, after which
 * squeezeIn may find a longer head. The hanging rule also serves fitsBeforeMark, which judges text
 * that is to stay whole.
 */
export function splitEastAsianText(breaker: Breaker, candidate: TextCandidate): void {
  const { state, request } = breaker;
  const { segment } = candidate;
  const { text } = segment;
  const isEmpty = state.currentLine.every(isInvisible);
  // An index into ends is also the number of characters before that cut. For three characters of
  // one unit, ends is 0, 1, 2, 3, and a count of 2 cuts before characters[2].
  const ends = [0, ...graphemeClusterOffsets(text), text.length];
  const characters = ends.slice(1).map((end, at) => text.slice(ends[at], end));
  const room = roomBehind(breaker, segment);
  const ownEnd = lastFitting(breaker, segment, ends.slice(1), room);
  const marksPt = roomOfMarks(breaker, segment, ownEnd);
  const end = marksPt ? lastFitting(breaker, segment, ends.slice(1), room + marksPt) : ownEnd;
  const fitting = ends.indexOf(end);
  // On a line with nothing visible at least one character has to stay, or the same text would come
  // back uncut on the next line.
  const lowest = isEmpty ? 1 : 0;

  const mayHang = fitting > 0 || state.currentLine.length > 0;
  // characters[fitting] is the first that does not fit. If it may hang, the head takes it in and
  // the kinsoku adjustment is passed over: with 4 fitting, count becomes 5. When the whole text
  // fits there is no such character and nothing hangs.
  let count =
    mayHang && hangsAtLineEnd(breaker, segment, characters[fitting], characters[fitting + 1])
      ? fitting + 1
      : kinsokuBreakAdjust(characters, fitting, request.kinsoku, lowest);
  const mostSpaces = hangingWideSpaces(segment);
  // Wide spaces behind the cut join the head, so that the next line does not begin with them. The
  // limit may be Infinity; the text's end stops the loop, as characters[count] is undefined there.
  for (let spaces = 0; count > 0 && spaces < mostSpaces; spaces++, count++) {
    if (characters[count] !== "\u3000") break;
  }
  while (count > lowest && isNoBreakOffset(segment, ends[count]!)) count--;
  const squeezed = isEmpty ? undefined : squeezeIn(breaker, segment, ends, characters, count);
  if (squeezed) {
    placeHead(breaker, candidate, squeezed.end);
    // Both fields are written, one with its neutral value: mixed narrowing comes with a
    // compression of 0, justified compression with narrowsSpaces undefined.
    state.narrowsSpaces = squeezed.narrowsSpaces;
    state.justifiedCompressionPt = squeezed.compressionPt;
  } else if (count > 0) {
    placeHead(breaker, candidate, ends[count]!);
  } else if (isEmpty) {
    forcedPlacement(breaker, minimalLegalTextWidth(breaker, segment));
    placeHead(breaker, candidate, ends[1]!);
  } else {
    // The next line needs room just for the smallest legal head, so that width is passed on, not
    // the whole text's.
    leaveLine(breaker, candidate, minimalLegalTextWidth(breaker, segment));
  }
}

/** Those that end a paragraph take their room, but for a single one behind an ideograph. */
function hangingWideSpaces({ finalIdeographicSpaces: tail, text }: TextSegment): number {
  if (!tail) return Infinity;
  const last = text.charAt(text.length - tail.own - 1);
  return tail.toEnd === 1 && hasEastAsianCharacter(last) ? 1 : 0;
}

interface SqueezedHead {
  readonly end: number;
  readonly narrowsSpaces?: "mixed";
  readonly compressionPt: number;
}

/** The longest head for which the line's spaces can make room, if that is longer. */
function squeezeIn(
  breaker: Breaker,
  segment: TextSegment,
  ends: readonly number[],
  characters: readonly string[],
  count: number,
): SqueezedHead | undefined {
  const hasAutoSpace = (item: MeasuredSegment) =>
    item.kind === "text" && autoSpaceLeading(item) > 0;
  const isMixed = breaker.mixesSpaces;
  const isJustified =
    !isMixed &&
    justifiedCompressionEligible(breaker) &&
    [...breaker.state.currentLine, segment].some(hasAutoSpace);
  if (!isMixed && !isJustified) return undefined;
  const next = nextVisible(breaker);
  // As a whole, text is squeezed in along with what follows up to the next space.
  const isPart = next?.kind === "text" && !next.joinPrev && !segment.text.endsWith(" ");

  let found: SqueezedHead | undefined;
  // Tries longer heads one character at a time. A head that is too wide ends the search, while one
  // that kinsoku forbids is merely passed over: from a count of 4, if 5 and 6 fit, 7 does not and
  // 6 is forbidden, the result is 5.
  for (let at = count + 1; at < ends.length; at++) {
    const end = ends[at]!;
    const text = segment.text.slice(0, end);
    let compressionPt: number | undefined = 0;
    if (isMixed) {
      const bound = boundPieces(breaker, { segment, text });
      const width = breaker.measurer.advance(segment, 0, end) + autoSpaceLeading(segment);
      if (!fitsMixedSpaces(breaker, bound.pieces, width + bound.followingPt)) break;
    } else {
      compressionPt = justifiedCompressionFor(breaker, segment, end);
      if (compressionPt === undefined || (end === segment.text.length && !isPart)) break;
    }
    const isLegal = kinsokuBreakAdjust(characters, at, breaker.request.kinsoku, 0) === at;
    if (isLegal) found = { end, compressionPt, narrowsSpaces: isMixed ? "mixed" : undefined };
  }
  return found;
}

/** What the place of an anchored object does not part from this text. */
function nextVisible({ state }: Breaker): MeasuredSegment | undefined {
  for (const item of state.queue) if (!isInvisible(item)) return item;
  return undefined;
}

/** Whether all fits but for the last mark, which may hang. The width is that of a word up to its spaces. */
export function fitsBeforeMark(
  breaker: Breaker,
  { segment, text }: WordPiece,
  width: number,
  next?: string,
): boolean {
  const end = visibleLength(text);
  // Two UTF-16 units are enough for one code point, and Array.from keeps a surrogate pair
  // together, so mark.length may be 2 and the width taken off below covers the whole mark.
  const mark = Array.from(text.slice(Math.max(0, end - 2), end)).at(-1);
  // A mark that is all the visible text needs something before it on the line to hang behind.
  if (mark === undefined || (end === mark.length && breaker.state.currentLine.length === 0)) {
    return false;
  }
  if (!hangsAtLineEnd(breaker, segment, mark, text.charAt(end) || next)) return false;
  return fitsLine(breaker, width - breaker.measurer.advance(segment, end - mark.length, end));
}

/** Whether the mark, the first that does not fit, may stand beyond the margin. */
function hangsAtLineEnd(
  breaker: Breaker,
  { style, script, metricEastAsian }: TextSegment,
  mark: string | undefined,
  next: string | undefined,
): boolean {
  const { request, state } = breaker;
  if (!request.overflowPunct || !mark || state.gapTransaction?.endsAtExclusion) return false;
  // Left as a function, so that the queue is searched only if the answer is asked for. An empty or
  // undefined next falls through to the queued text.
  const nextCharacter = () => {
    const queued = nextVisible(breaker);
    return next || (queued?.kind === "text" ? queued.text : undefined);
  };
  const { cjkClosingMarkHang: mode, kinsoku } = request;
  if (closingMarkHangBlocked(mode, mark, nextCharacter, kinsoku, Boolean(style.verticalRun))) {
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
  const room = roomBehind(breaker, segment);
  const end = lastFitting(breaker, segment, segment.seaBreaks ?? [], room);
  if (end > 0) {
    placeHead(breaker, candidate, end);
  } else if (state.currentLine.every(isInvisible)) {
    // Not even the first break fits on a line with nothing visible, so the cut may fall inside a
    // word.
    forcedPlacement(breaker, minimalLegalTextWidth(breaker, segment));
    placeEmergencyHead(breaker, candidate, room);
  } else {
    leaveLine(breaker, candidate, minimalLegalTextWidth(breaker, segment));
  }
}

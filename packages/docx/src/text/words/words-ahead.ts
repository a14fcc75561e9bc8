// Looks at the word that a segment begins, to its end in later segments: a line ends
// before a word that does not fit, and not inside it.

import { hasUnspacedWords } from "@orvane/core/text/line-breaks";
import type { Breaker } from "../lines/breaker-records.ts";
import { advanceTogether, cellPitch } from "../lines/character-grid.ts";
import {
  fitsLine,
  fitsMeasuredWidth,
  isInvisible,
  lineWidthAt,
  roomBehind,
  rtlWithoutVisiblePrefix,
  visibleLength,
} from "../lines/line-widths.ts";
import { fitsMixedSpaces } from "../lines/mixed-spaces.ts";
import type { TextSegment } from "../segments/segment-records.ts";
import { sliceSegment } from "../segments/slice-segment.ts";
import { breakableEastAsianText } from "../shaping/text-classes.ts";
import {
  defersWordAfterClassChange,
  type JoinedWordMeasure,
  type JoinedWordRequest,
  measureJoinedWord,
  widestWord,
} from "./joined-words.ts";
import { fitsBeforeMark } from "./split-east-asian.ts";
import { breakLineBefore, type TextCandidate, trailingSpaceOf } from "./text-on-line.ts";
import { explicitTextSplit, queueEmergencyTail } from "./text-splits.ts";

/** True when the segment was dealt with: the line ended, or the segment was cut. */
export function fitWholeWordAhead(breaker: Breaker, candidate: TextCandidate): boolean {
  const { state } = breaker;
  const { segment } = candidate;
  if (needsDictionary(segment) && breakBeforePhrase(breaker, candidate)) return true;
  const next = state.queue.peek();
  const joined = next?.kind === "text" && next.joinPrev ? next : undefined;
  const defers = defersWordAfterClassChange(breaker, segment);
  const hasBreaks = Boolean((segment.seaBreaks ?? segment.explicitBreaks)?.length);
  if (joined && hasBreaks && !defers && cutBeforeLastPart(breaker, candidate)) return true;

  const followsBreak = defers && next?.kind === "text" && next.explicitBreakBefore;
  const startsWord = !segment.joinPrev && state.currentLine.length > 0;
  const mayBreakInside =
    breakableEastAsianText(segment.text) ||
    (segment.seaBreaks !== undefined && hasBreaks) ||
    breaker.request.breaksWords === true;
  if (startsWord && (joined || followsBreak) && (joined?.hardJoinPrev || !mayBreakInside)) {
    const word = measureWord(breaker, candidate, defers ? "whole-word" : "prefix");
    const { pieces, width } = word;
    const fits =
      fitsLine(breaker, width) ||
      fitsMixedSpaces(breaker, pieces, width) ||
      fitsBeforeLastMark(breaker, word);
    if (!fits && !isFreshLine(breaker, width)) {
      breakLineBefore(breaker, segment, width);
      return true;
    }
  }
  return false;
}

/** Cuts the segment so that its last part goes along with what is joined to it. */
function cutBeforeLastPart(breaker: Breaker, candidate: TextCandidate): boolean {
  const { segment } = candidate;
  const word = measureWord(breaker, candidate, "whole-leader");
  if (fitsLine(breaker, word.width)) return false;
  const room = roomBehind(breaker, segment);
  const end = explicitTextSplit(breaker, segment, room);
  if (end === 0 || end >= segment.text.length) return false;
  queueEmergencyTail(breaker, segment, end);
  breaker.state.queue.unshift(sliceSegment(segment, 0, end));
  return true;
}

type MeasuredWord = Pick<JoinedWordMeasure, "pieces" | "width" | "next">;

function measureWord(
  breaker: Breaker,
  { segment, width }: TextCandidate,
  mode: JoinedWordRequest["mode"],
): MeasuredWord {
  const word = measureJoinedWord(breaker, segment, {
    width,
    trailingSpace: trailingSpaceOf(breaker, segment, width),
    mode,
  });
  const { pieces } = word;
  // There, spaces have cells of their own, and neighbours share theirs.
  const hasCells = cellPitch(breaker.request.characterGrid) !== undefined;
  if (hasCells) return { ...word, width: advanceTogether(breaker, pieces) };
  const hanging = rtlWithoutVisiblePrefix(breaker) ? 0 : word.trailingSpace;
  return { ...word, width: word.width - hanging };
}

function fitsBeforeLastMark(breaker: Breaker, { pieces, width, next }: MeasuredWord): boolean {
  const at = pieces.findLastIndex(({ text }) => visibleLength(text) > 0);
  const last = pieces[at];
  if (!last) return false;
  const isCut = next === last.segment;
  const behind = pieces[at + 1]?.text ?? (next?.kind === "text" ? next.text : "");
  const following = behind.charAt(isCut ? last.text.length : 0) || " ";
  return fitsBeforeMark(breaker, last, width, following);
}

function needsDictionary({ seaBreaks, text }: TextSegment): boolean {
  return seaBreaks !== undefined && hasUnspacedWords(text);
}

/** Text without spaces between its words begins a new line if that holds it up to its next space. */
function breakBeforePhrase(breaker: Breaker, { segment, width }: TextCandidate): boolean {
  const { state, measurer } = breaker;
  const previous = state.currentLine.at(-1);
  if (!previous || (previous.kind === "text" && !previous.text.endsWith(" "))) return false;
  let phrase = width;
  let last = segment;
  if (!segment.text.endsWith(" ")) {
    for (const next of state.queue) {
      if (next.kind !== "text" || !needsDictionary(next) || phrase > widestWord(breaker)) break;
      phrase += measurer.advance(next);
      last = next;
      if (next.text.endsWith(" ")) break;
    }
  }
  phrase -= trailingSpaceOf(breaker, last, last === segment ? width : measurer.advance(last));
  const fitsWhole = phrase <= lineWidthAt(breaker, state.lineMaxWidth);
  if (fitsLine(breaker, phrase) || !fitsWhole) return false;
  breakLineBefore(breaker, segment, phrase);
  return true;
}

/** Holds nothing that anybody sees, so that ending it would not help. */
export function isFreshLine(breaker: Breaker, width: number): boolean {
  const { currentLine } = breaker.state;
  return (
    currentLine.every(isInvisible) && (currentLine.length === 0 || keepsAnchors(breaker, width))
  );
}

/** Old documents leave an anchor alone on its line when the first word has to go below a float. */
function keepsAnchors(breaker: Breaker, width: number): boolean {
  const { request, state } = breaker;
  if (!request.wrap?.preservePre15AnchorLine) return true;
  if (fitsMeasuredWidth(breaker, width, request.maxWidth)) return true;
  const { gapTransaction, lineXOffset, lineMaxWidth, currentLineTopY } = state;
  const hasFullWidth = lineXOffset === 0 && lineMaxWidth === request.maxWidth;
  return hasFullWidth && (!gapTransaction || currentLineTopY === gapTransaction.requestTopY);
}

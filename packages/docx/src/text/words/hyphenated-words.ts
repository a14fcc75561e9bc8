// Words whose author marked where they may be hyphenated. The hyphen shows only where a
// line ends with it; the last one that fits is taken.

import { addToLine, textSegmentBox } from "../lines/add-to-line.ts";
import type { Breaker } from "../lines/breaker-records.ts";
import { flush } from "../lines/flush-line.ts";
import { fitsLatinSpaces } from "../lines/latin-spaces.ts";
import {
  availW,
  fitsLine,
  lineTrailingSpaceWidth,
  rtlWithoutVisiblePrefix,
} from "../lines/line-widths.ts";
import type { OptionalHyphenBreak, TextSegment } from "../segments/segment-records.ts";
import { advanceBoundary, sliceSegment } from "../segments/slice-segment.ts";
import { widestWord } from "./joined-words.ts";
import { lastFitting, queueEmergencyTail } from "./text-splits.ts";

/**
 * A hyphen that does not show must not make its line any higher.
 */
const noBox = { height: 0, ascent: 0, descent: 0 };

/** True when the word was dealt with; else it goes the way of all words. */
export function placeOptionalHyphenWord(breaker: Breaker, segment: TextSegment): boolean {
  const { state, measurer } = breaker;
  if (!segment.optionalHyphenWord || segment.fitText) return false;
  // A later part of a word whose beginning is on the line already is not treated as a word of its
  // own.
  if (segment.joinPrev && state.currentLine.length > 0) return false;

  // The joined pieces are only looked at here and stay in the queue; `hyphenate` takes them out
  // once a place is chosen.
  const pieces = [segment, ...joinedPieces(breaker, measurer.advance(segment))];
  let chosen: HyphenPlace | undefined;
  let width = 0;
  let hasLetters = false;
  for (const [index, piece] of pieces.entries()) {
    // `width` is what stands before this piece. When that alone is too wide, no hyphen in the
    // piece can fit. A later find replaces an earlier one.
    if (fitsLine(breaker, width)) {
      const hyphen = lastFittingHyphen(breaker, pieces, index, { width, hasLetters });
      if (hyphen) chosen = { ...hyphen, index };
    }
    width += measurer.advance(piece);
    hasLetters ||= /\S/.test(piece.text);
  }
  // Spaces at the end of the word need no room on the line, so they don't force a hyphen.
  if (!rtlWithoutVisiblePrefix(breaker)) width -= lineTrailingSpaceWidth(breaker, pieces);
  // A word that fits whole needs no hyphen. This can be told only now, when all pieces are
  // measured.
  if (fitsLine(breaker, width) || fitsLatinSpaces(breaker, segment, width)) return false;
  if (chosen) {
    hyphenate(breaker, pieces, chosen);
    return true;
  }
  // On an empty line a flush would gain no room, and the same word would come back here again and
  // again.
  if (state.currentLine.length === 0) return false;
  flush(breaker, { consumedEnd: segment.src });
  state.queue.unshift(segment);
  return true;
}

/** The hyphen's piece of the word, and its place in the text of that. */
interface HyphenPlace extends OptionalHyphenBreak {
  readonly index: number;
}

/**
 * The look ahead stops once the width passes `widestWord`, so a very long chain of segments is not
 * measured to its end.
 */
function joinedPieces(breaker: Breaker, ownWidth: number): TextSegment[] {
  const pieces: TextSegment[] = [];
  let width = ownWidth;
  for (const next of breaker.state.queue) {
    if (next.kind !== "text" || !next.joinPrev || width > widestWord(breaker)) break;
    pieces.push(next);
    width += breaker.measurer.advance(next);
  }
  return pieces;
}

interface WordBefore {
  readonly width: number;
  readonly hasLetters: boolean;
}

function lastFittingHyphen(
  breaker: Breaker,
  pieces: readonly TextSegment[],
  index: number,
  { width, hasLetters }: WordBefore,
): OptionalHyphenBreak | undefined {
  const piece = pieces[index]!;
  const hyphens = hyphensOf(piece).filter(({ offset }) =>
    mayBreakAt(breaker, pieces, index, offset, hasLetters),
  );
  const [first] = hyphens;
  if (!first) return undefined;
  // The first hyphen's glyph gives the width for all places in the piece.
  const hyphenWidth = breaker.measurer.advance(first.glyph);
  if (piece.text === "") return fitsLine(breaker, width + hyphenWidth) ? first : undefined;
  // With 200 available, 120 taken by the line, 30 by the word before this piece and 4 by the
  // hyphen, 46 are left for the piece's own text.
  const room = availW(breaker) - breaker.state.currentWidth - width - hyphenWidth;
  const ends = hyphens.map(({ offset }) => offset);
  const end = lastFitting(breaker, piece, ends, room);
  return hyphens.find(({ offset }) => offset === end);
}

/**
 * A segment that is a hyphen itself has one place, at offset 0; any other lists its places inside
 * the text.
 */
function hyphensOf({ optionalHyphen, optionalHyphenBreaks = [] }: TextSegment) {
  return optionalHyphen ? [{ offset: 0, glyph: optionalHyphen }] : optionalHyphenBreaks;
}

function mayBreakAt(
  { request: { kinsoku } }: Breaker,
  pieces: readonly TextSegment[],
  index: number,
  offset: number,
  hasLetters: boolean,
): boolean {
  const piece = pieces[index]!;
  const isAtEnd = offset === piece.text.length;
  // Behind the end of a piece, the next character is in the first later piece that has text; empty
  // ones are passed over.
  const following = isAtEnd ? pieces.find(({ text }, at) => at > index && text !== "") : undefined;
  const after = isAtEnd ? following?.text.charAt(0) : piece.text.charAt(offset);
  // A hyphen needs something visible right behind it, and by the next check something visible
  // before it.
  if (!after || /\s/.test(after)) return false;
  if (!hasLetters && !/\S/.test(piece.text.slice(0, offset))) return false;
  if (piece.hardJoinPrev || following?.hardJoinPrev) return false;
  return !kinsoku.enabled || !kinsoku.lineStartForbidden.has(after.codePointAt(0)!);
}

function hyphenate(
  breaker: Breaker,
  pieces: readonly TextSegment[],
  { index, offset, glyph }: HyphenPlace,
): void {
  const { queue } = breaker.state;
  for (const [at, piece] of pieces.slice(0, index + 1).entries()) {
    // The first piece left the queue before the word came here; the others leave it one by one,
    // each before its remainder is queued.
    if (at > 0) queue.shift();
    const isCut = at === index && offset < piece.text.length;
    if (isCut) queueEmergencyTail(breaker, piece, offset);
    // Hyphens passed on the way are put on the line without width. A piece cut at offset 0 adds
    // nothing, as all of it goes to the next line.
    if (piece.optionalHyphen) addToLine(breaker, piece, 0, noBox);
    else if (offset > 0 || at < index)
      addWhole(breaker, isCut ? sliceSegment(piece, 0, offset) : piece);
  }
  const next = queue.peek();
  // What follows the hyphen opens the next line and is no longer joined to anything before it.
  if (next?.kind === "text" && next.joinPrev) {
    queue.shift();
    queue.unshift({ ...next, joinPrev: undefined, hardJoinPrev: undefined });
  }
  const { src } = pieces[index]!;
  // The hyphen takes the source position of the cut, and stays joined to the text before it.
  const place = { src: src && advanceBoundary(src, offset), joinPrev: true } as const;
  addWhole(breaker, { ...glyph, ...place, optionalHyphenGlyph: true });
  // The queue is in its final order by now, so its head tells where the next line goes on.
  flush(breaker, { consumedEnd: queue.peek()?.src });
}

function addWhole(breaker: Breaker, segment: TextSegment): void {
  const box = textSegmentBox(breaker, segment);
  addToLine(breaker, segment, box.width, box);
}

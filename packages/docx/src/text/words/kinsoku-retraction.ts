// A line that would end or begin with a character that may not stand there gives back
// its last characters, up to the nearest place where it may end. A place on the line is
// an item and an offset in its text; 0 is the place before the item.

import { graphemeClusterOffsets, mayShareGrapheme } from "@orvane/core/text/grapheme-clusters";
import { isUnspacedCharacter } from "@orvane/core/text/line-breaks";
import { isLowSurrogate } from "@orvane/core/text/text-measures";
import { addToLine } from "../lines/add-to-line.ts";
import type { Breaker, LinePosition, Retraction } from "../lines/breaker-records.ts";
import { createRunningLine, emptyCurrentLine } from "../lines/breaker-state.ts";
import { isInvisible } from "../lines/line-widths.ts";
import type { SegmentQueue } from "../lines/segment-queue.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { isNoBreakOffset, sliceSegment } from "../segments/slice-segment.ts";
import { isFreeCharacter } from "../shaping/text-classes.ts";

const nothing: Retraction = { kind: "none" };
/** No grapheme that matters is longer. */
const LONGEST_GRAPHEME = 64;

/** Called before a text that no line may begin with. */
export function retractCurrentLineForLeadingKinsoku(
  breaker: Breaker,
  next: TextSegment,
): Retraction {
  const { state } = breaker;
  const { kinsoku } = breaker.request;
  // An empty text has no first character, so it is never forbidden.
  const first = next.text.codePointAt(0);
  const isForbidden = first !== undefined && kinsoku.lineStartForbidden.has(first);
  if (!kinsoku.enabled || !isForbidden) return nothing;
  if (state.currentLine.at(-1)?.kind !== "text") return nothing;
  const position = findKinsokuRetractPoint(breaker, next.text, true);
  // "blocked" tells the caller that the rule applies but no place was found, unlike "none", where
  // there is nothing to mend.
  return position ? retractAtPoint(breaker, position) : { kind: "blocked" };
}

/**
 * Called for a line that may not end as it does, or inside a grapheme that the text goes on
 * with.
 */
export function retractLineEndForbidden(
  breaker: Breaker,
  next: TextSegment,
  fits: (width: number) => boolean,
): Retraction {
  const { state } = breaker;
  const { kinsoku } = breaker.request;
  // A grapheme cut in two matters even when kinsoku is switched off.
  const goesOn = continuedGraphemeLength(state.currentLine, next.text) > 0;
  const last = codePointBefore(state.currentLine, endOf(state.currentLine));
  const isForbidden = kinsoku.enabled && last !== undefined && kinsoku.lineEndForbidden.has(last);
  if (!goesOn && !isForbidden) return nothing;
  const position = findKinsokuRetractPoint(breaker, next.text, false);
  // A forbidden character moves only if the caller accepts the width of all that would move. A
  // split grapheme moves whatever its width.
  if (!position || (!goesOn && !fits(widthFrom(breaker, position)))) return nothing;
  const retraction = retractAtPoint(breaker, position);
  return retraction.kind === "retracted" ? retraction : nothing;
}

/** What the line gave back comes first again. */
export function requeueTail(queue: SegmentQueue, retraction: Retraction): void {
  if (retraction.kind !== "retracted") return;
  // Each `unshift` goes to the front, so the order is reversed: followers b and c, then the tail
  // a, leave the queue as a, b, c.
  for (const segment of retraction.followers.toReversed()) queue.unshift(segment);
  queue.unshift(retraction.tail);
}

/** How much of the text belongs to the last grapheme of the items before it. */
export function continuedGraphemeLength(items: readonly MeasuredSegment[], text: string): number {
  const last = items.at(-1);
  if (last?.kind !== "text" || text === "") return 0;
  // The quick check needs text in the last item; behind an empty one, the items further back
  // decide.
  if (last.text !== "" && !mayShareGrapheme(last.text, text)) return 0;
  let before = "";
  for (let at = items.length - 1; at >= 0 && before.length < LONGEST_GRAPHEME; at--) {
    const item = items[at]!;
    if (item.kind !== "text") break;
    before = item.text + before;
  }
  if (before === "") return 0;
  before = before.slice(-LONGEST_GRAPHEME);
  const joined = before + text.slice(0, LONGEST_GRAPHEME);
  // The first boundary at or behind the seam ends the shared grapheme. For "e" before a combining
  // accent and "x", the boundary is at 2 and the seam at 1, so 1 is returned; for "a" before "b"
  // both are at 1, which gives 0.
  const end = graphemeClusterOffsets(joined).find((offset) => offset >= before.length);
  return (end ?? joined.length) - before.length;
}

/** The last place where the line may end; undefined when there is none. */
function findKinsokuRetractPoint(
  { state, request }: Breaker,
  next: string,
  isLeading: boolean,
): LinePosition | undefined {
  const { lineStartForbidden, lineEndForbidden } = request.kinsoku;
  const { currentLine } = state;
  let insideWord: LinePosition | undefined;
  let position: LinePosition | undefined = endOf(currentLine);
  // The end of the line is where the forbidden text would begin, so the search starts one grapheme
  // earlier.
  if (isLeading) position = positionBefore(currentLine, position);
  // Items below `kinsokuBlockedLength` were searched before without success and are not searched
  // again.
  while (position && position.index >= state.kinsokuBlockedLength) {
    const before = codePointBefore(currentLine, position);
    const after = codePointAt(currentLine, position, next);
    const isAcceptable =
      after !== undefined &&
      !/\s/u.test(String.fromCodePoint(after)) &&
      !lineStartForbidden.has(after) &&
      !(before !== undefined && lineEndForbidden.has(before)) &&
      !continuesGrapheme(currentLine, position, after);
    if (isAcceptable) {
      // A break before all visible content would leave an empty line, and every place further back
      // would too.
      const hasContent =
        position.offset > 0 || currentLine.slice(0, position.index).some((it) => !isInvisible(it));
      if (!hasContent) break;
      if (request.breaksWords || !standsInsideWord(before, after)) return position;
      // The search goes backwards, so the first place found inside a word is the one nearest to
      // the end. It is used only if no better one turns up.
      insideWord ??= position;
    }
    position = positionBefore(currentLine, position);
  }
  // A line without any other place is one long word.
  if (insideWord) return insideWord;
  // Remembered so that a line growing item by item is not searched from its end to its start each
  // time.
  state.kinsokuBlockedLength = currentLine.length;
  return undefined;
}

/** Whether both characters belong to scripts that part their words by spaces. */
function standsInsideWord(before: number | undefined, after: number): boolean {
  return before !== undefined && [before, after].every(isWordCharacter);
}

function isWordCharacter(codePoint: number): boolean {
  if (isFreeCharacter(codePoint) || isUnspacedCharacter(codePoint)) return false;
  // Punctuation is no word character, so the place between a letter and a hyphen does not count as
  // inside a word.
  return /[\p{L}\p{M}\p{N}]/u.test(String.fromCodePoint(codePoint));
}

function retractAtPoint(breaker: Breaker, { index, offset }: LinePosition): Retraction {
  const { state, measurer } = breaker;
  const item = state.currentLine[index];
  // The place may be the end of the line, where there is no item. This and the next two checks
  // must come before `takeItemsBack`, which already changes the line.
  if (item?.kind !== "text") return { kind: "blocked" };
  const isJoined = offset === 0 && item.hardJoinPrev;
  if (isJoined || (offset > 0 && isNoBreakOffset(item, offset))) return { kind: "blocked" };

  // Read before the line is rebuilt; the part that stays keeps the box of the whole item.
  const box = state.currentBoxes[index]!;
  const [first, ...followers] = takeItemsBack(breaker, index).map((taken, at) =>
    renewed(breaker, taken, at === 0 ? offset : 0),
  );
  const tail = first!;
  // The tail will open a line, so it is joined to nothing before it.
  if (tail.kind === "text") {
    tail.joinPrev = undefined;
    tail.hardJoinPrev = undefined;
  }
  if (offset > 0) {
    const head = sliceSegment(item, 0, offset);
    const width = measurer.advance(head);
    // A negative boundary may take away no more than the head's own width: with -3 and a width of
    // 2, the seam is -2 and the sum 0.
    const seam = Math.max(item.leadingWordBoundaryPt ?? 0, -width);
    head.leadingWordBoundaryPt = seam || undefined;
    addToLine(breaker, head, width + seam + autoSpaceLeading(head), box);
  }
  return { kind: "retracted", tail, followers };
}

/** Builds the line anew without the items from the index on, and returns these. */
export function takeItemsBack(breaker: Breaker, index: number): readonly MeasuredSegment[] {
  const { state } = breaker;
  // The old arrays are still read by the loop and the return below, so `emptyCurrentLine` must
  // give the state new ones and not clear these. The other values are saved because the rebuilding
  // may change them.
  const { currentLine, currentBoxes, running } = state;
  // The blocked length must not reach past the items that remain.
  const blockedLength = Math.min(state.kinsokuBlockedLength, index);
  const { narrowsSpaces, justifiedCompressionPt } = state;
  const { lineMarkerHeight, lineMarkerAscent, linePictureMarkSingle } = running;
  emptyCurrentLine(state);
  state.running = {
    ...(state.runningBefore ?? createRunningLine()),
    // Markers are no items.
    lineMarkerHeight,
    lineMarkerAscent,
    linePictureMarkSingle,
  };
  // Adding the items again, with the widths and boxes they had, builds up the line's totals from
  // its start.
  for (let at = 0; at < index; at++) {
    addToLine(breaker, currentLine[at]!, currentLine[at]!.measuredWidth, currentBoxes[at]!);
  }
  state.kinsokuBlockedLength = blockedLength;
  // What is left may still be too wide.
  state.narrowsSpaces = narrowsSpaces;
  state.justifiedCompressionPt = justifiedCompressionPt;
  return currentLine.slice(index);
}

/** The segment is as it was before it ever stood on a line. */
function renewed({ measurer }: Breaker, item: MeasuredSegment, from: number): MeasuredSegment {
  // Pictures, formulas and placed units go back as they are; other text is sliced and measured
  // afresh.
  if (item.kind !== "text" || item.placedUnit) return item;
  const segment = sliceSegment(item, from, item.text.length);
  segment.measuredWidth = measurer.advance(segment);
  return segment;
}

/**
 * Only the item that is cut is measured again, from the offset on; the others count with the width
 * they have on the line.
 */
function widthFrom({ state, measurer }: Breaker, { index, offset }: LinePosition): number {
  let width = 0;
  for (let at = index; at < state.currentLine.length; at++) {
    const item = state.currentLine[at]!;
    const isCut = at === index && offset > 0 && item.kind === "text";
    width += isCut ? measurer.advance(item, offset, item.text.length) : item.measuredWidth;
  }
  return width;
}

function endOf(items: readonly MeasuredSegment[]): LinePosition {
  return { index: items.length, offset: 0 };
}

/** One grapheme back; what stands together is passed as a whole. */
function positionBefore(
  items: readonly MeasuredSegment[],
  { index, offset }: LinePosition,
): LinePosition | undefined {
  const item = items[index];
  if (offset > 0 && item?.kind === "text") {
    return { index, offset: previousGrapheme(item.text, offset) };
  }
  // From the start of an item the step goes into the one before. Anything but text ends the search
  // there. An empty text is passed too, since the index still goes down by one.
  const previous = items[index - 1];
  if (previous?.kind !== "text") return undefined;
  if (!isAtomic(previous)) {
    return { index: index - 1, offset: previousGrapheme(previous.text, previous.text.length) };
  }
  // Goes to the first item of the same unit or region, so that the line is never cut within it.
  let start = index - 1;
  while (start > 0 && standsWith(items[start - 1]!, previous)) start--;
  return { index: start, offset: 0 };
}

function isAtomic({ placedUnit, fitText, style }: TextSegment): boolean {
  return placedUnit !== undefined || fitText !== undefined || style.tateChuYoko === true;
}

function standsWith(item: MeasuredSegment, { placedUnit, fitText }: TextSegment): boolean {
  if (item.kind !== "text") return false;
  // A placed unit is told by identity, a fitted region by its index. Upright text with neither
  // stands alone.
  if (placedUnit) return item.placedUnit === placedUnit;
  return fitText !== undefined && item.fitText?.regionIndex === fitText.regionIndex;
}

function previousGrapheme(text: string, offset: number): number {
  if (offset <= 1) return 0;
  // A surrogate pair counts as one step of two units. The costlier search for graphemes follows
  // only when the character may belong to the one before it.
  const last = offset - (isLowSurrogate(text.charCodeAt(offset - 1)) ? 2 : 1);
  if (!mayShareGrapheme(text.slice(0, last), text.slice(last, offset))) return last;
  return graphemeClusterOffsets(text).findLast((boundary) => boundary < offset) ?? 0;
}

/**
 * Gives the first code point of the grapheme, so a letter with a combining mark is judged by the
 * letter. Empty texts are skipped; a picture gives undefined, and then no rule about line ends
 * applies.
 */
function codePointBefore(
  items: readonly MeasuredSegment[],
  { index, offset }: LinePosition,
): number | undefined {
  const item = items[index];
  if (offset > 0 && item?.kind === "text") {
    return item.text.codePointAt(previousGrapheme(item.text, offset));
  }
  for (let at = index - 1; at >= 0; at--) {
    const previous = items[at]!;
    if (previous.kind !== "text") return undefined;
    const { text } = previous;
    if (text) return text.codePointAt(previousGrapheme(text, text.length));
  }
  return undefined;
}

function codePointAt(
  items: readonly MeasuredSegment[],
  { index, offset }: LinePosition,
  next: string,
): number | undefined {
  // Looks through the rest of the line and then into the text that follows it. Before a picture
  // the result is undefined, which the search does not accept as a place.
  for (let at = index; at < items.length; at++) {
    const item = items[at]!;
    if (item.kind !== "text") return undefined;
    const codePoint = item.text.codePointAt(at === index ? offset : 0);
    if (codePoint !== undefined) return codePoint;
  }
  return next.codePointAt(0);
}

function continuesGrapheme(
  items: readonly MeasuredSegment[],
  { index, offset }: LinePosition,
  codePoint: number,
): boolean {
  // Offsets inside a text come from `previousGrapheme` and are boundaries already; only a seam
  // between items can fall inside a grapheme.
  if (offset > 0) return false;
  return continuedGraphemeLength(items.slice(0, index), String.fromCodePoint(codePoint)) > 0;
}

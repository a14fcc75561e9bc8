// A line that is set in one Latin font takes one more word when its spaces can narrow
// enough for it. None gets narrower than half an average character of the font.

import { effectiveFontSize, gridDelta } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { languageFreeRoute, sameFontRoute } from "../shaping/font-routes.ts";
import type { Breaker } from "./breaker-records.ts";
import { availW, lineTrailingSpaceWidth, visibleLength } from "./line-widths.ts";

/**
 * Slack in points, so that rounding in the summed widths doesn't refuse a word that fits exactly.
 */
const TOLERANCE = 1e-9;
const SAME_CAPACITY = 1e-6;

/**
 * Changes nothing; it only tests the room. The candidate is put behind a copy of the line, so that
 * the space after the present last word counts as a gap. With 95 pt on the line, a word of 8 and
 * room for 100, 3 pt are needed; four gaps of 0.8 yield 3.2, and the word is taken.
 */
export function fitsLatinSpaces(breaker: Breaker, segment: TextSegment, width: number): boolean {
  const { state } = breaker;
  if (!segment.latinSpaceAverageWidthRatio || !narrowsLatinSpaces(breaker, segment)) return false;
  const gaps = latinGaps(breaker, [...state.currentLine, segment]);
  const neededPt = state.currentWidth + width - availW(breaker);
  return gaps !== undefined && neededPt <= gaps.capacityPt * gaps.words.length + TOLERANCE;
}

function narrowsLatinSpaces({ request }: Breaker, segment: TextSegment): boolean {
  const { isJustified, baseRtl, widthPolicy, characterGrid } = request;
  if (isJustified || baseRtl || widthPolicy !== "bounded") return false;
  if (characterGrid?.type === "snapToChars") return false;
  return characterGrid?.type !== "linesAndChars" || segment.widthBalanceGridDeltaFactor === 0.5;
}

/** Called at the end of a line that was found to have the room. */
export function narrowLatinSpaces(breaker: Breaker): void {
  const { state } = breaker;
  const gaps = latinGaps(breaker, state.currentLine);
  // Spaces at the end hang beyond the line, so they must not make the others shrink.
  const visiblePt = state.currentWidth - lineTrailingSpaceWidth(breaker);
  const neededPt = visiblePt - availW(breaker);
  if (!gaps || neededPt <= 0) return;
  // For 3 pt and four gaps each space gives 0.75. The cap keeps spaces at their least width even
  // if more is needed.
  const sharePt = Math.min(gaps.capacityPt, neededPt / gaps.words.length);
  for (const word of gaps.words) {
    word.latinSpaceCompressionPt = sharePt;
    // The word and the line's total shrink by the same amount, or the total would no longer match
    // its segments.
    word.measuredWidth -= sharePt;
    state.currentWidth -= sharePt;
  }
}

interface LatinGaps {
  /** Words with one space behind each. Others may follow that space. */
  readonly words: readonly TextSegment[];
  /** So much can each space give up. */
  readonly capacityPt: number;
}

function latinGaps(breaker: Breaker, items: readonly MeasuredSegment[]): LatinGaps | undefined {
  const [first] = items;
  const last = items.findLastIndex((item) => item.kind === "text" && visibleLength(item.text) > 0);
  const words: TextSegment[] = [];
  let capacityPt: number | undefined;
  for (const [index, item] of items.entries()) {
    // One item of another kind or font rules out the whole line, not just its own gap.
    if (item.kind !== "text" || !sharesLatinFace(first, item)) return undefined;
    // Only words with exactly one space behind them give way. From the last visible item on,
    // spaces are at the line's end.
    if (index >= last || !/^[^ ]+ $/.test(item.text)) continue;
    const capacity = spaceCapacity(breaker, item);
    capacityPt ??= capacity;
    // All words get an equal share, which works only if their spaces can give equally much.
    if (Math.abs(capacity - capacityPt) > SAME_CAPACITY) return undefined;
    words.push(item);
  }
  // Undefined also for a capacity of 0, so callers never divide by an empty list.
  return capacityPt ? { words, capacityPt } : undefined;
}

function spaceCapacity({ measurer, request }: Breaker, word: TextSegment): number {
  const { text, style, latinSpaceAverageWidthRatio: ratio = 0 } = word;
  // At 12 pt, a ratio of 0.5 and a scale of 1, a space keeps 3 pt; one of 3.5 can give 0.5 without
  // a grid.
  const leastPt = (effectiveFontSize(word) * ratio * style.charScale) / 2;
  const spacePt = measurer.advance(word, text.length - 1, text.length);
  return Math.max(0, spacePt - leastPt - gridDelta(word, request.characterGrid));
}

/**
 * The first item is also compared with itself, so the conditions on the style alone hold for it
 * too.
 */
function sharesLatinFace(first: MeasuredSegment | undefined, item: TextSegment): boolean {
  if (first?.kind !== "text" || !item.latinSpaceAverageWidthRatio) return false;
  const [one, other] = [first.style, item.style];
  return (
    !other.verticalRun &&
    !other.tateChuYoko &&
    !other.rtl &&
    !item.fitText &&
    other.charScale === 1 &&
    first.latinSpaceAverageWidthRatio === item.latinSpaceAverageWidthRatio &&
    first.widthBalanceGridDeltaFactor === item.widthBalanceGridDeltaFactor &&
    one.fontSize === other.fontSize &&
    one.bold === other.bold &&
    one.italic === other.italic &&
    one.kerning === other.kerning &&
    isSameFont(first, item)
  );
}

export function isSameFont({ face: one }: TextSegment, { face: other }: TextSegment): boolean {
  return (
    one.fontFamily === other.fontFamily &&
    sameFontRoute(languageFreeRoute(one.fontRoute), languageFreeRoute(other.fontRoute))
  );
}

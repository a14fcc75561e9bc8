// A line of East Asian and other text takes a little more than fits when it can narrow
// the spaces behind its Latin words, and the distance between the two kinds of text to
// half of it at the least. Old documents are laid out so.

import type { KinsokuRules } from "@orvane/core/text/kinsoku";
import { cellRulePunctuation } from "../segments/punctuation-sets.ts";
import { autoSpaceLeading, effectiveFontSize } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { breakableEastAsianText, hasEastAsianCharacter } from "../shaping/text-classes.ts";
import type { Breaker } from "./breaker-records.ts";
import { isSameFont } from "./latin-spaces.ts";
import { availW, isInvisible, lineTrailingSpaceWidth, visibleLength } from "./line-widths.ts";

const TOLERANCE = 1e-9;
const SAME_CAPACITY = 1e-6;

/** A segment, or a head of it, that is about to come on the line. */
export interface MixedPiece {
  readonly segment: TextSegment;
  readonly text: string;
}

export function mixesSpaces(segments: readonly MeasuredSegment[]): boolean {
  let mixes = false;
  for (const segment of segments) {
    if (segment.kind !== "text") continue;
    if (segment.text.includes("\u3000")) return false;
    mixes ||= Boolean(segment.mixedSpaceAverageWidthRatio || segment.autoSpaceCompressible);
  }
  return mixes;
}

/** The piece and the characters that no line may part it from, with the room that those take. */
export function boundPieces(
  breaker: Breaker,
  piece: MixedPiece,
): { readonly pieces: readonly MixedPiece[]; readonly followingPt: number } {
  const { state, measurer, request } = breaker;
  const pieces = [piece];
  let followingPt = 0;
  let { text: before } = piece;
  if (before.length < piece.segment.text.length) return { pieces, followingPt };
  for (const segment of state.queue) {
    if (segment.kind !== "text" || !segment.text || /(^| )$/.test(before)) break;
    if (followingPt > availW(breaker)) break;
    const end = boundLength(before.slice(-1), segment, request.kinsoku);
    if (end === 0) break;
    const text = segment.text.slice(0, end);
    pieces.push({ segment, text });
    followingPt += measurer.advance(segment, 0, visibleLength(text));
    if (end < segment.text.length) break;
    before = text;
  }
  return { pieces, followingPt };
}

function boundLength(before: string, { text, joinPrev }: TextSegment, rules: KinsokuRules): number {
  const isParted = breakableEastAsianText(text);
  let end = 0;
  let last = before;
  for (const character of text) {
    if (character === " ") return end + /^ +/.exec(text.slice(end))![0].length;
    const isForbidden =
      rules.enabled &&
      (rules.lineEndForbidden.has(last.codePointAt(0)!) ||
        rules.lineStartForbidden.has(character.codePointAt(0)!));
    if (!isForbidden && (end === 0 ? !joinPrev : isParted)) return end;
    end += character.length;
    last = character;
  }
  return end;
}

/** Whether spaces can make room for the pieces, which are that wide without those at the end. */
export function fitsMixedSpaces(
  breaker: Breaker,
  pieces: readonly MixedPiece[],
  width: number,
): boolean {
  const { request, state } = breaker;
  const { baseRtl, widthPolicy, characterGrid } = request;
  if (!breaker.mixesSpaces || state.currentLine.length === 0) return false;
  if (baseRtl || widthPolicy !== "bounded" || characterGrid?.type === "snapToChars") return false;
  const items = [...lineItems(breaker), ...pieces];
  if (!items.some(({ text }) => hasEastAsianCharacter(text))) return false;
  const neededPt = state.currentWidth + width - availW(breaker);
  const capacityPt = capacityOf(findSpaces(breaker, items));
  return neededPt <= capacityPt + TOLERANCE && endsNearMargin(breaker, pieces);
}

/** Called at the end of a line that was found to have the room. */
export function narrowMixedSpaces(breaker: Breaker): void {
  const { state } = breaker;
  const spaces = findSpaces(breaker, lineItems(breaker));
  const capacityPt = capacityOf(spaces);
  const overflowPt = state.currentWidth - lineTrailingSpaceWidth(breaker) - availW(breaker);
  const takenPt = Math.min(overflowPt, capacityPt);
  if (takenPt <= 0) return;
  const share = takenPt / capacityPt;
  for (const { word, count } of spaces.gaps) {
    const wordPt = share * spaces.gapCapacityPt * count;
    word.latinSpaceCompressionPt = wordPt;
    word.measuredWidth -= wordPt;
  }
  for (const { segment, capacityPt: ownPt } of spaces.autoSpaces) {
    segment.autoSpaceLeadingPt = autoSpaceLeading(segment) - share * ownPt;
    segment.measuredWidth -= share * ownPt;
  }
  state.currentWidth -= takenPt;
}

interface LineItem {
  readonly segment: MeasuredSegment;
  readonly text: string;
}

function lineItems({ state }: Breaker): readonly LineItem[] {
  return state.currentLine
    .filter((segment) => !isInvisible(segment))
    .map((segment) => ({ segment, text: segment.kind === "text" ? segment.text : "" }));
}

/** Each list is empty when anything on the line forbids its kind. */
interface NarrowSpaces {
  readonly gaps: readonly { readonly word: TextSegment; readonly count: number }[];
  /** So much can each of their spaces give up. */
  readonly gapCapacityPt: number;
  readonly autoSpaces: readonly { readonly segment: TextSegment; readonly capacityPt: number }[];
}

function capacityOf({ gaps, gapCapacityPt, autoSpaces }: NarrowSpaces): number {
  const spaces = gaps.reduce((sum, { count }) => sum + count, 0);
  return autoSpaces.reduce((sum, { capacityPt }) => sum + capacityPt, spaces * gapCapacityPt);
}

function findSpaces(breaker: Breaker, items: readonly LineItem[]): NarrowSpaces {
  const gaps: { word: TextSegment; count: number }[] = [];
  const autoSpaces: { segment: TextSegment; capacityPt: number }[] = [];
  const last = items.findLastIndex(({ text }) => visibleLength(text) > 0);
  let gapCapacityPt: number | undefined;
  let hasGaps = breaker.request.characterGrid?.type !== "linesAndChars";
  for (const [index, { segment, text }] of items.entries()) {
    if (segment.kind !== "text" || !isPlain(segment)) {
      return { gaps: [], gapCapacityPt: 0, autoSpaces: [] };
    }
    const { autoSpaceBeforePt = 0 } = segment;
    if (segment.autoSpaceCompressible && autoSpaceBeforePt > 0) {
      const capacityPt = Math.max(0, autoSpaceLeading(segment) - autoSpaceBeforePt / 2);
      autoSpaces.push({ segment, capacityPt });
    }
    const visible = visibleLength(text);
    const count = text.length - visible;
    hasGaps &&= !segment.widthBalanceGridDeltaFactor && !text.slice(0, visible).includes(" ");
    if (!hasGaps || count === 0) continue;
    const capacityPt = spaceCapacity(breaker, { segment, text }, count);
    gapCapacityPt ??= capacityPt;
    const [first] = gaps;
    hasGaps =
      capacityPt !== undefined &&
      Math.abs(capacityPt - gapCapacityPt!) <= SAME_CAPACITY &&
      (!first || isSetAlike(first.word, segment));
    if (index < last) gaps.push({ word: segment, count });
  }
  return { gaps: hasGaps ? gaps : [], gapCapacityPt: gapCapacityPt ?? 0, autoSpaces };
}

function isPlain({ style, fitText }: TextSegment): boolean {
  return !style.verticalRun && !style.tateChuYoko && !style.rtl && !fitText;
}

/** A space keeps a quarter of an em, or half an average character if that is less. */
function spaceCapacity(
  { measurer }: Breaker,
  { segment, text }: MixedPiece,
  count: number,
): number | undefined {
  const { mixedSpaceAverageWidthRatio: ratio } = segment;
  if (!ratio) return undefined;
  const size = effectiveFontSize(segment);
  const spacePt = measurer.advance(segment, text.length - count, text.length) / count;
  return Math.max(0, spacePt - Math.min((size * ratio) / 2, size / 4));
}

function isSetAlike(one: TextSegment, other: TextSegment): boolean {
  return (
    one.mixedSpaceAverageWidthRatio === other.mixedSpaceAverageWidthRatio &&
    one.style.fontSize === other.style.fontSize &&
    one.style.bold === other.style.bold &&
    one.style.italic === other.style.italic &&
    isSameFont(one, other)
  );
}

/** If its spaces were gone, the line would end at most half an ideograph beyond the margin. */
function endsNearMargin(breaker: Breaker, pieces: readonly MixedPiece[]): boolean {
  const { state, measurer } = breaker;
  const last = pieces.findLast(({ text }) => coreLength(text) > 0);
  if (!last) return true;
  const core = last.text.slice(0, coreLength(last.text));
  if (!hasEastAsianCharacter(core.slice(-1))) return true;
  let width = state.currentWidth;
  for (const { segment, text } of pieces) {
    width += measurer.advance(segment, 0, coreLength(text));
    if (segment === last.segment) break;
  }
  return width <= availW(breaker) + effectiveFontSize(last.segment) / 2 + TOLERANCE;
}

/** Spaces and punctuation at the end don't count. */
function coreLength(text: string): number {
  let length = visibleLength(text);
  while (length > 0 && cellRulePunctuation.has(text.charAt(length - 1))) length--;
  return length;
}

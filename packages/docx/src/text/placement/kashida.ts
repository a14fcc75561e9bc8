// Arabic lines are justified by lengthening words: the stroke between two joined letters
// is drawn out. Each word offers one place, chosen by what calligraphers prefer.

import { joiningTypeOf } from "@orvane/core/text/unicode/character-properties";
import type { ShapeRequest, TextLayoutService } from "../shaping/shaping-records.ts";
import type { RetainedSegment, RetainedTextSegment } from "./placement-records.ts";

export type KashidaLevel = "low" | "medium" | "high";

const stroke = "\u0640";
/** The longest stroke of a word, in ems. */
const longestStroke: Record<KashidaLevel, number> = { low: 0.5, medium: 1, high: 2 };

export interface StretchedWords {
  readonly segments: readonly RetainedSegment[];
  readonly appliedPt: number;
}

/** Undefined when no word can be lengthened; the line's spaces take what is left over. */
export function stretchWithKashida(
  segments: readonly RetainedSegment[],
  neededPt: number,
  level: KashidaLevel,
  service: TextLayoutService,
): StretchedWords | undefined {
  const places = new Map<number, number>();
  for (const [index, segment] of segments.entries()) {
    // A tab drops the places found before it, so that only segments behind the last tab grow.
    if (segment.kind === "tab") places.clear();
    const place = segment.kind === "text" ? strokePlace(segment) : undefined;
    if (place !== undefined) places.set(index, place);
  }
  let restPt = neededPt;
  let open = places.size;
  const stretched = segments.map((segment, index) => {
    const place = places.get(index);
    if (place === undefined || segment.kind !== "text") return segment;
    const limitPt = longestStroke[level] * segment.fontSizePt;
    // Each word is offered an even share of what is left, so room that one can't use passes to
    // later ones. With 10 points for five words and a stroke of 5, the shares of 2, 2.5 and 3.3
    // hold no stroke; the fourth word is offered 5 and takes one, and so does the fifth.
    const longer = lengthen(segment, place, Math.min(limitPt, restPt / open), service);
    open -= 1;
    restPt -= longer.measuredWidthPt - segment.measuredWidthPt;
    return longer;
  });
  const appliedPt = neededPt - restPt;
  // Nothing is applied when no word had room for a whole stroke; the caller then goes on with its
  // own segments.
  return appliedPt > 0 ? { segments: stretched, appliedPt } : undefined;
}

/** The text gets as many strokes as the room takes. */
function lengthen(
  segment: RetainedTextSegment,
  place: number,
  roomPt: number,
  service: TextLayoutService,
): RetainedTextSegment {
  const { text, clusters, basePaintOps, measuredWidthPt } = segment;
  // There is exactly one op, since strokePlace gives no place to other segments.
  const op = basePaintOps[0]!;
  const request: ShapeRequest = { ...segment.textShapeRequest, fontSizePt: segment.fontSizePt };
  const textWith = (count: number) =>
    text.slice(0, place) + stroke.repeat(count) + text.slice(place);
  const widthOf = (shown: string) =>
    service.shape({ ...request, text: shown }).advancePt * op.scaleX;
  const naturalPt = widthOf(text);
  const firstPt = widthOf(textWith(1)) - naturalPt;
  // Strokes are whole: 7 points of room at 3 a stroke make two. A stroke that adds no width makes
  // none, which also avoids a division by zero.
  const count = firstPt > 0 ? Math.floor(roomPt / firstPt) : 0;
  if (count === 0) return segment;

  const shown = textWith(count);
  // The longer text is measured as a whole, since shaping need not add the same width for each
  // stroke.
  const growthPt = widthOf(shown) - naturalPt;
  // The cluster before the strokes takes all of the growth, so that those behind them move by one
  // and the same amount.
  const owner = clusters.findLast((cluster) => cluster.range.start < place);
  return {
    ...segment,
    measuredWidthPt: measuredWidthPt + growthPt,
    basePaintOps: [{ ...op, text: shown, sourceMapping: "kashida" }],
    clusters: clusters.map((cluster) => {
      if (cluster === owner) return { ...cluster, advancePt: cluster.advancePt + growthPt };
      if (cluster.range.start < place) return cluster;
      return { ...cluster, offsetPt: cluster.offsetPt + growthPt };
    }),
  };
}

/** The stroke goes before this unit of the text. */
function strokePlace({ text, basePaintOps, fixedPitch }: RetainedTextSegment): number | undefined {
  if (fixedPitch || basePaintOps.length !== 1 || !/\p{Script=Arabic}/u.test(text)) return undefined;
  let best: number | undefined;
  let bestRank = 0;
  let before: string | undefined;
  // In سلام the place is 1, behind the first letter: the lam before the alef is passed over, and
  // nothing joins behind the alef.
  for (const { 0: letter, index } of text.matchAll(/./gsu)) {
    const type = joiningTypeOf(letter.codePointAt(0)!);
    // Vowel signs belong to the letter below them.
    if (type === "T") continue;
    const joinsBefore = before !== undefined && joinsNext(before) && (type === "D" || type === "R");
    if (joinsBefore && !(before === "ل" && alefs.has(letter))) {
      const rank = rankOf(before!, letter, index + letter.length >= text.trimEnd().length);
      // Later places win a tie: of two places of rank 1 the second is kept.
      if (rank >= bestRank) {
        best = index;
        bestRank = rank;
      }
    }
    before = letter;
  }
  return best;
}

/**
 * D joins on both sides, L only to the letter after it, and C, the type of the stroke itself,
 * makes its neighbours join.
 */
function joinsNext(letter: string): boolean {
  const type = joiningTypeOf(letter.codePointAt(0)!);
  return type === "D" || type === "L" || type === "C";
}

/** Behind a lam, these letters become one sign with it. */
const alefs = new Set("اأإآٱ");
const longTeeth = new Set("سشصض");
const favouredEnds = new Set("ةهدذ");
const uprights = new Set("اأإآطظلكگ");

/**
 * The first rule that fits wins, so a stroke already typed in the text outranks the rest and is
 * drawn out further.
 */
function rankOf(before: string, letter: string, isLast: boolean): number {
  if (before === stroke) return 5;
  if (longTeeth.has(before)) return 4;
  if (isLast && favouredEnds.has(letter)) return 3;
  return uprights.has(letter) ? 2 : 1;
}

// In lines with right-to-left text a space has a place of its own: it goes with the
// direction of what surrounds it, not with the word before it. So texts are cut at their
// spaces before the line is ordered.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import {
  type BidiOrderingModel,
  cutsAtSharedNumbers,
  type OrderedItem,
} from "../rubies/visual-order.ts";
import type { TextRange } from "../shaping/shaping-records.ts";
import { moveClusters } from "./move-clusters.ts";
import type {
  RetainedCluster,
  RetainedSegment,
  RetainedTextSegment,
  TextPaintOp,
} from "./placement-records.ts";
import { bidiLevelsOf } from "./visual-positions.ts";

export function orderedItem(segment: RetainedSegment): OrderedItem {
  // The parts of an equation follow each other from left to right, as Latin letters do.
  if ("resourceKind" in segment && segment.resourceKind === "math") return { text: "x" };
  if (segment.kind !== "text") return { isTab: segment.kind === "tab" };
  const { text, rtl, digitsAsAN, rubyCell } = segment;
  return { text, rtl, digitsAsAN, rubyCell };
}

/** Undefined when all segments can stay as they are, or one cannot be cut. */
export function cutForOrder(
  segments: readonly RetainedSegment[],
  baseRtl: boolean,
  model: BidiOrderingModel,
): readonly RetainedSegment[] | undefined {
  if (!segments.every((segment) => segment.kind !== "text" || mayBeCut(segment))) return undefined;
  const pieces: RetainedSegment[] = [];
  const numberCuts = cutsAtSharedNumbers(segments.map(orderedItem), baseRtl, model);
  for (let from = 0, to = 0; from < segments.length; from = to) {
    to = from + 1;
    const first = segments[from]!;
    if (first.kind !== "text") {
      pieces.push(first);
      continue;
    }
    const texts = [first];
    for (let next = segments[to]; next?.kind === "text" && next.rtl === first.rtl; ) {
      texts.push(next);
      next = segments[++to];
    }
    const levels = levelsOf(texts.map(({ text }) => text).join(""), first.rtl, baseRtl, model);
    let start = 0;
    for (const [index, segment] of texts.entries()) {
      const end = start + segment.text.length;
      const cuts = numberCuts[from + index]!;
      pieces.push(...piecesOf(segment, levels?.slice(start, end), cuts, baseRtl));
      start = end;
    }
  }
  return pieces.some((piece, index) => piece !== segments[index]) ? pieces : undefined;
}

const leftToRightLetter = /[A-Za-z\u00c0-\u058f\u0900-\u1fff]/;

/**
 * Neighbouring runs that are marked alike are ordered together. The answer is undefined
 * where they run one way. A plain run keeps its own direction where runs do, so that a
 * right-to-left word in it has its full stop to the right. Words that can't but run from
 * left to right do so in marked runs, too.
 */
function levelsOf(
  text: string,
  rtl: boolean,
  baseRtl: boolean,
  model: BidiOrderingModel,
): readonly number[] | undefined {
  if (!(rtl ? leftToRightLetter.test(text) : hasRtlText(text))) return undefined;
  const isRtl = baseRtl && (rtl || model !== "word");
  const levels = [...bidiLevelsOf(text, isRtl ? "rtl" : "ltr")];
  for (let from = 0, to = 0; rtl && baseRtl && from < levels.length; from = to) {
    while (to < levels.length && levels[to] === levels[from]) to++;
    // Numbers go with the text around them.
    if (!leftToRightLetter.test(text.slice(from, to))) levels.fill(1, from, to);
  }
  return levels;
}

function mayBeCut(segment: RetainedTextSegment): boolean {
  const { fixedPitch, rubyBasePiece, tateChuYoko, optionalHyphenGlyph, text } = segment;
  const isOwnUnit = fixedPitch || rubyBasePiece || tateChuYoko || optionalHyphenGlyph;
  return !(isOwnUnit && text.includes(" ")) && segment.basePaintOps.every(isHorizontal);
}

function isHorizontal({ writingMode }: TextPaintOp): boolean {
  return writingMode === "horizontal-tb";
}

/** Words, and each space by itself; parts of a word whose levels differ, or that are cut anyway. */
function piecesOf(
  segment: RetainedTextSegment,
  levels: readonly number[] | undefined,
  cuts: readonly number[],
  baseRtl: boolean,
): readonly RetainedTextSegment[] {
  const { text, rtl, clusters, fixedPitch } = segment;
  const isCut = (at: number) =>
    text[at] === " " ||
    text[at - 1] === " " ||
    ((levels?.[at] !== levels?.[at - 1] || cuts.includes(at)) && !fixedPitch);
  const starts = clusters
    .map(({ range }) => range.start)
    .filter((start) => start > 0 && start < text.length && isCut(start));
  return [0, ...starts].map((start, index) => {
    const end = starts[index] ?? text.length;
    const piece = end - start < text.length ? pieceOf(segment, start, end) : segment;
    // In a line from left to right the mark tells nothing about such text.
    const isMarked = rtl && (!levels || (baseRtl && levels[start]! % 2 === 1));
    return isMarked === rtl ? piece : { ...piece, rtl: isMarked };
  });
}

function pieceOf(segment: RetainedTextSegment, start: number, end: number): RetainedTextSegment {
  const { text, clusters, basePaintOps, measuredWidthPt, sourceRuns } = segment;
  const from = segment.range.start;
  const range = { start: from + start, end: from + end };
  const first = clusters.findIndex((cluster) => cluster.range.start >= start);
  const next = clusters.findIndex((cluster) => cluster.range.start >= end);
  const fromPt = start === 0 ? 0 : clusters[first]!.offsetPt;
  const toPt = next < 0 ? measuredWidthPt : clusters[next]!.offsetPt;
  const own = moveClusters(clusters.slice(first, next < 0 ? undefined : next), -start, -fromPt);
  return {
    ...segment,
    range,
    text: text.slice(start, end),
    measuredWidthPt: toPt - fromPt,
    clusters: own,
    basePaintOps: basePaintOps.flatMap((op) => clipOp(op, { start, end }, own) ?? []),
    sourceRuns: sourceRuns?.flatMap((source) => {
      const part = overlap(source.range, range);
      return part ? { ...source, range: part } : [];
    }),
    ...(start > 0 && {
      autoSpace: undefined,
      leadingSeamPairPt: undefined,
    }),
  };
}

function overlap(one: TextRange, other: TextRange): TextRange | undefined {
  const start = Math.max(one.start, other.start);
  const end = Math.min(one.end, other.end);
  return end > start ? { start, end } : undefined;
}

function clipOp(
  op: TextPaintOp,
  piece: TextRange,
  clusters: readonly RetainedCluster[],
): TextPaintOp | undefined {
  const part = overlap(op.range, piece);
  if (!part) return undefined;
  const range = { start: part.start - piece.start, end: part.end - piece.start };
  const first = clusters.find((cluster) => cluster.range.start >= range.start);
  return {
    ...op,
    range,
    text: op.text.slice(part.start - op.range.start, part.end - op.range.start),
    offset: { xPt: first?.offsetPt ?? 0, yPt: op.offset.yPt },
    joinsPrevious: op.joinsPrevious && part.start === op.range.start,
    joinsNext: op.joinsNext && part.end === op.range.end,
  };
}

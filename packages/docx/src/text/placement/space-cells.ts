// In lines with right-to-left text a space has a place of its own: it goes with the
// direction of what surrounds it, not with the word before it. So texts are cut at their
// spaces before the line is ordered.

import type { ProjectionCell } from "@orvane/core/text/bidi/item-order";
import type { TextRange } from "../shaping/shaping-records.ts";
import type {
  RetainedCluster,
  RetainedSegment,
  RetainedTextSegment,
  TextPaintOp,
} from "./placement-records.ts";

export interface SpaceCells {
  readonly segments: readonly RetainedSegment[];
  /** One for each of them, saying which part of which segment it was. */
  readonly cells: readonly ProjectionCell[];
}

/** Undefined when nothing has to be cut, or something cannot be. */
export function cutAtSpaces(segments: readonly RetainedSegment[]): SpaceCells | undefined {
  const texts = segments.filter((segment) => segment.kind === "text");
  // One text that may not be cut keeps the whole line uncut, even if the others could be.
  if (!texts.some(({ text }) => text.includes(" ")) || !texts.every(mayBeCut)) return undefined;
  const pieces: RetainedSegment[] = [];
  const cells: ProjectionCell[] = [];
  for (const [parentIndex, segment] of segments.entries()) {
    const isCut = segment.kind === "text" && segment.text.includes(" ");
    // Cell ranges count from the start of the segment's own text. Objects, tabs and empty texts
    // still get one cell, from 0 to 0.
    const ranges = isCut ? pieceRanges(segment) : [wholeOf(segment)];
    for (const { start, end } of ranges) {
      const piece = isCut ? pieceOf(segment, start, end) : segment;
      const spaceOnly = piece.kind === "text" && piece.text === " ";
      pieces.push(piece);
      cells.push({ parentIndex, startUTF16: start, endUTF16: end, spaceOnly });
    }
  }
  return { segments: pieces, cells };
}

function mayBeCut(segment: RetainedTextSegment): boolean {
  const { fixedPitch, rubyBasePiece, tateChuYoko, optionalHyphenGlyph, text } = segment;
  const isOwnUnit = fixedPitch || rubyBasePiece || tateChuYoko || optionalHyphenGlyph;
  // A unit of its own passes as long as it holds no space. Vertical drawing rules a text out even
  // without one.
  return !(isOwnUnit && text.includes(" ")) && segment.basePaintOps.every(isHorizontal);
}

function isHorizontal({ writingMode }: TextPaintOp): boolean {
  return writingMode === "horizontal-tb";
}

function wholeOf(segment: RetainedSegment): TextRange {
  return { start: 0, end: segment.kind === "text" ? segment.text.length : 0 };
}

/** Words, and each space by itself. */
function pieceRanges({ text }: RetainedTextSegment): TextRange[] {
  // The pieces cover the text without gaps, and other kinds of space stay within words. "ab  c"
  // gives 0–2, 2–3, 3–4 and 4–5.
  return Array.from(text.matchAll(/ |[^ ]+/g), ({ 0: piece, index }) => ({
    start: index,
    end: index + piece.length,
  }));
}

function pieceOf(segment: RetainedTextSegment, start: number, end: number): RetainedTextSegment {
  const { text, clusters, basePaintOps, measuredWidthPt, sourceRuns } = segment;
  const from = segment.range.start;
  const range = { start: from + start, end: from + end };
  // Clusters count from the text's start, as `start` and `end` do, while `range` counts in the
  // paragraph.
  const first = clusters.findIndex((cluster) => cluster.range.start >= start);
  const next = clusters.findIndex((cluster) => cluster.range.start >= end);
  // A piece reaches from its first cluster to that of the next piece, so the widths add up to the
  // measured one. If "ab c" is 20 wide with clusters at 0, 6, 12 and 15, its pieces are 12, 3 and
  // 5 wide.
  const fromPt = start === 0 ? 0 : clusters[first]!.offsetPt;
  const toPt = next < 0 ? measuredWidthPt : clusters[next]!.offsetPt;
  const own = clusters.slice(first, next < 0 ? undefined : next).map((cluster) => ({
    ...cluster,
    range: { start: cluster.range.start - start, end: cluster.range.end - start },
    offsetPt: cluster.offsetPt - fromPt,
  }));
  // Only the piece at the text's start keeps `autoSpace` and `leadingSeamPairPt`, so neither is
  // repeated by the later pieces.
  return {
    ...segment,
    range,
    text: text.slice(start, end),
    measuredWidthPt: toPt - fromPt,
    clusters: own,
    basePaintOps: basePaintOps.flatMap((op) => clipOp(op, { start, end }, own) ?? []),
    sourceRuns: sourceRuns?.flatMap((source) => {
      // Source runs count in the paragraph's text, so they are compared with `range` and need no
      // shift.
      const part = overlap(source.range, range);
      return part ? { ...source, range: part } : [];
    }),
    ...(start > 0 && {
      joinsPrevious: undefined,
      autoSpace: undefined,
      leadingSeamPairPt: undefined,
    }),
  };
}

function overlap(one: TextRange, other: TextRange): TextRange | undefined {
  const start = Math.max(one.start, other.start);
  const end = Math.min(one.end, other.end);
  // Ranges that only touch share nothing: 0–2 and 2–3 give undefined.
  return end > start ? { start, end } : undefined;
}

function clipOp(
  op: TextPaintOp,
  piece: TextRange,
  clusters: readonly RetainedCluster[],
): TextPaintOp | undefined {
  // The call and the piece both count from the uncut text, but the clusters passed in already
  // count from the piece. For the piece 3–4 of "ab c", a call over 0–4 becomes 0–1 with the text
  // "c".
  const part = overlap(op.range, piece);
  if (!part) return undefined;
  const range = { start: part.start - piece.start, end: part.end - piece.start };
  // The pen starts at the first cluster that the clipped call draws, measured from the piece's own
  // start; the height stays.
  const first = clusters.find((cluster) => cluster.range.start >= range.start);
  // A join lasts only at an end that the call had before, not at one made by the cut.
  return {
    ...op,
    range,
    text: op.text.slice(part.start - op.range.start, part.end - op.range.start),
    offset: { xPt: first?.offsetPt ?? 0, yPt: op.offset.yPt },
    joinsPrevious: op.joinsPrevious && part.start === op.range.start,
    joinsNext: op.joinsNext && part.end === op.range.end,
  };
}

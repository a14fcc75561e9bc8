// In lines with right-to-left text a space has a place of its own: it goes with the
// direction of what surrounds it, not with the word before it. So texts are cut at their
// spaces before the line is ordered.

import type { ProjectionCell } from "@orvane/core/text/bidi/item-order";
import type {
  RetainedCluster,
  RetainedSegment,
  RetainedTextSegment,
  TextPaintOp,
} from "./placement-records.ts";
import type { TextRange } from "./shaping-records.ts";

export interface SpaceCells {
  readonly segments: readonly RetainedSegment[];
  /** One for each of them, saying which part of which segment it was. */
  readonly cells: readonly ProjectionCell[];
}

/** Undefined when nothing has to be cut, or something cannot be. */
export function cutAtSpaces(segments: readonly RetainedSegment[]): SpaceCells | undefined {
  // It is all or nothing: one text that may not be cut leaves the whole line uncut, even if others
  // have spaces.
  const texts = segments.filter((segment) => segment.kind === "text");
  if (!texts.some(({ text }) => text.includes(" ")) || !texts.every(mayBeCut)) return undefined;
  const pieces: RetainedSegment[] = [];
  const cells: ProjectionCell[] = [];
  for (const [parentIndex, segment] of segments.entries()) {
    // A segment without a space is passed on as the same object, as one cell over its full length.
    const isCut = segment.kind === "text" && segment.text.includes(" ");
    const ranges = isCut ? pieceRanges(segment) : [wholeOf(segment)];
    for (const { start, end } of ranges) {
      const piece = isCut ? pieceOf(segment, start, end) : segment;
      const spaceOnly = piece.kind === "text" && piece.text === " ";
      pieces.push(piece);
      // The offsets count from the start of the parent's text, while a piece's own range stays in
      // the coordinates of its segment's range.
      cells.push({ parentIndex, startUTF16: start, endUTF16: end, spaceOnly });
    }
  }
  return { segments: pieces, cells };
}

function mayBeCut(segment: RetainedTextSegment): boolean {
  const { fixedPitch, rubyBasePiece, tateChuYoko, optionalHyphenGlyph, text } = segment;
  const isOwnUnit = fixedPitch || rubyBasePiece || tateChuYoko || optionalHyphenGlyph;
  // A unit of its own bars cutting just when it holds a space, but a paint op in another writing
  // mode bars it for any text.
  return !(isOwnUnit && text.includes(" ")) && segment.basePaintOps.every(isHorizontal);
}

function isHorizontal({ writingMode }: TextPaintOp): boolean {
  return writingMode === "horizontal-tb";
}

function wholeOf(segment: RetainedSegment): TextRange {
  // Segments other than text have no characters to count, so their cell is the empty range 0 to 0.
  return { start: 0, end: segment.kind === "text" ? segment.text.length : 0 };
}

/** Words, and each space by itself. */
function pieceRanges({ text }: RetainedTextSegment): TextRange[] {
  // The two alternatives cover the text without gaps: "ab  c" gives 0-2, 2-3, 3-4 and 4-5. Other
  // kinds of space stay within the words.
  return Array.from(text.matchAll(/ |[^ ]+/g), ({ 0: piece, index }) => ({
    start: index,
    end: index + piece.length,
  }));
}

/**
 * Makes a segment that stands by itself: ranges are narrowed, and positions are counted from the
 * piece's own left edge. What concerns the seam with the previous segment stays with the piece
 * that starts at 0.
 */
function pieceOf(segment: RetainedTextSegment, start: number, end: number): RetainedTextSegment {
  const { range: whole, text, clusters, basePaintOps, measuredWidthPt, sourceRuns } = segment;
  const range = { start: whole.start + start, end: whole.start + end };
  // A cluster goes by where it starts, so one that reaches over a cut belongs to the earlier piece
  // alone and is never painted twice.
  const isInside = ({ range: own }: RetainedCluster) =>
    own.start >= range.start && own.start < range.end;
  const first = clusters.findIndex(isInside);
  const own = clusters.filter(isInside);
  const fromPt = start === 0 ? 0 : (clusters[first]?.offset.xPt ?? 0);
  // The piece ends where the next cluster begins. With clusters at 0, 5, 10 and 13 in "ab c" and a
  // width of 18, the space runs from 10 to 13 and is 3 wide, while "c" has no cluster after it and
  // runs to 18.
  const toPt = clusters[first + own.length]?.offset.xPt ?? measuredWidthPt;
  const moved = own.map((cluster) => ({ ...cluster, offset: movedBy(cluster.offset, -fromPt) }));
  return {
    ...segment,
    range,
    text: text.slice(start, end),
    measuredWidthPt: toPt - fromPt,
    clusters: moved,
    basePaintOps: basePaintOps.flatMap((op) => clipOp(op, range, moved, fromPt) ?? []),
    sourceRuns: sourceRuns?.flatMap((source) => {
      // A source run that spans a cut is shared out among the pieces, and one that lies wholly
      // outside is dropped.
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

function movedBy({ xPt, yPt }: RetainedCluster["offset"], byPt: number) {
  return { xPt: xPt + byPt, yPt };
}

function overlap(one: TextRange, other: TextRange): TextRange | undefined {
  const start = Math.max(one.start, other.start);
  const end = Math.min(one.end, other.end);
  // Ranges that merely touch share nothing, so no empty op or source run is made.
  return end > start ? { start, end } : undefined;
}

function clipOp(
  op: TextPaintOp,
  piece: TextRange,
  clusters: readonly RetainedCluster[],
  fromPt: number,
): TextPaintOp | undefined {
  const range = overlap(op.range, piece);
  if (!range) return undefined;
  // These clusters have been moved already, so their offset is taken as it is. Just the fallback,
  // the op's own offset, still has to be shifted.
  const first = clusters.find((cluster) => cluster.range.start === range.start);
  return {
    ...op,
    range,
    text: op.text.slice(range.start - op.range.start, range.end - op.range.start),
    offset: first?.offset ?? movedBy(op.offset, -fromPt),
  };
}

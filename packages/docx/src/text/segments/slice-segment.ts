// Text segments are cut wherever a line ends inside them. The copy keeps what belongs to
// its part of the text and has to be measured anew.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { sliceShapeRequest } from "../shaping/shape-request.ts";
import type { MeasuredText, SourceBoundary, TextSegment } from "./segment-records.ts";

const unmeasured: { readonly [Field in keyof Required<MeasuredText>]: undefined } = {
  leadingWordBoundaryPt: undefined,
  shapedClusters: undefined,
  selectedFaceInkBounds: undefined,
  selectedFaceFontBox: undefined,
  snapGrid: undefined,
  latinSpaceCompressionPt: undefined,
  punctuationShare: undefined,
};

/** A part that does not begin the segment is joined to nothing before it. */
export function sliceSegment(segment: TextSegment, start: number, end: number): TextSegment {
  const { text, src, sourceTextOffset } = segment;
  const isWhole = start === 0 && end === text.length;
  const slice: TextSegment = {
    ...segment,
    ...unmeasured,
    measuredWidth: 0,
    text: isWhole ? text : text.slice(start, end),
  };
  if (isWhole) return slice;
  return Object.assign(slice, {
    textShapeRequest: sliceShapeRequest(segment.textShapeRequest, start, end),
    ...(start > 0 && {
      src: src && advanceBoundary(src, start),
      sourceTextOffset: sourceTextOffset === undefined ? undefined : sourceTextOffset + start,
      joinPrev: undefined,
      hardJoinPrev: undefined,
      explicitBreakBefore: undefined,
      autoSpaceBeforePt: undefined,
      autoSpaceLeadingPt: undefined,
    }),
    explicitBreaks: innerOffsets(segment.explicitBreaks, start, end),
    seaBreaks: innerOffsets(segment.seaBreaks, start, end),
    noBreakRanges: segment.noBreakRanges
      ?.filter((range) => range.start >= start && range.end <= end)
      .map((range) => ({ start: range.start - start, end: range.end - start })),
    punctuationCompressions: segment.punctuationCompressions
      ?.filter((compression) => compression.end > start && compression.end <= end)
      .map((compression) => ({ ...compression, end: compression.end - start })),
    optionalHyphenBreaks: segment.optionalHyphenBreaks
      ?.filter(({ offset }) => offset > start && offset <= end)
      .map((hyphen) => ({ ...hyphen, offset: hyphen.offset - start })),
  } satisfies Partial<TextSegment>);
}

function innerOffsets(
  offsets: readonly number[] | undefined,
  start: number,
  end: number,
): readonly number[] | undefined {
  const inside = offsets?.filter((offset) => offset > start && offset < end);
  return inside?.length ? inside.map((offset) => offset - start) : undefined;
}

export function advanceBoundary(boundary: SourceBoundary, by: number): SourceBoundary {
  return { segIndex: boundary.segIndex, charOffset: boundary.charOffset + by };
}

/** Both ends of a stretch that must stay whole belong to it. */
export function isNoBreakOffset({ noBreakRanges }: TextSegment, offset: number): boolean {
  return noBreakRanges?.some(({ start, end }) => offset === start || offset === end) ?? false;
}

/** What a line takes that has nothing else on it. */
export function firstCharacterEnd(segment: TextSegment): number {
  const isFree = (offset: number) => !isNoBreakOffset(segment, offset);
  return graphemeClusterOffsets(segment.text).find(isFree) ?? segment.text.length;
}

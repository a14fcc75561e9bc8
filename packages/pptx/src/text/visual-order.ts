// The segments of a line as they stand from left to right. Segments that hold text of
// both directions are parted first, since their halves may go to different places.

import { hasRtlItems, reorderBidiItems } from "@orvane/core/text/bidi/item-order";
import { directionCuts } from "@orvane/core/text/bidi/parts-from-left";
import type { TextSegment } from "./paragraph-lines.ts";
import type { TextRuler } from "./text-ruler.ts";

export interface OrderedSegment {
  readonly segment: TextSegment;
  readonly isRtl: boolean;
  /** Its place among the others when they are read. */
  readonly readingIndex: number;
  /** Letter spacing towards the segment on the left. */
  readonly leading: number;
}

const options = { isTab: ({ kind }: TextSegment) => kind === "tab" };

export function hasRtlSegments(segments: readonly TextSegment[]): boolean {
  return hasRtlItems(segments);
}

export function orderFromLeft(
  segments: readonly TextSegment[],
  isRtlParagraph: boolean,
  ruler: TextRuler,
): OrderedSegment[] {
  // Whatever draws a text orders it within itself.
  const parts = segments.length > 1 ? partByLevel(segments, isRtlParagraph, ruler) : segments;
  const { order, rtl } = reorderBidiItems(parts, isRtlParagraph, options);
  return order.map((index, position) => {
    const left = order[position - 1];
    const areNeighbours = left !== undefined && Math.abs(left - index) === 1;
    const later = areNeighbours ? parts[Math.max(left, index)]! : undefined;
    const leading = later?.kind === "text" ? later.leading : 0;
    return { segment: parts[index]!, isRtl: rtl[index]!, readingIndex: index, leading };
  });
}

function partByLevel(
  segments: readonly TextSegment[],
  isRtlParagraph: boolean,
  ruler: TextRuler,
): TextSegment[] {
  const cuts = directionCuts(segments, isRtlParagraph, options);
  return segments.flatMap((segment, index) => {
    const own = cuts[index]!;
    if (segment.kind !== "text" || own.length === 0) return [segment];
    const { font, letterSpacingPx = 0 } = segment.style;
    return [0, ...own].map((start, part) => {
      const text = segment.text.slice(start, own[part]);
      const width = ruler.width(text, font, letterSpacingPx);
      return { ...segment, text, width, leading: part === 0 ? segment.leading : letterSpacingPx };
    });
  });
}

// The segments of a line as they stand from left to right. Segments that hold text of
// both directions are parted first, since their halves may go to different places.

import { reorderBidiItems } from "@orvane/core/text/bidi/item-order";
import { directionCuts } from "@orvane/core/text/bidi/parts-from-left";
import { shownTexts } from "@orvane/core/text/shown-texts";
import type { TextSegment } from "./paragraph-lines.ts";
import type { TextRuler } from "./text-ruler.ts";

export interface OrderedSegment {
  readonly segment: TextSegment;
  /** Its text with what its letters need to join those next to it. */
  readonly shown: string;
  readonly isRtl: boolean;
  /** Its place among the others when they are read. */
  readonly readingIndex: number;
  /** Letter spacing towards the segment on the left. */
  readonly leading: number;
}

const options = { isTab: ({ kind }: Pick<TextSegment, "kind">) => kind === "tab" };

/** The parts of an equation follow each other from left to right, as Latin letters do. */
function orderedItem(segment: TextSegment): {
  readonly kind: TextSegment["kind"];
  readonly text?: string;
} {
  return segment.kind === "equation" ? { ...segment, text: "x" } : segment;
}

/** What is drawn for each segment of a line. */
export function shownTextsOf(segments: readonly TextSegment[]): readonly string[] {
  return shownTexts(segments.map((own) => (own.kind === "text" ? own.text : "")));
}

export function orderFromLeft(
  segments: readonly TextSegment[],
  isRtlParagraph: boolean,
  ruler: TextRuler,
): OrderedSegment[] {
  const parts = partByLevel(segments, isRtlParagraph);
  const shown = shownTextsOf(parts);
  const { order, rtl } = reorderBidiItems(parts.map(orderedItem), isRtlParagraph, options);
  return order.map((index, position) => {
    const left = order[position - 1];
    const areNeighbours = left !== undefined && Math.abs(left - index) === 1;
    const later = areNeighbours ? parts[Math.max(left, index)]! : undefined;
    const leading = later?.kind === "text" ? later.leading : 0;
    const segment = measured(parts[index]!, shown[index]!, ruler);
    return { segment, shown: shown[index]!, isRtl: rtl[index]!, readingIndex: index, leading };
  });
}

/** Stands for the width of a part that nobody knows yet. */
const UNKNOWN = -1;

function measured(segment: TextSegment, shown: string, ruler: TextRuler): TextSegment {
  if (segment.kind !== "text" || segment.width !== UNKNOWN) return segment;
  const { font, letterSpacingPx } = segment.style;
  return { ...segment, width: ruler.width(shown, font, letterSpacingPx) };
}

function partByLevel(segments: readonly TextSegment[], isRtlParagraph: boolean): TextSegment[] {
  const cuts = directionCuts(segments.map(orderedItem), isRtlParagraph, options);
  return segments.flatMap((segment, index) => {
    const own = cuts[index]!;
    if (segment.kind !== "text" || own.length === 0) return [segment];
    const { letterSpacingPx = 0 } = segment.style;
    return [0, ...own].map((start, part) => ({
      ...segment,
      text: segment.text.slice(start, own[part]),
      width: UNKNOWN,
      leading: part === 0 ? segment.leading : letterSpacingPx,
    }));
  });
}

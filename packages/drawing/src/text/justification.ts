// Spreads a line over the width of its paragraph: at its spaces, between the characters
// of East Asian text, or, for distributed text, between all characters.

import { isJustifiedLine, type TextAlignment } from "@orvane/core/text/body/body-geometry";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { isBreakAnywhereCharacter } from "@orvane/core/text/wide-letters";
import type { TextSegment } from "./paragraph-lines.ts";

/** Added by the canvas behind each space, or behind each character. */
export interface SegmentGaps {
  readonly wordPx: number;
  readonly letterPx: number;
  /** What all of them add to the segment's width. */
  readonly total: number;
}

export const noGaps: SegmentGaps = { wordPx: 0, letterPx: 0, total: 0 };

export function justifyLine(
  segments: readonly TextSegment[],
  alignment: TextAlignment | undefined,
  free: number,
  isLastOfParagraph: boolean,
  endsWithBreak: boolean,
): readonly SegmentGaps[] {
  const none = segments.map(() => noGaps);
  if (free <= 0 || !isJustifiedLine(alignment, isLastOfParagraph, endsWithBreak)) return none;
  const isDistributed = alignment === "dist" || alignment === "thaiDist";
  const last = segments.findLastIndex(
    (segment) => segment.kind !== "text" || segment.text.trimEnd() !== "",
  );
  // Nothing is wanted behind the last character of the line.
  const places = segments.map((segment, index) => {
    const text = segment.kind === "text" && index <= last ? segment.text : "";
    const own = index === last ? text.trimEnd() : text;
    const isByLetter = isDistributed || isEastAsian(own);
    const count = isByLetter
      ? countCharacters(own) - (index === last ? 1 : 0)
      : own.split(/[ \u00a0]/).length - 1;
    return { isByLetter, count: Math.max(0, count) };
  });
  const total = places.reduce((sum, { count }) => sum + count, 0);
  if (total === 0) return none;
  const gap = free / total;
  return places.map(({ isByLetter, count }) => ({
    wordPx: isByLetter ? 0 : gap,
    letterPx: isByLetter ? gap : 0,
    total: count * gap,
  }));
}

/** East Asian text has segments of its own, since it has faces of its own. */
function isEastAsian(text: string): boolean {
  return text !== "" && isBreakAnywhereCharacter(text.codePointAt(0)!);
}

function countCharacters(text: string): number {
  return text === "" ? 0 : graphemeClusterOffsets(text).length + 1;
}

// Thai justified in proportion: each gap grows as wide as the syllable sign before it.
// Only for lines of plain Thai, with spaces between it and anything else.

import type { RetainedSegment, RetainedTextSegment } from "./placement-records.ts";

interface Sign {
  readonly character: string;
  /** Absent for a vowel or tone that stands above or below another sign. */
  readonly advancePt: number | undefined;
}

/** The weight of the gap behind a code point of a segment. */
export function planThaiDistribution(
  segments: readonly RetainedSegment[],
  isRtlLine: boolean,
): ((segIndex: number, cpOffset: number) => number) | undefined {
  if (isRtlLine || !segments.every(isPlainText)) return undefined;
  const signs: Sign[] = [];
  const starts: number[] = [];
  for (const { text, clusters } of segments) {
    starts.push(signs.length);
    let at = 0;
    for (const character of text) {
      const cluster = clusters.find((candidate) => candidate.range.start === at);
      const sign = { character, advancePt: cluster?.advancePt };
      if (!fitsBehind(signs.at(-1)?.character, sign)) return undefined;
      signs.push(sign);
      at += character.length;
    }
  }
  if (!signs.some(({ character }) => isThai(character))) return undefined;
  return (segIndex, cpOffset) => {
    let at = starts[segIndex]! + cpOffset;
    while (at > 0 && signs[at]!.advancePt === undefined) at -= 1;
    return signs[at]?.advancePt ?? 0;
  };
}

function isPlainText(segment: RetainedSegment): segment is RetainedTextSegment {
  if (segment.kind !== "text" || segment.rtl || segment.fixedPitch || segment.rubyBasePiece) {
    return false;
  }
  return segment.basePaintOps.every(
    (op) => op.writingMode === "horizontal-tb" && op.letterSpacingPt === 0 && op.scaleX === 1,
  );
}

function fitsBehind(before: string | undefined, { character, advancePt }: Sign): boolean {
  if (advancePt === undefined) return before !== undefined && isThai(before);
  if (!isThai(character) && !/[ -~]/.test(character)) return false;
  const changesScript = before !== undefined && isThai(before) !== isThai(character);
  return !changesScript || before === " " || character === " ";
}

function isThai(character: string): boolean {
  return character >= "\u0e00" && character <= "\u0e7f";
}

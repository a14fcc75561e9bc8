// Two small lines in the room of one, as Japanese and Chinese notes inside of a text have
// them. Where the second one begins follows from the widths of the characters, so that a
// part of the text can be set alike.

import type { CombinedText } from "@orvane/core/models/word-text";
import type { ShapedCluster, TextLayoutService } from "../shaping/shaping-records.ts";
import { hasEastAsianCharacter } from "../shaping/text-classes.ts";
import { effectiveFontSize } from "./segment-advance.ts";
import type { TextSegment } from "./segment-records.ts";
import { endsWithSpace } from "./word-pieces.ts";

export const SMALL_LETTERS = 0.5;
const SAME_WIDTH = 1e-6;

export interface CombinedLines {
  /** Places count from the start of the lines, as the small characters stand in them. */
  readonly clusters: readonly (ShapedCluster & { readonly glyphAdvancePt: number })[];
  /** The index of the character that begins the second line. */
  readonly secondStart: number;
  readonly widthPt: number;
  readonly brackets?: Brackets;
}

interface Brackets {
  readonly opening: string;
  readonly closing: string;
  /** The width of each. */
  readonly widthPt: number;
}

const bracketPairs: Readonly<Record<NonNullable<CombinedText["brackets"]>, string>> = {
  round: "()",
  square: "[]",
  angle: "<>",
  curly: "{}",
};

export function combinedLines(
  segment: TextSegment,
  shaped: readonly ShapedCluster[],
  service: TextLayoutService,
): CombinedLines {
  const { charScale, charSpacing } = segment.style;
  const brackets = bracketsOf(segment, service);
  const startPt = brackets?.widthPt ?? 0;
  const small = shaped.map(({ range, advancePt }) => {
    const glyphAdvancePt = Math.max(0, advancePt * charScale * SMALL_LETTERS);
    const ownPt = Math.max(0, glyphAdvancePt + charSpacing * SMALL_LETTERS);
    return { range, offsetPt: 0, advancePt: ownPt, glyphAdvancePt };
  });
  const { secondStart, linePt } = partInTwo(segment.text, small);
  let penPt = startPt;
  const clusters = small.map((cluster, index) => {
    if (index === secondStart) penPt = startPt;
    const placed = { ...cluster, offsetPt: penPt };
    penPt += cluster.advancePt;
    return placed;
  });
  return { clusters, secondStart, brackets, widthPt: linePt + 2 * startPt };
}

/** Between words, or beside an ideograph, so that the longer line is as short as it can be. */
function partInTwo(text: string, clusters: readonly ShapedCluster[]) {
  const wholePt = clusters.reduce((sum, { advancePt }) => sum + advancePt, 0);
  const mayEnd = ({ range }: ShapedCluster) =>
    endsWithSpace(text.slice(0, range.end)) ||
    hasEastAsianCharacter(text.slice(range.start, range.end + 1));
  let secondStart = clusters.length;
  let linePt = wholePt;
  let firstPt = 0;
  for (const [index, cluster] of clusters.entries()) {
    firstPt += cluster.advancePt;
    const longerPt = Math.max(firstPt, wholePt - firstPt);
    if (longerPt > linePt + SAME_WIDTH || !mayEnd(cluster)) continue;
    secondStart = index + 1;
    linePt = longerPt;
  }
  return { secondStart, linePt };
}

function bracketsOf(segment: TextSegment, service: TextLayoutService): Brackets | undefined {
  const pair = segment.style.combined?.brackets && bracketPairs[segment.style.combined.brackets];
  if (!pair) return undefined;
  const [opening = "", closing = ""] = pair;
  const request = { ...segment.textShapeRequest, fontSizePt: effectiveFontSize(segment) };
  return { opening, closing, widthPt: service.shape({ ...request, text: opening }).advancePt };
}

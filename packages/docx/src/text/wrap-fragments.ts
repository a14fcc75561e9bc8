// Lines that a float cuts in two are one line again once their parts have their places.
// With it stands how much of the flow a paragraph's lines take.

import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import type { RetainedLine } from "./placement-records.ts";
import { unionBounds } from "./rects.ts";

/** The indices tell which lines are parts of one. */
export function mergeWrapFragments(
  lines: readonly RetainedLine[],
  physicalLineIndices: readonly number[],
): readonly RetainedLine[] {
  const merged: RetainedLine[] = [];
  for (let from = 0, to = 0; from < lines.length; from = to) {
    while (to < lines.length && physicalLineIndices[to] === physicalLineIndices[from]) to++;
    merged.push(to === from + 1 ? lines[from]! : mergeParts(lines.slice(from, to)));
  }
  return merged;
}

function mergeParts(parts: readonly RetainedLine[]): RetainedLine {
  const first = parts[0]!;
  const expansionPt = parts.reduce((sum, part) => sum + (part.justificationExpansionPt ?? 0), 0);
  return {
    ...first,
    wrapBounds: undefined,
    justificationExpansionPt: expansionPt || undefined,
    gridAfterLeadingPt:
      first.gridAfterLeadingPt === undefined
        ? undefined
        : Math.min(...parts.map((part) => part.gridAfterLeadingPt ?? 0)),
    range: { start: first.range.start, end: parts.at(-1)!.range.end },
    bounds: unionBounds(parts.map((part) => part.bounds)),
    placements: parts.flatMap((part) => part.placements),
    wrapFragments: parts.flatMap((part) => part.wrapFragments ?? part.wrapBounds ?? part.bounds),
  };
}

type LineFlow = Pick<ParagraphNode, "lines" | "spacing" | "flowBounds">;

/** Of a whole paragraph or of its part on one page. */
export function paragraphHeightFromLines(
  paragraph: LineFlow & Pick<ParagraphNode, "paragraphMark" | "continuation">,
): number {
  const { lines, spacing, continuation, paragraphMark } = paragraph;
  const beforePt = continuation.continuesFromPrevious ? 0 : spacing.beforePt;
  let heightPt = beforePt + (continuation.continuesOnNext ? 0 : spacing.afterPt);
  for (let at = 0; at < lines.length; at++) heightPt += advanceWithGap(paragraph, at, beforePt);
  return lines.length > 0 ? heightPt : heightPt + (paragraphMark?.bounds.heightPt ?? 0);
}

/** Where each line starts below the paragraph's own start, and where the last one ends. */
export function lineTopOffsets(paragraph: LineFlow, continuesFromPrevious: boolean): number[] {
  const beforePt = continuesFromPrevious ? 0 : paragraph.spacing.beforePt;
  const offsets = [beforePt];
  for (let at = 0; at < paragraph.lines.length; at++) {
    offsets.push(offsets[at]! + advanceWithGap(paragraph, at, beforePt));
  }
  return offsets;
}

/** Floats can push a line further down than the one before it ends. */
function advanceWithGap({ lines, flowBounds }: LineFlow, at: number, beforePt: number): number {
  const { bounds, advancePt } = lines[at]!;
  const before = lines[at - 1];
  const reachedPt = before ? before.bounds.yPt + before.advancePt : flowBounds.yPt + beforePt;
  return Math.max(0, bounds.yPt - reachedPt) + advancePt;
}

// Lines that a float cuts in two are one line again once their parts have their places.

import { unionBounds } from "../rects.ts";
import type { LineLeading, RetainedLine } from "./placement-records.ts";
import { placedLine } from "./text-line.ts";

/** The indices tell which lines are parts of one. */
export function mergeWrapFragments(
  lines: readonly RetainedLine[],
  physicalLineIndices: readonly number[],
): readonly RetainedLine[] {
  // Only neighbours with equal indices are joined, so the parts of one line must follow each
  // other: indices 0, 1, 1, 2 turn four lines into three.
  const merged: RetainedLine[] = [];
  for (let from = 0, to = 0; from < lines.length; from = to) {
    while (to < lines.length && physicalLineIndices[to] === physicalLineIndices[from]) to++;
    // A lone line passes through untouched, so a `TextLine` keeps its text unplaced. Merging reads
    // bounds and placements, which works the places out.
    merged.push(to === from + 1 ? lines[from]! : mergeParts(lines.slice(from, to)));
  }
  return merged;
}

function mergeParts(parts: readonly RetainedLine[]): RetainedLine {
  const first = parts[0]!;
  const expansionPt = parts.reduce((sum, part) => sum + (part.justificationExpansionPt ?? 0), 0);
  // Spreading a `TextLine` itself would lose its bounds and placements, which are getters of the
  // class; hence `placedLine`.
  return {
    ...placedLine(first),
    wrapBounds: undefined,
    justificationExpansionPt: expansionPt || undefined,
    gridAfterLeadingPt: leastLeading(parts, "gridAfterLeadingPt"),
    pageEdgeOverhangPt: leastLeading(parts, "pageEdgeOverhangPt"),
    range: { start: first.range.start, end: parts.at(-1)!.range.end },
    bounds: unionBounds(parts.map((part) => part.bounds)),
    placements: parts.flatMap((part) => part.placements),
    wrapFragments: parts.flatMap((part) => part.wrapFragments ?? part.wrapBounds ?? part.bounds),
  };
}

function leastLeading(parts: readonly RetainedLine[], kind: keyof LineLeading): number | undefined {
  // The first part decides whether there is a value at all. Later parts without one count as 0, so
  // 3 and nothing give 0.
  if (parts[0]?.[kind] === undefined) return undefined;
  return Math.min(...parts.map((part) => part[kind] ?? 0));
}

// What a finished try of a page teaches about it: objects that stand above text which was
// placed before they were known, and columns that should end at one height.

import type { Rect } from "../text/float-records.ts";
import type { PageHints } from "./flow-position.ts";
import type { PageDraft, PlacedNode } from "./page-draft.ts";

export const noHints: PageHints = {
  earlyFloats: [],
  deferredAnchorIds: new Set(),
  regionBottomsPt: new Map(),
  noteAreaPt: 0,
};

/** Undefined when the page can stay as it is. */
export function learnHints(page: PageDraft): PageHints | undefined {
  return learnFloats(page) ?? learnNotes(page) ?? learnBalance(page);
}

function learnFloats({ hints, nodes }: PageDraft): PageHints | undefined {
  const { earlyFloats, deferredAnchorIds } = hints;
  const placed = new Set(
    nodes.flatMap(({ floats }) => floats.map(({ occurrenceId }) => occurrenceId)),
  );
  const lost = earlyFloats.filter(({ occurrenceId }) => !placed.has(occurrenceId));
  if (lost.length > 0) {
    // With the object here, its own line has no room: both begin the next page.
    return {
      ...hints,
      earlyFloats: earlyFloats.filter((float) => !lost.includes(float)),
      deferredAnchorIds: new Set([
        ...deferredAnchorIds,
        ...lost.map(({ occurrenceId }) => occurrenceId),
      ]),
    };
  }
  const known = new Set([
    ...deferredAnchorIds,
    ...earlyFloats.map(({ occurrenceId }) => occurrenceId),
  ]);
  const early = nodes.flatMap(({ floats }, at) =>
    floats.filter(
      ({ occurrenceId, exclusionBounds }) =>
        !known.has(occurrenceId) &&
        nodes.slice(0, at).some((node) => reaches(exclusionBounds, node)),
    ),
  );
  return early.length > 0 ? { ...hints, earlyFloats: [...earlyFloats, ...early] } : undefined;
}

function reaches(float: Rect, { node }: PlacedNode): boolean {
  const boxes =
    node.kind === "paragraph" ? node.lines.map(({ bounds }) => bounds) : [node.flowBounds];
  return boxes.some((box) => overlap(float, box));
}

function overlap(one: Rect, other: Rect): boolean {
  return (
    one.xPt < other.xPt + other.widthPt - 0.01 &&
    other.xPt < one.xPt + one.widthPt - 0.01 &&
    one.yPt < other.yPt + other.heightPt - 0.01 &&
    other.yPt < one.yPt + one.heightPt - 0.01
  );
}

function learnNotes({ hints, noteAreas }: PageDraft): PageHints | undefined {
  const below = noteAreas.filter(({ columnIndex }) => columnIndex === undefined);
  const noteAreaPt = below.reduce((sum, { heightPt }) => sum + heightPt, 0);
  return noteAreaPt > hints.noteAreaPt + 0.01 ? { ...hints, noteAreaPt } : undefined;
}

function learnBalance({ hints, regions, nodes, missingPt }: PageDraft): PageHints | undefined {
  const { regionBottomsPt } = hints;
  const last = regions.length - 1;
  const known = regionBottomsPt.get(last);
  if (missingPt !== undefined && known !== undefined)
    return { ...hints, regionBottomsPt: new Map([...regionBottomsPt, [last, known + missingPt]]) };
  for (const [index, { isBalanced, columns, topPt }] of regions.entries()) {
    if (!isBalanced || regionBottomsPt.has(index)) continue;
    const ends = new Map<number, number>();
    for (const { node, regionIndex, columnIndex } of nodes) {
      if (regionIndex !== index) continue;
      const { yPt, heightPt } = node.flowBounds;
      ends.set(columnIndex, Math.max(ends.get(columnIndex) ?? topPt, yPt + heightPt));
    }
    const usedPt = [...ends.values()].reduce((sum, end) => sum + end - topPt, 0);
    if (usedPt <= 0) continue;
    const bottomPt = topPt + usedPt / columns.length;
    return { ...hints, regionBottomsPt: new Map([...regionBottomsPt, [index, bottomPt]]) };
  }
  return undefined;
}

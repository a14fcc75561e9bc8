// What a finished try of a page teaches about it: objects that stand above text which was
// placed before they were known.

import type { FloatRegistry } from "../tables/float-registry.ts";
import type { RectPt } from "../text/rects.ts";
import type { PageHints } from "./flow-position.ts";
import type { PageDraft, PlacedNode, PlacedStory } from "./page-draft.ts";

export const noHints: PageHints = {
  earlyFloats: [],
  deferredAnchorIds: new Set(),
  noteReservePt: 0,
};

/** Undefined when the page can stay as it is. */
export function learnFloats({ hints, nodes, endnotes }: PageDraft): PageHints | undefined {
  const { earlyFloats, deferredAnchorIds } = hints;
  const placed = new Set(
    nodes.flatMap(({ floats }) => floats.map(({ occurrenceId }) => occurrenceId)),
  );
  const lost = earlyFloats.filter(({ occurrenceId }) => !placed.has(occurrenceId));
  if (lost.length > 0) {
    // The object's own line has no room beside it: both begin the next page.
    return {
      ...hints,
      earlyFloats: earlyFloats.filter((float) => !lost.includes(float)),
      deferredAnchorIds: new Set([
        ...deferredAnchorIds,
        ...lost.map(({ occurrenceId }) => occurrenceId),
      ]),
    };
  }
  const known = new Map(earlyFloats.map((float) => [float.occurrenceId, float]));
  const early = nodes.flatMap(({ node, floats }, at) =>
    floats.filter((float) => {
      // It would move on with its table, whenever the text above makes room for it.
      if (
        node.kind === "table" &&
        "verticalOwnership" in float &&
        float.verticalOwnership === "host"
      )
        return false;
      const { occurrenceId, exclusionBounds } = float;
      if (deferredAnchorIds.has(occurrenceId)) return false;
      const before = known.get(occurrenceId);
      if (before) return !holds(before.exclusionBounds, exclusionBounds);
      return (
        nodes.slice(0, at).some((node) => reaches(float, node)) ||
        endnotes.some((note) => reachesNote(exclusionBounds, note))
      );
    }),
  );
  if (early.length === 0) return undefined;
  const ids = new Set(early.map(({ occurrenceId }) => occurrenceId));
  const others = earlyFloats.filter(({ occurrenceId }) => !ids.has(occurrenceId));
  return { ...hints, earlyFloats: [...others, ...early] };
}

/** A table may have become longer than it was when the text made room for it. */
function holds(room: RectPt, float: RectPt): boolean {
  return (
    float.yPt + float.heightPt <= room.yPt + room.heightPt + 0.01 &&
    float.xPt + float.widthPt <= room.xPt + room.widthPt + 0.01
  );
}

/** Text of the flow makes room for all of them, frames only for tables. */
function reaches(
  { kind, exclusionBounds }: FloatRegistry[number],
  { node, placement }: PlacedNode,
): boolean {
  if (placement && kind !== "table") return false;
  const boxes =
    node.kind === "paragraph" ? node.lines.map(({ bounds }) => bounds) : [node.flowBounds];
  return boxes.some((box) => overlap(exclusionBounds, box));
}

/** Those that came after it have kept clear already. */
function reachesNote(float: RectPt, { story, origin }: PlacedStory): boolean {
  return story.blocks.some(({ flowBounds: { xPt, yPt, widthPt, heightPt } }) =>
    overlap(float, { xPt: origin.xPt + xPt, yPt: origin.yPt + yPt, widthPt, heightPt }),
  );
}

export function overlap(one: RectPt, other: RectPt): boolean {
  return (
    one.xPt < other.xPt + other.widthPt - 0.01 &&
    other.xPt < one.xPt + one.widthPt - 0.01 &&
    one.yPt < other.yPt + other.heightPt - 0.01 &&
    other.yPt < one.yPt + one.heightPt - 0.01
  );
}

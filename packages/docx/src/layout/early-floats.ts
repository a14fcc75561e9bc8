// Objects, frames and tables can stand above the text that they hang on, over other text that was
// placed before anybody knew of them. What a finished try has placed teaches the next one to
// leave them their room.

import type { FloatRegistry, FloatScene } from "../anchors/float-registry.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import { buildFloatWrapExclusions } from "../paragraph/paragraph-wrap.ts";
import type { TablePlacement } from "../tables/table-measurement.ts";
import { overlap, type RectPt } from "../text/rects.ts";

export interface FloatHints {
  /** They keep their place, and earlier text avoids them. */
  readonly earlyFloats: FloatRegistry;
  /** Their line moves on: with them here, there is no room for it. */
  readonly deferredAnchorIds: ReadonlySet<string>;
}

export const noFloatHints: FloatHints = { earlyFloats: [], deferredAnchorIds: new Set() };

export interface PlacedNode {
  readonly node: BlockNode;
  /** Only nodes have it that stand outside of the flow. */
  readonly placement?: TablePlacement;
  /** Objects that are anchored in the node, around which text flows. */
  readonly floats: FloatRegistry;
}

/** What stands beside the text before there is any. */
export function earlyScene({ earlyFloats }: FloatHints): FloatScene {
  const places = earlyFloats.map(
    ({ occurrenceId, bounds: { xPt, yPt } }) => [occurrenceId, { xPt, yPt }] as const,
  );
  return { floats: earlyFloats, drawingCollisions: [], frozenAnchorFrames: new Map(places) };
}

/** Undefined when all can stay as it is. */
export function learnFloats<Hints extends FloatHints>(
  hints: Hints,
  nodes: readonly PlacedNode[],
  isOverOthers: (exclusion: WrapExclusion) => boolean = () => false,
): Hints | undefined {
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
      const isInTable = node.kind === "table" && float.kind === "shape";
      if (isInTable && float.verticalOwnership === "host") return false;
      const { occurrenceId, exclusionBounds } = float;
      if (deferredAnchorIds.has(occurrenceId)) return false;
      const before = known.get(occurrenceId);
      if (before) return !holds(before.exclusionBounds, exclusionBounds);
      const [exclusion] = buildFloatWrapExclusions([float]);
      if (!exclusion) return false;
      // Text of the flow makes room for all of them, frames only for tables.
      const makesRoom = ({ placement }: PlacedNode) => !placement || float.kind === "table";
      const isOver = (other: PlacedNode) => makesRoom(other) && reaches(exclusion, other.node);
      return nodes.slice(0, at).some(isOver) || isOverOthers(exclusion);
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

function reaches({ wrap, bounds }: WrapExclusion, node: BlockNode): boolean {
  const { flowBounds } = node;
  if (flowBounds.yPt + flowBounds.heightPt <= bounds.yPt) return false;
  if (node.kind === "table") return overlap(flowBounds, bounds);
  const { xPt, widthPt } = flowBounds;
  // No text stands beside it in the same column, however short the line.
  const own = wrap === "topAndBottom" ? { xPt, widthPt } : {};
  return node.lines.some((line) => overlap({ ...line.bounds, ...own }, bounds));
}

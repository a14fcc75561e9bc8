// What stands in a story beside its text, as the text has to reckon with it.

import type { Block } from "@orvane/core/models/word-document";
import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { DrawingNode } from "../anchors/drawing-node.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { StoryContext } from "../blocks/section-layout.ts";
import { mostOf } from "../tables/column-limits.ts";
import { meets } from "../tables/keep-clear.ts";
import { standsOnPage } from "../tables/story-floats.ts";

/** Nobody would look for a table of a note elsewhere on the page. */
export function placeInStory(
  { tblpPr }: Table,
  { containers }: StoryContext,
): TablePosition | undefined {
  const isInNote = containers.some(({ kind }) => kind === "note");
  return isInNote && tblpPr?.vertAnchor !== "text" ? undefined : tblpPr;
}

export function isPlacedByPage(block: Block): boolean {
  if (block.type === "table") return (block.tblpPr?.vertAnchor ?? "text") !== "text";
  return block.type === "paragraph" && (block.framePr?.vAnchor ?? "text") !== "text";
}

/** Objects stand where their page or cell holds them, whichever text they hang on. */
export function objectsOverText(blocks: readonly BlockNode[]): readonly WrapExclusion[] {
  return blocks.flatMap((block, index) => {
    const held = heldObjects(block);
    if (held.length === 0) return [];
    const above = blocks.slice(0, index);
    return held.filter((one) => above.some((earlier) => isOver(one, earlier)));
  });
}

function heldObjects(block: BlockNode): readonly WrapExclusion[] {
  if (block.kind === "table" || block.drawings.length === 0) return [];
  const isHeld = ({ anchorLayer }: DrawingNode) =>
    anchorLayer?.verticalOwnership === "page" || anchorLayer?.cellPlace !== undefined;
  const ids = new Set(block.drawings.filter(isHeld).map((one) => one.anchorLayer?.occurrenceId));
  return block.exclusions.filter(({ anchorOccurrenceId: id }) => id !== undefined && ids.has(id));
}

function isOver(object: WrapExclusion, block: BlockNode): boolean {
  if (block.kind === "table") return meets(block.flowBounds, object);
  return block.lines.some(({ bounds }) => meets(bounds, object));
}

/** No cell or note leaves out what stands beside its text. */
export function objectsEndPt(block: BlockNode): number {
  const isFloat =
    block.kind === "table"
      ? block.ownership !== undefined && !standsOnPage(block)
      : block.sectionFlowOwnership === "host-flow";
  if (isFloat) return block.flowBounds.yPt + block.flowBounds.heightPt;
  if (block.kind === "table") return 0;
  return mostOf(block.exclusions, ({ bounds, verticalOwnership }) =>
    verticalOwnership === "page" ? 0 : bounds.yPt + bounds.heightPt,
  );
}

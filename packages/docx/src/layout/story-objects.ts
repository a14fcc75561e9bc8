// What stands in a story beside its text, as the text has to reckon with it.

import type { Block } from "@orvane/core/models/word-document";
import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { AxisOwnership } from "../anchors/anchor-records.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import type { StoryContext } from "../prepare/section-layout.ts";
import { mostOf } from "../tables/column-limits.ts";
import type { FloatScene } from "../tables/float-registry.ts";
import { meets } from "../tables/keep-clear.ts";
import { paragraphFloats } from "../tables/object-floats.ts";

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

export const nothingBeside: FloatScene = {
  floats: [],
  drawingCollisions: [],
  frozenAnchorFrames: new Map(),
};

/** The same record when there are no others. */
export function withObjectsOverText(early: FloatScene, blocks: readonly BlockNode[]): FloatScene {
  const floats = [...early.floats];
  const places = new Map(early.frozenAnchorFrames);
  for (const [index, block] of blocks.entries()) {
    if (block.kind === "table" || ownerOfFloat(block)) continue;
    for (const float of paragraphFloats(block).floats) {
      const { kind, occurrenceId, bounds } = float;
      if (kind !== "shape" || places.has(occurrenceId)) continue;
      if (!isOverText(float.exclusion, blocks, index)) continue;
      floats.push(float);
      places.set(occurrenceId, { xPt: bounds.xPt, yPt: bounds.yPt });
    }
  }
  const isNew = floats.length > early.floats.length;
  return isNew ? { ...early, floats, frozenAnchorFrames: places } : early;
}

function isOverText(object: WrapExclusion, blocks: readonly BlockNode[], end: number): boolean {
  for (let index = end - 1; index >= 0; index -= 1) {
    const block = blocks[index]!;
    if (isOver(object, block)) return true;
    const { yPt, heightPt } = block.flowBounds;
    if (!ownerOfFloat(block) && yPt + heightPt <= object.bounds.yPt) return false;
  }
  return false;
}

function isOver(object: WrapExclusion, block: BlockNode): boolean {
  if (block.kind === "table") return meets(block.flowBounds, object);
  return block.lines.some(({ bounds }) => meets(bounds, object));
}

/** No cell or note leaves out what stands beside its text. */
export function objectsEndPt(block: BlockNode): number {
  const { yPt, heightPt } = block.flowBounds;
  const owner = ownerOfFloat(block);
  if (owner === "host") return yPt + heightPt;
  if (owner === "page" || block.kind === "table") return 0;
  return mostOf(block.exclusions, ({ bounds, verticalOwnership }) =>
    verticalOwnership === "page" ? 0 : bounds.yPt + bounds.heightPt,
  );
}

/** A table or a frame can stand beside the text. This tells what it moves with. */
function ownerOfFloat(block: BlockNode): AxisOwnership | undefined {
  if (block.kind === "table") return block.ownership?.verticalOwnership;
  const { sectionFlowOwnership: owner } = block;
  return owner === "host-flow" ? "host" : owner;
}

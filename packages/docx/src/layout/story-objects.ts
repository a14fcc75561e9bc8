// What stands in a story beside its text, as the text has to reckon with it.

import type { Block } from "@orvane/core/models/word-document";
import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { AxisOwnership } from "../anchors/anchor-records.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import type { StoryContext } from "../prepare/section-layout.ts";
import { mostOf } from "../tables/column-limits.ts";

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

/** How far what stands beside their text reaches above a height. */
export function objectsRisePt(blocks: readonly BlockNode[], topPt: number): number {
  return mostOf(blocks, (block) => {
    const tops = ownerOfFloat(block) === "host" ? [block.flowBounds.yPt] : [];
    const exclusions = block.kind === "paragraph" ? block.exclusions : [];
    for (const { bounds, verticalOwnership } of exclusions)
      if (verticalOwnership !== "page") tops.push(bounds.yPt);
    return mostOf(tops, (yPt) => topPt - yPt);
  });
}

/** A table or a frame can stand beside the text. This tells what it moves with. */
function ownerOfFloat(block: BlockNode): AxisOwnership | undefined {
  if (block.kind === "table") return block.ownership?.verticalOwnership;
  const { sectionFlowOwnership: owner } = block;
  return owner === "host-flow" ? "host" : owner;
}

// Floating tables of headers, notes, text boxes and cells: they stand at their place, and
// the story goes on around them.

import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { AnchorOwnership, PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import { cornersOf } from "../blocks/paragraph-wrap.ts";
import { sourceKey } from "../blocks/resource-keys.ts";
import { translateBlock } from "../blocks/translate-nodes.ts";
import type { Rect } from "../text/rects.ts";
import { floatingTableOrigin, withDistances } from "./floating-table-origin.ts";
import type { TableNode } from "./table-node.ts";

export interface StoryPlace {
  /** From the height that the story has reached. */
  readonly column: Rect;
  /** In the coordinates of the story; a cell has those of its page. */
  readonly frames: PageAnchorFrames;
  readonly isInCell: boolean;
}

export interface StoryFloat {
  readonly node: TableNode;
  /** None where the table stands outside the cell that it belongs to. */
  readonly exclusions: readonly WrapExclusion[];
}

export function floatInStory(
  table: Table,
  position: TablePosition,
  laidOut: TableNode,
  { column, frames, isInCell }: StoryPlace,
): StoryFloat {
  const { flowBounds: from, source } = laidOut;
  const location = { availableBounds: column, cursorPt: column };
  const to = floatingTableOrigin(table, position, from, location, frames, [], false);
  const moved = translateBlock(laidOut, to.xPt - from.xPt, to.yPt - from.yPt);
  const ownership: AnchorOwnership = {
    horizontalOwnership: position.horzAnchor === "text" ? "host" : "page",
    verticalOwnership: position.vertAnchor === "text" ? "host" : "page",
  };
  const node = { ...moved, ownership };
  const isOnPage = Object.values(ownership).includes("page");
  if (isInCell && isOnPage) return { node, exclusions: [] };
  const bounds = withDistances(moved.flowBounds, position);
  const wrap = position.standsAlone ? "topAndBottom" : "square";
  const id = `table:${sourceKey(source)}`;
  return { node, exclusions: [{ id, wrap, bounds, polygon: cornersOf(bounds) }] };
}

/** Its height is no part of the story that it belongs to. */
export function standsOnPage(block: BlockNode): boolean {
  return block.kind === "table" && block.ownership?.verticalOwnership === "page";
}

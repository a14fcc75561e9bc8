// Floating tables of headers, notes, text boxes and cells: they stand at their place, and
// the story goes on around them.

import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { AnchorOwnership, PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { FloatScene, TableFloat } from "../anchors/float-registry.ts";
import { seenFromText, type TextPlace } from "../anchors/seen-from-text.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { translateBlock } from "../paragraph/translate-nodes.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import { floatingTableOrigin, keptOnPage, tableFloat } from "./floating-table-origin.ts";
import type { PlacedBlock, TableNode } from "./table-node.ts";

export interface StoryPlace extends TextPlace {
  /** The column from the height that the story has reached. */
  readonly column: RectPt;
  /** The frames in the coordinates of the story. A cell has those of its page. */
  readonly frames: PageAnchorFrames;
  readonly isEnclosed: boolean;
}

interface StoryTable {
  readonly node: TableNode;
  readonly float: TableFloat;
}

export function floatInStory(
  table: Table,
  stated: TablePosition,
  laidOut: TableNode,
  { column, frames, isEnclosed, ...place }: StoryPlace,
  { floats, frozenAnchorFrames }: FloatScene,
): StoryTable {
  const { flowBounds: from, source } = laidOut;
  // The margins of a cell are those of its text. By the page's it would cover other cells.
  const isByCell = isEnclosed && stated.horzAnchor === "margin";
  const position: TablePosition = isByCell ? { ...stated, horzAnchor: "text" } : stated;
  const occurrenceId = `table:${sourceKey(source)}`;
  const location = { availableBounds: column, cursorPt: column, isEnclosed };
  const wanted =
    frozenAnchorFrames.get(occurrenceId) ??
    floatingTableOrigin(table, position, from, location, frames, floats, false);
  const isInText = position.vertAnchor === "text";
  const to = isInText ? wanted : keptOnPage(wanted, from.heightPt, frames);
  const moved = translateBlock(laidOut, to.xPt - from.xPt, to.yPt - from.yPt);
  const ownership: AnchorOwnership = {
    horizontalOwnership: position.horzAnchor === "text" ? "host" : "page",
    verticalOwnership: position.vertAnchor === "text" ? "host" : "page",
  };
  const node = { ...moved, ownership };
  const float = { ...tableFloat(occurrenceId, table, position, moved.flowBounds), ...ownership };
  const exclusionBounds = seenFromText(float.exclusionBounds, ownership, place);
  // Nobody may know yet where on the page the cell around the table stands.
  if (!exclusionBounds) return { node, float: { ...float, exclusionMode: "none" } };
  return { node, float: { ...float, exclusionBounds } };
}

/**
 * Where cells came to stand that hold something placed by the page: from the corner of their
 * text, by the name of their flow.
 */
export function cellsWithPageFloats(
  blocks: readonly BlockNode[],
): readonly (readonly [name: string, place: PointPt])[] {
  const cells = blocks.flatMap((block) =>
    block.kind === "table" ? block.rows.flatMap((row) => row.cells) : [],
  );
  return cells.flatMap(({ blocks: placed, verticalText }) => {
    // Text on its side has no place that a table on the page could be seen from.
    if (verticalText) return [];
    const within = cellsWithPageFloats(placed.map(({ layout }) => layout));
    const isFloat = ({ layout }: PlacedBlock) =>
      layout.kind === "table"
        ? isOnPage(layout.ownership)
        : layout.drawings.some(({ anchorLayer }) => isOnPage(anchorLayer));
    const text = placed.find(({ layout }) => layout.kind === "paragraph");
    if (!text || !placed.some(isFloat)) return within;
    const { flowDomainId, flowBounds } = text.layout;
    const place = { xPt: flowBounds.xPt, yPt: flowBounds.yPt - text.offsetPt };
    return [...within, [flowDomainId, place] as const];
  });
}

function isOnPage(anchor: AnchorOwnership | undefined): boolean {
  return anchor?.horizontalOwnership === "page" || anchor?.verticalOwnership === "page";
}

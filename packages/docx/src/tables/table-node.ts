// A table, or the part of it that stands on one page. Block offsets count from the top of
// the cell; everything else lies in the coordinates of the table's flow.

import type { Affine } from "@orvane/core/canvas/affine";
import type { BlockNode, BorderLine, NodeBase } from "../blocks/paragraph-node.ts";
import type { Rect } from "../text/float-records.ts";
import type { AcquiredTable } from "./acquire-table.ts";
import type { FloatingTablePlacement } from "./floating-table.ts";
import type { TableCellInput } from "./table-layout-input.ts";
import type { ContentRange } from "./table-pagination-records.ts";

export interface TableNode extends NodeBase {
  readonly kind: "table";
  readonly ordinaryFlow: boolean;
  readonly columnWidthsPt: readonly number[];
  readonly rows: readonly TableRowNode[];
  readonly borders: readonly BorderLine[];
  /** Boxes that borders of several lines form around the table. */
  readonly compoundBorderFrames?: readonly { readonly rect: Rect; readonly border: BorderLine }[];
  readonly borderClipBounds?: Rect;
  /** What a row cut off at the page's end still had to show. */
  readonly unpaintedOverflowPt?: number;
  /** The whole table, where the flow around it may yet have to cut it. */
  readonly uncut?: AcquiredTable;
  readonly resolvedFloatingTables?: readonly FloatingTablePlacement[];
}

export interface TableRowNode {
  readonly logicalRowIndex: number;
  readonly flowBounds: Rect;
  readonly inkBounds: Rect;
  readonly heightPt: number;
  readonly contentHeightPt: number;
  readonly repeatedHeader: boolean;
  readonly fragmentIndex: number;
  readonly cells: readonly TableCellNode[];
}

export interface TableCellNode
  extends Pick<TableCellInput, "cellIndex" | "verticalMerge" | "vAlign" | "background"> {
  readonly flowBounds: Rect;
  readonly inkBounds: Rect;
  /** Of rows with an exact height. */
  readonly clipBounds?: Rect;
  readonly contentBounds: Rect;
  readonly contentClipBounds?: Rect;
  /** By how much the vertical alignment moved the content. */
  readonly blockShiftPt: number;
  /** A merged cell that shows the merge's content on this page. */
  readonly visualMergeOwnership?: "continuation";
  readonly blocks: readonly PlacedBlock[];
  /** The content then lies in a frame of its own. */
  readonly verticalText?: {
    readonly mode: "vert" | "vert270" | "eaVert";
    readonly transform: Affine;
  };
  readonly contentRanges?: readonly ContentRange[];
}

export interface PlacedBlock {
  readonly layout: BlockNode;
  readonly offsetPt: number;
  readonly advancePt: number;
}

// A table, or the part of it that stands on one page. Everything lies in the coordinates
// of the table's flow, but for text on its side.

import type { Affine } from "@orvane/core/canvas/affine";
import type { AnchorOwnership } from "../anchors/anchor-records.ts";
import type { BlockNode, NodeBase } from "../paragraph/paragraph-node.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type { RectPt } from "../text/rects.ts";

export interface TableNode extends NodeBase {
  readonly kind: "table";
  readonly columnWidthsPt: readonly number[];
  readonly rows: readonly TableRowNode[];
  readonly borders: readonly BorderLine[];
  /** The rest of the table stands in the next column or on the next page. */
  readonly continuesOnNext?: boolean | undefined;
  /** Only a floating table inside a story has it. */
  readonly ownership?: AnchorOwnership;
}

export interface TableRowNode {
  /** The index of the row in the whole table. */
  readonly logicalRowIndex: number;
  readonly flowBounds: RectPt;
  readonly heightPt: number;
  readonly repeatedHeader: boolean;
  /** Names what stands in the columns. */
  readonly isHeader?: true;
  readonly cells: readonly TableCellNode[];
}

export interface TableCellNode {
  readonly cellIndex: number;
  /**
   * The first column of the grid that the cell covers. A cell that only serves the layout
   * has none.
   */
  readonly column?: number;
  /** How many it covers, if it is more than one. */
  readonly columns?: number;
  readonly background?: string;
  /** A merged cell reaches over all its rows on this page. */
  readonly flowBounds: RectPt;
  /** Rows with an exact height cut off what is higher. */
  readonly clipBounds?: RectPt;
  readonly blocks: readonly PlacedBlock[];
  /** The text then lies in a frame of its own, which this brings into place. */
  readonly verticalText?: { readonly transform: Affine };
}

export interface PlacedBlock {
  readonly layout: BlockNode;
  /** The distance from the top of the cell's content. */
  readonly offsetPt: number;
  readonly advancePt: number;
}

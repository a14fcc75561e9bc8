// Tables that stand outside the flow: on the page, or beside the text of a cell.

import type { TablePosition } from "@orvane/core/models/word-tables";
import type { Rect } from "../text/float-records.ts";
import type { Point } from "../text/placement-records.ts";
import type { RetainedTableAcquisition } from "./table-acquisition.ts";
import type { TableNode } from "./table-node.ts";

/** A floating table in a cell; the paragraph that follows it is its anchor. */
export interface FloatingTableRecord {
  readonly hostRowIndex: number;
  readonly hostCellIndex: number;
  readonly sourceBlockIndex: number;
  readonly anchorBlockIndex: number;
  readonly overlap: "never" | "overlap";
  readonly positioning: TablePosition;
  readonly acquisition: RetainedTableAcquisition;
}

export interface FloatingTablePlacement extends Point {
  readonly occurrenceId: string;
  readonly child: TableNode;
  readonly bounds: Rect;
  /** With the distances from text. */
  readonly exclusionBounds: Rect;
}

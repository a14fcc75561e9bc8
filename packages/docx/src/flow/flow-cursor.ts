// Text that is cut goes on from a place in its source, never from a line: the next page
// may be wider, and break other lines. Bodies, cells and notes are cut alike.

import type { ParagraphContinuation } from "../paragraph/paragraph-line-layout.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";

/** A place in a paragraph. */
export interface TextCursor {
  /** Absent before the first line. */
  readonly text?: ParagraphContinuation;
  /** Objects of the paragraph that have taken a whole page and left none to its text. */
  readonly shownAnchorIds?: readonly string[];
}
/** A place in a list of blocks, and in the paragraph or table that was begun there. */
export interface FlowCursor extends TextCursor {
  readonly blockIndex: number;
  readonly table?: TableCursor;
}
export interface TableCursor {
  readonly rowIndex: number;
  /** One for each cell of a row that is cut; else empty. */
  readonly cells: readonly FlowCursor[];
  /** Merged cells that reach from earlier pages into this one. */
  readonly merges?: readonly MergeCursor[];
}
/** Row and cell are those in which the merge begins. */
export interface MergeCursor extends FlowCursor {
  readonly rowIndex: number;
  readonly cellIndex: number;
}

export const flowStart: FlowCursor = { blockIndex: 0 };

/** The height that a part of a flow is cut to. */
export interface FlowRoom {
  readonly heightPt: number;
  /** What an empty page offers. */
  readonly freshHeightPt: number;
  /**
   * There is no better place: the first line or row stands here, whatever its height.
   * Without this one, a page could refuse what every other one refuses too.
   */
  readonly mustTake: boolean;
}

export const endless: FlowRoom = {
  heightPt: Number.POSITIVE_INFINITY,
  freshHeightPt: Number.POSITIVE_INFINITY,
  mustTake: true,
};

/** What stands in the room. */
export interface FlowPart {
  readonly blocks: readonly BlockNode[];
  readonly heightPt: number;
  /** Absent when the flow has ended. */
  readonly next?: FlowCursor;
}

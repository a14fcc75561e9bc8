// Tables of a document. Lengths are points.

import type { Block } from "./word-document.ts";
import type { TextDirection } from "./word-section.ts";
import type { Border, Revision } from "./word-text.ts";

export interface Table extends PreferredWidth {
  readonly type: "table";
  readonly rows: readonly TableRow[];
  readonly colWidths: readonly number[];
  readonly layout?: "fixed" | "autofit";
  /** Where the table stands in its column. */
  readonly jc?: "left" | "start" | "center" | "right" | "end" | "both";
  /** How far the table is moved in from the start of its column. */
  readonly tblInd?: number;
  /** The first column stands on the right. */
  readonly bidiVisual?: boolean;
  readonly borders?: TableBorders;
  readonly cellMarginTop: number;
  readonly cellMarginBottom: number;
  readonly cellMarginLeft: number;
  readonly cellMarginRight: number;
  /** Half of the gap between two cells. */
  readonly cellSpacingPt?: number;
  /** How much of the line above it belongs to the table above as well. */
  readonly sharedRulePt?: number;
  readonly styleId?: string;
  /** The place of a table that text runs around. Other tables stand in the flow of the text. */
  readonly tblpPr?: TablePosition;
  readonly overlap?: "never" | "overlap";
}

export interface TablePosition {
  readonly horzAnchor: "text" | "margin" | "page";
  readonly vertAnchor: "text" | "margin" | "page";
  /** The distance from the side that `horzAnchor` names. `xAlign` wins over it. */
  readonly xPt?: number;
  readonly yPt?: number;
  readonly xAlign?: "left" | "center" | "right" | "inside" | "outside";
  readonly yAlign?: "inline" | "top" | "center" | "bottom" | "inside" | "outside";
  /**
   * How much room the table keeps free for itself on this side. The next three tell the
   * same of the others.
   */
  readonly leftFromTextPt?: number;
  readonly rightFromTextPt?: number;
  readonly topFromTextPt?: number;
  readonly bottomFromTextPt?: number;
  /** No text stands beside it. */
  readonly standsAlone?: true;
}

export interface TableBorders {
  readonly top?: Border | null;
  readonly right?: Border | null;
  readonly bottom?: Border | null;
  readonly left?: Border | null;
  /** The lines between rows. `insideV` stands between columns. */
  readonly insideH?: Border | null;
  readonly insideV?: Border | null;
}

/** A length, or a share of the table's width. */
export interface PreferredWidth {
  readonly widthPt?: number;
  readonly widthPct?: number;
}

export interface TableRow {
  readonly cells: readonly TableCell[];
  /**
   * How many columns of the table the row skips before its first cell. `gridAfter` tells
   * the same of its end.
   */
  readonly gridBefore?: number;
  readonly gridAfter?: number;
  /** The width of the columns that the row skips before its cells, and after them. */
  readonly widthBefore?: PreferredWidth;
  readonly widthAfter?: PreferredWidth;
  /** What the row has in place of its table's. */
  readonly jc?: Table["jc"];
  readonly tblInd?: number;
  readonly cellSpacingPt?: number;
  readonly borders?: TableBorders;
  readonly height?: number;
  readonly heightRule?: "auto" | "atLeast" | "exact";
  /** A row that doesn't fit on its page moves to the next as a whole. */
  readonly cantSplit?: boolean;
  /** The row is repeated on top of each page that the table reaches. */
  readonly isHeader?: boolean;
  readonly revision?: Revision;
}

export interface TableCell extends PreferredWidth {
  readonly content: readonly Block[];
  readonly colSpan?: number;
  /**
   * True opens a cell that may reach over several rows, and false belongs to the one that
   * was opened above.
   */
  readonly vMerge?: boolean;
  readonly noWrap?: boolean;
  readonly vAlign?: "top" | "center" | "bottom";
  /** The colour behind the text. */
  readonly background?: string | null;
  readonly borders?: TableBorders;
  /** A line across the cell, from the top left to the bottom right. `tr2bl` is the other one. */
  readonly tl2br?: Border | null;
  readonly tr2bl?: Border | null;
  readonly marginTop?: number;
  readonly marginBottom?: number;
  readonly marginLeft?: number;
  readonly marginRight?: number;
  readonly textDirection?: TextDirection;
  /** An empty paragraph at the end of the cell takes no room. */
  readonly hideMark?: boolean;
  readonly revision?: Revision;
}

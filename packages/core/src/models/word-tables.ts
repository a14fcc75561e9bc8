// Tables of a document. Lengths are points.

import type { Block } from "./word-document.ts";
import type { TextDirection } from "./word-section.ts";
import type { Border, Revision } from "./word-text.ts";

export interface Table extends PreferredWidth {
  readonly type: "table";
  readonly rows: readonly TableRow[];
  readonly colWidths: readonly number[];
  readonly layout?: "fixed" | "autofit";
  readonly jc?: "left" | "start" | "center" | "right" | "end" | "both";
  readonly tblInd?: number;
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
  readonly tblpPr?: TablePosition;
  readonly overlap?: "never" | "overlap";
}

export interface TablePosition {
  readonly horzAnchor: "text" | "margin" | "page";
  readonly vertAnchor: "text" | "margin" | "page";
  readonly xPt?: number;
  readonly yPt?: number;
  readonly xAlign?: "left" | "center" | "right" | "inside" | "outside";
  readonly yAlign?: "inline" | "top" | "center" | "bottom" | "inside" | "outside";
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
  readonly gridBefore?: number;
  readonly gridAfter?: number;
  /** The width of the columns that the row skips before its cells, and after them. */
  readonly widthBefore?: PreferredWidth;
  readonly widthAfter?: PreferredWidth;
  /** What the row has in place of its table's. */
  readonly jc?: Table["jc"];
  readonly cellSpacingPt?: number;
  readonly borders?: TableBorders;
  readonly height?: number;
  readonly heightRule?: "auto" | "atLeast" | "exact";
  readonly cantSplit?: boolean;
  readonly isHeader?: boolean;
  readonly revision?: Revision;
}

export interface TableCell extends PreferredWidth {
  readonly content: readonly Block[];
  readonly colSpan?: number;
  readonly vMerge?: boolean;
  readonly noWrap?: boolean;
  readonly vAlign?: "top" | "center" | "bottom";
  readonly background?: string | null;
  readonly borders?: TableBorders;
  readonly tl2br?: Border | null;
  readonly tr2bl?: Border | null;
  readonly marginTop?: number;
  readonly marginBottom?: number;
  readonly marginLeft?: number;
  readonly marginRight?: number;
  readonly textDirection?: TextDirection;
  readonly hideMark?: boolean;
}

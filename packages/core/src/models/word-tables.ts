// Tables of a document. Lengths are points; the facts beside a table keep what was
// authored where, in the units of the file.

import type { Block } from "./word-document.ts";
import type { TextDirection } from "./word-section.ts";
import type { Border, FramePr } from "./word-text.ts";

export interface Table {
  readonly type: "table";
  readonly rows: readonly TableRow[];
  readonly colWidths: readonly number[];
  readonly layout?: "fixed" | "autofit";
  readonly widthPt?: number;
  readonly widthPct?: number;
  readonly jc?: "left" | "start" | "center" | "right" | "end" | "both";
  readonly tblInd: number;
  readonly tblIndInherited?: boolean;
  readonly bidiVisual?: boolean;
  readonly borders?: TableBorders;
  readonly cellMarginTop: number;
  readonly cellMarginBottom: number;
  readonly cellMarginLeft: number;
  readonly cellMarginRight: number;
  readonly styleId?: string;
  readonly tblpPr?: TablePosition;
  readonly overlap?: "never" | "overlap";
  readonly acquisition?: TableFacts;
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
}

export interface TableBorders {
  readonly top?: Border | null;
  readonly right?: Border | null;
  readonly bottom?: Border | null;
  readonly left?: Border | null;
  readonly insideH?: Border | null;
  readonly insideV?: Border | null;
}

export interface TableRow {
  readonly cells: readonly TableCell[];
  readonly gridBefore?: number;
  readonly gridAfter?: number;
  readonly height?: number;
  readonly heightRule?: "auto" | "atLeast" | "exact";
  readonly cantSplit?: boolean;
  readonly isHeader?: boolean;
  readonly __cutsInPlace?: boolean;
}

export interface TableCell {
  readonly content: readonly Block[];
  readonly colSpan?: number;
  readonly vMerge?: boolean;
  readonly widthPt?: number;
  readonly widthPct?: number;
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

export interface TableFacts {
  readonly ordinaryFlow?: boolean;
  readonly cellFrame?: FramePr;
  readonly effectiveStyleId?: string | null;
  readonly outerEdgeIndent?: boolean;
  readonly cellSpacing?: Width;
  readonly cellMargins?: MarginSet;
  readonly logicalSequenceId?: string | null;
  readonly logicalRowOffset?: number;
  readonly logicalTotalRows?: number;
  readonly rows: {
    readonly row: {
      readonly height?: { readonly value: number; readonly rule: string };
      readonly cellSpacing?: Width;
      readonly styleCellSpacing?: Width;
      readonly justification?: Table["jc"];
      readonly styleCellMargins?: MarginSet;
      readonly gridSkipAuthored?: boolean;
      readonly exception?: {
        readonly cellSpacing?: Width;
        readonly justification?: Table["jc"];
        readonly cellMargins?: MarginSet;
        readonly layout?: string;
        readonly indent?: Width;
        readonly preferredWidth?: Width;
        readonly borders?: TableBorders;
      };
    };
    readonly cells: { readonly margins?: MarginSet; readonly preferredWidth?: Width }[];
  }[];
}

export interface Width {
  readonly type: "dxa" | "pct" | "auto" | "nil";
  readonly value: number;
}

export interface MarginSet {
  readonly top?: Width;
  readonly bottom?: Width;
  readonly left?: Width;
  readonly right?: Width;
  readonly start?: Width;
  readonly end?: Width;
}

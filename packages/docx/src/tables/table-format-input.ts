// What a table's own records say about its rows and cells, with table, style, row and
// cell already weighed against each other. Points.

import type { Table, TablePosition, TableRow } from "@orvane/core/models/word-tables";
import type { BorderSet } from "./table-borders.ts";

export interface TableFormatInput {
  readonly ordinaryFlow: boolean;
  /** Of a floating table. */
  readonly positioning?: TablePosition;
  readonly rows: readonly RowFormat[];
}

export interface RowFormat {
  readonly heightRule: NonNullable<TableRow["heightRule"]>;
  readonly heightPt?: number;
  readonly cantSplit: boolean;
  readonly repeatedHeader: boolean;
  readonly cellSpacingPt: number;
  readonly justification?: Table["jc"];
  readonly exception?: RowException;
  readonly cells: readonly CellMargins[];
}

/** A row may differ from its table. */
export interface RowException {
  readonly layout?: "fixed" | "autofit";
  readonly indentPt?: number;
  readonly preferredWidth?: PreferredWidth;
  readonly borders?: BorderSet;
  readonly cellSpacingAuthored?: true;
}

export interface CellMargins {
  readonly marginsPt: SideLengths;
  /** The left margin, where it was authored as such and not as a start or end. */
  readonly originLeftMarginPt?: number;
  readonly horizontalMarginsOmitted: boolean;
  readonly dxaHorizontalMarginsOnly: boolean;
}
export interface SideLengths {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

/** Points, or a fraction of the table's width. */
export interface PreferredWidth {
  readonly kind: "dxa" | "pct";
  readonly value: number;
}

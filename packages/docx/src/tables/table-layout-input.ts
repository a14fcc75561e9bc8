// A table whose columns have their widths and whose cells hold laid-out content: all
// that is left is to stack it. Pagination makes inputs of slices of its rows.

import type { TableCell, TableRow } from "@orvane/core/models/word-tables";
import type { FramePr } from "@orvane/core/models/word-text";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { StorySource } from "../blocks/story-source.ts";
import type { BorderSet, BorderSpec } from "./table-borders.ts";
import type { SideLengths } from "./table-format-input.ts";

export interface TableLayoutInput {
  readonly id: string;
  readonly source: StorySource;
  readonly flowDomainId: string;
  readonly ordinaryFlow: boolean;
  /** Physical: the reading direction of the columns is already applied. */
  readonly alignment: PhysicalAlignment;
  readonly indentPt: number;
  readonly bidiVisual: boolean;
  readonly columnWidthsPt: readonly number[];
  readonly borders: BorderSet;
  readonly rows: readonly TableRowInput[];
  /** The first row continues vertical merges of rows that are not here. */
  readonly segmentOpeningLogicalRowIndex?: number;
}
export type PhysicalAlignment = "left" | "center" | "right";

export interface TableRowInput {
  /** In the whole table. */
  readonly logicalRowIndex: number;
  readonly heightRule: NonNullable<TableRow["heightRule"]>;
  readonly heightPt?: number;
  readonly cantSplit: boolean;
  readonly repeatedHeader: boolean;
  readonly cellSpacingPt: number;
  /** Cells stand apart, each in its own borders; the width is the table's outer border. */
  readonly spacingGeometry?: { readonly borderPt: number };
  readonly exceptionBorders?: BorderSet;
  readonly alignment: PhysicalAlignment;
  readonly indentPt: number;
  readonly cells: readonly TableCellInput[];
  /** The row belongs to a text frame, not to the flow. */
  readonly ownerCarrier?: FramePr;
}

export interface TableCellInput {
  /** In the whole row of the document; the same in all of its fragments. */
  readonly cellIndex: number;
  readonly columnStart: number;
  readonly columnSpan: number;
  readonly verticalMerge: "restart" | "continue" | "none";
  readonly margins: SideLengths;
  readonly vAlign: NonNullable<TableCell["vAlign"]>;
  readonly background?: string;
  readonly borders: BorderSet;
  readonly diagonalBorders?: { readonly tl2br?: BorderSpec; readonly tr2bl?: BorderSpec };
  readonly verticalText?: CellVerticalText;
  /** For objects anchored in the cell; absent where it cannot be known. */
  readonly anchorCellContentHeightPt?: number;
  readonly blocks: readonly CellBlock[];
  readonly splitRowFragment?: true;
  /** In a row cut against its will: objects taller than this do not stretch it. */
  readonly recoveryContainmentLimitPt?: number;
}
export interface CellVerticalText {
  readonly mode: "vert" | "vert270" | "eaVert";
  readonly lineLengthPt: number;
}

export interface CellBlock {
  readonly layout: BlockNode;
  readonly sourceBlockIndex: number;
  readonly keepLines: boolean;
  readonly widowControl: boolean;
  /** Shows a page number, or the like. */
  readonly pageDependent?: true;
  /** Takes no room, like the empty paragraph that must follow a nested table. */
  readonly ownsNoCellFlow?: true;
}

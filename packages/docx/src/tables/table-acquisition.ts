// A table with its content laid out at one width, kept while it is cut into pages; and
// what it needs of the flow around it. The flow's own state stays behind these calls.

import type { Table, TableCell, TablePosition } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { ParagraphBorderEdges } from "../blocks/paragraph-layout-request.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import type { StorySource } from "../blocks/story-source.ts";
import type { LayoutServices } from "../text/layout-services.ts";
import type { FloatingTableRecord } from "./floating-table.ts";
import type { DecidedTable, RuleInsets } from "./table-decision.ts";
import type { CellVerticalText, TableLayoutInput } from "./table-layout-input.ts";
import type { TableNode } from "./table-node.ts";

export interface RetainedTableAcquisition {
  readonly input: TableLayoutInput;
  /** The whole table, as if the page had no end. */
  readonly layout: TableNode;
  /** By the id of the nested table's node, floating ones left out. */
  readonly nestedById: ReadonlyMap<string, RetainedTableAcquisition>;
  readonly floatingTables: readonly FloatingTableRecord[];
}

/** The flow that a table stands in. */
export interface TableHost {
  readonly services: LayoutServices;
  readonly splitsChangedBorderBox: boolean;
  decideTable(table: Table, widthPt: number, hostCellRuleInsetPt?: RuleInsets): DecidedTable;
  resolveColumns(table: Table, widthPt: number, decided: DecidedTable): TableColumns;
  enterCell(request: CellEntry): CellHost;
}

/** The inside of one cell, filled from top to bottom. */
export interface CellHost extends TableHost {
  acquireParagraph(request: CellParagraph): ParagraphNode;
  /** Makes following text flow around it, where its place is known this early. */
  registerFloatingTable(
    child: TableNode,
    positioning: TablePosition,
    overlap: "never" | "overlap",
  ): void;
  advance(advancePt: number): void;
}

export interface TableColumns {
  readonly widthsPt: readonly number[];
  /** Cell margins make room for the borders. */
  readonly contentInset: boolean;
}
export interface CellEntry {
  readonly cell: TableCell;
  readonly contentWidthPt: number;
  readonly verticalMode?: CellVerticalText["mode"];
  readonly anchorCellContentHeightPt?: number;
}
export interface CellParagraph {
  readonly paragraph: Paragraph;
  readonly source: StorySource;
  readonly flowDomainId: string;
  readonly widthPt: number;
  readonly borderEdges: ParagraphBorderEdges;
}

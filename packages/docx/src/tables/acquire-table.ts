// Lays the cells of a table out at their widths, and finds how high its rows are. The
// result is kept while the table is cut into pages.

import type { Block } from "@orvane/core/models/word-document";
import type { Table, TableCell, TableRow } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { IntrinsicWidths } from "../blocks/intrinsic-widths.ts";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { StorySource } from "../blocks/story-source.ts";
import type { CompatSwitches } from "../text/compat-switches.ts";
import {
  cellMarginsOf,
  type MeasureCell,
  type TableFrame,
  tableFrame,
  tableIntrinsicWidths,
} from "./table-columns.ts";
import type { SideLengths } from "./table-format-input.ts";
import { type GridCell, tableGrid } from "./table-grid.ts";
import { borderOf, borderWidthPt } from "./table-rules.ts";

export interface CellContent {
  /** From the top left corner of the content. */
  readonly blocks: readonly BlockNode[];
  readonly heightPt: number;
}

/** The flow that a table stands in. */
export interface TableHost {
  readonly compat: CompatSwitches;
  readonly pageWidthPt: number;
  readonly isNested: boolean;
  /** Lays the blocks of a cell out, one below the other. */
  layoutCell(blocks: readonly Block[], source: StorySource, widthPt: number): CellContent;
  measureParagraph(paragraph: Paragraph, source: StorySource, widthPt: number): IntrinsicWidths;
}

export interface AcquiredCell extends GridCell {
  readonly margins: SideLengths;
  readonly widthPt: number;
  /** From the left edge of the table. */
  readonly xPt: number;
  readonly content: CellContent;
}
export interface AcquiredRow {
  readonly row: TableRow;
  readonly cells: readonly AcquiredCell[];
  /** The line above the row takes its room from it. */
  readonly topRulePt: number;
  readonly heightPt: number;
}
export interface AcquiredTable {
  readonly table: Table;
  readonly source: StorySource;
  readonly frame: TableFrame;
  readonly rows: readonly AcquiredRow[];
}

export function acquireTable(
  table: Table,
  source: StorySource,
  availablePt: number,
  host: TableHost,
): AcquiredTable {
  const grid = tableGrid(table);
  const frame = tableFrame(
    table,
    grid,
    { ...host, widthPt: availablePt },
    measureCells(source, availablePt, host),
  );
  const { columnWidthsPt } = frame;
  const widthPt = sumOf(columnWidthsPt);
  const rows = grid.map((cells, rowIndex) =>
    cells.map((place): AcquiredCell => {
      const { cell, cellIndex, columnStart, columnSpan, rowSpan } = place;
      const startPt = sumOf(columnWidthsPt.slice(0, columnStart));
      const ownPt = sumOf(columnWidthsPt.slice(columnStart, columnStart + columnSpan));
      const margins = cellMarginsOf(table, cell);
      const contentPt = Math.max(1, ownPt - margins.left - margins.right);
      const path = [...source.path, rowIndex, cellIndex];
      return {
        ...place,
        margins,
        widthPt: ownPt,
        xPt: table.bidiVisual ? widthPt - startPt - ownPt : startPt,
        content:
          rowSpan === 0
            ? { blocks: [], heightPt: 0 }
            : host.layoutCell(flowingBlocks(cell), { ...source, path }, contentPt),
      };
    }),
  );
  return { table, source, frame, rows: withHeights(table, rows) };
}

/** The empty paragraph that has to follow a nested table takes no room. */
function flowingBlocks({ content, hideMark = false }: TableCell): readonly Block[] {
  const last = content.at(-1);
  const isBare = last?.type === "paragraph" && last.runs.length === 0 && !last.numbering;
  return isBare && (hideMark || content.at(-2)?.type === "table") ? content.slice(0, -1) : content;
}

function measureCells(source: StorySource, widthPt: number, host: TableHost): MeasureCell {
  return ({ cell, rowIndex, cellIndex, rowSpan }) => {
    const blocks = rowSpan === 0 ? [] : cell.content;
    const widths = blocks.map((block, index): IntrinsicWidths => {
      const own = { ...source, path: [...source.path, rowIndex, cellIndex, index] };
      if (block.type === "table") {
        const band = { ...host, widthPt, isNested: true };
        return tableIntrinsicWidths(
          block,
          tableGrid(block),
          band,
          measureCells(own, widthPt, host),
        );
      }
      const isEmpty = block.type !== "paragraph" || (block.runs.length === 0 && !block.numbering);
      return isEmpty
        ? { minWidthPt: 0, maxWidthPt: 0 }
        : host.measureParagraph(block, own, widthPt);
    });
    return {
      minWidthPt: Math.max(0, ...widths.map(({ minWidthPt }) => minWidthPt)),
      maxWidthPt: Math.max(0, ...widths.map(({ maxWidthPt }) => maxWidthPt)),
    };
  };
}

function withHeights(table: Table, rows: readonly (readonly AcquiredCell[])[]): AcquiredRow[] {
  const topRules = rows.map((cells, rowIndex) =>
    Math.max(
      0,
      ...cells.map(({ cell }) => borderWidthPt(borderOf(cell, table, "top", rowIndex === 0))),
    ),
  );
  const heights = rows.map((cells, rowIndex) => {
    const { height = 0, heightRule = "auto" } = table.rows[rowIndex] ?? {};
    if (heightRule === "exact" && height > 0) return height;
    const single = cells.filter(({ rowSpan }) => rowSpan === 1).map(neededPt);
    return Math.max(height, ...single) + (topRules[rowIndex] ?? 0);
  });
  // A merged cell that needs more than its rows offer stretches the last of them.
  for (const cell of rows.flat()) {
    if (cell.rowSpan < 2) continue;
    const last = Math.min(rows.length, cell.rowIndex + cell.rowSpan) - 1;
    const offeredPt = sumOf(heights.slice(cell.rowIndex, last + 1));
    const missingPt = neededPt(cell) - offeredPt;
    if (missingPt > 0 && table.rows[last]?.heightRule !== "exact")
      heights[last] = (heights[last] ?? 0) + missingPt;
  }
  return rows.map((cells, index) => ({
    row: table.rows[index]!,
    cells,
    topRulePt: topRules[index] ?? 0,
    heightPt: heights[index] ?? 0,
  }));
}

export function neededPt({ content, margins }: AcquiredCell): number {
  return content.heightPt + margins.top + margins.bottom;
}

function sumOf(lengths: readonly number[]): number {
  return lengths.reduce((sum, length) => sum + length, 0);
}

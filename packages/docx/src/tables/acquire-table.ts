// Lays the cells of a table out at their widths, and finds how high its rows are. Rows are
// only laid out when a page asks for them: a long table shows its first page at once.

import type { Block } from "@orvane/core/models/word-document";
import type { Table, TableCell, TableRow } from "@orvane/core/models/word-tables";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { cellMargins, type SideLengths, standsApart } from "./cell-margins.ts";
import { measureCells, type ParagraphMeasurer } from "./cell-widths.ts";
import { mostOf, sumOf } from "./column-limits.ts";
import { tableFrame } from "./table-columns.ts";
import { type GridCell, tableGrid } from "./table-grid.ts";
import type { TableBandWidth, TableFrame } from "./table-place.ts";
import { ruleAbovePt } from "./table-rules.ts";
import { layoutVerticalText, type VerticalMode, verticalModeOf } from "./vertical-cells.ts";

export interface CellContent {
  /** From the top left corner of the content. */
  readonly blocks: readonly BlockNode[];
  readonly heightPt: number;
}

/** The flow that a table stands in. */
export interface TableHost extends Omit<TableBandWidth, "widthPt">, ParagraphMeasurer {
  /** Lays the blocks of a cell out, one below the other. */
  layoutCell(blocks: readonly Block[], at: CellPlace): CellContent;
}
export interface CellPlace {
  readonly source: StorySource;
  readonly widthPt: number;
  /** What its row is at least; objects in the cell may stand at its foot. */
  readonly leastHeightPt: number;
  /** The lines run downwards, with East Asian characters upright. */
  readonly isUpright: boolean;
}

export interface AcquiredCell extends GridCell {
  readonly margins: SideLengths;
  readonly widthPt: number;
  /** From the left edge of the table. */
  readonly xPt: number;
  readonly content: CellContent;
  /** The content is as high as the cell is wide, and stands on its side. */
  readonly vertical?: VerticalText;
}
export interface VerticalText {
  readonly mode: VerticalMode;
  readonly lineLengthPt: number;
  layoutAt(lineLengthPt: number): CellContent;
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
  row(index: number): AcquiredRow;
}

export function acquireTable(
  table: Table,
  source: StorySource,
  availablePt: number,
  host: TableHost,
): AcquiredTable {
  const grid = tableGrid(table);
  const measureCell = measureCells(source, availablePt, host);
  const frame = tableFrame(table, grid, { ...host, widthPt: availablePt }, measureCell);
  const isSpaced = standsApart(table);
  const rowAlone = remembered((index) => {
    const cells = (grid[index] ?? []).map((place) =>
      acquireCell(table, source, frame, place, host),
    );
    const topRulePt = isSpaced ? 0 : ruleAbovePt(table, grid, index);
    return withHeight(table.rows[index]!, cells, topRulePt);
  });
  const row = remembered((index) => fillWithVerticalText(rowAlone(index), rowAlone));
  return { table, source, frame, row };
}

function remembered(make: (index: number) => AcquiredRow): (index: number) => AcquiredRow {
  const known: AcquiredRow[] = [];
  return (index) => (known[index] ??= make(index));
}

/** Its lines may be longer in a row that other cells have made high. */
function fillWithVerticalText(
  row: AcquiredRow,
  rowAt: (index: number) => AcquiredRow,
): AcquiredRow {
  if (!row.cells.some(({ vertical }) => vertical)) return row;
  const cells = row.cells.map((cell): AcquiredCell => {
    const { vertical, margins, rowIndex, rowSpan } = cell;
    if (!vertical) return cell;
    let lineLengthPt = -row.topRulePt - margins.top - margins.bottom;
    for (let at = rowIndex; at < rowIndex + rowSpan; at += 1) lineLengthPt += rowAt(at).heightPt;
    if (lineLengthPt <= vertical.lineLengthPt + 0.01) return cell;
    const content = vertical.layoutAt(lineLengthPt);
    return { ...cell, content, vertical: { ...vertical, lineLengthPt } };
  });
  return { ...row, cells };
}

function acquireCell(
  table: Table,
  source: StorySource,
  { columnWidthsPt, rowShiftsPt }: TableFrame,
  place: GridCell,
  host: TableHost,
): AcquiredCell {
  const { cell, rowIndex, cellIndex, columnStart, columnSpan, mergedInto } = place;
  const startPt = sumOf(columnWidthsPt.slice(0, columnStart), Number);
  const ownPt = sumOf(columnWidthsPt.slice(columnStart, columnStart + columnSpan), Number);
  const margins = cellMargins(table, place);
  const widthPt = Math.max(1, ownPt - margins.left - margins.right);
  const own = { ...source, path: [...source.path, rowIndex, cellIndex] };
  const blocks = flowingBlocks(cell);
  const acquired = {
    ...place,
    margins,
    widthPt: ownPt,
    xPt:
      (rowShiftsPt?.[rowIndex] ?? 0) +
      (table.bidiVisual ? sumOf(columnWidthsPt, Number) - startPt - ownPt : startPt),
  };
  if (mergedInto) return { ...acquired, content: { blocks: [], heightPt: 0 } };
  const mode = verticalModeOf(cell);
  const isUpright = mode === "eaVert";
  const authoredPt = authoredHeight(table.rows[rowIndex]) - margins.top - margins.bottom;
  const leastHeightPt = mode || place.rowSpan > 1 ? 0 : Math.max(0, authoredPt);
  const layoutAt = (atPt: number) =>
    host.layoutCell(blocks, { source: own, widthPt: atPt, leastHeightPt, isUpright });
  if (!mode) return { ...acquired, content: layoutAt(widthPt) };
  const isExact = table.rows[rowIndex]?.heightRule === "exact";
  const { content, lineLengthPt } = layoutVerticalText(authoredPt, isExact, widthPt, layoutAt);
  return { ...acquired, content, vertical: { mode, lineLengthPt, layoutAt } };
}

/** The empty paragraph that has to follow a nested table takes no room. */
function flowingBlocks({ content, hideMark = false }: TableCell): readonly Block[] {
  const last = content.at(-1);
  const isBare = last?.type === "paragraph" && last.runs.length === 0 && !last.numbering;
  return isBare && (hideMark || content.at(-2)?.type === "table") ? content.slice(0, -1) : content;
}

function authoredHeight(row: TableRow | undefined): number {
  return row?.heightRule === "auto" ? 0 : (row?.height ?? 0);
}

/** Merged cells stretch their last row once it is known what stands on its page. */
function withHeight(row: TableRow, cells: readonly AcquiredCell[], topRulePt: number): AcquiredRow {
  const authoredPt = authoredHeight(row);
  const isExact = row.heightRule === "exact" && authoredPt > 0;
  const neededPt = mostOf(cells, (cell) => (cell.rowSpan === 1 ? cellHeightPt(cell) : 0));
  const heightPt = isExact ? authoredPt : Math.max(authoredPt, neededPt) + topRulePt;
  return { row, cells, topRulePt, heightPt };
}

function cellHeightPt({ content, margins, vertical }: AcquiredCell): number {
  return (vertical?.lineLengthPt ?? content.heightPt) + margins.top + margins.bottom;
}

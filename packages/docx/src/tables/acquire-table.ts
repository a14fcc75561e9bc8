// The rows of a table as pages ask for them: cells at their widths, whose content is laid
// out as far as the page has room for it.

import { getOrMake } from "@orvane/core/get-or-make";
import type { Block } from "@orvane/core/models/word-document";
import type { Table, TableCell, TableRow } from "@orvane/core/models/word-tables";
import { fits } from "../flow/fit-lines.ts";
import {
  endless,
  type FlowCursor,
  type FlowPart,
  type FlowRoom,
  flowStart,
} from "../flow/flow-cursor.ts";
import type { Steps } from "../flow/steps.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { type TurnedLines, turnedLines } from "../prepare/line-direction.ts";
import { cellMargins, type SideLengths, standsApart } from "./cell-margins.ts";
import { measureCells, type ParagraphMeasurer } from "./cell-widths.ts";
import { hangsOnHeight } from "./reaches-page.ts";
import { tableFrame } from "./table-columns.ts";
import { type GridCell, tableGrid } from "./table-grid.ts";
import type { TableBandWidth, TableFrame } from "./table-place.ts";
import { ruleAbovePt, ruleBelowPt } from "./table-rules.ts";
import { layoutVerticalText, type VerticalMode, verticalModeOf } from "./vertical-cells.ts";

/** Fills the room of a cell from a place in it on. Places count from the content's corner. */
type FillCell = (start: FlowCursor, room: CellRoom) => FlowPart;
interface CellRoom extends FlowRoom {
  /** The height of the cell, where that counts and its row is known. */
  readonly cellHeightPt?: number | undefined;
}

/** The flow that a table stands in. */
export interface TableHost extends Omit<TableBandWidth, "widthPt">, ParagraphMeasurer {
  fillCell(blocks: readonly Block[], at: CellBox, start: FlowCursor, room: FlowRoom): FlowPart;
}

const LEAST_TEXT_PT = 1;

export interface CellBox {
  readonly source: StorySource;
  readonly widthPt: number;
  /** Objects in the cell may stand at its foot. */
  readonly heightPt: number;
  /** Absent where they run as those around the table do. */
  readonly lines?: TurnedLines | undefined;
}

export interface AcquiredCell extends GridCell {
  readonly margins: SideLengths;
  readonly widthPt: number;
  /** The distance from the left edge of the table. */
  readonly xPt: number;
  readonly blockCount: number;
  readonly hangsOnHeight: boolean;
  readonly fill: FillCell;
  /** The content is as high as the cell is wide, and stands on its side. */
  readonly vertical?: VerticalText;
}
interface VerticalText {
  readonly mode: VerticalMode;
  /** The least that its lines need. They are longer where the cell turns out to be higher. */
  readonly lineLengthPt: number;
}
export interface AcquiredRow {
  readonly row: TableRow;
  readonly cells: readonly AcquiredCell[];
  /** The line above the row takes its room from it. */
  readonly topRulePt: number;
  /** The room that the line below the row takes when its page ends there. */
  readonly bottomRulePt: number;
  /** What the row asks for, whatever its cells hold. */
  readonly authoredPt: number;
}
export interface AcquiredTable {
  readonly table: Table;
  readonly source: StorySource;
  readonly frame: TableFrame;
  row(index: number): AcquiredRow;
}

/** What a table keeps on all its pages. */
export interface TableGeometry {
  readonly grid: readonly (readonly GridCell[])[];
  readonly frame: TableFrame;
}

export function* tableGeometry(
  table: Table,
  source: StorySource,
  availablePt: number,
  host: TableHost,
): Steps<TableGeometry> {
  const grid = yield* tableGrid(table);
  const measureCell = measureCells(source, availablePt, host);
  const band = { ...host, widthPt: availablePt };
  return { grid, frame: yield* tableFrame(table, grid, band, measureCell) };
}

export function acquireTable(
  table: Table,
  source: StorySource,
  { grid, frame }: TableGeometry,
  host: TableHost,
): AcquiredTable {
  const isSpaced = standsApart(table);
  const known: AcquiredRow[] = [];
  const acquireRow = (index: number): AcquiredRow => {
    const cells = (grid[index] ?? []).map((place) =>
      acquireCell(table, source, frame, place, host),
    );
    const topRulePt = isSpaced ? 0 : ruleAbovePt(table, grid, index);
    const bottomRulePt = isSpaced ? 0 : ruleBelowPt(table, grid[index] ?? []);
    const row = table.rows[index]!;
    return { row, cells, topRulePt, bottomRulePt, authoredPt: authoredHeight(row) };
  };
  return { table, source, frame, row: (index) => (known[index] ??= acquireRow(index)) };
}

/** It stands on one page as a whole: on the first that is high enough for its lines. */
function fillVertically(
  lineLengthPt: number,
  layoutAt: (lineLengthPt: number) => FlowPart,
): FillCell {
  return (start, { heightPt, mustTake, cellHeightPt = 0 }) => {
    if (start.blockIndex > 0) return { blocks: [], heightPt: 0 };
    if (!mustTake && !fits(lineLengthPt, heightPt)) return { blocks: [], heightPt: 0, next: start };
    return layoutAt(Math.max(lineLengthPt, cellHeightPt));
  };
}

function acquireCell(
  table: Table,
  source: StorySource,
  { columnEdgesPt, rowShiftsPt }: TableFrame,
  place: GridCell,
  host: TableHost,
): AcquiredCell {
  const { cell, rowIndex, cellIndex, columnStart, columnSpan, mergedInto } = place;
  const [startPt = 0, endPt = 0] = [
    columnEdgesPt[columnStart],
    columnEdgesPt[columnStart + columnSpan],
  ];
  const ownPt = endPt - startPt;
  const margins = withinWidth(cellMargins(table, place), ownPt);
  const widthPt = Math.max(LEAST_TEXT_PT, ownPt - margins.left - margins.right);
  const own = { ...source, path: [...source.path, rowIndex, cellIndex] };
  const blocks = flowingBlocks(cell);
  const mode = verticalModeOf(cell);
  const acquired = {
    ...place,
    blockCount: blocks.length,
    hangsOnHeight: mode !== undefined || hangsOnHeight(blocks),
    margins,
    widthPt: ownPt,
    xPt:
      (rowShiftsPt?.[rowIndex] ?? 0) + (table.bidiVisual ? columnEdgesPt.at(-1)! - endPt : startPt),
  };
  if (mergedInto) return { ...acquired, fill: () => ({ blocks: [], heightPt: 0 }) };
  const lines = mode && turnedLines("cell", mode);
  const authoredPt = authoredHeight(table.rows[rowIndex]) - margins.top - margins.bottom;
  const leastHeightPt = place.rowSpan > 1 ? 0 : Math.max(0, authoredPt);
  const fillAt =
    (atPt: number): FillCell =>
    (start, { cellHeightPt = 0, ...room }) => {
      // Turned lines follow each other across the cell.
      const heightPt = mode ? widthPt : Math.max(leastHeightPt, cellHeightPt);
      const at = { source: own, widthPt: atPt, heightPt, lines };
      const part = host.fillCell(blocks, at, start, room);
      // Text that makes room for what its cell holds keeps its place beside it.
      return { ...part, heightPt: Math.max(part.heightPt, cellHeightPt) };
    };
  if (!mode) return { ...acquired, fill: rememberedParts(fillAt(widthPt)) };
  const layoutAt = (atPt: number) => fillAt(atPt)(flowStart, endless);
  const isExact = table.rows[rowIndex]?.heightRule === "exact";
  const { content, lineLengthPt } = layoutVerticalText(
    authoredPt,
    isExact,
    widthPt,
    blocks,
    layoutAt,
  );
  const contents = new Map([[lineLengthPt, content]]);
  const fill = fillVertically(lineLengthPt, (atPt) => {
    return getOrMake(contents, atPt, () => layoutAt(atPt));
  });
  return { ...acquired, fill, vertical: { mode, lineLengthPt } };
}

/** Text begins in its cell, however narrow that is. */
function withinWidth(margins: SideLengths, widthPt: number): SideLengths {
  const sidesPt = margins.left + margins.right;
  const roomPt = Math.max(0, widthPt - LEAST_TEXT_PT);
  if (sidesPt <= roomPt) return margins;
  const part = roomPt / sidesPt;
  return { ...margins, left: margins.left * part, right: margins.right * part };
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

/**
 * Most cells are asked for as a whole, by one try of their page after the other. Tables inside
 * each other also ask again for the same part: each level for what the one around it tries.
 */
function rememberedParts(fill: FillCell): FillCell {
  let whole: FlowPart | undefined;
  let parts: readonly FilledPart[] = [];
  return (start, room) => {
    const isFirst = start === flowStart && room.cellHeightPt === undefined;
    if (isFirst && whole && whole.heightPt <= room.heightPt) return whole;
    const known = parts.find((one) => one.start === start && isSameRoom(one.room, room));
    if (known) return known.part;
    const part = fill(start, room);
    if (isFirst && !part.next) whole = part;
    else parts = [{ start, room, part }, ...parts].slice(0, REMEMBERED_PARTS);
    return part;
  };
}

const REMEMBERED_PARTS = 4;

interface FilledPart {
  readonly start: FlowCursor;
  readonly room: CellRoom;
  readonly part: FlowPart;
}

function isSameRoom(one: CellRoom, other: CellRoom): boolean {
  return (
    one.heightPt === other.heightPt &&
    one.cellHeightPt === other.cellHeightPt &&
    one.freshHeightPt === other.freshHeightPt &&
    one.mustTake === other.mustTake
  );
}

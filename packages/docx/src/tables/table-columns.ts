// How wide the columns of a table are: as authored, as their content asks, or both.

import type { PreferredWidth, Table } from "@orvane/core/models/word-tables";
import { finish, type Steps } from "../flow/steps.ts";
import type { IntrinsicWidths } from "../paragraph/intrinsic-widths.ts";
import { cellGap, cellMargins, standsApart } from "./cell-margins.ts";
import {
  columnLimits,
  keptFromWrapping,
  type MeasuredCell,
  mostOf,
  sumOf,
  widenedForSpans,
} from "./column-limits.ts";
import { distributeWidth, naturalTableWidth } from "./distribute-width.ts";
import { mostWidths } from "./letter-widths.ts";
import type { GridCell } from "./table-grid.ts";
import {
  authoredWidth,
  edgeRulesPt,
  type TableBandWidth,
  type TableFrame,
  tableFrameAt,
  wantedWidth,
} from "./table-place.ts";

/**
 * Sums of fractional widths may miss an equal total by a hair; that must not count as lack of
 * room.
 */
const TOLERANCE_PT = 0.01;
/** So many cells are measured in one step. */
const STEP_CELLS = 1000;

/**
 * The widths of the content alone. What is no wider than an earlier cell of the same column
 * and margins may count as nothing.
 */
export type MeasureCell = (cell: GridCell, marginsPt: number) => IntrinsicWidths;

/**
 * Fixed widths are found in one go, while fitted ones may pause between batches of cells. The
 * frame is made last, because it needs the final widths.
 */
export function* tableFrame(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
  measureCell: MeasureCell,
): Steps<TableFrame> {
  const columnWidthsPt =
    table.layout === "fixed"
      ? fixedWidths(table, grid, band)
      : yield* fittedWidths(table, grid, band, measureCell);
  return tableFrameAt(table, columnWidthsPt, band);
}

/** Columns of the grid that no row reaches are what is left of deleted ones. */
function columnCount({ colWidths, rows }: Table, grid: readonly (readonly GridCell[])[]): number {
  // A row reaches to the end of its last cell, which may lie past the grid. Skipped columns after
  // it count as far as the grid knows them: with cells up to column 2, three skipped ones and a
  // grid of 4, the row ends at 4.
  const longest = mostOf(grid, (cells, at) => {
    const last = cells.at(-1);
    const end = last ? last.columnStart + last.columnSpan : 0;
    return Math.max(end, Math.min(colWidths.length, end + (rows[at]?.gridAfter ?? 0)));
  });
  // A table without cells still gets one column, so the lists of widths are never empty.
  return Math.max(1, longest);
}

/**
 * Sources are asked in order: cells of one column, then the grid, then cells over several columns,
 * and last an equal share of what is left. Text is not measured here, so long words do not widen a
 * fixed table.
 */
function fixedWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
): readonly number[] {
  const { colWidths } = table;
  const wantedPt = authoredWidth(table, band);
  const tablePt = wantedPt ?? band.widthPt;
  const widths = Array.from({ length: columnCount(table, grid) }, () => 0);
  let isAuthored = false;
  for (const { columnStart, columnSpan, ...own } of authoredCells(table, grid)) {
    // Points win over a percentage, which is taken of the table's own width or, without one, of
    // the band.
    const ownPt = own.widthPt ?? (own.widthPct ?? 0) * tablePt;
    if (columnSpan > 1 || ownPt <= 0) continue;
    isAuthored = true;
    widths[columnStart] = Math.max(widths[columnStart] ?? 0, ownPt);
  }
  // Fills just the columns that are still 0. A grid width never replaces one that a cell stated.
  for (const at of widths.keys()) widths[at] ||= colWidths[at] ?? 0;
  for (const { columnStart, columnSpan, widthPt: ownPt = 0 } of authoredCells(table, grid)) {
    const end = columnStart + columnSpan;
    // What a spanning cell lacks goes to its last column: 60 points over columns of 20 and 30 make
    // the second 40. The grid must have been filled in before, or the span would seem to lack more
    // than it does.
    const missingPt = ownPt - sumOf(widths.slice(columnStart, end), Number);
    if (columnSpan > 1 && missingPt > 0) widths[end - 1] = (widths[end - 1] ?? 0) + missingPt;
  }
  const missing = widths.filter((width) => width === 0).length;
  const knownPt = sumOf(widths, Number);
  if (rowsDisagree(table, grid, widths)) return colWidths.slice(0, widths.length);
  // With 100 points known of 160 and two columns missing, each gets 30, and never less than 12
  // even if the table grows past its width. With none missing the result of the division is not
  // used, as every column has its own width.
  const sharePt = Math.max(12, (tablePt - knownPt) / missing);
  const isUnused = skipsFirstColumn(table, grid, band);
  const known = widths.map((width, at) => (isUnused && at === 0 ? 0 : width || sharePt));
  if (wantedPt === undefined || missing > 0) return known;
  // Wider than its cells say, a table would cover what stands beside the cell around it.
  const targetPt = isAuthored && band.isNested ? Math.min(wantedPt, band.widthPt) : wantedPt;
  // Widths that cells stated are never shrunk to the table's width. Widths from the grid alone
  // are: 100 and 100 in a table of 120 become 60 and 60.
  if (isAuthored && targetPt <= knownPt) return known;
  return known.map((width) => (width * targetPt) / knownPt);
}

/** What rows may differ by that mean the same. */
const ROUNDING = 1.02;

/**
 * The rows state other widths for the same columns, so that no row is as wide as the widest
 * cells together. The grid tells what was meant, where it knows all columns.
 */
function rowsDisagree(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  widths: readonly number[],
): boolean {
  const { colWidths } = table;
  const gridPt = sumOf(colWidths.slice(0, widths.length), Number);
  // Without a width from both sources for every column there is nothing to compare. Tables with
  // gaps between their cells are left out.
  if (standsApart(table) || !widths.every((width, at) => width > 0 && (colWidths[at] ?? 0) > 0))
    return false;
  const wholePt = sumOf(widths, Number);
  // Starts from the sum of the widest cells and swaps in what the row states, so that skipped
  // columns and cells without a width count as usual. Rows of 30 + 70 and 70 + 30 have widest
  // cells of 70 + 70 = 140, but each comes to 100.
  const widestPt = mostOf(grid, (cells) =>
    cells.reduce((rowPt, { columnStart, columnSpan, cell: { widthPt } }) => {
      const usualPt = sumOf(widths.slice(columnStart, columnStart + columnSpan), Number);
      return rowPt + (widthPt ?? usualPt) - usualPt;
    }, wholePt),
  );
  // The grid is preferred only if it is narrower than the widest cells together. One that is as
  // wide would not mend the disagreement.
  return wholePt > ROUNDING * widestPt && gridPt < wholePt;
}

/** No row of a fixed table stands in its first column, which then takes no room. */
function skipsFirstColumn(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  { compat, isNested }: TableBandWidth,
): boolean {
  const { widthPct, tblpPr, rows } = table;
  // Nested, floating and spaced tables, and those sized by a percentage, keep the room of the
  // empty column.
  const isOrdinary = !isNested && !tblpPr && widthPct === undefined && !standsApart(table);
  return (
    compat.tableOriginMeasuredMode &&
    isOrdinary &&
    grid.every(
      (cells, at) =>
        cells[0]?.columnStart === 1 &&
        !rows[at]?.gridAfter &&
        cells.every(({ columnSpan, cell }) => columnSpan === 1 && (cell.widthPt ?? 0) > 0),
    )
  );
}

/**
 * Tries the stated widths first, since they spare the work of limits and sharing. If they don't
 * hold, all cells are measured and the width is shared out between the least and the most that the
 * columns ask for.
 */
function* fittedWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
  measureCell: MeasureCell,
): Steps<readonly number[]> {
  const { wantedPt, mostPt } = wantedWidth(table, band);
  const stated = yield* statedWidths(table, grid, wantedPt ?? mostPt, measureCell);
  if (stated) return widenedTo(stated, wantedPt);
  const cells = yield* measuredCells(table, grid, measureCell);
  const limits = columnLimits(table, cells, columnCount(table, grid));
  const known = keptFromWrapping(limits, cells, wantedPt ?? mostPt);
  // Only a table that states no width and stands in no cell may grow for its spanning cells. In
  // the others the columns stay as they are.
  const isFree = wantedPt === undefined && !band.isNested;
  const columns = (isFree && widenedForSpans(known, cells, mostPt)) || known;
  // Without a width of its own the table is as wide as its content likes, up to the limit: columns
  // of 10 and 30 on a line of 160 make 40.
  const targetPt = wantedPt ?? Math.min(mostPt, naturalTableWidth(columns));
  return distributeWidth(columns, targetPt, mostPt);
}

/** Columns are as wide as every cell says, if there is room for all and for their text. */
function* statedWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  mostPt: number,
  measureCell: MeasureCell,
): Steps<readonly number[] | undefined> {
  // A cheap way out for the common table without widths: one look at the first row saves the walk
  // through all of them.
  if (grid[0]?.some(({ cell }) => cell.widthPt === undefined)) return undefined;
  const widths = Array.from({ length: columnCount(table, grid) }, () => 0);
  const spans: AuthoredCell[] = [];
  let count = 0;
  for (const cell of authoredCells(table, grid)) {
    const { columnStart, columnSpan, widthPt } = cell;
    if (widthPt === undefined) return undefined;
    // Spanning cells wait, because the room under them is known only when all single cells have
    // been seen.
    if (columnSpan === 1) widths[columnStart] = Math.max(widths[columnStart] ?? 0, widthPt);
    else spans.push(cell);
    count += 1;
    if (count % STEP_CELLS === 0) yield;
  }
  // A column still at 0 has no cell of its own, or only empty widths, and its share of a span
  // can't be told. An empty grid ends here too.
  if (widths.includes(0) || sumOf(widths, Number) > mostPt + TOLERANCE_PT) return undefined;
  const roomFor = ({ columnStart, columnSpan }: Pick<GridCell, "columnStart" | "columnSpan">) =>
    sumOf(widths.slice(columnStart, columnStart + columnSpan), Number);
  const hasRoom = spans.every((cell) => (cell.widthPt ?? 0) <= roomFor(cell) + TOLERANCE_PT);
  const isLegible = (place: GridCell) => {
    const { left, right } = cellMargins(table, place);
    const marginsPt = Math.max(0, left) + Math.max(0, right);
    const roomPt = roomFor(place) - marginsPt + TOLERANCE_PT;
    // The estimate is tried first, and the real measurement runs only where the estimate doesn't
    // fit. This holds as long as the estimate is never below the true width.
    return (
      mostWidths(place.cell.content).minWidthPt <= roomPt ||
      measureCell(place, marginsPt).minWidthPt <= roomPt
    );
  };
  // Comes before the loop so that no text is looked at when a span has already ruled the widths
  // out.
  if (!hasRoom) return undefined;
  for (const places of grid)
    for (const place of places) {
      if (!isLegible(place)) return undefined;
      // The count runs on from the first loop, so pauses stay evenly spread over both.
      count += 1;
      if (count % STEP_CELLS === 0) yield;
    }
  return widths;
}

function widenedTo(widths: readonly number[], wantedPt: number | undefined): readonly number[] {
  if (wantedPt === undefined) return widths;
  // The sum can't be 0, because stated widths with an empty column were refused. Columns of 40 and
  // 60 in a table of 150 become 60 and 90.
  const part = wantedPt / sumOf(widths, Number);
  return widths.map((width) => width * part);
}

/** What a nested table asks of the cell around it. */
export function tableIntrinsicWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
  measureCell: MeasureCell,
): IntrinsicWidths {
  // One that is a share of the cell asks for what its text does: the cell's width isn't known yet.
  if (table.layout === "fixed" && table.widthPct === undefined) {
    // A fixed table doesn't bend to its cell, so the least and the most it asks for are the same.
    const widthPt = sumOf(fixedWidths(table, grid, band), Number);
    return { minWidthPt: widthPt, maxWidthPt: widthPt };
  }
  // Runs all steps at once: the caller needs the widths as a plain value and can't pause.
  const cells = finish(measuredCells(table, grid, measureCell));
  const columns = columnLimits(table, cells, columnCount(table, grid));
  const minWidthPt = Math.max(
    sumOf(columns, ({ minPt }) => minPt),
    table.widthPt ?? 0,
  );
  const naturalPt = Math.min(band.widthPt, naturalTableWidth(columns));
  // The most is never below the least. A table stated at 20 points whose words need 30 asks for 30
  // both ways; one without a width asks for its natural width, cut to the band.
  const maxWidthPt = Math.max(minWidthPt, table.widthPt ?? naturalPt);
  const edgePt = edgeRulesPt(table, band);
  return { minWidthPt: minWidthPt + edgePt, maxWidthPt: maxWidthPt + edgePt };
}

const nothing: IntrinsicWidths = { minWidthPt: 0, maxWidthPt: 0 };

/**
 * In a table with gaps between its cells, a width in points already includes the gaps beside the
 * cell.
 */
interface AuthoredCell extends Pick<GridCell, "columnStart" | "columnSpan">, PreferredWidth {
  /** Absent for columns that a row skips. */
  readonly place?: GridCell;
}

/** Columns that rows skip count, too, where they have a width of their own. */
function* authoredCells(
  table: Table,
  grid: readonly (readonly GridCell[])[],
): Generator<AuthoredCell, void> {
  const isSpaced = standsApart(table);
  for (const [rowIndex, places] of grid.entries()) {
    for (const place of places) {
      const { columnStart, columnSpan, cell } = place;
      const { widthPt, widthPct } = cell;
      const own: AuthoredCell = { columnStart, columnSpan, widthPt, widthPct, place };
      yield isSpaced && widthPt !== undefined ? withGaps(table, own, place) : own;
    }
    const { gridAfter = 0, widthBefore, widthAfter } = table.rows[rowIndex] ?? {};
    const [first, last] = [places[0], places.at(-1)];
    // A row without cells gives nothing, not even for the columns it skips, as there is no cell to
    // count them from.
    if (!first || !last) continue;
    const end = last.columnStart + last.columnSpan;
    if (widthBefore && first.columnStart > 0)
      yield { columnStart: 0, columnSpan: first.columnStart, ...widthBefore };
    // Skipped columns past the end of the grid are left out, so that no width is stored for a
    // column that may not be counted.
    if (widthAfter && gridAfter > 0 && end + gridAfter <= table.colWidths.length)
      yield { columnStart: end, columnSpan: gridAfter, ...widthAfter };
  }
}

/** Authored is the cell itself, without the gaps beside it. */
function withGaps(table: Table, own: AuthoredCell, place: GridCell): AuthoredCell {
  const { left, right } = cellGap(table, place);
  return { ...own, widthPt: (own.widthPt ?? 0) + left + right };
}

/** Cells that stand in the same columns count as one, which asks for the most of them. */
function* measuredCells(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  measureCell: MeasureCell,
): Steps<readonly MeasuredCell[]> {
  // Merging by place keeps the later steps small: a thousand rows of two plain columns leave two
  // entries, or up to four if some cells have a width and others don't.
  const measured = new Map<string, MeasuredCell>();
  let count = 0;
  for (const authored of authoredCells(table, grid)) {
    const { columnStart, columnSpan, widthPt } = authored;
    // Cells with and without a width in points stay apart, since noWrap means something else for
    // each. Merged, an unsized cell would pass as sized.
    const key = `${columnStart}:${columnSpan}:${widthPt === undefined}`;
    const cell = measuredCell(table, authored, measureCell);
    const known = measured.get(key);
    // Taking the larger of both is what allows a measurement to answer nothing for a cell that an
    // earlier one outdoes.
    measured.set(key, known ? mostOfBoth(known, cell) : cell);
    count += 1;
    if (count % STEP_CELLS === 0) yield;
  }
  return [...measured.values()];
}

function mostOfBoth(one: MeasuredCell, other: MeasuredCell): MeasuredCell {
  // An absent value gives way to a present one, and the result is absent only if both are. Taking
  // it as 0 would turn an unsized cell into one of no width.
  const most = (a: number | undefined, b: number | undefined) =>
    a === undefined ? b : Math.max(a, b ?? a);
  return {
    columnStart: one.columnStart,
    columnSpan: one.columnSpan,
    widthPt: most(one.widthPt, other.widthPt),
    widthPct: most(one.widthPct, other.widthPct),
    insetPt: Math.max(one.insetPt, other.insetPt),
    minWidthPt: Math.max(one.minWidthPt, other.minWidthPt),
    maxWidthPt: Math.max(one.maxWidthPt, other.maxWidthPt),
    unwrappedPt: most(one.unwrappedPt, other.unwrappedPt),
  };
}

function measuredCell(
  table: Table,
  authored: AuthoredCell,
  measureCell: MeasureCell,
): MeasuredCell {
  const { place, columnStart, columnSpan, widthPt, widthPct } = authored;
  // Columns that a row skips have no text and no margins, but their stated width still counts.
  if (!place) return { ...authored, ...nothing, insetPt: 0 };
  const { noWrap = false } = place.cell;
  const { left, right } = cellMargins(table, place);
  // A negative margin lets text stand out of the cell; it must not make the column narrower than
  // the text.
  const insetPt = Math.max(0, left) + Math.max(0, right);
  const content = measureCell(place, insetPt);
  // An unsized cell that shall not wrap can't go below its whole line: "abcd efgh" needs 45
  // points, not the 20 of its longer word.
  const minWidthPt = noWrap && widthPt === undefined ? content.maxWidthPt : content.minWidthPt;
  const unwrappedPt = content.maxWidthPt + insetPt;
  // In a sized cell the wish not to wrap counts only if the text fits the stated width: 95 points
  // in a cell of 100 are kept, in one of 90 the text wraps like any other.
  const hasRoom = noWrap && widthPt !== undefined && unwrappedPt <= widthPt;
  return {
    columnStart,
    columnSpan,
    widthPt,
    widthPct,
    insetPt,
    minWidthPt: minWidthPt + insetPt,
    maxWidthPt: content.maxWidthPt + insetPt,
    unwrappedPt: hasRoom ? unwrappedPt : undefined,
  };
}

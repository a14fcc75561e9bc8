// Where a table begins in its column, and how wide its columns are.

import type { Table } from "@orvane/core/models/word-tables";
import type { IntrinsicWidths } from "../blocks/intrinsic-widths.ts";
import type { CompatSwitches } from "../text/compat-switches.ts";
import { cellMargins } from "./cell-margins.ts";
import {
  columnLimits,
  type MeasuredCell,
  mostOf,
  sumOf,
  widenedForSpans,
} from "./column-limits.ts";
import { distributeWidth, naturalTableWidth } from "./distribute-width.ts";
import type { GridCell } from "./table-grid.ts";
import { borderOf, borderWidthPt } from "./table-rules.ts";

export interface TableFrame {
  /** From the left edge of the column. */
  readonly offsetPt: number;
  readonly columnWidthsPt: readonly number[];
}

/** The room that a table may use. */
export interface TableBandWidth {
  readonly widthPt: number;
  /** A floating table may leave the column. */
  readonly pageWidthPt: number;
  readonly isNested: boolean;
  readonly compat: CompatSwitches;
}

/** Of the content alone. */
export type MeasureCell = (cell: GridCell) => IntrinsicWidths;

export function tableFrame(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
  measureCell: MeasureCell,
): TableFrame {
  const columnWidthsPt =
    table.layout === "fixed"
      ? fixedWidths(table, grid, band)
      : fittedWidths(table, grid, band, measureCell);
  const offsetPt = tableOffset(table, sumOf(columnWidthsPt, Number), band);
  return { offsetPt, columnWidthsPt };
}

function tableOffset(table: Table, widthPt: number, { widthPt: bandPt, compat }: TableBandWidth) {
  const { tblInd, bidiVisual = false } = table;
  const freePt = bandPt - widthPt;
  if (table.jc === "center") return freePt / 2;
  // Older documents align the text of the first column with that above the table.
  const hangPt = compat.tableMode15Geometry ? 0 : table.cellMarginLeft;
  if (isTrailing(table)) return bidiVisual ? -hangPt : freePt + hangPt;
  return bidiVisual ? freePt - tblInd + hangPt : tblInd - hangPt;
}

function isTrailing({ jc }: Table): boolean {
  return jc === "right" || jc === "end";
}

function columnCount({ colWidths }: Table, grid: readonly (readonly GridCell[])[]): number {
  const longest = mostOf(grid, (cells) => {
    const last = cells.at(-1);
    return last ? last.columnStart + last.columnSpan : 0;
  });
  return Math.max(1, colWidths.length, longest);
}

function fixedWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  { widthPt: bandPt }: TableBandWidth,
): readonly number[] {
  const { colWidths, widthPt, widthPct } = table;
  const wantedPt = widthPt ?? (widthPct === undefined ? undefined : widthPct * bandPt);
  const widths = Array.from({ length: columnCount(table, grid) }, () => 0);
  const cells = grid.flat();
  let isAuthored = false;
  for (const { cell, columnStart, columnSpan } of cells) {
    const ownPt = cell.widthPt ?? (cell.widthPct ?? 0) * (wantedPt ?? bandPt);
    if (columnSpan > 1 || ownPt <= 0) continue;
    isAuthored = true;
    widths[columnStart] = Math.max(widths[columnStart] ?? 0, ownPt);
  }
  for (const at of widths.keys()) widths[at] ||= colWidths[at] ?? 0;
  for (const { cell, columnStart, columnSpan } of cells) {
    const end = columnStart + columnSpan;
    const missingPt = (cell.widthPt ?? 0) - sumOf(widths.slice(columnStart, end), Number);
    if (columnSpan > 1 && missingPt > 0) widths[end - 1] = (widths[end - 1] ?? 0) + missingPt;
  }
  const missing = widths.filter((width) => width === 0).length;
  const knownPt = sumOf(widths, Number);
  const sharePt = Math.max(12, ((wantedPt ?? bandPt) - knownPt) / missing);
  const known = widths.map((width) => width || sharePt);
  if (isAuthored || wantedPt === undefined || missing > 0) return known;
  return known.map((width) => (width * wantedPt) / knownPt);
}

function fittedWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
  measureCell: MeasureCell,
): readonly number[] {
  const cells = measuredCells(table, grid, measureCell);
  const known = columnLimits(table, cells, columnCount(table, grid));
  const { wantedPt, mostPt } = wantedWidth(table, band);
  const isFree = wantedPt === undefined && !band.isNested;
  const columns = (isFree && widenedForSpans(known, cells, mostPt)) || known;
  const targetPt = wantedPt ?? Math.min(mostPt, naturalTableWidth(columns));
  return distributeWidth(columns, targetPt, mostPt);
}

/** What a nested table asks of the cell around it. */
export function tableIntrinsicWidths(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  band: TableBandWidth,
  measureCell: MeasureCell,
): IntrinsicWidths {
  if (table.layout === "fixed") {
    const widthPt = sumOf(fixedWidths(table, grid, band), Number);
    return { minWidthPt: widthPt, maxWidthPt: widthPt };
  }
  const cells = measuredCells(table, grid, measureCell);
  const columns = columnLimits(table, cells, columnCount(table, grid));
  const minWidthPt = Math.max(
    sumOf(columns, ({ minPt }) => minPt),
    table.widthPt ?? 0,
  );
  const naturalPt = Math.min(band.widthPt, naturalTableWidth(columns));
  return { minWidthPt, maxWidthPt: Math.max(minWidthPt, table.widthPt ?? naturalPt) };
}

function measuredCells(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  measureCell: MeasureCell,
): readonly MeasuredCell[] {
  return grid.flat().map((place): MeasuredCell => {
    const { left, right } = cellMargins(table, place);
    const insetPt = Math.max(0, left) + Math.max(0, right);
    const { minWidthPt, maxWidthPt } = measureCell(place);
    const keepsLines = place.cell.noWrap && place.cell.widthPt === undefined;
    return {
      ...place,
      insetPt,
      minWidthPt: (keepsLines ? maxWidthPt : minWidthPt) + insetPt,
      maxWidthPt: maxWidthPt + insetPt,
    };
  });
}

function wantedWidth(
  table: Table,
  { widthPt, pageWidthPt, isNested, compat }: TableBandWidth,
): { readonly wantedPt?: number; readonly mostPt: number } {
  const { tblInd, bidiVisual, cellMarginLeft, cellMarginRight } = table;
  const isNew = compat.tableMode15Geometry;
  const isLeading = !isTrailing(table) && table.jc !== "center";
  const hangPt = isNew || isNested ? 0 : cellMarginLeft + cellMarginRight;
  const rulesPt = sumOf(["left", "right"] as const, (side) =>
    borderWidthPt(borderOf({}, table, side, true)),
  );
  const bandPt = (table.tblpPr ? Math.max(widthPt, pageWidthPt) : widthPt) + hangPt;
  const mostPt = Math.max(0, bandPt - (isNew ? rulesPt / 2 : 0));
  if (table.widthPct !== undefined)
    return { wantedPt: Math.min(mostPt, table.widthPct * (widthPt + hangPt)), mostPt };
  if (table.widthPt === undefined)
    return { mostPt: Math.max(0, mostPt - (isLeading ? tblInd : 0)) };
  const mayLeaveBand = isNew && isLeading && !isNested && !bidiVisual;
  if (mayLeaveBand) return { wantedPt: table.widthPt, mostPt: Math.max(mostPt, table.widthPt) };
  return { wantedPt: Math.min(mostPt, table.widthPt), mostPt };
}

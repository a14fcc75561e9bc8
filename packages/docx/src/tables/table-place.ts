// Where a table stands beside the text around it, and how wide it may become there.

import type { Table, TableRow } from "@orvane/core/models/word-tables";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import { rowSpacingPt, standsApart } from "./cell-margins.ts";
import { sumOf } from "./column-limits.ts";
import { borderOf, borderWidthPt } from "./table-rules.ts";

export interface TableFrame {
  /** The distance from the left edge of the column. */
  readonly offsetPt: number;
  readonly columnWidthsPt: readonly number[];
  /** Where each column begins in the table, and where the last one ends. */
  readonly columnEdgesPt: readonly number[];
  /** Each row stands aside by so much. When all are aligned alike, there is no list. */
  readonly rowShiftsPt?: readonly number[];
}

/** The room that a table may use. */
export interface TableBandWidth {
  readonly widthPt: number;
  /** A floating table may leave the column. */
  readonly pageWidthPt: number;
  /** The free room between the column and the edges of the page. */
  readonly besidePt?: { readonly left: number; readonly right: number };
  readonly isNested: boolean;
  readonly compat: CompatSwitches;
}

export function tableFrameAt(
  table: Table,
  columnWidthsPt: readonly number[],
  band: TableBandWidth,
): TableFrame {
  const columnEdgesPt = [0];
  for (const columnPt of columnWidthsPt) columnEdgesPt.push(columnEdgesPt.at(-1)! + columnPt);
  const widthPt = columnEdgesPt.at(-1)!;
  const columns = { columnWidthsPt, columnEdgesPt };
  const offsetOf = ({ jc = table.jc, tblInd = table.tblInd }: Pick<TableRow, "jc" | "tblInd">) =>
    tableOffset({ ...table, tblInd }, jc, widthPt, band);
  const offsetPt = offsetOf(table.rows[0] ?? {});
  const isEven = table.rows.every(({ jc, tblInd }) => jc === undefined && tblInd === undefined);
  const rowShiftsPt = isEven ? [] : table.rows.map((row) => offsetOf(row) - offsetPt);
  const isShifted = rowShiftsPt.some((shiftPt) => shiftPt !== 0);
  return { offsetPt, ...columns, ...(isShifted && { rowShiftsPt }) };
}

function tableOffset(table: Table, jc: Table["jc"], widthPt: number, band: TableBandWidth): number {
  const { bidiVisual = false } = table;
  // In a cell, a table would stand upon the words of the one beside it.
  const least = band.isNested && !standsApart(table) ? 0 : Number.NEGATIVE_INFINITY;
  const tblInd = table.tblInd === undefined ? undefined : Math.max(least, table.tblInd);
  const freePt = band.widthPt - widthPt;
  if (jc === "center") return freePt / 2;
  const hangPt = hangingPt(table, band);
  if (isTrailing(jc)) return bidiVisual ? -hangPt : freePt + hangPt;
  // Only an indent, be it 0, counts from the text in the first column.
  const isPlain = tblInd === undefined && hangPt > 0;
  const shiftPt = isPlain ? 0 : (tblInd ?? 0) - hangPt;
  return bidiVisual ? freePt - shiftPt : shiftPt;
}

/** Older documents align the text of the first column with that above the table. */
function hangingPt(table: Table, { compat, isNested }: TableBandWidth): number {
  const isSpaced = standsApart(table);
  const rulePt = isSpaced ? borderWidthPt(borderOf(undefined, table, "left", true)) : 0;
  if (compat.tableMode15Geometry) return -rulePt / 2;
  if (isNested || !compat.tableOriginPlacementMode) return 0;
  return outerMarginsPt(table).left + rulePt + 2 * rowSpacingPt(table, 0);
}

function isTrailing(jc: Table["jc"]): boolean {
  return jc === "right" || jc === "end";
}

/** In older documents, the outer margins and gaps of its cells hang beside the column. */
function hangingMarginsPt(table: Table, { compat, isNested }: TableBandWidth): number {
  const { tableMode15Geometry, tableOriginPlacementMode } = compat;
  const hangs =
    table.tblInd !== undefined && tableOriginPlacementMode && !tableMode15Geometry && !isNested;
  const { left, right } = outerMarginsPt(table);
  return hangs ? left + right + 4 * rowSpacingPt(table, 0) : 0;
}

/** Those of the first row count for all. */
function outerMarginsPt({ rows, cellMarginLeft, cellMarginRight }: Table) {
  const cells = rows[0]?.cells;
  return {
    left: cells?.[0]?.marginLeft ?? cellMarginLeft,
    right: cells?.at(-1)?.marginRight ?? cellMarginRight,
  };
}

export function authoredWidth(table: Table, band: TableBandWidth): number | undefined {
  const { widthPt, widthPct } = table;
  return widthPct === undefined
    ? widthPt
    : widthPct * (band.widthPt + hangingMarginsPt(table, band));
}

export function wantedWidth(
  table: Table,
  band: TableBandWidth,
): { readonly wantedPt?: number; readonly mostPt: number } {
  const { widthPt: columnPt, isNested, compat } = band;
  const { tblInd = 0, bidiVisual, colWidths } = table;
  const isNew = compat.tableMode15Geometry;
  const edgePt = edgeRulesPt(table, band);
  const authoredPt = authoredWidth(table, band);
  if (authoredPt === undefined) return { mostPt: Math.max(0, unstatedWidth(table, band) - edgePt) };
  const mostPt = Math.max(0, offeredWidth(table, band) + hangingMarginsPt(table, band) - edgePt);
  if (isNested) return { wantedPt: Math.min(mostPt, authoredPt), mostPt };
  // A table may leave the column if its file shows that it did, or if it begins in the margin.
  const gridPt = sumOf(colWidths, Number) || authoredPt;
  const reachPt = tblInd < 0 ? columnPt - tblInd + roomBesidePt(table, band) : 0;
  const isFree = isNew && isLeading(table.jc) && !bidiVisual && table.widthPct === undefined;
  const widestPt = Math.max(mostPt, reachPt, isFree ? authoredPt : Math.min(authoredPt, gridPt));
  return { wantedPt: Math.min(widestPt, authoredPt), mostPt: widestPt };
}

/** The part of the lines at both sides of a table that lies outside its columns. */
export function edgeRulesPt(table: Table, { compat }: Pick<TableBandWidth, "compat">): number {
  if (!compat.tableMode15Geometry && !standsApart(table)) return 0;
  const sides = ["left", "right"] as const;
  return sumOf(sides, (side) => borderWidthPt(borderOf(undefined, table, side, true))) / 2;
}

/** How far text may widen a table whose file leaves its width open. */
function unstatedWidth(table: Table, band: TableBandWidth): number {
  const { besidePt, compat } = band;
  const { tblInd = 0, jc, colWidths, tblpPr } = table;
  const offeredPt = offeredWidth(table, band);
  const marginsPt = hangingMarginsPt(table, band);
  const { autofitOuterMarginsHangOutsideBand: marginsHang } = compat;
  const indentPt = isLeading(jc) || marginsHang ? tblInd : 0;
  if (besidePt && !tblpPr && compat.autofitLeadingIndentBandMode)
    return offeredPt - indentPt + (marginsHang ? marginsPt : 0);
  // The oldest documents let them hang only where the stored columns did.
  const hangPt = Math.min(marginsPt, Math.max(0, sumOf(colWidths, Number) - offeredPt));
  const reachPt = offeredPt + roomBesidePt(table, band) - indentPt;
  return (indentPt < 0 ? reachPt : Math.min(offeredPt, reachPt)) + hangPt;
}

function offeredWidth({ tblpPr }: Table, { widthPt, pageWidthPt }: TableBandWidth): number {
  return tblpPr ? Math.max(widthPt, pageWidthPt) : widthPt;
}

/** A table that begins in a column may reach so far beyond it. */
function roomBesidePt({ bidiVisual }: Table, { besidePt }: TableBandWidth): number {
  return besidePt?.[bidiVisual ? "left" : "right"] ?? 0;
}

function isLeading(jc: Table["jc"]): boolean {
  return !isTrailing(jc) && jc !== "center";
}

// What the cells of a table ask of its columns: how narrow and how wide each can be, and
// whether its width was authored as a length or as a share of the table.

import type { PreferredWidth, Table } from "@orvane/core/models/word-tables";
import type { IntrinsicWidths } from "../paragraph/intrinsic-widths.ts";
import type { GridCell } from "./table-grid.ts";

export interface ColumnLimits {
  readonly kind: "length" | "share" | "content";
  readonly minPt: number;
  readonly maxPt: number;
  /** The share of the table's width. It is 0 unless the kind is "share". */
  readonly fraction: number;
  /** The part of the minimum that is cell margins. */
  readonly insetPt: number;
}

/** A cell, or the columns that a row skips. */
export interface MeasuredCell
  extends Pick<GridCell, "columnStart" | "columnSpan">,
    PreferredWidth,
    IntrinsicWidths {
  readonly insetPt: number;
  /** So wide is text that shall not wrap, and that has room for it where its width was stated. */
  readonly unwrappedPt?: number | undefined;
}

type Mutable<T> = { -readonly [Key in keyof T]: T[Key] };

export function columnLimits(
  { colWidths }: Table,
  cells: readonly MeasuredCell[],
  columnCount: number,
): readonly ColumnLimits[] {
  const singles = Array.from({ length: columnCount }, (): MeasuredCell[] => []);
  for (const cell of cells) if (cell.columnSpan === 1) singles[cell.columnStart]?.push(cell);
  const columns = singles.map((own, at) => limitsOf(own, colWidths[at] ?? 0));
  const spans = cells.filter(({ columnSpan }) => columnSpan > 1);
  spans.sort((one, other) => one.columnSpan - other.columnSpan);
  for (const span of spans) {
    const { columnStart, columnSpan } = span;
    widenFor(span, columns.slice(columnStart, columnStart + columnSpan));
  }
  return columns;
}

function limitsOf(cells: readonly MeasuredCell[], gridPt: number): Mutable<ColumnLimits> {
  // Only cells that span several columns stand here: nothing but the grid tells them apart.
  if (cells.length === 0)
    return { kind: "length", minPt: 0, maxPt: gridPt, fraction: 0, insetPt: 0 };
  const most = (of: (cell: MeasuredCell) => number | undefined) =>
    mostOf(cells, (cell) => of(cell) ?? 0);
  const minPt = most(({ minWidthPt }) => minWidthPt);
  const insetPt = most((cell) => cell.insetPt);
  const lengthPt = most(({ widthPt }) => widthPt);
  if (lengthPt > 0)
    return { kind: "length", minPt, maxPt: Math.max(lengthPt, minPt), fraction: 0, insetPt };
  const fraction = most(({ widthPct }) => widthPct);
  const maxPt = Math.max(
    minPt,
    most(({ maxWidthPt }) => maxWidthPt),
  );
  return { kind: fraction > 0 ? "share" : "content", minPt, maxPt, fraction, insetPt };
}

function widenFor(
  { widthPt = 0, minWidthPt }: MeasuredCell,
  columns: readonly Mutable<ColumnLimits>[],
): void {
  const last = columns.at(-1);
  if (!last) return;
  const missingPt = widthPt - sumOf(columns, ({ maxPt }) => maxPt);
  if (missingPt > 0) last.maxPt += missingPt;
  if (minWidthPt <= sumOf(columns, ({ minPt }) => minPt)) return;
  const weightOf = ({ minPt, maxPt }: ColumnLimits) => minPt + maxPt;
  const weights = sumOf(columns, weightOf);
  const shares = columns.map((column) =>
    weights > 0 ? (minWidthPt * weightOf(column)) / weights : minWidthPt / columns.length,
  );
  for (const [at, column] of columns.entries()) {
    column.minPt = Math.max(column.minPt, shares[at] ?? 0);
    column.maxPt = Math.max(column.maxPt, column.minPt);
  }
}

/** Columns beside text that shall not wrap give way first, as far as their own words allow. */
export function keptFromWrapping(
  columns: readonly ColumnLimits[],
  cells: readonly MeasuredCell[],
  mostPt: number,
): readonly ColumnLimits[] {
  const kept = columns.map((column) => ({ ...column }));
  for (const { columnStart, columnSpan, unwrappedPt = 0 } of cells) {
    const column = kept[columnStart];
    if (columnSpan === 1 && column) column.minPt = Math.max(column.minPt, unwrappedPt);
  }
  return sumOf(kept, ({ minPt }) => minPt) <= mostPt ? kept : columns;
}

/**
 * Text over several columns stays on one line if they can make room for it. Undefined when
 * nothing changes.
 */
export function widenedForSpans(
  columns: readonly ColumnLimits[],
  cells: readonly MeasuredCell[],
  mostPt: number,
): readonly ColumnLimits[] | undefined {
  const widened = columns.map((column) => ({ ...column }));
  for (const { widthPt, columnStart, columnSpan, maxWidthPt } of cells) {
    if (columnSpan < 2 || widthPt !== undefined) continue;
    const spanned = columns.slice(columnStart, columnStart + columnSpan);
    const ownPt = sumOf(spanned, ({ maxPt }) => maxPt);
    const isShared = spanned.some(({ kind }) => kind === "share");
    if (isShared || ownPt <= 0 || maxWidthPt <= ownPt) continue;
    for (const [at, { maxPt }] of spanned.entries()) {
      const column = widened[columnStart + at]!;
      column.maxPt = Math.max(column.maxPt, (maxPt * maxWidthPt) / ownPt);
    }
  }
  const isChanged = widened.some(({ maxPt }, at) => maxPt !== columns[at]?.maxPt);
  // Columns that nobody sized give it at least all the room there is.
  const hasRoom =
    sumOf(widened, ({ maxPt }) => maxPt) <= mostPt ||
    columns.every(({ kind }) => kind === "content");
  return isChanged && hasRoom ? widened : undefined;
}

export function sumOf<T>(items: readonly T[], lengthOf: (item: T) => number): number {
  return items.reduce((sum, item) => sum + lengthOf(item), 0);
}

/** 0 when none is longer. Tables have more cells than a function takes arguments. */
export function mostOf<T>(
  items: readonly T[],
  lengthOf: (item: T, index: number) => number,
): number {
  return items.reduce((most, item, index) => Math.max(most, lengthOf(item, index)), 0);
}

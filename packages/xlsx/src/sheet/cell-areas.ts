// Where cells lie, in CSS pixels at zoom 1 from the corner of the first one.

import type { CellRange, SheetCell } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { cellsOfRow, mergeAt, type OpenSheet } from "./open-sheet.ts";

export interface CellArea {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** All of a cell: several places where it is merged. */
export function wholeCell(sheet: OpenSheet, { row, col }: CellAddress): CellRange {
  return mergeAt(sheet, row, col) ?? oneCell({ row, col });
}

export function oneCell({ row, col }: CellAddress): CellRange {
  return { startRow: row, endRow: row, startCol: col, endCol: col };
}

/** The first one of merged cells. */
export function cornerOf(sheet: OpenSheet, place: CellAddress): CellAddress {
  const { startRow, startCol } = wholeCell(sheet, place);
  return { row: startRow, col: startCol };
}

export function areaOfCells(
  { columns, rows }: OpenSheet,
  { startRow, startCol, endRow, endCol }: CellRange,
): CellArea {
  const [start, end] = [columns.start(startCol), columns.start(endCol + 1)];
  const y = rows.start(startRow);
  const height = rows.start(endRow + 1) - y;
  return { x: columns.onScreen(start, end), y, width: end - start, height };
}

/** How far a text may run on over empty cells. */
export const FARTHEST_RUN = 60;

export const isEmpty = (cell: SheetCell | undefined): boolean =>
  !cell || cell.value.type === "empty";

/** The width of the empty cells that follow a cell, or come before it. */
export function roomBeside(
  sheet: OpenSheet,
  row: number,
  col: number,
  step: 1 | -1,
  mergedAt = (at: number) => mergeAt(sheet, row, at),
): number {
  const own = cellsOfRow(sheet, row);
  let room = 0;
  for (let at = col + step, tries = 0; at > 0 && tries < FARTHEST_RUN; at += step, tries += 1) {
    if (!isEmpty(own.get(at)) || mergedAt(at)) break;
    room += sheet.columns.size(at);
  }
  return room;
}

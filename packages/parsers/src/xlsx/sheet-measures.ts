// How wide columns and how high rows are, and which of them stay in sight. Widths count
// digits, and heights are points.

import type { Worksheet } from "@orvane/core/models/workbook";

const USUAL_DIGITS = 8;
const DIGIT_PIXELS = 7;

/**
 * Columns have room for so many digits, and a little at the sides. Their widths go in steps
 * of 8 pixels.
 */
export function usualColumnWidth(digits = USUAL_DIGITS): number {
  return (Math.ceil((digits * DIGIT_PIXELS + 5) / 8) * 8) / DIGIT_PIXELS;
}

/** No row is higher, in points, and no column has room for more digits. */
const MOST_HEIGHT = 409.5;
const MOST_WIDTH = 255;

/** Damaged files state sizes below zero, with which rows and columns would run backwards. */
export const heightWithin = (height: number) => Math.min(MOST_HEIGHT, Math.max(0, height));
export const widthWithin = (width: number) => Math.min(MOST_WIDTH, Math.max(0, width));

export const emptyWorksheet = {
  rows: [],
  colWidths: {},
  defaultColWidth: usualColumnWidth(),
  defaultRowHeight: 15,
  mergeCells: [],
  filteredRanges: [],
  freezeRows: 0,
  freezeCols: 0,
  conditionalFormats: [],
  objects: [],
} as const;

/** The view begins at a cell, and freezes so many rows and columns from there on. */
export function frozenPart(
  start: { readonly row: number; readonly col: number },
  rows: number,
  columns: number,
): Pick<Worksheet, "freezeRows" | "freezeCols" | "frozenFrom"> {
  const row = rows > 0 ? start.row : 1;
  const col = columns > 0 ? start.col : 1;
  return {
    freezeRows: rows > 0 ? row + rows - 1 : 0,
    freezeCols: columns > 0 ? col + columns - 1 : 0,
    ...((row > 1 || col > 1) && { frozenFrom: { row, col } }),
  };
}

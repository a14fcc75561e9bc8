/*
 * Packs rows and reads them back, with cells at the edges of what fits into one 32-bit place.
 */
import { LAST_COLUMN } from "@orvane/core/formulas/formula-tree";
import type { SheetCell, SheetRow } from "@orvane/core/models/workbook";
import { expect, test } from "vitest";
import { packRows } from "./packed-rows.ts";

test("packed rows hand out the cells that they were made of", () => {
  // Style 65,535 is the last that fits 16 bits; 65,536, the formula, the text and the boolean are
  // kept as whole cells.
  const cells = (row: number): SheetCell[] => [
    { row, col: 1, value: { type: "number", number: -0.1 }, styleIndex: 65_535 },
    { row, col: 2, value: { type: "number", number: 1e300 }, styleIndex: 65_536 },
    { row, col: 3, value: { type: "shared", si: 123_456 } },
    { row, col: 4, value: { type: "number", number: 5 }, formula: "A1" },
    { row, col: 5, value: { type: "text", text: "own" }, styleIndex: 3 },
    { row, col: 6, value: { type: "boolean", boolean: false } },
    { row, col: LAST_COLUMN, value: { type: "empty" }, styleIndex: 7 },
  ];
  const rows: SheetRow[] = [
    { index: 1, height: null, cells: [] },
    { index: 2, height: 20, cells: cells(2), hidden: true, styleIndex: 4 },
    { index: 1_048_576, height: null, cells: cells(1_048_576) },
  ];
  const packed = packRows(rows);
  // The cells come from a getter of the class, which a spread leaves out, so they are read by
  // name.
  expect(packed.map((row) => ({ ...row, cells: row.cells }))).toEqual(rows);
});

/*
 * Opens small sheets from markup and checks what the opened sheet settles for places, sizes and
 * row heights. Each test goes through the parser, a CellBook and openSheet, so parsing limits and
 * row measuring count as well.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "./cell-book.ts";
import { cellsOfRow, openSheet, styleAt } from "./open-sheet.ts";

test("only places without a cell look like their row or column", () => {
  const archive = openWorkbook({
    sheets: [
      `<cols><col min="1" max="9" style="1"/></cols><sheetData>
       <row r="1"><c><v>1</v></c></row><row r="2" s="2" customFormat="1"><c><v>1</v></c></row></sheetData>`,
    ],
  });
  const sheet = openSheet(readSheet(archive), new CellBook(readModel(archive), "en-US"));
  // In column 2 there is no cell: row 1 has no style, so column style 1 applies, while row 2
  // brings its own 2, which goes first.
  const styles = [1, 2].map((row) =>
    [1, 2].map((col) => styleAt(sheet, row, col, cellsOfRow(sheet, row).get(col))),
  );
  expect(styles).toEqual([
    [undefined, 1],
    [undefined, 2],
  ]);
});

test("sizes below zero count as none", () => {
  const archive = openWorkbook({
    sheets: [
      `<sheetFormatPr defaultColWidth="-8"/><cols><col min="1" max="1" width="-3"/></cols>
       <sheetData><row ht="-40"/><row hidden="1"/><row ht="1e9"/></sheetData>`,
    ],
  });
  const { rows, columns } = openSheet(
    readSheet(archive),
    new CellBook(readModel(archive), "en-US"),
  );
  // Row 1 has shrunk to nothing and row 2 is hidden; row 4 isn't in the sheet and has the usual
  // height.
  expect(rows.shownPlaces(1, 4)).toEqual([3, 4]);
  expect([columns.size(1), columns.size(2), rows.size(3)]).toEqual([0, 0, 546]);
});

test.each([
  ["a row", "A1:C1", true],
  ["several rows", "A1:C3", false],
])("a title in merged cells of %s has its row as high as itself: %s", (_name, range, isHigh) => {
  const archive = openWorkbook({
    sheets: [
      `<sheetData><row><c s="1" t="str"><v>${"A long title ".repeat(9)}</v></c></row></sheetData>
       <mergeCells><mergeCell ref="${range}"/></mergeCells>`,
    ],
    styles: `<fonts><font><sz val="11"/></font><font><sz val="24"/></font></fonts>
      <cellXfs><xf/><xf fontId="1"><alignment wrapText="1"/></xf></cellXfs>`,
  });
  const { rows } = openSheet(readSheet(archive), new CellBook(readModel(archive), "en-US"));
  expect(rows.size(1) > 30).toBe(isHigh);
  // One line at 24 points takes at least 32 pixels, so a second wrapped line would go past 50.
  expect(rows.size(1)).toBeLessThan(50);
});

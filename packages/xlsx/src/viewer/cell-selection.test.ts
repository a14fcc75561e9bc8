/*
 * Reads a small workbook from markup and checks how far endOfContent reaches.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "../sheet/cell-book.ts";
import { openSheet } from "../sheet/open-sheet.ts";
import { endOfContent } from "./cell-selection.ts";

test("the content ends with the last cell that has something, merged or not", () => {
  const source = openWorkbook({
    sheets: [
      `<sheetData><row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="B2"><v>2</v></c></row></sheetData>
       <mergeCells><mergeCell ref="B2:C3"/><mergeCell ref="F8:X9"/></mergeCells>`,
    ],
  });
  const sheet = openSheet(readSheet(source), new CellBook(readModel(source), "en-US"));
  // B2 has a value, so its merged cells B2:C3 reach to row 3, column 3. F8:X9 starts with an empty
  // cell and adds nothing.
  expect(endOfContent(sheet)).toEqual({ row: 3, col: 3 });
});

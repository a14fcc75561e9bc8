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
  const styles = [1, 2].map((row) =>
    [1, 2].map((col) => styleAt(sheet, row, col, cellsOfRow(sheet, row).get(col))),
  );
  expect(styles).toEqual([
    [undefined, 1],
    [undefined, 2],
  ]);
});

/*
 * Builds workbooks from markup, opens their sheet and checks what the small charts in column F
 * show. The markup goes through the parser, the cell book and the opened sheet, so the tests cover
 * the reading of groups and the answers of formulas as well as the measuring of axes.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "./cell-book.ts";
import { openSheet } from "./open-sheet.ts";

test("small charts show the cells that aren't hidden, in the measure of their group", () => {
  const row = (numbers: readonly number[]) =>
    `<row>${numbers.map((number) => `<c><v>${number}</v></c>`).join("")}</row>`;
  const line = (at: number, range = `'Sheet 1'!A${at}:D${at}`) =>
    `<x14:sparkline><xm:f>${range}</xm:f><xm:sqref>F${at}</xm:sqref></x14:sparkline>`;
  // The row of $A1 is relative. The chart in F2 uses this name, so it gets A2:D2 and not the first
  // row.
  const archive = openWorkbook({
    names: { Beside: "OFFSET('Sheet 1'!$A1,0,0,1,4)" },
    sheets: [
      `<cols><col min="2" max="2" hidden="1"/></cols><sheetData>${row([1, 99, 3])}${row([-5, 0, 2])}</sheetData>
      <extLst><ext xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main">
      <x14:sparklineGroups xmlns:xm="http://schemas.microsoft.com/office/excel/2006/main">
      <x14:sparklineGroup type="column" minAxisType="group" high="1"><x14:colorHigh rgb="FF00FF00"/>
      <x14:sparklines>${line(1)}${line(2, "Beside")}</x14:sparklines></x14:sparklineGroup></x14:sparklineGroups></ext></extLst>`,
    ],
  });
  const cells = new CellBook(readModel(archive), "en-US");
  const { sparklines } = openSheet(readSheet(archive), cells);
  // The 99 stands in the hidden column B and is left out, while the empty D1 remains as undefined.
  // The least is the -5 of the other chart, as the group shares that end; the most is the chart's
  // own 3.
  expect(sparklines.at(1, 6)).toMatchObject({
    values: [1, 3, undefined],
    least: -5,
    most: 3,
    group: { kind: "column", marks: { high: "00FF00" } },
  });
  expect(sparklines.at(2, 6)).toMatchObject({ values: [-5, 2, undefined], least: -5 });
  expect(sparklines.at(3, 6)).toBeUndefined();
});

// B1 is empty between 50 and 60. As a zero it pulls the least down to 0; as a gap it leaves it at
// 50.
test.each([
  ["zero", 0],
  ["gap", 50],
])("a line whose empty cells are shown as %s reaches down to %i", (empty, least) => {
  const archive = openWorkbook({
    sheets: [
      `<sheetData><row><c><v>50</v></c><c/><c><v>60</v></c></row></sheetData>
      <extLst><ext xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main">
      <x14:sparklineGroups xmlns:xm="http://schemas.microsoft.com/office/excel/2006/main">
      <x14:sparklineGroup displayEmptyCellsAs="${empty}"><x14:sparklines><x14:sparkline>
      <xm:f>'Sheet 1'!A1:C1</xm:f><xm:sqref>F1</xm:sqref></x14:sparkline></x14:sparklines>
      </x14:sparklineGroup></x14:sparklineGroups></ext></extLst>`,
    ],
  });
  const cells = new CellBook(readModel(archive), "en-US");
  const { sparklines } = openSheet(readSheet(archive), cells);
  expect(sparklines.at(1, 6)).toMatchObject({ least, most: 60 });
});

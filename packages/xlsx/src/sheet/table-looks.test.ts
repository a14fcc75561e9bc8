/*
 * Builds workbooks with a table or a pivot table from markup and checks the look that its cells
 * end up with. Each test asks for single places, so that headings, stripes, totals and edges can
 * be told apart. The looks of the cells themselves come from the same cell book that the table
 * looks use, as they are compared with its usual look.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook, type CellLook } from "./cell-book.ts";
import { TableLooks } from "./table-looks.ts";

/** A table of five rows with a heading and a total, of which a filter has hidden the third. */
function looksOf(style: string) {
  const rows = Array.from({ length: 5 }, (_, at) => `<row ${at === 2 ? 'hidden="1"' : ""}/>`);
  const archive = openWorkbook({
    sheets: [
      `<sheetData>${rows.join("")}</sheetData><tableParts><tablePart r:id="t"/></tableParts>`,
    ],
    table: `<table ref="B1:D5" totalsRowCount="1"><tableStyleInfo ${style} showRowStripes="1"/></table>`,
    styles: `<fonts><font/><font><color rgb="FF00FF00"/></font></fonts><cellXfs><xf/><xf fontId="1"/></cellXfs>
      <dxfs><dxf><border><left style="thick"/><vertical style="thin"/></border></dxf></dxfs>
      <tableStyles><tableStyle name="Own"><tableStyleElement type="wholeTable" dxfId="0"/></tableStyle></tableStyles>`,
  });
  const cells = new CellBook(readModel(archive), "en-US");
  const looks = new TableLooks(readSheet(archive), cells);
  // Style 1 is the one with a green font; style 0 says nothing of its own.
  return (row: number, column: number, styleIndex = 0) =>
    looks.lookAt(row, column, cells.lookOf(styleIndex));
}

test("the usual style has a coloured heading, stripes of the rows that show, and a total", () => {
  const lookAt = looksOf('name="TableStyleMedium2"');
  // Row 3 is hidden, so row 4 is the second row that shows and has no ground. Were hidden rows
  // counted, it would be the third and coloured like row 2. Row 5 is the total.
  const grounds = [1, 2, 4, 5].map((row) => lookAt(row, 3).fill.fgColor);
  expect(grounds[0]).toMatch(/^[0-9A-F]{6}$/);
  expect(grounds[1]).not.toBe(grounds[0]);
  expect(grounds.slice(2)).toEqual([null, null]);
  expect(lookAt(1, 2).font).toMatchObject({ bold: true, color: "FFFFFF" });
  expect(lookAt(5, 2)).toMatchObject({
    font: { bold: true },
    borders: { top: { style: "double" } },
  });
  // Column 5 lies beside B1:D5, so the cell keeps its own look.
  expect(lookAt(1, 5).font.bold).toBe(false);
});

test("what a cell says of itself counts more than its table", () => {
  // The green of the cell wins over the white of the heading. Its font says nothing of bold, so
  // that still comes from the table.
  expect(looksOf('name="TableStyleMedium2"')(1, 2, 1).font).toMatchObject({
    bold: true,
    color: "00FF00",
  });
});

test("a style of the workbook's own has other lines at its edge than inside", () => {
  const lookAt = looksOf('name="Own"');
  // Column B is the left edge of the table and has the thick line, while its right side lies
  // inside.
  expect(lookAt(2, 2).borders).toMatchObject({
    left: { style: "thick" },
    right: { style: "thin" },
  });
  // Column D is the right edge, for which the style has no line; the inner one must not appear
  // there.
  expect(lookAt(2, 4).borders).toMatchObject({ left: { style: "thin" }, right: null });
});

test("pivot tables have headings, groups and a total that stand out", () => {
  // Gives the looks of column B in all four rows. The markup passed in is the item of the last
  // row.
  const lookAt = (items: string, fields = "<field/>") => {
    const pivot = `<location ref="B1:C4" firstHeaderRow="1" firstDataRow="1" firstDataCol="1"/>
      <rowFields>${fields}</rowFields><rowItems><i><x/></i><i r="1"><x/></i>${items}</rowItems><pivotTableStyleInfo name="PivotStyleLight16"/>`;
    const archive = openWorkbook({ sheets: ["<sheetData/>"], pivot });
    const cells = new CellBook(readModel(archive), "en-US");
    const looks = new TableLooks(readSheet(archive), cells);
    return [1, 2, 3, 4].map((row) => looks.lookAt(row, 2, cells.lookOf()));
  };
  const isStrong = ({ font, fill }: CellLook) => [font.bold, fill.patternType === "solid"];
  expect(lookAt('<i t="grand"/>').map(isStrong)).toEqual([
    [true, true],
    [false, false],
    [false, false],
    [true, true],
  ]);
  // The same row without the mark of a grand total looks like any other.
  expect(lookAt("<i><x/></i>").map(isStrong)[3]).toEqual([false, false]);
  const inGroups = lookAt('<i t="grand"/>', "<field/><field/>");
  // With two fields, row 2 begins a group and is bold, while row 3 repeats its first item and lies
  // within that group.
  expect(inGroups.map(({ font }) => font.bold)).toEqual([true, true, false, true]);
});

/*
 * Builds small workbooks from markup and compares what copying a range gives: plain text, a table
 * in markup and, if rows were left out, the last one copied. Tests of the output go through one
 * helper, which opens the sheet with its links and runs the copying to its end. How a large
 * selection shrinks to the content is checked on the range alone, with no cells copied. Every test
 * opens its own workbook, so nothing carries over between them.
 */
import type { CellRange } from "@orvane/core/models/workbook";
import { allSteps } from "@orvane/core/next-task";
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "../sheet/cell-book.ts";
import { openSheet } from "../sheet/open-sheet.ts";
import { SheetLinks } from "../sheet/sheet-links.ts";
import { copiedRange } from "./cell-selection.ts";
import { copyCells } from "./copied-cells.ts";

function copied(source: ReturnType<typeof openWorkbook>, range: CellRange) {
  const model = readModel(source);
  const cells = new CellBook(model, "en-US");
  const sheet = openSheet(readSheet(source), cells);
  const links = new SheetLinks(sheet, cells, model.workbook.sheets);
  // Copying goes row by row as a generator, and allSteps gives its final result. A table that was
  // dropped is missing there, and becomes an empty string here.
  const { table = "", ...others } = allSteps(copyCells(sheet, cells, links, range));
  return { table, ...others };
}

test("only what is shown is copied, and quoted only where it must be", () => {
  const row = (texts: readonly string[], attributes = "") =>
    `<row ${attributes}>${texts.map((text) => `<c t="str"><v>${text}</v></c>`).join("")}</row>`;
  const rows = [
    row(["merged", "", '6" pipe']),
    row(["a", "b", "c"], 'hidden="1"'),
    row(["hidden", '"so"', "two&#10;lines"]),
    "<row><c/><c><v>0</v></c><c><v>10</v></c></row>",
    '<row><c/><c s="1"><v>85000</v></c></row>',
    '<row><c/><c t="b" s="2"><v>1</v></c><c t="b" s="1"><v>1</v></c></row>',
  ];
  const names =
    'xmlns:xfpb="http://schemas.microsoft.com/office/spreadsheetml/2022/featurepropertybag"';
  const checkBox = `<xf><extLst><ext ${names}><xfpb:xfComplement i="0"/></ext></extLst></xf>`;
  const source = openWorkbook({
    styles: `<numFmts><numFmt numFmtId="170" formatCode=";;;"/></numFmts>
      <cellXfs><xf/><xf numFmtId="170"/>${checkBox}</cellXfs>`,
    sheets: [
      `<sheetViews><sheetView showZeros="0"/></sheetViews><cols><col min="1" max="1" hidden="1"/></cols><sheetData>${rows.join("")}</sheetData>
       <mergeCells><mergeCell ref="A1:B1"/></mergeCells>`,
    ],
  });
  const { text, table } = copied(source, { startRow: 1, endRow: 6, startCol: 1, endCol: 3 });
  // Column A and row 2 are hidden, so five lines of two cells remain. The text of A1:B1 moves to
  // B1, the first of its cells in sight. A quote inside 6" pipe needs no quoting, but one at the
  // start or a line break does. The zero, and what the format ;;; hides, leave empty places
  // between the tabs.
  expect(text).toBe('merged\t6" pipe\n"""so"""\t"two\nlines"\n\t10\n\t\nTRUE\t');
  // Numbers without shown text, here 0 and 85000, must not reach the table, where they would go
  // along unseen.
  expect(table.match(/x:num="[^"]*"/g)).toEqual(['x:num="10"']);
});

test("a table of copied cells has their looks, merged cells and numbers", () => {
  const source = openWorkbook({
    styles: `<fonts><font><sz val="11"/><name val="Arial"/></font><font><b/><sz val="11"/><name val="Arial"/></font></fonts>
      <fills><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFF0000"/></patternFill></fill></fills>
      <cellXfs><xf/><xf numFmtId="9"/><xf fontId="1" fillId="1"/></cellXfs>`,
    sheets: [
      `<sheetData><row><c s="2" t="str"><v>a &lt;b&gt;</v></c><c/><c s="1"><v>0.123456</v></c></row>
       <row hidden="1"><c/></row><row><c/><c/><c t="str"><v>007</v></c></row></sheetData>
       <mergeCells><mergeCell ref="A1:B3"/></mergeCells>`,
    ],
  });
  const { table } = copied(source, { startRow: 1, endRow: 3, startCol: 1, endCol: 3 });
  const tags = table.match(/<td.*?<\/td>/g) ?? [];
  // A1:B3 spans two rows, not three, since row 2 is hidden; its other places write no cell. The
  // number keeps all its digits behind the shown 12%, and 007 gets the format @ to stay a text.
  expect(tags).toEqual([
    expect.stringMatching(/colspan="2" rowspan="2" bgcolor="#FF0000".*<b>a &lt;b&gt;<\/b>/),
    expect.stringMatching(/x:num="0.123456".*sdnum="1033;1033;0%".*>12%</),
    expect.stringMatching(/sdnum="1033;1033;@".*>007</),
  ]);
});

test("copied cells keep their links to the web and to mailboxes", () => {
  const cell = (text: string) => `<c t="str"><v>${text}</v></c>`;
  const formula = "HYPERLINK(&quot;https://example.org/?a=1&amp;b=2&quot;)";
  const source = openWorkbook({
    sheets: [
      `<sheetData><row>${cell("mail")}${cell("script")}${cell("place")}
       <c t="str"><f>${formula}</f><v>computed</v></c></row></sheetData>
       <hyperlinks><hyperlink ref="A1:A99" r:id="l0"/><hyperlink ref="B1" r:id="l1"/>
       <hyperlink ref="C1" location="A1"/></hyperlinks>`,
    ],
    addresses: ["mailto:ada@example.org", "javascript:alert(1)"],
  });
  const { table } = copied(source, { startRow: 1, endRow: 1, startCol: 1, endCol: 4 });
  // The script address and the link to a place in the workbook leave their cells without a link.
  expect(table.match(/<a .*?<\/a>/g)).toEqual([
    '<a href="mailto:ada@example.org">mail</a>',
    '<a href="https://example.org/?a=1&amp;b=2">computed</a>',
  ]);
});

// Content ends at row 3, column 2. The first case has far over 100,000 cells, so its end shrinks
// to that; the second has 36 and stays. In the third the end can't go before the start: max(5, 3)
// gives row 5 and max(5, 2) column 5.
test.each([
  ["a link to nearly all rows ends with the content", [2, 1, 1_048_576, 26], [2, 1, 3, 2]],
  ["a few cells are copied with the empty ones among them", [1, 1, 9, 4], [1, 1, 9, 4]],
  ["of a large part behind the content, its first cell is left", [5, 5, 900_000, 9], [5, 5, 5, 5]],
])("%s", (_name, [row = 0, col = 0, toRow = 0, toCol = 0], expected) => {
  const source = openWorkbook({
    sheets: ["<sheetData><row/><row/><row><c/><c><v>1</v></c></row></sheetData>"],
  });
  const sheet = openSheet(readSheet(source), new CellBook(readModel(source), "en-US"));
  const selection = { anchor: { row, col }, focus: { row: toRow, col: toCol } };
  const { startRow, startCol, endRow, endCol } = copiedRange(sheet, selection);
  expect([startRow, startCol, endRow, endCol]).toEqual(expected);
});

test("texts that are longer than a clipboard can take end with the last row that fits", () => {
  const rows = Array.from({ length: 2200 }, () => '<row><c t="s"><v>0</v></c></row>').join("");
  const strings = `<si><t>${"a".repeat(40_000)}</t></si>`;
  const source = openWorkbook({ sheets: [`<sheetData>${rows}</sheetData>`], strings });
  const { text, table, lastRow } = copied(source, {
    startRow: 1,
    endRow: 2200,
    startCol: 1,
    endCol: 1,
  });
  // Each text is cut to 32,767 letters. 2048 of them make 67,106,816, just below the limit of
  // 67,108,864, and the next row would pass it.
  expect(lastRow).toBe(2048);
  expect(text.split("\n")).toHaveLength(2048);
  expect(text.slice(0, 32_768)).toMatch(/^a{32766}…\n$/);
  // The table has a lower limit of 16,777,216 letters, passed at row 513; from there only the text
  // goes on.
  expect(table).toBe("");
});

import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "../sheet/cell-book.ts";
import { openSheet } from "../sheet/open-sheet.ts";
import { copiedText } from "./cell-selection.ts";

test("only what is shown is copied, and quoted only where it must be", () => {
  const row = (texts: readonly string[], attributes = "") =>
    `<row ${attributes}>${texts.map((text) => `<c t="str"><v>${text}</v></c>`).join("")}</row>`;
  const rows = [
    row(["merged", "", '6" pipe']),
    row(["a", "b", "c"], 'hidden="1"'),
    row(["hidden", '"so"', "two&#10;lines"]),
    "<row><c/><c><v>0</v></c><c><v>10</v></c></row>",
    '<row><c/><c t="b"><v>1</v></c><c t="b" s="1"><v>1</v></c></row>',
  ];
  const source = openWorkbook({
    styles: `<numFmts><numFmt numFmtId="170" formatCode=";;;"/></numFmts>
      <cellXfs><xf/><xf numFmtId="170"/></cellXfs>`,
    sheets: [
      `<sheetViews><sheetView showZeros="0"/></sheetViews><cols><col min="1" max="1" hidden="1"/></cols><sheetData>${rows.join("")}</sheetData>
       <mergeCells><mergeCell ref="A1:B1"/></mergeCells>`,
    ],
  });
  const cells = new CellBook(readModel(source), "en-US");
  const range = { startRow: 1, endRow: 5, startCol: 1, endCol: 3 };
  expect(copiedText(openSheet(readSheet(source), cells), cells, range)).toBe(
    'merged\t6" pipe\n"""so"""\t"two\nlines"\n\t10\nTRUE\t',
  );
});

/*
 * Asks costly formulas of one sheet with about 15,000 rows and checks that they end without an
 * answer instead of holding up the page. A formula ended for lateness counts as skipped and can be
 * asked again.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test, vi } from "vitest";
import { CellBook } from "./cell-book.ts";
import { SheetFormulas } from "./sheet-formulas.ts";

/** Numbers stand in column A and in row 1, and long texts in column B. */
function longSheet(): SheetFormulas {
  const first = `<row>${"<c><v>1</v></c>".repeat(1000)}</row>`;
  const text = `<c t="inlineStr"><is><t>${"a".repeat(2000)}</t></is></c>`;
  const rows = `<row><c><v>7</v></c>${text}</row>`.repeat(15_000);
  const archive = openWorkbook({ sheets: [`<sheetData>${first}${rows}</sheetData>`] });
  return new SheetFormulas(readSheet(archive), new CellBook(readModel(archive), "en-US"));
}

/**
 * Both tests share this sheet, so its skipped answers add up and have to be compared with an
 * earlier count.
 */
const sheet = longSheet();
const place = { row: 1, column: 1 };

test.each([
  ["a column times a row", "SUM(A:A*1:1)"],
  ["question marks in long texts", `COUNTIF(B:B,"*${"a".repeat(200)}?b*")`],
  ["many tests of each cell", `COUNTIFS(A:A,">0"${",1,1".repeat(1900)},A:A,7)`],
])("a formula is given up that keeps the page waiting: %s", (_name, formula) => {
  // Computed to their end, these take longer than any test may.
  sheet.grantTime(60_000);
  expect(sheet.open(formula, place)(place)).toBeUndefined();
});

test("a formula that was ended once may have had too little of the computer", () => {
  sheet.grantTime(60_000);
  const formula = sheet.open("SUMPRODUCT((A:A=7)*(A:A<8))", place);
  let time = performance.now();
  // Each reading moves the clock on by 600 ms, so the first look during the computation already
  // exceeds the 500 ms for one cell.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => (time += 600));
  const { skippedAnswers } = sheet;
  expect(formula(place)).toBeUndefined();
  clock.mockRestore();
  expect(sheet.skippedAnswers).toBe(skippedAnswers + 1);
  sheet.grantTime(60_000);
  // The same opened formula still has tries left. The 1 in the first row isn't counted, only the
  // 15,000 sevens.
  expect(formula(place)).toBe(15_000);
});

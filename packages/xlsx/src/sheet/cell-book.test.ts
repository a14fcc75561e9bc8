import { openWorkbook, readModel } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook, cellFont } from "./cell-book.ts";

test.each([
  ["its name", '<name val="新細明體"/>', "TC"],
  ["its character set", '<name val="Body"/><charset val="134"/>', "SC"],
])("a font that tells its country by %s speaks for the whole workbook", (_name, font, region) => {
  const styles = `<fonts><font><name val="Arial"/></font><font>${font}</font></fonts>`;
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
  expect(cellFont(cells.lookOf().font)).toContain(`Noto Sans ${region}`);
});

test.each([
  [1, "@", { text: "1", side: "left" }],
  [1, "0", { text: "1", side: "right" }],
  [-1, "yyyy", { text: "#", fill: { text: "#", at: 1 } }],
])("the number %s in the format %s", (number, numberFormat, shown) => {
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""] })), "en-US");
  expect(cells.textOf({ type: "number", number }, { numberFormat })).toMatchObject(shown);
});

/*
 * Checks what a CellBook makes of styles and stored values: fonts, texts, sides, fills and
 * colours. Each case reads a small workbook and asks a new book, so no look is kept from one case
 * to the next. Where only the format code matters, textOf gets it directly; where a style has to
 * be resolved first, the look comes from lookOf.
 */
import { openWorkbook, readModel } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "./cell-book.ts";
import { cellFont } from "./cell-font.ts";

test.each([
  ["its name", '<name val="新細明體"/>', "TC"],
  ["its character set", '<name val="Body"/><charset val="134"/>', "SC"],
])("a font that tells its country by %s speaks for the whole workbook", (_name, font, region) => {
  // The font that tells the country stands second, behind an Arial that names none, while the look
  // asked for is that of style 0.
  const styles = `<fonts><font><name val="Arial"/></font><font>${font}</font></fonts>`;
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
  expect(cellFont(cells.lookOf().font)).toContain(`Noto Sans ${region}`);
});

// Only the keys that a row names are compared. The row with -1 has no date to show, so its "#" is
// also given as a fill that repeats across the cell.
test.each([
  [1, "@", { text: "1", side: "left" }],
  [1, "0", { text: "1", side: "right" }],
  [-1, "yyyy", { text: "#", fill: { text: "#", at: 1 } }],
  [1 / 3, 'General" kg"', { text: "0.333333333 kg" }],
  [123_456_789_012_345, "@", { text: "1.23457E+14" }],
])("the number %s in the format %s", (number, numberFormat, shown) => {
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""] })), "en-US");
  expect(cells.textOf({ type: "number", number }, { numberFormat })).toMatchObject(shown);
});

test("truths in check boxes are ticks", () => {
  const names =
    'xmlns:xfpb="http://schemas.microsoft.com/office/spreadsheetml/2022/featurepropertybag"';
  const box = `<extLst><ext ${names}><xfpb:xfComplement i="0"/></ext></extLst>`;
  const styles = `<cellXfs><xf/><xf>${box}</xf></cellXfs>`;
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
  // Style 0 has no check box and style 1 has one, so the plain words come first, each time true
  // before false.
  const shown = [0, 1].flatMap((style) =>
    [true, false].map((boolean) => cells.textOf({ type: "boolean", boolean }, cells.lookOf(style))),
  );
  expect(shown.map((one) => one?.text)).toEqual(["TRUE", "FALSE", "☑", "☐"]);
});

// The fill starts behind the three letters of the name, and its dot is not part of the text.
test.each([
  ["[Blue]@", { text: "Ann", color: "#0000FF" }],
  ["@*.", { text: "Ann", fill: { text: ".", at: 3 } }],
])("a text in the format %s", (numberFormat, shown) => {
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""] })), "en-US");
  expect(cells.textOf({ type: "text", text: "Ann" }, { numberFormat })).toMatchObject(shown);
});

// The styles give an id without a code, so lookOf falls back to the built-in formats. Number 41
// shows no decimals, which makes 2.5 a 3.
test.each([
  [7, -2.5, "($2.50)"],
  [39, 2.5, "2.50 "],
  [41, -2.5, " (3)"],
  [44, -2.5, " $(2.50)"],
])("the format %i needs no code to show %d as %s", (id, number, shown) => {
  const styles = `<cellXfs><xf numFmtId="${id}"/></cellXfs>`;
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
  expect(cells.textOf({ type: "number", number }, cells.lookOf())?.text).toBe(shown);
});

// Day 45000 is 15 March 2023 when days are counted from 1900. Ids 14 and 22 follow the region
// given to the book, while 31 follows the language that the font's name tells.
test.each([
  ["the reader's country", 14, "Arial", "de-DE", "15.3.2023"],
  ["the reader's country, with the time", 22, "Arial", "en-GB", "15/03/2023 0:00"],
  ["a country whose years are Buddhist", 14, "Arial", "th-TH", "15/3/2566"],
  ["a country with digits of its own", 14, "Arial", "ar-EG", "15/3/2023"],
  ["the workbook's language", 31, "宋体", "en-US", "2023年3月15日"],
  ["nobody in particular", 57, "Arial", "en-US", "3/15/2023"],
])("a day without a code of its own looks as in %s", (_name, id, font, region, shown) => {
  const styles = `<fonts><font><name val="${font}"/></font></fonts><cellXfs><xf numFmtId="${id}"/></cellXfs>`;
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), region);
  expect(cells.textOf({ type: "number", number: 45000 }, cells.lookOf())?.text).toBe(shown);
});

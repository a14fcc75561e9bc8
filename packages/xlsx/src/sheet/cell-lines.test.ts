import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { CellFont } from "@orvane/core/models/workbook";
import { expect, test, vi } from "vitest";
import { wrappedLines } from "./cell-lines.ts";

/** Every UTF-16 unit is one pixel wide. */
const context = { measureText: (text: string) => ({ width: text.length }) } as Context2d;
const font = { name: "Arial", size: 11 } as CellFont;

// In the first row, "one " and "two-" take 4 pixels each and just fill the 8, so "three" moves on.
test.each([
  ["a word goes to the next line whole", ["one two-three"], 8, ["one two-", "three"]],
  ["so does one that is cut into runs", ["one tw", "o three"], 6, ["one", "two", "three"]],
  ["line feeds end lines, also empty ones", ["a\n\nb\n"], 9, ["a", "", "b", ""]],
  ["Chinese fills the line behind a space", ["Report 本公司于"], 9, ["Report 本公", "司于"]],
  ["and behind another font", ["XX", "本公司。"], 5, ["XX本公", "司。"]],
  ["Thai breaks between its words", ["ทั้งหมดนี้"], 8, ["ทั้งหมด", "นี้"]],
  ["a long Hindi word breaks between syllables", ["कार्यक्रमोंमें"], 4, ["का", "र्य", "क्र", "मों", "में"]],
])("%s", (_name, texts, width, expected) => {
  // A line may hold pieces of several runs, so its texts are joined before they are compared.
  const runs = texts.map((text) => ({ text, font: { bold: true } }));
  const lines = wrappedLines(context, { text: texts.join(""), runs, side: "left" }, font, width);
  expect(lines.map((pieces) => pieces.map(({ text }) => text).join(""))).toEqual(expected);
});

test("no more lines are looked for than a row has room for", () => {
  const measured = vi.spyOn(context, "measureText");
  const text = "a".repeat(30_000);
  // Five breaks make six lines: five of 10 letters, and a last one with the other 29,950, which
  // are not measured letter by letter.
  expect(wrappedLines(context, { text, side: "left" }, font, 10, 5)).toHaveLength(6);
  expect(measured.mock.calls.length).toBeLessThan(100);
});

/*
 * Opens a workbook whose cell A1 has either a link of its own or a formula that comes to one, and
 * checks where it leads. Places are flattened to text so that one table can hold them beside
 * addresses.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "./cell-book.ts";
import { openSheet } from "./open-sheet.ts";
import { SheetLinks } from "./sheet-links.ts";

/**
 * The saved value is "go", so an address can only come from computing the formula.
 */
const computed = (formula: string) => `<c t="str"><f>${formula}</f><v>go</v></c>`;

// A place reads as sheet from 0, then row and column of both corners: "1 3 2 4 3" is B3:C4 on the
// second sheet. B1 holds 7, which formulas append to their target.
test.each([
  ['<hyperlink ref="A1" r:id="l0"/>', "<c/>", "https://example.org/a"],
  ['<hyperlink ref="A1" r:id="l0" tooltip="Elsewhere"/>', "<c/>", "https://example.org/a"],
  ['<hyperlink ref="A1" r:id="l1"/>', "<c/>", undefined],
  ['<hyperlink ref="A1" r:id="l2"/>', "<c/>", undefined],
  ['<hyperlink ref="A1" location="Sheet 2!B3:C4"/>', "<c/>", "1 3 2 4 3"],
  ['<hyperlink ref="A1" location="&apos;Sheet 2&apos;!B3"/>', "<c/>", "1 3 2 3 2"],
  ['<hyperlink ref="A1" location="B3"/>', "<c/>", "0 3 2 3 2"],
  ['<hyperlink ref="A1" location="total"/>', "<c/>", "1 9 1 9 1"],
  ['<hyperlink ref="A1" location="Gone!B3"/>', "<c/>", undefined],
  ["", computed("HYPERLINK(&quot;https://example.org/&quot;&amp;B1,1/0)"), "https://example.org/7"],
  ["", computed("IF(B1=7,HYPERLINK(&quot;#&apos;Sheet 2&apos;!A&quot;&amp;B1))"), "1 7 1 7 1"],
  ["", computed("HYPERLINK(&quot;www.example.org&quot;)"), "https://www.example.org"],
  ["", computed("HYPERLINK(&quot;javascript:alert(1)&quot;)"), undefined],
])("%s%s leads to %s", (link, cell, target) => {
  const source = openWorkbook({
    sheets: [
      `<sheetData><row>${cell}<c><v>7</v></c></row></sheetData><hyperlinks>${link}</hyperlinks>`,
      "",
    ],
    names: { Total: "'Sheet 2'!$A$9" },
    addresses: ["https://example.org/a", "file:///etc/passwd", "http://example.org/"],
  });
  const model = readModel(source);
  const cells = new CellBook(model, "en-US");
  const links = new SheetLinks(openSheet(readSheet(source), cells), cells, model.workbook.sheets);
  const found = links.at({ row: 1, col: 1 });
  const place = found?.kind === "place" && [
    found.sheet,
    ...corners(found.from),
    ...corners(found.to),
  ];
  // Closed links end up undefined here too, just like links that lead nowhere.
  expect(place ? place.join(" ") : found?.kind === "address" ? found.url : undefined).toBe(target);
  // A tooltip of the link's own must not hide the address, which comes before it.
  if (found?.kind === "address") expect(found.tip).toContain(found.url);
});

const corners = ({ row, col }: { readonly row: number; readonly col: number }) => [row, col];

/*
 * Reads sheets with thousands of rules, names, ranges or tables and checks that this ends within
 * the time a test may take. The helpers write the repeated markup, and each case pairs a workbook
 * with what is expected besides its one row. No case sets a limit of its own, so a slow reader
 * fails by the runner's.
 */
import { expect, test } from "vitest";
import { openWorkbook, readSheet, type WorkbookParts } from "./workbook.fixture.ts";

const many = (count: number, write: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => write(at)).join("");

const rule = (formula: string, cells = "A1") =>
  `<conditionalFormatting sqref="${cells}"><cfRule type="expression"><formula>${formula}</formula></cfRule></conditionalFormatting>`;

const cells = "<sheetData><row><c><v>1</v></c></row></sheetData>";

// Lists are matched with their lengths: `borrowed` must hold one row for all 4,000 rules, as the
// names lead to the same cell, and the rule with 130,000 ranges must be gone from
// `conditionalFormats`.
test.each<[string, WorkbookParts, object]>([
  [
    "4,000 rules that ask for some of 20,000 names",
    {
      names: Object.fromEntries(
        Array.from({ length: 20_000 }, (_, at) => [`Name_${at}`, "'Sheet 2'!$A$1"]),
      ),
      sheets: [cells + many(4000, (at) => rule(`A1=Name_${at}`)), cells],
    },
    { borrowed: [{ sheet: "Sheet 2", rows: [{ index: 1 }] }] },
  ],
  [
    "a rule for more ranges than there may be, before a usual one",
    {
      sheets: [
        cells +
          rule(
            "A1=1",
            many(130_000, (at) => `B${at + 1} `),
          ) +
          rule("A1=2"),
      ],
    },
    { conditionalFormats: [{ rule: { formula: "A1=2" } }] },
  ],
  [
    "3,000 tables in a style of the workbook's own",
    {
      styles: `<dxfs><dxf><font><b/></font></dxf></dxfs><tableStyles><tableStyle name="Own">
        <tableStyleElement type="wholeTable" dxfId="0"/></tableStyle>${many(500, (at) => `<tableStyle name="${at}"/>`)}</tableStyles>`,
      table: '<table ref="A1:A2"><tableStyleInfo name="Own"/></table>',
      sheets: [`${cells}<tableParts>${many(3000, () => '<tablePart r:id="t"/>')}</tableParts>`],
    },
    { tables: expect.objectContaining({ length: 3000 }) },
  ],
])("a sheet is soon read that has %s", (_name, workbook, expected) => {
  const sheet = readSheet(openWorkbook(workbook));
  expect(sheet).toMatchObject({ rows: [{ index: 1 }], ...expected });
});

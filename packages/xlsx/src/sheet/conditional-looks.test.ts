/*
 * Builds small workbooks as XML, opens them through the real parser and checks the look that
 * conditional formats leave on each cell. Many tests go through looksUnder, which puts one piece
 * of rule XML over A1:A9 and returns one look per row; groundsOf narrows these to fill colours.
 * Formulas may put off their answers when time is short, so looksUnder asks again until a pass
 * skips nothing. The tests that need other sheets, a watched worksheet or bare ranges build their
 * own input.
 */
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test, vi } from "vitest";
import { CellBook } from "./cell-book.ts";
import { ConditionalLooks, type ShownLook } from "./conditional-looks.ts";
import { openSheet } from "./open-sheet.ts";
import { rangedCells } from "./ranged-cells.ts";
import { SheetFormulas } from "./sheet-formulas.ts";

/**
 * Expected rows follow from these numbers: the average is 28, and the two 40s give ties and
 * duplicates. Changing one shifts the results of many cases below.
 */
const values = [10, 20, 30, 40, 40];
/**
 * Only the third row holds a formula, 3*10 with the stored value 30, so that ISFORMULA has one
 * cell to find.
 */
const column = values
  .map(
    (value, at) =>
      `<row r="${at + 1}"><c>${at === 2 ? "<f>3*10</f>" : ""}<v>${value}</v></c></row>`,
  )
  .join("");

/** The looks that a rule gives to the numbers above, in the end. */
function looksUnder(rule: string, date1904 = false, rows = column, behind = ""): ShownLook[] {
  const archive = openWorkbook({
    names: { Least: "MIN('Sheet 1'!$A:$A)", Loop: "Loop+1", Next: "'Sheet 1'!A2" },
    sheets: [
      `<sheetData>${rows}</sheetData>${behind}<conditionalFormatting sqref="A1:A9">${rule}</conditionalFormatting>`,
    ],
    styles: `<dxfs><dxf><fill><patternFill><bgColor rgb="FFFF0000"/></patternFill></fill></dxf></dxfs>`,
  });
  const model = readModel(archive);
  const workbook = { ...model.workbook, date1904 };
  const cells = new CellBook({ ...model, workbook }, "en-US");
  const sheet = readSheet(archive);
  const looks = openSheet(sheet, cells).conditions;
  // The count of skipped answers only settles once a whole pass had time for everything. Starting
  // at -1 forces a first pass, and 100 tries keep a rule that never settles from hanging the test.
  // Only the looks of the last pass are returned, since earlier ones may lack colours.
  let found: ShownLook[] = [];
  for (let skipped = -1, tries = 0; skipped !== looks.skippedAnswers && tries < 100; tries += 1) {
    skipped = looks.skippedAnswers;
    // As much as passes between two frames.
    looks.grantTime(10);
    found = sheet.rows.map(({ cells: [cell] }) =>
      looks.lookAt(cell!.row, cell!.col, cell, cells.lookOf()),
    );
  }
  return found;
}

const groundsOf = (...sheet: Parameters<typeof looksUnder>) =>
  looksUnder(...sheet).map(({ fill }) => fill.fgColor);

const red = "FF0000";
// Each case lists the rows that turn red. Formulas are written for A1 and move along with the
// cell: "equal A2" asks in row 4 whether 40 equals the 40 in row 5, and holds there alone. The
// name Next moves in the same way. Bottom 40 percent of five numbers takes two, so the limit is 20
// and rows 1 and 2 match.
test.each([
  ['type="cellIs" operator="between"', "<formula>15</formula><formula>30</formula>", [2, 3]],
  ['type="cellIs" operator="equal"', "<formula>B1</formula>", []],
  ['type="cellIs" operator="equal"', "<formula>A2</formula>", [4]],
  ['type="cellIs" operator="equal"', "<formula>A2</formula><formula></formula>", [4]],
  ['type="expression"', "<formula>MOD(ROW(),2)=0</formula>", [2, 4]],
  ['type="expression"', "<formula>MOD(ROW(A1),2)=0</formula>", [2, 4]],
  ['type="expression"', "<formula>ROWS(A$1:A1)&gt;3</formula>", [4, 5]],
  ['type="expression"', "<formula>$A1&gt;=AVERAGE($A$1:$A$5)</formula>", [3, 4, 5]],
  ['type="expression"', "<formula>COUNTIF(A$1:A1,A1)&gt;1</formula>", [5]],
  ['type="expression"', "<formula>MOD(SUBTOTAL(3,A$1:A1),2)=0</formula>", [2, 4]],
  ['type="expression"', "<formula>A1=Least*2</formula>", [2]],
  ['type="expression"', "<formula>UNHEARDOF(A1)</formula>", []],
  ['type="expression"', "<formula>A1=Loop</formula>", []],
  ['type="expression"', "<formula>A1=Next</formula>", [4]],
  ['type="expression"', "<formula>_xlfn.ISFORMULA(A1)</formula>", [3]],
  ['type="notContainsBlanks"', "", [1, 2, 3, 4, 5]],
  ['type="timePeriod" timePeriod="today"', "", []],
  ['type="containsText" text="4"', "", [4, 5]],
  ['type="top10" rank="1"', "", [4, 5]],
  ['type="top10" rank="40" percent="1" bottom="1"', "", [1, 2]],
  ['type="aboveAverage" aboveAverage="0"', "", [1, 2]],
  ['type="uniqueValues"', "", [1, 2, 3]],
])("rule %s %s", (attributes, content, rows) => {
  const grounds = groundsOf(`<cfRule ${attributes} dxfId="0" priority="1">${content}</cfRule>`);
  expect(grounds.flatMap((ground, at) => (ground === red ? [at + 1] : []))).toEqual(rows);
});

// Day 0 is 1 January 1904 here, so the numbers 10, 20, 30 and 40 are 11, 21 and 31 January and 10
// February. The 31st is a Sunday, which is why WEEKDAY gives 1 and NETWORKDAYS gives 0 in row 3
// alone.
test.each([
  ["YEAR(A1)=1904", [1, 2, 3, 4, 5]],
  ["A1=DATE(1904,2,10)", [4, 5]],
  ["EOMONTH(A1,0)=30", [1, 2, 3]],
  ['TEXT(A1,"yyyy-mm-dd")="1904-01-31"', [3]],
  ["WEEKDAY(A1)=1", [3]],
  ["NETWORKDAYS(A1,A1)=0", [3]],
  ["A1&lt;TODAY()-40000", [1, 2, 3, 4, 5]],
])("days that count from 1904 on in %s", (formula, rows) => {
  const rule = `<cfRule type="expression" dxfId="0"><formula>${formula}</formula></cfRule>`;
  const grounds = groundsOf(rule, true);
  expect(grounds.flatMap((ground, at) => (ground === red ? [at + 1] : []))).toEqual(rows);
});

const filter = '<autoFilter ref="A1:A9"><filterColumn colId="0"/></autoFilter>';
// Row 2 is hidden in each case. Where it is left out, the running counts are 1, 1, 2, 3, 4 and the
// even ones stand in rows 3 and 5; where it counts, they are 1 to 5 and rows 2 and 4 match.
test.each([
  ["those that the author hid, too, go on", "SUBTOTAL(103", "", [3, 5]],
  ["those that the author hid may count", "SUBTOTAL(3", "", [2, 4]],
  ["those that a filter hides never do", "SUBTOTAL(3", filter, [3, 5]],
  ["none are left out where all count", "AGGREGATE(3,4", filter, [2, 4]],
])("stripes beside hidden rows: %s", (_name, total, behind, rows) => {
  const formula = `MOD(${total},A$1:A1),2)=0`;
  const rule = `<cfRule type="expression" dxfId="0"><formula>${formula}</formula></cfRule>`;
  const grounds = groundsOf(rule, false, column.replace('r="2"', 'r="2" hidden="1"'), behind);
  expect(grounds.flatMap((ground, at) => (ground === red ? [at + 1] : []))).toEqual(rows);
});

test("months go on over the end of a year, whatever formula the rule has for them", () => {
  // Only Date is faked, so that TODAY is fixed while other clocks run on.
  vi.useFakeTimers({ now: new Date(2001, 0, 9), toFake: ["Date"] });
  // Day 36870 is 10 December 2000. The formula in the rule would compare month 12 with 1 - 1 = 0
  // and fail, so a red cell proves that the kind of period decides.
  const december = '<row r="1"><c><v>36870</v></c></row>';
  const rule =
    '<cfRule type="timePeriod" timePeriod="lastMonth" dxfId="0"><formula>MONTH(A1)=MONTH(TODAY())-1</formula></cfRule>';
  const grounds = groundsOf(rule, false, december);
  vi.useRealTimers();
  expect(grounds).toEqual([red]);
});

test("a rule without a look of its own keeps those behind it away", () => {
  const above = (limit: number, attributes: string) =>
    `<cfRule type="cellIs" operator="greaterThan" ${attributes}><formula>${limit}</formula></cfRule>`;
  const [stop, shade] = ['priority="1" stopIfTrue="1"', 'priority="2" dxfId="0"'];
  // The shading rule comes first in the XML but has the lower priority. For 40 the limit of 35 is
  // passed first and ends the search, so only 20 and 30 are shaded.
  const grounds = groundsOf(above(15, shade) + above(35, stop));
  expect(grounds.map((ground) => ground === red)).toEqual([false, true, true, false, false]);
});

test("a scale mixes the colours of its stops", () => {
  const stops = `<cfvo type="min"/><cfvo type="num" val="20"/><cfvo type="max"/><color rgb="FF000000"/><color rgb="FFFFFFFF"/><color rgb="FF0000FF"/>`;
  const grounds = groundsOf(
    `<cfRule type="colorScale" priority="1"><colorScale>${stops}</colorScale></cfRule>`,
  );
  // The stops lie at 10, 20 and 40. The value 30 is halfway between the last two, so red and green
  // fall from 255 to 127.5, which rounds to 128, or 80 in hex.
  expect(grounds).toEqual(["000000", "ffffff", "8080ff", "0000ff", "0000ff"]);
});

test("a percentile may lie between two values", () => {
  // Among five numbers, 37.5 percent falls at index 4 * 0.375 = 1.5, between 20 and 30, so the
  // stop lies at 25. The value 20 is then 10/15 of the way: 170, or aa.
  const stops = `<cfvo type="min"/><cfvo type="percentile" val="37.5"/><color rgb="FF000000"/><color rgb="FFFFFFFF"/>`;
  const grounds = groundsOf(`<cfRule type="colorScale"><colorScale>${stops}</colorScale></cfRule>`);
  expect(grounds).toEqual(["000000", "aaaaaa", "ffffff", "ffffff", "ffffff"]);
});

test("a busy computer takes no colours away", () => {
  let time = 0;
  // Each look at the clock finds that a quarter of a second has passed.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => (time += 250));
  // Both ends are formulas that are worked out once, not moved along with each cell: 10 and 20 +
  // 30 = 50. So 20 lies a quarter of the way, which gives 64, or 40 in hex.
  const stops = `<cfvo type="formula" val="A1"/><cfvo type="formula" val="SUM(A2:A3)"/><color rgb="FF000000"/><color rgb="FFFFFFFF"/>`;
  const grounds = groundsOf(`<cfRule type="colorScale"><colorScale>${stops}</colorScale></cfRule>`);
  clock.mockRestore();
  expect(grounds).toEqual(["000000", "404040", "808080", "bfbfbf", "bfbfbf"]);
});

test("icons go by the point that a value has reached, or passed", () => {
  // The last point lies at 100 percent, the largest value 40, and gte="0" demands more than that.
  // No cell gets there, so 20 to 40 all stay at the middle icon.
  const points = `<cfvo type="num" val="0"/><cfvo type="num" val="20"/><cfvo type="percent" val="100" gte="0"/>`;
  const iconsOf = (attributes: string) =>
    looksUnder(
      `<cfRule type="iconSet" priority="1"><iconSet ${attributes}>${points}</iconSet></cfRule>`,
    ).map(({ icon, hidesValue }) => [icon?.set, icon?.place, hidesValue]);
  const lights = (place: number) => ["3TrafficLights1", place, undefined];
  expect(iconsOf("")).toEqual([0, 1, 1, 1, 1].map(lights));
  const flags = (place: number) => ["3Flags", place, true];
  const reversed = iconsOf('iconSet="3Flags" reverse="1" showValue="0"');
  // Reversing counts places from the other end: 0 becomes 2, while the middle one of three stays
  // 1.
  expect(reversed).toEqual([2, 1, 1, 1, 1].map(flags));
});

test("a rule that compares a cell looks at no other one", () => {
  const rule = `<cfRule type="cellIs" operator="lessThan" dxfId="0"><formula>9</formula></cfRule>`;
  const archive = openWorkbook({
    sheets: [
      `<sheetData>${column}</sheetData><conditionalFormatting sqref="A1:A9">${rule}</conditionalFormatting>`,
    ],
  });
  const cells = new CellBook(readModel(archive), "en-US");
  const { rows, ...sheet } = readSheet(archive);
  const rowsAskedFor = vi.fn(() => rows);
  // The getter replaces the plain property, so that any reading of the rows is noticed, even one
  // by a constructor. The loop below takes its rows from the variable instead.
  const lazy = Object.defineProperty({ ...sheet, rows }, "rows", { get: rowsAskedFor });
  const looks = new ConditionalLooks(lazy, cells, new SheetFormulas(lazy, cells));
  for (const { index, cells: own } of rows) looks.lookAt(index, 1, own[0], cells.lookOf());
  expect(rowsAskedFor).not.toHaveBeenCalled();
});

const newer = 'xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main"';
const cellNames = 'xmlns:xm="http://schemas.microsoft.com/office/excel/2006/main"';

// The older rule and the newer one share the id {1} and give one bar between them: hidden value
// and blue from the older, ends and negative colour from the newer. The automatic ends are -10 and
// 30, so zero lies at 10/40 = 0.25 and both bars start there. The expression holds for A2 alone,
// where 30 stands on both sheets.
test("newer rules have bars on both sides of zero, and ask for cells of other sheets", () => {
  const numbers = [-10, 30].map((number) => `<row><c><v>${number}</v></c></row>`).join("");
  const added = (rule: string) =>
    `<x14:conditionalFormatting ${cellNames}>${rule}<xm:sqref>A1:A2</xm:sqref></x14:conditionalFormatting>`;
  const archive = openWorkbook({
    names: { Beside: "'Sheet 2'!A1" },
    sheets: [
      `<sheetData>${numbers}</sheetData><conditionalFormatting sqref="A1:A2"><cfRule type="dataBar"><dataBar showValue="0">
        <cfvo type="min"/><cfvo type="max"/><color rgb="FF0000FF"/></dataBar>
        <extLst><ext ${newer}><x14:id>{1}</x14:id></ext></extLst></cfRule></conditionalFormatting>
      <extLst><ext ${newer}><x14:conditionalFormattings>${added(`<x14:cfRule type="dataBar" id="{1}">
        <x14:dataBar minLength="0" maxLength="100"><x14:cfvo type="autoMin"/><x14:cfvo type="autoMax"/>
        <x14:negativeFillColor rgb="FFFF0000"/><x14:axisColor rgb="FF000000"/></x14:dataBar></x14:cfRule>`)}
        ${added(`<x14:cfRule type="expression"><xm:f>AND(A1='Sheet 2'!A1,A1=Beside,'SHEET 2'!$B$2=1)</xm:f>
        <x14:dxf><font><b/></font></x14:dxf></x14:cfRule>`)}</x14:conditionalFormattings></ext></extLst>`,
      `<sheetData><row/><row><c><v>30</v></c><c><v>1</v></c></row></sheetData>`,
    ],
  });
  const cells = new CellBook(readModel(archive), "en-US");
  const sheet = readSheet(archive);
  const looks = openSheet(sheet, cells).conditions;
  // Enough time for all formulas in one pass, since nothing here asks a second time.
  looks.grantTime(60_000);
  const [below, above] = sheet.rows.map(({ index, cells: [cell] }) =>
    looks.lookAt(index, 1, cell, cells.lookOf()),
  );
  expect(below).toMatchObject({
    hidesValue: true,
    bar: { start: 0.25, end: 0, color: "FF0000" },
    font: { bold: false },
  });
  expect(above).toMatchObject({
    bar: { start: 0.25, end: 1, color: "0000FF" },
    font: { bold: true },
  });
});

test("each cell counts once under ranges that lie over each other", () => {
  const rows = [1, 2, 3, 4].map((row) => ({
    index: row,
    height: null,
    cells: [1, 2, 3, 4].map((col) => ({ row, col, value: { type: "empty" } as const })),
  }));
  const range = (startRow: number, startCol: number, endRow: number, endCol: number) => ({
    startRow,
    startCol,
    endRow,
    endCol,
  });
  // The second range shares cell 22 with the first, the third lies within the first, and the last
  // reaches beyond the rows there are. Cells have to come row by row, each one once.
  const ranges = [range(1, 1, 2, 2), range(2, 2, 3, 3), range(2, 1, 2, 1), range(4, 4, 9, 9)];
  const found = [...rangedCells(rows, ranges)].map(({ row, col }) => `${row}${col}`);
  expect(found).toEqual(["11", "12", "21", "22", "23", "32", "33", "44"]);
});

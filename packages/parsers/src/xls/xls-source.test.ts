/*
 * Checks what XlsSource makes of old workbooks: cells, formulas, notes, drawings, charts and
 * conditional formats. Some tests open a stored workbook, the others write the bytes of one record
 * by record, wrap them with writtenWorkbook, and read the result through open and readSheet. Rows
 * and columns of cells are counted from 0 in the records and from 1 in the results. Where
 * toMatchObject compares, properties that aren't named may hold anything, but arrays must have the
 * same length.
 */
import { readFileSync } from "node:fs";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { expect, test } from "vitest";
import { artType } from "../office-art/art-records.ts";
import { elementsOn, readSheet } from "../xlsx/workbook.fixture.ts";
import { chartType } from "./chart-records.ts";
import { bytesOf, type Content, record, words, writtenWorkbook } from "./xls-records.fixture.ts";
import { recordType } from "./xls-records.ts";
import { XlsSource } from "./xls-source.ts";

/**
 * Each call makes a new source, so nothing that one test has read is there for the next.
 */
const open = (file: Uint8Array) => new XlsSource(file, defaultResourcePolicy);
const fixture = () =>
  open(new Uint8Array(readFileSync(new URL("./fixtures/sales.xls", import.meta.url))));

test("cells keep their values and looks", () => {
  const source = fixture();
  const { styles, sharedStrings } = source.readFrame();
  const rows = new Map(readSheet(source).rows.map((row) => [row.index, row]));
  // Follows a cell to its format and on to the code of its number format, so that the test needn't
  // know the indices. A cell that is missing gets the first format.
  const cellAt = (row: number, column: number) => {
    const cell = rows.get(row)?.cells.find(({ col }) => col === column);
    const format = styles.cellXfs[cell?.styleIndex ?? 0]!;
    const code = styles.numFmts.find(({ numFmtId }) => numFmtId === format.numFmtId)?.formatCode;
    // A shared text is replaced by its entry in the table, which has no type. That is why some
    // values below are expected as a bare text and others with their type.
    const value = cell?.value.type === "shared" ? sharedStrings[cell.value.si] : cell?.value;
    return { value, format, code };
  };
  expect(cellAt(1, 1).value).toEqual({ text: "Sales 2024 — Übersicht" });
  expect(styles.fonts[cellAt(1, 1).format.fontId]).toMatchObject({
    name: "Calibri",
    size: 16,
    bold: true,
    color: "1F4E79",
  });
  const heading = cellAt(3, 1).format;
  expect(heading).toMatchObject({ alignH: "center", alignV: "center", wrapText: true });
  expect(styles.fills[heading.fillId]).toMatchObject({ patternType: "solid", fgColor: "4472C4" });
  expect(styles.borders[heading.borderId]?.left).toEqual({ style: "thin", color: "808080" });
  // 45,322 is the 31st of January 2024, counted in days as workbooks do. The number stays as it
  // is, and the format alone makes it a date.
  expect(cellAt(4, 2)).toMatchObject({ value: { number: 45322 }, code: "m/d/yyyy" });
  expect(cellAt(9, 6).value).toEqual({ type: "number", number: 10675.5 });
  expect(cellAt(12, 3).value).toEqual({ type: "boolean", boolean: true });
  expect(cellAt(12, 4).value).toEqual({ type: "error", error: "#DIV/0!" });
  expect(cellAt(12, 5).value).toEqual({ type: "text", text: "January!" });
  expect(cellAt(13, 1).format.textRotation).toBe(45);
  expect(cellAt(19, 1).value).toEqual({ text: "こんにちは世界" });
  // Longer than a record may be.
  expect(cellAt(27, 1).value).toEqual({ text: "long text ".repeat(900) });
  // The last, empty object asks for nothing but a third run: without it, the arrays would differ
  // in length.
  expect(cellAt(11, 1).value).toMatchObject({
    runs: [{ text: "Plain, " }, { text: "bold red", font: { bold: true, color: "FF0000" } }, {}],
  });
});

/**
 * The record begins with its own number, and the version of the program that calculated last is in
 * its last four bytes.
 */
const calculatedBy = (version: number) =>
  record(recordType.calculation, ...words(0x1c1, 0), [4, version]);

// A stored 0 may be a result or a sign that nobody has calculated. It is believed where the
// version is recent, and otherwise the formula is computed: A1 holds 2, so 2 times 3 gives 6. The
// last case stores an empty text in the same eight bytes, one word of 3 and three further words,
// the last of them 0xffff.
test.each<[string, readonly Uint8Array[], number, Content?]>([
  ["computed where no program has done so", [], 6],
  ["computed where an old one did", [calculatedBy(125_725)], 6],
  ["a result where a recent one has done so", [calculatedBy(191_029)], 0],
  ["computed where it is an empty text", [], 6, [[2, 3], ...words(0, 0, 0xffff)]],
])("the 0 of a formula is %s", (_name, globals, result, stored = [[8, 0]]) => {
  const number = record(recordType.number, ...words(0, 0, 0), [8, 2]);
  // A1 times 3.
  const tokens: Content = [[1, 0x44], ...words(0, 0xc000), [1, 0x1e], ...words(3), [1, 5]];
  // Row 0 and column 1 are B1, which is the second cell of the first row in the result.
  const place = words(0, 1, 0);
  // The place comes first, then eight bytes of result, six bytes that don't matter here, the
  // length of the tokens and the tokens themselves. Their length has to fit: 1 + 4 + 1 + 2 + 1
  // bytes are 9.
  const formula = record(
    recordType.formula,
    ...place,
    ...stored,
    [2, 0],
    [4, 0],
    [2, 9],
    ...tokens,
  );
  const { rows } = readSheet(open(writtenWorkbook({ globals, sheets: [[number, formula]] })));
  expect(rows[0]?.cells[1]?.value).toEqual({ type: "number", number: result });
});

// Heights are stored in twentieths of a point: 255 gives 12.75 and 500 gives 25. Without the flag
// 0x40 and without a record of a calculation, 255 says nothing about the text, and null leaves the
// height open. A different height such as 500 is kept even then.
test.each([
  ["as its text needs, by a program that draws no sheets", [], 255, 0, null],
  ["as its author chose in such a program", [], 255, 0x40, 12.75],
  ["as a program has measured that says how it computes", [calculatedBy(125_725)], 255, 0, 12.75],
  ["as a program has measured that doesn't", [], 500, 0, 25],
])("a row is as high %s", (_name, globals, twips, flags, height) => {
  // The words are the row, its first column, the one behind its last, and the height; the flags
  // take four bytes at the end.
  const row = record(recordType.row, ...words(0, 0, 1, twips, 0, 0), [4, flags]);
  const { rows } = readSheet(open(writtenWorkbook({ globals, sheets: [[row]] })));
  expect(rows[0]?.height).toBe(height);
});

// The formula on the first sheet names A1 by way of an entry that goes from sheet 1 to the last
// one given. With 1 as the last, this is the second sheet alone, whose A1 is 2. With 2, it spans
// two sheets, and the stored 0 stays rather than a sum of 4.
test.each([
  ["another sheet", 1, 2],
  ["several sheets at once, which nobody adds up", 2, 0],
])("a formula names %s", (_name, last, result) => {
  // The second record has one entry: book 0, first sheet 1, and the last sheet. The 0 behind 0x5a
  // in the tokens points to this entry.
  const globals = [
    record(recordType.supportingBook, ...words(3, 0x0401)),
    record(recordType.externalSheets, ...words(1, 0, 1, last)),
  ];
  const tokens: Content = [[1, 0x5a], ...words(0, 0, 0xc000)];
  // The 7 is the length of the tokens: one byte and three words.
  const own = [...words(0, 0, 0), [8, 0], ...words(0, 0, 0, 7)] as const;
  const formula = record(recordType.formula, ...own, ...tokens);
  const number = record(recordType.number, ...words(0, 0, 0), [8, 2]);
  const sheets = [[formula], [number], [number]];
  const { rows } = readSheet(open(writtenWorkbook({ globals, sheets })));
  expect(rows[0]?.cells[0]?.value).toEqual({ type: "number", number: result });
});

test("a name may stand for the cell above", () => {
  // The row 0xffff is an offset of -1, since a name has no cell of its own. It is reckoned from
  // the cell that uses the name.
  const above: Content = [[1, 0x3a], ...words(0, 0xffff, 0xc000)];
  // In the record of the name, [1, 1] is the length of the name and the 7 that of its formula. The
  // zero before the letter says that letters take one byte.
  const globals = [
    record(recordType.supportingBook, ...words(1, 0x0401)),
    record(recordType.externalSheets, ...words(1, 0, 0, 0)),
    record(
      recordType.definedName,
      ...words(0),
      [1, 0],
      [1, 1],
      ...words(7, 0, 0, 0, 0),
      "\0a",
      ...above,
    ),
  ];
  const number = record(recordType.number, ...words(0, 0, 0), [8, 2]);
  const result = [[8, 0], ...words(0, 0, 0, 5)] as const;
  // The formula stands in A2 and calls name 1, counted from 1. One row above A2 is A1, so the
  // result has to be 2 although 0 is stored.
  const named = record(recordType.formula, ...words(1, 0, 0), ...result, [1, 0x43], ...words(1, 0));
  const { rows } = readSheet(open(writtenWorkbook({ globals, sheets: [[number, named]] })));
  expect(rows[1]?.cells[0]?.value).toEqual({ type: "number", number: 2 });
});

// A2 has the subtotal of A1, which lies in a hidden row. Rows that were hidden by hand still
// count, so the result is 2; rows that a filter hides don't, and it is 0.
test.each([
  ["that its author hid", [], 2],
  ["but not one that a filter hides", [record(recordType.hidingFilter)], 0],
])("a subtotal counts a row %s", (_name, filter, result) => {
  // The flag 0x20 hides the row. Nothing in the row itself tells who hid it, which is why the
  // filter has to be looked up for the whole sheet.
  const hidden = record(recordType.row, ...words(0, 0, 1, 255, 0, 0), [4, 0x20]);
  const number = record(recordType.number, ...words(0, 0, 0), [8, 2]);
  const cell: Content = [[1, 0x24], ...words(0, 0xc000)];
  const tokens: Content = [[1, 0x1e], ...words(9), ...cell, [1, 0x42], [1, 2], ...words(344)];
  const own = [...words(1, 0, 0), [8, 0], ...words(0, 0, 0, 12)] as const;
  // The record of the filter is empty, for its presence alone is what matters.
  const sheet = [...filter, hidden, number, record(recordType.formula, ...own, ...tokens)];
  const { rows } = readSheet(open(writtenWorkbook({ sheets: [sheet] })));
  expect(rows[1]?.cells[0]?.value).toEqual({ type: "number", number: result });
});

// A2 is the subtotal of A1 and has its result of 2. A3 is that of A1 to A2 with a stored 0, so it
// is computed. It must leave out A2, being a subtotal itself: the result is 2, not 4.
test("a subtotal without a result leaves out one that has it", () => {
  const number = record(recordType.number, ...words(0, 0, 0), [8, 2]);
  const subtotal = (row: number, result: number) => {
    // The area reaches from row 0 to the row above the subtotal, so the second one covers the
    // first.
    const cells: Content = [[1, 0x25], ...words(0, row - 1, 0xc000, 0xc000)];
    const tokens: Content = [[1, 0x1e], ...words(9), ...cells, [1, 0x42], [1, 2], ...words(344)];
    const own = [...words(row, 0, 0), [8, result], ...words(0, 0, 0, 16)] as const;
    return record(recordType.formula, ...own, ...tokens);
  };
  const sheet = [number, subtotal(1, 2), subtotal(2, 0)];
  const { rows } = readSheet(open(writtenWorkbook({ sheets: [sheet] })));
  expect(rows.map(({ cells }) => cells[0]?.value)).toMatchObject(Array(3).fill({ number: 2 }));
});

/**
 * The low byte of the column, 0xff, is an offset of -1. From B1 this is A1, and from B2 it is A2.
 */
const cellBefore: Content = [[1, 0x4c], ...words(0, 0xc0ff)];
/**
 * Unlike the cell above, this area has fixed numbers: rows 0 to 1 of the first column, which is A1
 * to A2.
 */
const firstTwoCells: Content = [[1, 0x65], ...words(0, 1, 0xc000, 0xc000)];

// Both ways keep the tokens once for two cells. A1 and A2 hold 2 and 4, and times 3 they give 6 in
// B1 and 12 in B2. The third value of a case is the count of words that come between the range and
// the length of the tokens, and it differs between the two types.
test.each([
  ["copies of one formula reckon with their own cells", recordType.sharedFormula, 1, cellBefore],
  ["an array formula fills its cells", recordType.arrayFormula, 3, firstTwoCells],
])("%s", (_name, type, unread, cells) => {
  const [two, four] = [2, 4].map((value, row) =>
    record(recordType.number, ...words(row, 0, 0), [8, value]),
  );
  // Instead of a formula, both cells have five bytes that point to row 0 and column 1, where the
  // common formula begins.
  const [first, second] = [0, 1].map((row) => {
    const result: Content = [[8, 0], ...words(0, 0, 0)];
    return record(
      recordType.formula,
      ...words(row, 1, 0),
      ...result,
      [2, 5],
      [1, 1],
      ...words(0, 1),
    );
  });
  const tokens = bytesOf([...cells, [1, 0x1e], ...words(3), [1, 5]]);
  // The rows of the range take two bytes each, but its columns one.
  const range: Content = [...words(0, 1), [1, 1], [1, 1]];
  const common = record(type, ...range, ...words(...Array(unread).fill(0), tokens.length), tokens);
  // The common formula stands right behind the first cell that uses it. The second cell comes
  // later and must find it by its place.
  const sheet = [two!, first!, common, four!, second!];
  const { rows } = readSheet(open(writtenWorkbook({ sheets: [sheet] })));
  expect(rows.map((row) => row.cells[1]?.value)).toMatchObject([{ number: 6 }, { number: 12 }]);
});

test("what is around the cells comes with them", () => {
  const source = fixture();
  const sheet = readSheet(source);
  // Column 8 has the width 0 because it is hidden, whatever width is stored with it.
  expect(sheet).toMatchObject({
    mergeCells: [{ startRow: 10, startCol: 1, endRow: 10, endCol: 3 }],
    colWidths: { 1: 24, 2: 13.5, 8: 0 },
  });
  const picture = sheet.objects.find(({ elements }) => elements[0]?.type === "picture");
  expect(picture).toMatchObject({
    elements: [{ mimeType: "image/png" }],
    anchor: { from: { col: 3, row: 10 } },
  });
  // A PNG has these three letters behind its first byte, so this shows that the path leads to the
  // picture itself.
  expect(source.file.read(elementsOn(sheet, "picture")[0]!.imagePath).subarray(1, 4)).toEqual(
    new TextEncoder().encode("PNG"),
  );
  const { dxfs } = source.readFrame().styles;
  // Each rule gets the look that it points to, so that the looks can be compared without their
  // indices. A rule without an index finds nothing at -1.
  const [below, between, march] = sheet.conditionalFormats.map(({ rule }) => ({
    ...rule,
    change: "dxfId" in rule && dxfs[rule.dxfId ?? -1],
  }));
  expect(below).toMatchObject({
    operator: "lessThan",
    operands: ["1300"],
    change: { font: { color: "9C0006" }, fill: { fgColor: "FFC7CE" } },
  });
  expect(between).toMatchObject({ operator: "between", operands: ["2000", "4000"] });
  // The operand is the text of a formula, hence the quotes within the string.
  expect(march).toMatchObject({ operator: "equal", operands: ['"March"'] });
});

test("charts show the cells that they name", () => {
  const [columns, pie, lines, points] = elementsOn(readSheet(fixture()), "chart").map(
    ({ chart }) => chart,
  );
  // The second series is checked by its name and colour alone, but it has to be there and come
  // second.
  expect(columns).toMatchObject({
    chartType: "clusteredColumn",
    title: "Amounts",
    catAxis: { title: "Months" },
    valAxis: { min: 0 },
    categories: ["January", "February", "March", "April", "May", "June"],
    series: [
      { name: "Amount", color: "4472C4", values: [1234.5, 980.25, 1500, 2200.75, 1750, 3010] },
      { name: "Total so far", color: "ED7D31" },
    ],
  });
  expect(pie).toMatchObject({ chartType: "pie", legendPos: "b" });
  expect(pie?.series[0]?.seriesDataLabels).toMatchObject({ showPercent: true, showVal: false });
  expect(lines).toMatchObject({
    chartType: "line",
    series: [{ lineColor: "C00000", markerSymbol: "circle" }, { showMarker: false }],
  });
  expect(points).toMatchObject({ chartType: "scatter", series: [{ lineHidden: true }] });
});

test("the older edition keeps its texts in a code page", () => {
  // The word in the bytes of code page 1251, one byte a letter. It is a string of Latin letters
  // until the code page is applied.
  const привет = String.fromCharCode(0xcf, 0xf0, 0xe8, 0xe2, 0xe5, 0xf2);
  // The label is in A2 and the formula in B2, with 0xffff in its last word of result, which says
  // that a text follows in the next record. That record has no place of its own and belongs to the
  // formula before it. The last record is in A1, so the rows also have to be sorted.
  const file = writtenWorkbook({
    isOlder: true,
    globals: [record(recordType.codePage, [2, 1251])],
    sheets: [
      [
        record(recordType.label, ...words(1, 0, 0, привет.length), привет),
        record(recordType.formula, ...words(1, 1, 0), ...words(0, 0, 0, 0xffff), ...words(0, 0, 0)),
        record(recordType.formulaText, [2, 2], привет.slice(0, 2)),
        record(recordType.richLabel, ...words(0, 0, 0, 2), привет.slice(0, 2), [1, 0]),
      ],
    ],
  });
  const cells = readSheet(open(file)).rows.map((row) => row.cells.map(({ value }) => value));
  expect(cells).toEqual([
    [{ type: "text", text: "Пр" }],
    [
      { type: "text", text: "Привет" },
      { type: "text", text: "Пр" },
    ],
  ]);
});

// The formula has no tokens, as the last 0 is their length. So 42 can come from nowhere but the
// stored result, which must lie at the same place under all three numbers.
test.each([
  ["its own", recordType.formula],
  ["the third", recordType.formulaOfThird],
  ["the fourth", recordType.formulaOfFourth],
])("formulas have their results with the number of %s edition", (_name, type) => {
  const formula = record(type, ...words(0, 0, 0), [8, 42], ...words(0, 0, 0, 0));
  const [row] = readSheet(open(writtenWorkbook({ sheets: [[formula]] }))).rows;
  expect(row?.cells[0]?.value).toEqual({ type: "number", number: 42 });
});

test("rows come in their order, and frozen panes keep what was scrolled away", () => {
  const number = (row: number, column: number, value: number) =>
    record(recordType.number, ...words(row, column, 0), [8, value]);
  // Frozen, with grid lines, and from right to left. The missing 0x10 is what makes the sheet hide
  // its zeros.
  const frozen = 0x8 | 0x2 | 0x40;
  // The row record gives row 2 a height of 600 twentieths, which is 30 points, and hides it with
  // 0x20. The cells come as A2, A1 and B2 on purpose. The view begins at row 2, counted from 0,
  // and the pane freezes one column and three rows.
  const file = writtenWorkbook({
    sheets: [
      [
        record(recordType.row, ...words(1, 0, 1, 600, 0, 0), [4, 0x60]),
        ...[number(1, 0, 5), number(0, 0, 1), number(1, 1, 6)],
        record(recordType.view, ...words(frozen, 2, 0)),
        record(recordType.pane, ...words(1, 3, 5, 1)),
      ],
    ],
  });
  const sheet = readSheet(open(file));
  expect(sheet.isRightToLeft).toBe(true);
  // Row 1 has no record of its own, so it is not marked as hidden and its height is null.
  expect(
    sheet.rows.map(({ index, hidden, height, cells }) => [
      ...[index, hidden, height],
      ...cells.map(({ value }) => value.type === "number" && value.number),
    ]),
  ).toEqual([
    [1, undefined, null, 1],
    [2, true, 30, 5, 6],
  ]);
  // Two rows were scrolled away and three are frozen, so the frozen part ends at row 5 and shows
  // from row 3.
  expect(sheet).toMatchObject({
    freezeRows: 5,
    freezeCols: 1,
    frozenFrom: { row: 3, col: 1 },
    hidesZeros: true,
  });
});

/**
 * Records of a chart nest: children stand between a begin and an end behind their parent. Without
 * children, both are left out and a plain record remains.
 */
const node = (type: number, content: Content, ...children: readonly Uint8Array[]) =>
  bytesOf([
    record(type, ...content),
    ...(children.length > 0 ? [record(chartType.begin), ...children, record(chartType.end)] : []),
  ]);

test("cells have their notes and links", () => {
  // The count includes the zero that ends the text: "ab" has a count of 3 and then three words.
  const wide = (text: string): Content => [
    [4, text.length + 1],
    ...words(...Array.from(`${text}\0`, (letter) => letter.charCodeAt(0))),
  ];
  // The sixteen bytes of a class. Its first four are what readTarget compares, and the other
  // twelve are skipped.
  const addressClass = bytesOf([[4, 0x79eac9e0], new Uint8Array(12)]);
  // The range covers one row and the first column. The sixteen zeros and the 2 behind them are the
  // twenty bytes that readTarget skips before the flags.
  const link = (row: number, flags: number, ...content: Content) =>
    record(
      recordType.link,
      ...words(row, row, 0, 0),
      new Uint8Array(16),
      [4, 2],
      [4, flags],
      ...content,
    );
  const address = "https://example.org/";
  // The count of letters is dropped here, because an address behind a class has its length in
  // bytes: 20 letters and a zero are 42.
  const [, ...letters] = wide(address);
  // The note is at row 1 and column 2 and names object 7, which has the text. So the object, its
  // text and the note have to be joined by this number.
  const file = writtenWorkbook({
    sheets: [
      [
        record(recordType.object, ...words(0x15, 18, 25, 7), new Uint8Array(14)),
        record(recordType.drawnText, new Uint8Array(10), ...words(9), new Uint8Array(6)),
        record(recordType.continued, [1, 0], "Ann:\rWhy?"),
        record(recordType.continued, new Uint8Array(8)),
        record(recordType.note, ...words(1, 2, 0, 7, 3), [1, 0], "Ann"),
        record(
          recordType.formula,
          ...words(4, 0, 0),
          new Uint8Array(8),
          ...words(0, 0, 0, 10),
          ...([
            [1, 0x17],
            [1, 2],
            [1, 0],
          ] as const),
          "#A",
          ...([
            [1, 0x42],
            [1, 1],
            [2, 359],
          ] as const),
        ),
        link(0, 0x3, addressClass, [4, letters.length * 2], ...letters),
        link(1, 0x8, ...wide("'Sheet 1'!B3")),
      ],
    ],
  });
  const { comments, links, rows } = readSheet(open(file));
  expect(rows[0]?.cells[0]?.formula).toBe('HYPERLINK("#A")');
  // The text begins with the author's name, a colon and a line break. These are taken off, as the
  // message has an author of its own.
  expect(comments).toEqual([{ row: 2, col: 3, messages: [{ author: "Ann", text: "Why?" }] }]);
  // Flag 0x1 leads to the address and flag 0x8 to the place within the workbook, which gives the
  // two kinds of target.
  expect(links?.map(({ range, target }) => [range.startRow, target])).toEqual([
    [1, { kind: "external", url: address }],
    [2, { kind: "internal", ref: "'Sheet 1'!B3" }],
  ]);
});

test("a chart remembers cells that aren't here and axes that were deleted, and takes usual colours", () => {
  // The first source is that of the values, the second that of the categories. Neither names
  // cells, so the chart has to use the numbers that are stored with it.
  const series = node(
    ...([chartType.series, words(1, 1, 2, 2)] as const),
    record(chartType.source, [1, 1], [1, 2], ...words(0, 0, 0)),
    // Categories that are numbers are months.
    record(chartType.source, [1, 2], [1, 2], ...words(0, 17, 0)),
    record(chartType.seriesGroup, [2, 0]),
  );
  const axis = (kind: number, ...content: readonly Uint8Array[]) =>
    node(chartType.axis, words(kind), ...content);
  // Powers of ten, from 1 to 1,000.
  const scale = record(
    ...([chartType.valueRange, [8, 0], [8, 3], [8, 1], [8, 1], [8, 0]] as const),
    ...words(0x2c),
  );
  // The last word turns the labels: 255 isn't an angle but stands for letters below each other.
  const stacked = record(chartType.ticks, new Uint8Array(28), [2, 255]);
  const isShown = 4;
  // An axis whose line lacks the flag 4 is one that was deleted. The two axes differ in it, and so
  // does their hidden below.
  const line = (flags: number) => [
    record(chartType.axisLine, ...words(0)),
    record(chartType.line, [4, 0], ...words(0, 0, flags, 0)),
  ];
  const group = node(
    chartType.group,
    words(...Array(10).fill(0)),
    record(chartType.bars, ...words(0, 50, 0)),
  );
  // In the numbers that a chart keeps, the row is the point and the column is the series.
  const point = (row: number, column: number, value: number) =>
    record(recordType.number, ...words(row, column, 0), [8, value]);
  // What follows the first storedKind are values and what follows the second are categories.
  // Series 0 has the values 10 and 20, and series 1 has 30. The category "May" is in row 1, so the
  // first one is an empty text. For series 1, the category is 39,173, the 1st of April 2007, with
  // a format for months.
  const chart = [
    node(
      ...([chartType.chart, []] as const),
      ...[series, series],
      node(
        ...([chartType.axisGroup, words(0)] as const),
        ...[axis(0, stacked, ...line(0)), axis(1, scale, ...line(isShown)), group],
      ),
      node(
        ...([chartType.frame, words(0, 0)] as const),
        record(chartType.line, [4, 0], ...words(0, 0xffff, 1, 0)),
        record(chartType.area, [4, 0x0000ff], [4, 0xffffff], ...words(5, 0)),
      ),
    ),
    record(chartType.storedKind, [2, 1]),
    ...[point(0, 0, 10), point(1, 0, 20), point(0, 1, 30)],
    record(chartType.storedKind, [2, 2]),
    record(recordType.label, ...words(1, 0, 0, 3), [1, 0], "May"),
    point(0, 1, 39_173),
  ];
  const sheet = readSheet(open(writtenWorkbook({ sheets: [chart], isChart: true })));
  expect(sheet).toMatchObject({ isChart: true, rows: [] });
  expect(elementsOn(sheet, "chart")[0]?.chart).toMatchObject({
    chartType: "clusteredColumn",
    valAxis: { min: 1, max: 1000, hidden: false },
    catAxis: { hidden: true, labelRotation: "wordArtVert" },
    categories: ["", "May"],
    chartBorderColor: "000000",
    chartBorderWidthEmu: 9525,
    chartFill: { fillType: "pattern", preset: "dkHorz" },
    series: [
      { values: [10, 20], color: "9999FF" },
      { values: [30], color: "993366", categoriesNumeric: true, catFormatCode: "mmm-yy" },
    ],
  });
});

// The two flags differ in 0x40, which marks a title that was deleted. In both cases the text box
// of the title has no text, so the name can come from the series alone.
test.each([
  ["bears its name", 0x30, "Rain"],
  ["has no title once the author deleted it", 0x70, undefined],
])("a chart of a single series %s", (_name, flags, title) => {
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  const chart = node(
    ...([chartType.chart, []] as const),
    node(
      ...([chartType.series, words(1, 1, 2, 2)] as const),
      record(chartType.text, [2, 0], [1, 4], [1, 0], "Rain"),
      record(chartType.seriesGroup, [2, 0]),
    ),
    node(
      ...([chartType.textBox, words(...Array(12).fill(0), flags)] as const),
      record(chartType.linkedObject, ...words(1, 0, 0)),
    ),
    node(chartType.axisGroup, words(0), group),
  );
  const sheet = readSheet(open(writtenWorkbook({ sheets: [[chart]], isChart: true })));
  expect(elementsOn(sheet, "chart")[0]?.chart.title).toBe(title);
});

// Places are in 4,000ths of the chart: 3,000 gives 0.75 and 400 gives 0.1. The width of 2,000
// would be 0.5, but a quarter is all that is left to the right of 0.75. In the second case the
// flags leave both places to the program, and no layout may come out.
test.each([
  ["stand where their author put them", 0x10, 0x10, { x: 0.75, y: 0.1, w: 0.25, h: 0.5 }],
  ["find their places by themselves", 0x1f, 0, undefined],
])("the legend and the plot of a chart %s", (_name, legendFlags, settings, place) => {
  // Wider than the chart.
  const legend = record(
    ...([chartType.legend, [4, 3000], [4, 400], [4, 2000], [4, 2000]] as const),
    ...([
      [1, 7],
      [1, 1],
      [2, legendFlags],
    ] as const),
  );
  const group = node(
    chartType.group,
    words(...Array(10).fill(0)),
    record(chartType.bars, ...words(0, 50, 0)),
    legend,
  );
  // The plot begins at 400 and is 2,000 wide, hence the width of 0.5 at the end.
  const position = record(
    chartType.position,
    ...words(2, 2),
    [4, 400],
    [4, 0],
    [4, 2000],
    [4, 4000],
  );
  const chart = node(
    chartType.chart,
    [],
    record(chartType.sheetSettings, ...words(settings, 0)),
    node(chartType.axisGroup, words(0), position, group),
  );
  const sheet = readSheet(open(writtenWorkbook({ sheets: [[chart]], isChart: true })));
  const { legendManualLayout, plotAreaManualLayout } = elementsOn(sheet, "chart")[0]!.chart;
  // Without an expected place this compares with an empty object and so passes for whatever comes.
  // The next line is what then demands that there is no layout.
  expect({ ...legendManualLayout }).toMatchObject(place ?? {});
  expect(legendManualLayout === undefined).toBe(place === undefined);
  expect(plotAreaManualLayout?.w).toBe(place && 0.5);
});

const IS_DATE = 0x10;

/**
 * The range has the first and last date, the major step and its unit, the minor step and its unit,
 * the unit in which the ends are counted, a word that doesn't matter here, and the flags.
 */
function chartOfDates(date1904: boolean, ...range: readonly number[]) {
  const dates = record(chartType.dateRange, ...words(...range));
  const axis = node(chartType.axis, words(0), dates);
  const lines = record(chartType.lines, [2, 0]);
  const group = node(chartType.group, words(...Array(10).fill(0)), lines);
  const chart = node(chartType.chart, [], node(chartType.axisGroup, words(0), axis, group));
  const globals = [record(recordType.date1904, [2, Number(date1904)])];
  const file = writtenWorkbook({ globals, sheets: [[chart]], isChart: true });
  return elementsOn(readSheet(open(file)), "chart")[0]!.chart;
}

// The ends become days. 1,287 months are 107 years and 3 months, so from 1900 they lead to April
// 2007, which is day 39,173. 1,431 months from 1904 lead to April 2023, day 43,555 of that
// calendar. Year 100 is 2000, beginning with day 36,526. Days stay as they are.
test.each([
  ["months since 1900", false, 1, [1287, 1299], [39_173, 39_539]],
  ["months since 1904", true, 1, [1431, 1435], [43_555, 43_677]],
  ["years", false, 2, [100, 101], [36_526, 36_892]],
  ["days", true, 0, [43_555, 43_677], [43_555, 43_677]],
])("the ends of an axis are counted in %s", (_name, date1904, unit, [first, last], ends) => {
  const [min, max] = ends;
  // The steps have units of their own, apart from that of the ends: 1 gives months and 0 gives
  // days in all four cases.
  expect(chartOfDates(date1904, first!, last!, 2, 1, 1, 0, unit, 0, IS_DATE)).toMatchObject({
    date1904,
    catAxis: {
      dateAxis: { min, max, majorUnit: 2, majorTimeUnit: "months", minorTimeUnit: "days" },
    },
  });
});

test("an axis that would show dates has none where its cells have none", () => {
  const goesByCells = 0x80;
  // The flag for dates is set here too. The flag 0x80 leaves the choice to the cells, and as this
  // chart has none, it must win over the other.
  const chart = chartOfDates(false, 0, 0, 0, 0, 0, 0, 0, 0, IS_DATE | goesByCells | 0xf);
  expect(chart.catAxis?.dateAxis).toBeUndefined();
});

test.each([
  ["keep their colour", 0, {}],
  ["take the other one", 2, { invertedFill: { fillType: "solid", color: "00FF00" } }],
])("bars below zero %s", (_name, flags, look) => {
  // Colours have red in their lowest byte: 0x0000ff is FF0000. The first colour fills the bars,
  // and the second counts for those below zero if the flag 2 is set.
  const area = record(chartType.area, [4, 0x0000ff], [4, 0x00ff00], ...words(1, flags));
  const series = node(
    ...([chartType.series, words(1, 1, 2, 2)] as const),
    node(chartType.dataFormat, words(0xffff, 0, 0, 0), area),
    record(chartType.seriesGroup, [2, 0]),
  );
  const bars = record(chartType.bars, ...words(0, 50, 0));
  const group = node(chartType.group, words(...Array(10).fill(0)), bars);
  const chart = node(chartType.chart, [], series, node(chartType.axisGroup, words(0), group));
  const sheet = readSheet(open(writtenWorkbook({ sheets: [[chart]], isChart: true })));
  const [drawn] = elementsOn(sheet, "chart")[0]!.chart.series;
  expect(drawn).toMatchObject({ color: "FF0000", ...look });
  // Comparing with true lets a missing property count as false, so the first case may leave it
  // out.
  expect(drawn?.invertIfNegative === true).toBe(flags === 2);
});

// The third word of the format is the number of the automatic colour, the second the place of the
// series. The two that stayed keep numbers 2 and 1. By their places they would take the colours 0
// and 1 instead.
test("bars keep their automatic colours when the ones before them are removed", () => {
  const stayed = [2, 1].map((color, place) =>
    node(
      ...([chartType.series, words(1, 1, 2, 2)] as const),
      node(chartType.dataFormat, words(0xffff, place, color, 0)),
      record(chartType.seriesGroup, [2, 0]),
    ),
  );
  const bars = record(chartType.bars, ...words(0, 50, 0));
  const group = node(chartType.group, words(...Array(10).fill(0)), bars);
  const chart = node(chartType.chart, [], ...stayed, node(chartType.axisGroup, words(0), group));
  const sheet = readSheet(open(writtenWorkbook({ sheets: [[chart]], isChart: true })));
  const colors = elementsOn(sheet, "chart")[0]?.chart.series.map(({ color }) => color);
  expect(colors).toEqual(["FFFFCC", "993366"]);
});

test("automatic markers that no line joins, and titles without a font, look as they did", () => {
  const noLine = record(chartType.line, [4, 0], ...words(5, 0, 0, 0));
  const isAutomatic = 1;
  // The marker is automatic, so its own colours, both 0, must not be used: the result is 000080
  // and not black.
  const marker = record(chartType.marker, [4, 0], [4, 0], ...words(2, isAutomatic, 0, 0), [4, 60]);
  const series = node(
    ...([chartType.series, words(1, 1, 2, 2)] as const),
    record(chartType.text, [2, 0], [1, 4], [1, 0], "Rate"),
    node(chartType.dataFormat, words(0xffff, 0, 0, 0), noLine, marker),
    record(chartType.seriesGroup, [2, 0]),
  );
  const text = (...content: readonly Uint8Array[]) =>
    node(chartType.textBox, words(...Array(16).fill(0)), ...content);
  // This text box is linked to nothing, and so gives the font for texts that have none. The title
  // below has no font record and takes it from here.
  const usual = text(record(chartType.font, [2, 0]));
  const title = text(record(chartType.linkedObject, ...words(1, 0, 0)));
  const scatter = record(chartType.scatter, ...words(100, 1, 0));
  const group = node(chartType.group, words(...Array(10).fill(0)), scatter);
  const plot = node(chartType.axisGroup, words(0), group);
  const chart = node(chartType.chart, [], series, usual, title, plot);
  // The height is 200 twentieths of a point, so 10 points or 1,000 hundredths. A weight of 400 is
  // not bold.
  const font = record(recordType.font, ...words(200, 0, 0x7fff, 400, 0, 0, 0), [1, 1], [1, 0], "A");
  const workbook = { globals: [font], sheets: [[chart]], isChart: true };
  const drawn = elementsOn(readSheet(open(writtenWorkbook(workbook))), "chart")[0]!.chart;
  expect(drawn).toMatchObject({ title: "Rate", titleFontSizeHpt: 1000, titleFontBold: false });
  expect(drawn.series[0]?.markerFill).toEqual({ fillType: "solid", color: "000080" });
});

test("a title keeps its place, its lines and the fonts of its letters", () => {
  // The weight makes a font bold at 700 but not at 400. A shift of 2 sets the letters lower, which
  // the result has as a baseline of -0.25.
  const font = (weight: number, shift: number) =>
    record(recordType.font, ...words(220, 0, 0x7fff, weight, shift, 0, 0), [1, 1], [1, 0], "A");
  // The place is in 4,000ths and may be negative: -1,000 gives -0.25, so it has to be read as a
  // signed number. The two font changes are pairs of a letter and a font: from letter 0 the second
  // font, from letter 4 the first.
  const title = node(
    ...([chartType.textBox, words(...Array(16).fill(0))] as const),
    record(chartType.font, [2, 0]),
    record(chartType.position, ...words(2, 2), [4, -1000], [4, 400], [8, 0]),
    record(chartType.fontChanges, ...words(2, 0, 1, 4, 0)),
    record(chartType.text, [2, 0], [1, 6], [1, 0], "Bold\nx"),
    record(chartType.linkedObject, ...words(1, 0, 0)),
  );
  const chart = node(chartType.chart, [], title, node(chartType.axisGroup, words(0)));
  const workbook = { globals: [font(400, 2), font(700, 0)], sheets: [[chart]], isChart: true };
  const sheet = readSheet(open(writtenWorkbook(workbook)));
  // The line break follows the word directly and becomes a run of its own, so "Bold" and "x" stay
  // apart even where lines are split.
  expect(elementsOn(sheet, "chart")[0]?.chart).toMatchObject({
    title: "Bold\nx",
    titleManualLayout: { x: -0.25, y: 0.1 },
    titleRichRuns: [
      { text: "Bold", bold: true },
      { text: "\n" },
      { text: "x", bold: false, baseline: -0.25 },
    ],
  });
});

test("the table of a chart's numbers has the marks and the font of its own", () => {
  const box = node(chartType.textBox, words(...Array(16).fill(0)), record(chartType.font, [2, 0]));
  // Bits 0 and 3 are set: lines across and the keys of the series. The two bits between them, for
  // lines down and the outline, are not. The text box with the font lies within a legend, one
  // level deeper than the table's own records.
  const table = node(chartType.dataTable, words(0b1001), node(chartType.legend, [], box));
  const chart = node(chartType.chart, [], node(chartType.axisGroup, words(0)), table);
  // 240 twentieths of a point are 12 points, given as 1,200 hundredths.
  const font = record(recordType.font, ...words(240, 0, 0x7fff, 400, 0, 0, 0), [1, 1], [1, 0], "A");
  const workbook = { globals: [font], sheets: [[chart]], isChart: true };
  const sheet = readSheet(open(writtenWorkbook(workbook)));
  const marks = { showHorzBorder: true, showVertBorder: false, showOutline: false, showKeys: true };
  expect(elementsOn(sheet, "chart")[0]?.chart.dataTable).toMatchObject({
    ...marks,
    fontSizeHpt: 1200,
  });
});

test("the title of an axis stands where its text was last", () => {
  // The text box itself says 400 and 1,000, which in 4,000ths are 0.1 and 0.25. The position
  // record has 126 and 573, and these must not be taken for the place. The link to 2 makes it the
  // title of the value axis.
  const title = node(
    chartType.textBox,
    [[8, 0], [4, 400], [4, 1000], [4, 300], [4, 200], ...words(0, 0, 0, 0)],
    record(chartType.position, ...words(2, 2), [4, 126], [4, 573], [8, 0]),
    record(chartType.text, [2, 0], [1, 4], [1, 0], "Rate"),
    record(chartType.linkedObject, ...words(2, 0, 0)),
  );
  const bars = record(chartType.bars, ...words(0, 50, 0));
  const group = node(chartType.group, words(...Array(10).fill(0)), bars);
  const plot = node(chartType.axisGroup, words(0), node(chartType.axis, words(1)), title, group);
  const file = writtenWorkbook({ sheets: [[node(chartType.chart, [], plot)]], isChart: true });
  expect(elementsOn(readSheet(open(file)), "chart")[0]?.chart.valAxis).toMatchObject({
    title: "Rate",
    titleManualLayout: { xMode: "edge", x: 0.1, yMode: "edge", y: 0.25 },
  });
});

test("labels stand where the text that is linked to their series says", () => {
  const series = (place: number) =>
    node(
      ...([chartType.series, words(1, 1, 2, 2)] as const),
      node(
        ...([chartType.dataFormat, words(0xffff, place, 0, 0)] as const),
        record(chartType.label, [2, 1]),
      ),
      record(chartType.seriesGroup, [2, 0]),
    );
  // The link holds the number of the series, and 0xffff stands for the whole series rather than
  // one of its points. The source gives number format 9, which is "0%".
  const labels = (place: number, position: number) =>
    node(
      ...([chartType.textBox, words(...Array(14).fill(0), position, 0)] as const),
      record(chartType.source, [1, 0], [1, 1], ...words(1, 9, 0)),
      record(chartType.linkedObject, ...words(4, place, 0xffff)),
    );
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  // The labels come in the opposite order of their series, so matching them by their order would
  // swap the two: position 6 is below and belongs to series 0, position 5 is above and belongs to
  // series 1.
  const chart = node(
    ...([chartType.chart, []] as const),
    ...[series(0), series(1), labels(1, 5), labels(0, 6)],
    node(chartType.axisGroup, words(0), group),
  );
  const sheet = readSheet(open(writtenWorkbook({ sheets: [[chart]], isChart: true })));
  const looks = elementsOn(sheet, "chart")[0]?.chart.series.map((one) => one.seriesDataLabels);
  const shown = { showVal: true, formatCode: "0%" };
  expect(looks).toMatchObject([
    { ...shown, position: "b" },
    { ...shown, position: "t" },
  ]);
});

// In the file, trend lines and error bars are series too. The chart has four of them, but three
// name the first one as their parent, so one series remains and has the others as its parts.
test("trend lines and error bars belong to the series that they name", () => {
  const series = (...content: readonly Uint8Array[]) =>
    node(...([chartType.series, words(1, 1, 2, 2)] as const), ...content);
  // The parent is counted from 1, so this is the series that comes first.
  const ofFirst = record(chartType.seriesParent, [2, 1]);
  // The fourth value is no number, which means that the line isn't forced through a point of the
  // axis. It has to come out as missing and not as NaN.
  const trend = record(
    ...([
      chartType.trendLine,
      [1, 0],
      [1, 2],
      [8, Number.NaN],
      [1, 1],
      [1, 0],
      [8, 1.5],
      [8, 0],
    ] as const),
  );
  const custom = 4;
  // Side 3 gives the upper bars and side 4 the lower ones. Their lengths are custom, so they come
  // from the numbers stored with the chart.
  const errors = (side: number) =>
    record(
      ...([chartType.errorBars, [1, side], [1, custom], [1, 0], [1, 1], [8, 0], [2, 2]] as const),
    );
  const line = record(chartType.line, [4, 0x0000ff], ...words(0, 0, 0, 0));
  const look = node(chartType.dataFormat, words(0xffff, 1, 0, 0), line);
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  const point = (row: number, column: number, value: number) =>
    record(recordType.number, ...words(row, column, 0), [8, value]);
  // The column of a point counts the extra series as well: column 2 has the upper bars with 1 and
  // 2, column 3 the lower ones with a single 3. That one counts for both points, hence [3, 3].
  const chart = [
    node(
      ...([chartType.chart, []] as const),
      series(record(chartType.seriesGroup, [2, 0])),
      series(ofFirst, look, trend),
      ...[series(ofFirst, errors(3)), series(ofFirst, errors(4))],
      node(chartType.axisGroup, words(0), group),
    ),
    record(chartType.storedKind, [2, 1]),
    ...[point(0, 0, 10), point(1, 0, 20), point(0, 2, 1), point(1, 2, 2), point(0, 3, 3)],
  ];
  const sheet = readSheet(open(writtenWorkbook({ sheets: [chart], isChart: true })));
  expect(elementsOn(sheet, "chart")[0]?.chart.series).toMatchObject([
    {
      values: [10, 20],
      trendLines: [
        { type: "poly", order: 2, forward: 1.5, displayEquation: true, line: { color: "FF0000" } },
      ],
      errBars: [{ direction: "y", plus: [1, 2], minus: [3, 3], noEndCap: true }],
    },
  ]);
  expect(
    elementsOn(sheet, "chart")[0]?.chart.series[0]?.trendLines?.[0]?.intercept,
  ).toBeUndefined();
});

test("rules that newer programs add shade cells, and name the tests of older ones", () => {
  const header = words(0, 0, 0, 0, 0, 0);
  // The second word carries the number of the condition above its lowest bit, so that later
  // records can name it. The end is one range: rows 0 to 5 of the given column.
  const condition = (id: number, column: number) =>
    words(1, id << 1, 0, 0, 0, 0, 1, 0, 5, column, column);
  const red: Content = [[4, 0x20010000], ...words(0, 0, 10 << 7)];
  // The parameters have to be sixteen bytes long, as the byte before them says. What a kind needs
  // beyond them, such as the stops of a scale, comes behind.
  const newerRule = (kind: number, parameters: Uint8Array, content: Content = []) =>
    record(
      ...([recordType.newerRule, ...header, [1, kind], [1, 0], [4, 0], [4, 10], ...red] as const),
      ...([[2, 0], [1, 0], ...words(0, kind), [1, 16], parameters, ...content] as const),
    );
  const plain = new Uint8Array(16);
  const color = (place: number, rgb: number): Content => [
    [8, place],
    [4, 2],
    [4, rgb],
    [8, 0],
  ];
  // The cell is one row above the rule's first cell. From A1 this goes round to the last row of
  // the sheet, which is why the formula below names A1048576.
  const contains = bytesOf([
    ...([[1, 0x17], [1, 3], [1, 0], "May", [1, 0x4c], ...words(0xffff, 0xc000)] as const),
    ...([
      [1, 0x42],
      [1, 2],
      [2, 82],
      [1, 0x41],
      [2, 3],
      [1, 0x41],
      [2, 38],
    ] as const),
  ]);
  // Column A has a rule of the older kind, and the last record adds to it by the number 1 of its
  // condition. Column B has three newer rules: a scale, icons and the highest 20 per cent, whose
  // parameters are one byte, the rank and thirteen zeros.
  const file = writtenWorkbook({
    sheets: [
      [
        record(recordType.condition, ...condition(1, 0)),
        record(recordType.conditionRule, ...words(2, contains.length, 0), ...red, contains),
        record(recordType.newerCondition, ...header, ...condition(2, 1)),
        newerRule(3, plain, [
          ...([
            [2, 0],
            [1, 0],
            [1, 2],
            [1, 2],
            [1, 3],
          ] as const),
          ...([
            [1, 2],
            [2, 0],
            [8, 0],
            [1, 1],
            [2, 0],
            [8, 9],
            [8, 1],
          ] as const),
          ...[...color(0, 0x0000ff), ...color(1, 0x00ff00)],
        ]),
        newerRule(6, plain, [
          ...([
            [2, 0],
            [1, 0],
            [1, 1],
            [1, 2],
            [1, 4],
          ] as const),
          ...([
            [1, 4],
            [2, 0],
            [8, 50],
            [1, 0],
            [4, 0],
          ] as const),
        ]),
        newerRule(5, bytesOf([[1, 3], [2, 20], plain.subarray(3)])),
        record(
          ...([recordType.ruleAddition, ...header, [4, 0], ...words(1, 0)] as const),
          ...([[1, 0], [1, 8], [2, 1], [1, 3], [1, 0], [1, 16], plain] as const),
        ),
      ],
    ],
  });
  const source = open(file);
  const { dxfs } = source.readFrame().styles;
  // The older rule is written first but comes last here. That it stops the others is known from
  // the record that was added to it, not from the rule itself.
  expect(readSheet(source).conditionalFormats).toMatchObject([
    {
      ranges: [{ startCol: 2, endRow: 6 }],
      rule: {
        kind: "scale",
        stops: [
          { type: "min", color: "FF0000" },
          { type: "num", value: 9, color: "00FF00" },
        ],
      },
    },
    {
      rule: {
        kind: "icons",
        set: "3Flags",
        isReversed: true,
        points: [{ type: "percent", value: 50, isBeyond: true }],
      },
    },
    { ranges: [{ startCol: 2 }], rule: { kind: "top", rank: 20, percent: true, bottom: false } },
    {
      ranges: [{ startCol: 1 }],
      rule: { kind: "formula", formula: 'NOT(ISERROR(SEARCH("May",A1048576)))' },
      stopsIfTrue: true,
    },
  ]);
  // Scales and icons colour cells by themselves, so the red fill that these two carry as well
  // leaves no look behind. The two looks are those of the top rule and the formula.
  expect(dxfs).toMatchObject([{ fill: { fgColor: "FF0000" } }, { fill: { fgColor: "FF0000" } }]);
});

// The condition announces two rules with the same formula, of kinds 0 and 2. Kind 0 is passed over
// without losing the one behind it.
test("a rule of a kind that is none tests nothing", () => {
  const formula = bytesOf([[1, 0x1e], ...words(3)]);
  const [none, known] = [0, 2].map((kind) =>
    record(recordType.conditionRule, ...words(kind, formula.length, 0, 0, 0, 0), formula),
  );
  const condition = record(recordType.condition, ...words(2, 2, 0, 0, 0, 0, 1, 0, 5, 0, 0));
  const source = open(writtenWorkbook({ sheets: [[condition, none!, known!]] }));
  expect(readSheet(source).conditionalFormats).toHaveLength(1);
});

test("what a sheet has of rules beyond the most of their ranges is not even read", () => {
  // Each range takes eight bytes, so 8,000 of them are 64,000 bytes and still fit the two bytes of
  // a record's length.
  const ranges = Array.from({ length: 8000 }, () => [0, 5, 0, 0]).flat();
  const formula = bytesOf([
    [1, 0x1d],
    [1, 1],
  ]);
  const rule = record(recordType.conditionRule, ...words(2, formula.length, 0, 0, 0, 0), formula);
  const condition = record(recordType.condition, ...words(1, 2, 0, 0, 0, 0, 8000, ...ranges));
  // The 100,000 rules are one and the same array of bytes until the stream is joined, which keeps
  // the test cheap to write.
  const source = open(writtenWorkbook({ sheets: [[condition, ...Array(100_000).fill(rule)]] }));
  const { dxfs } = source.readFrame().styles;
  // A rule that is left out must not leave its look in the styles either, so both counts have to
  // agree. Six rules with 8,000 ranges make 48,000 in all.
  expect(readSheet(source).conditionalFormats).toHaveLength(dxfs.length);
  expect(dxfs).toHaveLength(6);
});

test("rules call the functions of add-ins by the names that these have", () => {
  // The call has two arguments, but the first of them is the function's own name, found as name 1
  // by way of entry 0. What remains is A1, so the text has one argument.
  const formula = bytesOf([
    ...([[1, 0x59], ...words(0, 1, 0), [1, 0x44], ...words(0, 0xc000)] as const),
    ...([
      [1, 0x42],
      [1, 2],
      [2, 255],
    ] as const),
  ]);
  const file = writtenWorkbook({
    globals: [
      record(recordType.supportingBook, ...words(1, 0x3a01)),
      record(recordType.externalName, ...words(0, 0, 0), [1, 6], [1, 0], "ISEVEN"),
      record(recordType.externalSheets, ...words(1, 0, 0xfffe, 0xfffe)),
    ],
    sheets: [
      [
        record(recordType.condition, ...words(1, 2, 0, 0, 0, 0, 1, 0, 5, 0, 0)),
        record(recordType.conditionRule, ...words(2, formula.length, 0, 0, 0, 0), formula),
      ],
    ],
  });
  expect(readSheet(open(file)).conditionalFormats).toMatchObject([
    { rule: { kind: "formula", formula: "ISEVEN(A1)" } },
  ]);
});

test("lines and text boxes of the older edition look as their objects say", () => {
  // Objects of this edition have their place, the length of their name and their look in one
  // record, one behind the other. What the look consists of depends on the kind, so the caller
  // gives it.
  const object = (kind: number, nameLength: number, ...look: Content) => {
    const place = words(0, 0, 1, 0, 2, 0, 3, 0);
    const common = [...words(kind, 1, 0), ...place, ...words(0, 0, nameLength, 0)];
    return record(...([recordType.object, [4, 1]] as const), ...common, ...look);
  };
  const red = 10;
  // The line is red with a width of 2, which becomes 25,400 units or two points. The 3 near the
  // end tells between which corners it runs, and gives a line that is flipped from top to bottom.
  const ofLine = bytesOf([
    [1, red],
    [1, 1],
    [1, 2],
    [1, 0],
    [2, 2],
    [1, 3],
    [1, 0],
  ]);
  const ofBox = bytesOf([
    [1, 9],
    [1, red],
    [1, 1],
    [1, 0],
    [1, 8],
    [1, 255],
    [1, 1],
    [1, 0],
    [2, 0],
  ]);
  const ofText = bytesOf([...words(5, 0, 0, 0, 0, 4, 0), new Uint8Array(12)]);
  // The name "ab" stands between the look and the text, with its length before it and a byte
  // behind it that makes the whole even. A wrong step over it would cut or shift "Words".
  const objects = [
    object(1, 0, ofLine),
    object(6, 2, ofBox, ofText, [1, 2], "ab", [1, 0], "Words"),
  ];
  const sheet = readSheet(open(writtenWorkbook({ isOlder: true, sheets: [objects] })));
  const [line, box] = elementsOn(sheet, "shape");
  expect(line).toMatchObject({
    geometry: "line",
    flipV: true,
    flipH: false,
    stroke: { color: "FF0000", width: 25_400, tailEnd: { type: "triangle" } },
  });
  expect(box).toMatchObject({
    fill: { color: "FF0000" },
    textBody: { lIns: 27_432, paragraphs: [{ alignment: "ctr", runs: [{ text: "Words" }] }] },
  });
});

test.each([
  ["the older edition", true],
  ["the newer edition, as some programs write it", false],
])("objects without a tree stand where they say, with what follows them, in %s", (_, isOlder) => {
  // The object begins halfway through a column, 512 of 1,024 parts, and halfway down a row, 128 of
  // 256. For a row of 15 points this gives 95,250 units. It ends at row 9.
  const object = (kind: number) =>
    record(
      ...([recordType.object, [4, 1], ...words(kind, 1, 0), ...words(1, 512, 2, 128)] as const),
      ...words(4, 0, 9, 0),
    );
  const series = node(chartType.series, words(1, 1, 2, 2), record(chartType.seriesGroup, [2, 0]));
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  const chart = node(chartType.chart, [], series, node(chartType.axisGroup, words(0), group));
  // A bitmap with a short header of 12 bytes: two dots wide, one high, 24 bits a dot. Its single
  // row has six bytes and is filled up to eight, so together there are the 20 bytes that the
  // picture record announces.
  const dots: Content = [[4, 12], ...words(2, 1, 1, 24), [4, 0x0000ff], [4, 0]];
  const source = open(
    writtenWorkbook({
      isOlder,
      sheets: [
        [
          ...[object(5), record(recordType.beginning, ...words(0x500, 0x20, 0, 0))],
          ...[chart, record(recordType.end), object(8)],
          record(recordType.picture, ...words(9, 1), [4, 20], ...dots),
        ],
      ],
    }),
  );
  const sheet = readSheet(source);
  const from = { col: 1, row: 2, rowOff: 95_250 };
  // The stream of the chart follows the first object and the picture follows the second, and that
  // order is all that joins them.
  expect(sheet.objects).toMatchObject([
    { elements: [{ chart: { chartType: "line" } }], anchor: { to: { row: 9 } } },
    { elements: [{ mimeType: "image/bmp" }], anchor: { from } },
  ]);
  const picture = source.file.read(elementsOn(sheet, "picture")[0]!.imagePath);
  // The first two bytes are the letters BM. The file header that a record lacks has been put in
  // front: its 14 bytes and the 12 of the short header make 26, where the dots begin.
  expect([...picture.subarray(0, 2), picture[10]]).toEqual([0x42, 0x4d, 26]);
});

test("charts without an end, each of which has all that come behind it, are not all read", () => {
  const place = words(1, 0, 2, 0, 4, 0, 9, 0);
  const object = record(recordType.object, [4, 1], ...words(5, 1, 0), ...place);
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  const chart = node(chartType.chart, [], node(chartType.axisGroup, words(0), group));
  const begin = record(recordType.view);
  // None of the 200 charts has its stream closed, so each would take in those behind it. Reading
  // them all in full would mean some 20,000 charts instead of 200.
  const sheet = Array.from({ length: 200 }, () => [object, begin, chart]).flat();
  const source = open(writtenWorkbook({ isOlder: true, sheets: [sheet] }));
  const { length } = elementsOn(readSheet(source), "chart");
  // The bounds are wide, since what matters is that many charts are shown and yet reading stops
  // before the last. The exact count may change with the limit.
  expect(length).toBeGreaterThan(50);
  expect(length).toBeLessThan(150);
});

// The colour is stored in an addition to the format, which older programs don't know. The checksum
// tells whether the formats were changed since. If it doesn't match, or if the size is too small
// for its content, the addition is dropped and the font has no colour.
test.each([
  ["hold while the formats are as they were", 0, 20, "FA7D00"],
  ["count for nothing once an older program has changed them", 1, 20, null],
  ["are left out where their length is damaged", 0, 1, null],
])("exact colours %s", (_name, checksum, size, expected) => {
  const header = words(0, 0, 0, 0, 0, 0);
  // The size counts its own four bytes too: 4 + 4 + 4 + 8 are 20. In the colour 0xff007dfa the
  // lowest byte is red, which gives FA7D00 without the topmost byte.
  const source = open(
    writtenWorkbook({
      globals: [
        record(recordType.font, ...words(220, 0, 0x7fff, 400, 0, 0, 0), [1, 1], [1, 0], "A"),
        // The format holds nothing but zeros, whose sum is 0.
        record(recordType.cellFormat, new Uint8Array(20)),
        record(recordType.formatChecksum, ...header, ...words(0, 1), [4, checksum]),
        record(
          ...([recordType.formatAddition, ...header, ...words(0, 0, 0, 1, 13, size)] as const),
          ...([...words(2, 0), [4, 0xff007dfa], [8, 0]] as const),
        ),
      ],
      sheets: [[]],
    }),
  );
  const { cellXfs, fonts } = source.readFrame().styles;
  expect(fonts[cellXfs[0]!.fontId]?.color).toBe(expected);
});

/**
 * Records of drawings have a header of eight bytes: the kind above the lowest four bits of the
 * first word, then the type, and a length of four bytes rather than two.
 */
const art = (type: number, kind: number, ...content: Content) => {
  const data = bytesOf(content);
  return bytesOf([[2, kind * 16 + 0xf], [2, type], [4, data.length], data]);
};
/**
 * A shape from the given column to the next, from row 1 to the middle of row 3. More content comes
 * behind the client data, where the text and other properties are looked for.
 */
const shape = (column: number, ...more: Content) =>
  art(
    ...([artType.shape, 0] as const),
    art(artType.shapeFacts, 1, [4, column], [4, 0]),
    art(artType.clientAnchor, 0, ...words(0, column, 512, 1, 0, column + 1, 0, 3, 128)),
    ...[art(artType.clientData, 0), ...more],
  );
/**
 * The first shape of a group describes the group itself. It is no drawn object, and the tests
 * don't expect it among the results.
 */
const page = art(artType.shape, 0, art(artType.shapeFacts, 0, [4, 9], [4, 5]));
const treeOf = (...shapes: readonly Uint8Array[]) =>
  art(artType.drawing, 0, art(artType.shapeGroup, 0, page, ...shapes));

test("shapes keep their text, and the drawing goes on behind a chart", () => {
  const place = "C5\0";
  // The same small stream as that of a cell's link: twenty bytes to skip, the flag for a place,
  // the count with its zero, and the letters.
  const link = bytesOf([
    new Uint8Array(20),
    ...([
      [4, 8],
      [4, place.length],
    ] as const),
    ...Array.from(place, (letter): Content[number] => [2, letter.charCodeAt(0)]),
  ]);
  const linked = art(artType.properties, 1, [2, 0x8382], [4, link.length], link);
  const shapes = [shape(0, art(artType.text, 0)), shape(1), shape(2, linked), shape(3)];
  const tree = treeOf(...shapes);
  // The last shape is 58 bytes long, so the cut falls within it. It can be read only if both parts
  // of the tree are joined again.
  const cut = tree.length - 40;
  const object = (kind: number, ...more: Content) =>
    record(recordType.object, ...words(21, 18, kind, 1, 0), [8, 0], [4, 0], ...more);
  // The area covers rows 3 to 4 of the first column, which is A4 to A5. The list has two lines and
  // the second is chosen, so it shows the 30 from A5.
  const area: Content = [[4, 0], [1, 0x25], ...words(3, 4, 0, 0), [1, 0]];
  const list = object(20, ...words(19, 0, 16, 9), ...area, ...words(2, 2));
  // Two settings share one number: the horizontal one begins at bit 1 and the vertical one at bit
  // 4. The value 2 centres the text in both directions.
  const middle = 2 * 2 + 2 * 16;
  const letters = "Yes\nno";
  // The chart's stream is empty and stands between the two parts of the drawing. The continuation
  // behind it belongs to the drawing and not to the chart. Objects and shapes match by their
  // order, four of each.
  const { objects } = readSheet(
    open(
      writtenWorkbook({
        sheets: [
          [
            record(recordType.drawing, tree.subarray(0, cut)),
            object(2),
            record(recordType.drawnText, ...words(middle, 0, 0, 0, 0, letters.length, 16, 0, 0)),
            ...[
              record(recordType.continued, [1, 0], letters),
              record(recordType.continued, [8, 0]),
            ],
            ...[object(5), record(recordType.beginning, ...words(0x600, 0x20, 0, 0))],
            ...[
              record(recordType.end),
              record(recordType.continued, tree.subarray(cut)),
              object(2),
            ],
            ...[list, record(recordType.number, ...words(4, 0, 0), [8, 30])],
          ],
        ],
      }),
    ),
  );
  const run = (text: string) => ({ runs: [{ text }], alignment: "ctr" });
  // The second shape is a chart without content, so it comes out as unavailable but keeps its
  // anchor. The last one has three elements, of which the third holds the chosen line.
  expect(objects).toMatchObject([
    {
      anchor: { from: { col: 0, row: 1 }, to: { col: 1, row: 3, rowOff: 95_250 } },
      elements: [{ textBody: { verticalAnchor: "ctr", paragraphs: [run("Yes"), run("no")] } }],
    },
    { anchor: { from: { col: 1 } }, elements: [{ isUnavailable: true }] },
    {
      anchor: { from: { col: 2 } },
      elements: [{ stroke: { color: "000000" }, hyperlink: { kind: "internal", ref: "C5" } }],
    },
    { elements: [{}, {}, { textBody: { paragraphs: [{ runs: [{ text: "30" }] }] } }] },
  ]);
});

// A text that is a number must not be broken when its shape is too narrow. Signs, separators and a
// percent sign still count as a number, while a word beside the digits makes it ordinary text.
test.each([
  ["a number", "-1,250.5%", "none"],
  ["no sentence", "Total 12", undefined],
])("%s in a shape keeps its line, however small that is", (_name, letters, wrap) => {
  const records = [
    record(recordType.drawing, treeOf(shape(0, art(artType.text, 0)))),
    record(recordType.object, ...words(21, 18, 6, 1), new Uint8Array(14)),
    record(recordType.drawnText, ...words(0, 0, 0, 0, 0, letters.length, 0, 0, 0)),
    record(recordType.continued, [1, 0], letters),
  ];
  const [box] = elementsOn(readSheet(open(writtenWorkbook({ sheets: [records] }))), "shape");
  // Without margins of its own it has those of newer shapes.
  expect([box?.textBody?.wrap, box?.textBody?.lIns]).toEqual([wrap, 91_440]);
});

/**
 * Places on a chart are in 4,000ths: from 1,000 and 2,000 to 3,000 and 4,000 gives x 0.25, y 0.5,
 * and half of the chart in width and height.
 */
const onChart = words(1000, 0, 2000, 0, 3000, 0, 4000, 0);

test.each([
  [
    "newer",
    // Its margins are left to the program, which leaves room for a single letter.
    { lIns: 27_432 },
    () => {
      const facts = art(artType.shapeFacts, 202, [4, 1], [4, 0]);
      const margins = art(artType.properties, 1, [2, 0xbf], [4, 0x80008]);
      const anchor = art(artType.clientAnchor, 0, ...words(0), ...onChart);
      const data = [art(artType.clientData, 0), art(artType.text, 0)];
      return [
        record(recordType.drawing, treeOf(art(artType.shape, 0, facts, margins, anchor, ...data))),
        record(recordType.object, ...words(21, 18, 6, 1), new Uint8Array(14)),
        record(recordType.drawnText, ...words(0, 0, 0, 0, 0, 4, 0, 0, 0)),
        record(recordType.continued, [1, 0], "Late"),
      ];
    },
  ],
  [
    "older",
    {},
    () => {
      // The same four numbers as in the newer edition, but each stands in the second word of its
      // pair instead of the first.
      const place = words(0, 1000, 0, 2000, 0, 3000, 0, 4000);
      const common = [...words(6, 1, 0), ...place, ...words(0, 0, 0, 0)];
      const ofText = bytesOf([...words(4, 0, 0, 0, 0, 0, 0), new Uint8Array(12)]);
      return [record(recordType.object, [4, 1], ...common, new Uint8Array(10), ofText, "Late")];
    },
  ],
])("a chart of the %s edition has the notes that were drawn on it", (edition, margins, drawn) => {
  // A chart that is drawn on another one has its stream within that of the other.
  const inner = [record(recordType.beginning, ...words(0x600, 32)), record(recordType.end)];
  const series = node(chartType.series, words(1, 1, 2, 2), record(chartType.seriesGroup, [2, 0]));
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  const chart = node(chartType.chart, [], series, node(chartType.axisGroup, words(0), group));
  // The empty inner stream comes before the chart's own records. If its end were taken for that of
  // the outer chart, nothing of the chart behind it would be read.
  const sheets = [[...drawn(), ...inner, chart]];
  const file = writtenWorkbook({ sheets, isChart: true, isOlder: edition === "older" });
  expect(elementsOn(readSheet(open(file)), "chart")[0]?.chart.chartTextBoxes).toMatchObject([
    { x: 0.25, y: 0.5, w: 0.5, h: 0.5, ...margins, paragraphs: [{ runs: [{ text: "Late" }] }] },
  ]);
});

/**
 * As much as one record of a long object or text holds. A piece of this size means that more may
 * follow.
 */
const FULL_PIECE = 8224;
/**
 * Gives the texts of the runs for each shape, and undefined for a shape without a text body.
 */
const textOf = (sheet: ReturnType<typeof readSheet>) =>
  elementsOn(sheet, "shape").map(({ textBody }) =>
    textBody?.paragraphs.flatMap(({ runs }) => runs.map((run) => "text" in run && run.text)),
  );

test("texts in shapes go on in further records, and the drawing behind them", () => {
  // With the byte that says how letters are stored, the first piece is exactly full. The second
  // has letters of two bytes, 4,111 of them, so the way of storing changes twice within one text.
  const parts = ["a".repeat(FULL_PIECE - 1), "é".repeat(FULL_PIECE / 2 - 1), "end"];
  const all = parts.join("");
  // A change of font at each of the first 1,100 letters, with eight bytes each: 8,800 bytes, which
  // is more than one record holds.
  const fonts = Array.from({ length: 1100 }, (_, at): Content => [...words(at, 0), [4, 0]]).flat();
  const changes = bytesOf(fonts);
  const tree = treeOf(shape(0, art(artType.text, 0)), shape(1));
  const object = record(recordType.object, ...words(21, 18, 25, 7), new Uint8Array(14));
  const goOn = (...content: Content) => record(recordType.continued, ...content);
  // Behind the text come the changes in two records, and then the last 40 bytes of the drawing
  // under the same type. The lengths in the text's record are what tells them apart.
  const sheet = readSheet(
    open(
      writtenWorkbook({
        sheets: [
          [
            record(recordType.drawing, tree.subarray(0, -40)),
            object,
            record(recordType.drawnText, ...words(0, 0, 0, 0, 0, all.length, changes.length, 0, 0)),
            goOn([1, 0], parts[0]!),
            goOn([1, 1], ...words(...Array.from(parts[1]!, (letter) => letter.charCodeAt(0)))),
            goOn([1, 0], parts[2]!),
            ...[changes.subarray(0, FULL_PIECE), changes.subarray(FULL_PIECE)].map((piece) =>
              goOn(piece),
            ),
            goOn(tree.subarray(-40)),
            object,
            record(recordType.note, ...words(0, 0, 0, 7, 3), [1, 0], "Ann"),
          ],
        ],
      }),
    ),
  );
  const [first, second] = textOf(sheet);
  expect(first?.join("")).toBe(all);
  // Each change begins a run: 1,099 runs of one letter, and a last one with the rest.
  expect(first).toHaveLength(1100);
  // The second shape lies in the part of the drawing that came behind the text. That it is there
  // at all shows that the 40 bytes were given back to the drawing.
  expect(second).toBeUndefined();
  expect(sheet.comments?.[0]?.messages[0]).toMatchObject({ text: all });
});

test("text boxes of the older edition go on in further records", () => {
  const common = [...words(6, 1, 0), ...words(0, 0, 1, 0, 2, 0, 3, 0), ...words(0, 0, 0, 0)];
  const letters = "x".repeat(5000);
  const ofText = bytesOf([...words(letters.length, 0, 0, 0, 0, 0, 0), new Uint8Array(12)]);
  // 70 bytes come before the 5,000 letters, so the text begins in the first piece and runs through
  // the other two. In this edition no piece begins with a byte about its letters, so nothing may
  // be dropped at the cuts.
  const data = bytesOf([[4, 1], ...common, new Uint8Array(10), ofText, letters]);
  const pieces = [data.subarray(0, 2080), data.subarray(2080, 4160), data.subarray(4160)];
  const records = pieces.map((piece, index) =>
    record(index === 0 ? recordType.object : recordType.continued, piece),
  );
  const sheet = readSheet(open(writtenWorkbook({ isOlder: true, sheets: [records] })));
  expect(textOf(sheet)).toEqual([[letters]]);
});

test("a chart keeps the picture on its ground, which goes on in a second record", () => {
  // Seventeen bytes stand between the header and the picture. The picture is nothing but sevens,
  // so its type must come from the record and not from its content.
  const picture = art(0xf01e, 0x6e0, new Uint8Array(17), new Uint8Array(9000).fill(7));
  const isComplex = 0x8000;
  // A property with the complex bit has the length of its data as its value, and the data come
  // behind the list. The fill has 9,045 bytes, so it needs two records.
  const fill = art(
    ...([artType.properties, 2, [2, 0x180], [4, 3]] as const),
    ...([[2, 0x186 | isComplex], [4, picture.length], picture] as const),
  );
  const group = node(chartType.group, words(...Array(10).fill(0)), record(chartType.lines, [2, 0]));
  const chart = node(
    ...([chartType.chart, []] as const),
    node(chartType.axisGroup, words(0), group),
    node(
      ...([chartType.frame, words(0, 0)] as const),
      ...[fill.subarray(0, FULL_PIECE), fill.subarray(FULL_PIECE)].map((piece) =>
        record(chartType.artFill, piece),
      ),
    ),
  );
  // The second part is another record of the same type and not a continuation, so the two have to
  // be joined by whoever reads the frame.
  const source = open(writtenWorkbook({ sheets: [[chart]], isChart: true }));
  const ground = elementsOn(readSheet(source), "chart")[0]?.chart.chartFill;
  expect(ground).toMatchObject({ fillType: "image", mimeType: "image/png", stretch: true });
  const part = ground?.fillType === "image" ? ground.imagePath : "";
  // All 9,000 bytes have to come back: one lost or added at the cut, or left over from the
  // seventeen, would show here.
  expect(source.file.read(part)).toEqual(new Uint8Array(9000).fill(7));
});

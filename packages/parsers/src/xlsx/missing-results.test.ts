/*
 * Computes formulas that were stored without results and compares what their cells then show. Most
 * tests write a sheet as markup and take its values as one flat list, row by row, so a cell is
 * found by counting those before it. Others keep the rows, where their number or state matters,
 * and one hands generated rows to `BookResults` to see how far they are drawn. A `null` is a cell
 * that stays empty, as with formulas that can't be computed.
 */
import type { CellValue, SheetRow } from "@orvane/core/models/workbook";
import { expect, test } from "vitest";
import { BookResults } from "./missing-results.ts";
import { elementsOn, openWorkbook, readSheet, type WorkbookParts } from "./workbook.fixture.ts";

function valuesIn(content: string, parts: Partial<WorkbookParts> = {}): unknown[] {
  // A1 of the second sheet lacks a result too and leads back to the first: with 2 in A1 there it
  // comes to 3, next to the 7 in B1.
  const other = `<sheetData><row><c><f>'Sheet 1'!A1+1</f></c><c><v>7</v></c></row></sheetData>`;
  const sheets = [`<sheetData>${content}</sheetData>`, other];
  const { rows } = readSheet(openWorkbook({ sheets, ...parts }));
  return rows.flatMap(({ cells }) => cells.map(({ value }) => shown(value)));
}

function shown(value: CellValue): unknown {
  if (value.type === "number") return value.number;
  if (value.type === "text") return value.text;
  if (value.type === "boolean") return value.boolean;
  return value.type === "error" ? value.error : null;
}

/**
 * The formula stands in C1, beside 2 in A1 and 3 in B1.
 */
const lastOf = (formula: string, parts?: Partial<WorkbookParts>) =>
  valuesIn(`<row><c><v>2</v></c><c><v>3</v></c><c><f>${formula}</f><v></v></c></row>`, parts)[2];

test.each([
  ["SUM(A1:B1)", 5],
  ["=A1&gt;B1", false],
  ['A1&amp;" trees"', "2 trees"],
  ["A1/0", "#DIV/0!"],
  ["'Sheet 2'!A1*'Sheet 2'!B1", 21],
  ["B1*Rate", 21],
  ["'Sheet 2'!Rate*Rate", 35],
  ["B1*INDIRECT(\"'Sheet 2'!B\"&amp;1)", 21],
  ["SUM(OFFSET('Sheet 2'!A1,0,0,1,2))", 10],
  ['INDIRECT("Rate")', 7],
  ["SUM(A1:INDEX(1:1,2))", 5],
  ["SUM(OFFSET(Rate,0,-1,1,2))", 10],
  ['SUMPRODUCT(ROW(INDIRECT("1:"&amp;B1)))', 6],
  ["ROWS(Rate:'Sheet 2'!C9)", 9],
  ['_xlfn.IFS(A1=2,"two",TRUE,"other")', "two"],
  ["C1+1", null],
  ["UNHEARDOF(A1)", null],
  ["Missing!A1", "#REF!"],
  ["SUM('Sheet 2:Sheet 1'!B1)", 10],
  ["SUM(Missing:More!B1)", "#REF!"],
  ["'Sheet 1:Sheet 2'!B1", null],
  ['IFERROR(INDIRECT("Missing!A1"),"none")', "none"],
  // Its cells are written for A1, and lie beside whoever asks.
  ["Before*10", 30],
  ["SUM(Own)", 6],
  ["IF(A1=2,B1,NoSuchName)", 3],
  // Which of its values is meant hangs on the program.
  ["OFFSET(A1,0,0,1,2)", null],
  ['SUMPRODUCT(SUMIF(INDIRECT({"A1","B1"}),"&gt;0"))', null],
  ["SUMPRODUCT(N(OFFSET(A1,0,{0,1})))", null],
])("a formula without a result is computed: %s", (formula, result) => {
  // The number before a name is the place of its sheet, counted from zero: `'Sheet 2'!Rate` is 5
  // and plain `Rate` 7, which gives 35. `Before` lies one column left of A1, round the edge of the
  // sheet, so from C1 it means B1 and `Before*10` is 30.
  const names = {
    Rate: "'Sheet 2'!$B$1",
    "1!Rate": "5",
    Before: "'Sheet 1'!XFD1",
    Own: "LET(a,Before,a+a)",
  };
  expect(lastOf(formula, { names })).toBe(result);
});

// The formula stands in C2, so of A1:A3 it takes A2 and of B1:B3 it takes B2: `SUM(A1:A3*B1:B3)`
// is 2 × 5 = 10, whereas SUMPRODUCT takes the whole lists, 4 + 10 + 24 = 38. A3:A9 has no cell in
// row 2, hence the error.
test.each([
  ["A1:A3*2", 4],
  ["SUM(A1:A3*B1:B3)", 10],
  ["SUMPRODUCT(A1:A3*B1:B3)", 38],
  ["SUM(ABS(A1:A3),A1:A3)", 8],
  ["Trees+1", 3],
  ["SUM(Trees)", 6],
  ["IF(A1:A3&gt;1,A1:A3,0)", 2],
  ["SUM(IF(A1:A3&gt;1,A1:A3,0))", 6],
  // Of a list, one cell shows the first value.
  ["LINEST(B1:B3,A1:A3)", 2],
  ['IFERROR(SORT(B1:B3,1,-1),"none")', 8],
  ["LOOKUP(2,1/(A1:A3&lt;3),B1:B3)", 5],
  ["VLOOKUP(A1:A3,A1:B3,2,FALSE)", 5],
  ["COUNTIF(A1:A3,A1:A3)", 1],
  ["SUMIFS(B1:B3,A1:A3,A1:A3,B1:B3,B1:B3)", 5],
  ["MAX(ROW(A1:A3))", 1],
  ["SUM({1,2}*2)", 6],
  ["A1:B1*2", "#VALUE!"],
  ["A3:A9+1", "#VALUE!"],
])("an ordinary formula takes the cell of a range that is beside it: %s", (formula, result) => {
  const row = (...values: number[]) => values.map((value) => `<c><v>${value}</v></c>`).join("");
  const content = `<row>${row(1, 4)}</row><row>${row(2, 5)}<c><f>${formula}</f></c></row><row>${row(3, 8)}</row>`;
  expect(valuesIn(content, { names: { Trees: "'Sheet 1'!$A$1:$A$3" } })[4]).toBe(result);
});

test("copied formulas reckon with the cells beside them", () => {
  // A copy holds only the number of its group and takes the first formula, moved down: B2 reckons
  // A2*$A$1+1, or 5 × 1 + 1 = 6.
  const copy = `<c><f t="shared" si="0"/></c>`;
  const rows = `<row><c><v>1</v></c><c><f t="shared" ref="B1:B3" si="0">A1*$A$1+1</f></c></row>
    <row><c><v>5</v></c>${copy}</row><row><c><v>9</v></c>${copy}</row>`;
  expect(valuesIn(rows)).toEqual([1, 2, 5, 6, 9, 10]);
});

test.each([
  ["SUM(Trees[Price])", 30],
  ["SUBTOTAL(109,[Price])", 30],
  ["SUM(trees[[Count]:[Price]])", 33],
  ["COUNTA(Trees[[#All],[Count]])", 3],
  ["Trees[[#Headers],[Price]]", "Price"],
  ['"[Price]"&amp;Trees[[#This Row],[Count]]', null],
  ["SUM(Trees[Age])", null],
  ["SUM(Trees)", 33],
  ["VLOOKUP(2,trees,2,FALSE)", 20],
])("tables are known by their names and titles: %s", (formula, result) => {
  const columns = ["Count", "Price"].map((name) => `<tableColumn name="${name}"/>`);
  const title = (text: string) => `<c t="inlineStr"><is><t>${text}</t></is></c>`;
  // The formula stands in B4, the totals row, so the data are rows 2 and 3 and Price sums to 10 +
  // 20 = 30 without the formula's own cell. `#This Row` finds no data in that row.
  const rows = `<row>${title("Count")}${title("Price")}</row><row><c><v>1</v></c><c><v>10</v></c></row>
    <row><c><v>2</v></c><c><v>20</v></c></row><row><c/><c><f>${formula}</f></c></row>`;
  const table = `<table ref="A1:B4" displayName="Trees" totalsRowCount="1"><tableColumns>${columns.join("")}</tableColumns></table>`;
  expect(valuesIn(rows, { table }).at(-1)).toBe(result);
});

test.each([
  "Trees[[#This Row],[Count '[m']]]",
  "Trees[[#This Row],Count '[m']]",
  "MAX([Count '[m']])",
])("a row of a table reckons with itself: %s", (count) => {
  // The bracket within the text must not be taken for a reference, while those of the title are
  // written with apostrophes before them. A2 is 4, hence 8.
  const own = `<c><f>"x["&amp;${count}*2</f></c>`;
  const rows = `<row><c><v>7</v></c><c/></row><row><c><v>4</v></c>${own}</row>`;
  const table = `<table ref="A1:B2" displayName="Trees"><tableColumns><tableColumn name="Count [m]"/></tableColumns></table>`;
  expect(valuesIn(rows, { table }).at(-1)).toBe("x[8");
});

test.each([
  ["SUBTOTAL(9,A1:A3)", "", 7],
  ["SUBTOTAL(109,A1:A3)", "", 5],
  ["SUBTOTAL(9,A1:A3)", '<autoFilter ref="A1:A3"><filterColumn colId="0"/></autoFilter>', 5],
  ["SUBTOTAL(9,A1:A3)", '<autoFilter ref="A1:A3"/>', 7],
  ["AGGREGATE(9,5,A1:A3)", "", 5],
  ["AGGREGATE(9,4,A1:A3)", "", 7],
])("a total counts the rows that it is to count: %s %s", (formula, filter, result) => {
  // A total of 7 counts the hidden 2, and 5 leaves it out. Function 9 does so only if the filter
  // has a column to filter by.
  const rows = `<row><c><v>1</v></c></row><row hidden="1"><c><v>2</v></c></row><row><c><v>4</v></c></row>`;
  const sheets = [`<sheetData>${rows}<row><c><f>${formula}</f></c></row></sheetData>${filter}`];
  const { value } = readSheet(openWorkbook({ sheets })).rows[3]!.cells[0]!;
  expect(shown(value)).toBe(result);
});

test("a total leaves out subtotals, whether or not these have a result", () => {
  // Were the subtotals in A2 and A3 counted, the last total would be 12.
  const subtotal = (result: string) => `<row><c><f>SUBTOTAL(9,A1:A1)</f>${result}</c></row>`;
  const rows = `<row><c><v>4</v></c></row>${subtotal("")}${subtotal("<v>4</v>")}`;
  expect(valuesIn(`${rows}<row><c><f>SUBTOTAL(9,A1:A3)</f></c></row>`)).toEqual([4, 4, 4, 4]);
});

test("an array formula fills its cells, also those that are not stored", () => {
  const array = (range: string, formula: string) =>
    `<c r="${range.slice(0, 2)}"><f t="array" ref="${range}">${formula}</f></c>`;
  // A3 isn't stored and counts as 0, so B3 is 0. B4 lies beyond the three results and gets #N/A,
  // which the sum in C2 takes over. Rows 3 and 4 aren't stored either, yet must come out in their
  // places.
  const rows = `<row><c><v>1</v></c>${array("B1:B4", "A1:A3*2")}${array("C1:C1", "A1:A3*5")}</row>
    <row><c><v>2</v></c><c r="C2"><f>SUM(B1:B4)</f></c></row><row r="5"><c><f>B3+1</f></c></row>`;
  const { rows: read } = readSheet(openWorkbook({ sheets: [`<sheetData>${rows}</sheetData>`] }));
  expect(read.map(({ cells }) => cells.map(({ value }) => shown(value)))).toEqual([
    [1, 2, 5],
    [2, 4, "#N/A"],
    [0],
    ["#N/A"],
    [1],
  ]);
});

test("an array of newer programs takes the free cells that its result needs", () => {
  const array = (place: string, formula: string) =>
    `<c r="${place}" cm="1"><f t="array" ref="${place}">${formula}</f></c>`;
  // C1 needs the cell below it, which holds 7, so it shows an error and the 7 stays. D2 doubles
  // all that grew from B1 and grows itself, down to a row that isn't stored.
  const rows = `<row><c><v>1</v></c>${array("B1", "_xlfn._xlws.SORT(A1:A3,1,-1)")}
      ${array("C1", "_xlfn.SEQUENCE(2)")}<c r="D1"><f>SUM(B1:B9)</f></c></row>
    <row><c><v>5</v></c><c r="C2"><v>7</v></c>${array("D2", "_xlfn.ANCHORARRAY(B1)*2")}</row>
    <row><c><v>3</v></c></row>`;
  const { rows: read } = readSheet(openWorkbook({ sheets: [`<sheetData>${rows}</sheetData>`] }));
  expect(read.map(({ cells }) => cells.map(({ value }) => shown(value)))).toEqual([
    [1, 5, "#SPILL!", 9],
    [5, 3, 7, 10],
    [3, 1, 6],
    [2],
  ]);
});

test("results are out of date when the workbook is to be computed as it is opened", () => {
  const number = (formula: string, stored: number) => `<c><f>${formula}</f><v>${stored}</v></c>`;
  const text = `<c t="str"><f>IF(A1=0,"",A1&amp;"!")</f><v></v></c>`;
  // The fifth and sixth formulas can't be computed and keep their 9 and 7, from which the last
  // gets 16 once it is computed anew.
  const row = `<row><c><v>2</v></c>${number("A1*2", 0)}${number("SUM(A1:B1)", 5)}${text}
    ${number("UNHEARDOF(A1)", 9)}${number("SUM([1]Other!A1)", 7)}${number("E1+F1", 1)}</row>`;
  expect(valuesIn(row)).toEqual([2, 0, 5, "", 9, 7, 1]);
  expect(valuesIn(row, { wantsResults: true })).toEqual([2, 4, 6, "2!", 9, 7, 16]);
  // A program that computes nothing may not say so. What isn't zero is a result.
  expect(valuesIn(row, { wantsResults: "unsaid" })).toEqual([2, 4, 5, "2!", 9, 7, 1]);
  // To compute a long list anew would take too long, but zeros stand for nothing there, too.
  const list = `<row>${number("1+1", 5)}</row>`.repeat(20_000);
  const lastOfList = (wantsResults: true | "unsaid") =>
    valuesIn(`${list}<row>${number("1+1", 0)}</row>`, { wantsResults }).slice(-2);
  // The stored 5 stays either way. The zero is computed only if the workbook asks for it;
  // otherwise the results found in the first rows show that zeros may be real.
  expect(lastOfList(true)).toEqual([5, 2]);
  expect(lastOfList("unsaid")).toEqual([5, 0]);
});

test("long columns lead down as well as up", () => {
  const count = 20_000;
  const rows = Array.from({ length: count }, (_, at) => {
    // A1 and the last cell of column B are the ends, so B1 and the last cell of column A each hang
    // on all 20,000 cells of their column.
    const [down, up] = [at === 0 ? "1" : `A${at}+1`, at === count - 1 ? "1" : `B${at + 2}+1`];
    return `<row><c><f>${down}</f></c><c><f>${up}</f></c></row>`;
  });
  const values = valuesIn(rows.join(""));
  expect([values[1], values.at(-2)]).toEqual([count, count]);
});

// With A4000, the first 3,999 cells lie outside the circle but lead into it, and stay empty too.
// The sum below must still be computed.
test.each([
  ["all", "A1"],
  ["half", "A4000"],
  ["many, several times", "A1+A2000+A4000"],
])("a circle through %s of 8,000 cells is soon known", { timeout: 9000 }, (_name, back) => {
  const rows = Array.from({ length: 8000 }, (_, at) => {
    const next = at === 7999 ? back : `A${at + 2}`;
    return `<row><c><f>${next}</f></c></row>`;
  });
  const values = valuesIn(`${rows.join("")}<row><c><f>1+1</f></c></row>`);
  expect([values[0], values.at(-2), values.at(-1)]).toEqual([null, null, 2]);
});

test("a long way may lead to and fro", () => {
  const count = 8009;
  const rows = Array.from({ length: count - 1 }, (_, at) => {
    // Row n asks for row 3n modulo 8009: A1 for A3, A3 for A9, and past the end for one near the
    // top. The powers of 3 meet each of the 8,008 rows once before they return to 1.
    const next = ((at + 1) * 3) % count;
    return `<row><c><f>${next === 1 ? "1" : `A${next}+1`}</f></c></row>`;
  });
  expect(valuesIn(rows.join(""))[0]).toBe(count - 1);
});

test("a running total isn't given up for the rows that were read before the others", () => {
  // The first rows may be computed alone until others are asked for; the last link of the chain
  // must come out all the same.
  const rows = Array.from({ length: 20_000 }, (_, at) => {
    const total = at === 0 ? "1" : `A${at}+1`;
    return `<row><c><f>${total}</f></c></row>`;
  });
  expect(valuesIn(rows.join(""), { wantsResults: true }).at(-1)).toBe(20_000);
});

test("a far cell doesn't make the ranges around it endless", () => {
  // The range spans over 17 billion cells, of which one is stored. The sum is given up and its
  // cell stays empty.
  const far = `<row r="1048576"><c r="XFD1048576"><v>1</v></c></row>`;
  // To visit each of their cells takes longer than any test may.
  expect(valuesIn(`<row><c><f>SUM(B1:XFD1048576)</f></c></row>${far}`)).toEqual([null, 1]);
});

// The first 1,000 rows are enough for A1*2, but the sum needs all: 5000 × 5001 / 2 = 12,502,500.
test.each([
  ["A1*2", 2, 1000],
  ["SUM(A:A)", 12_502_500, 5000],
])(
  "of a long sheet, %s in the first row waits for no more than it needs",
  (formula, result, needed) => {
    let lastRead = 0;
    function* rows(): Generator<SheetRow> {
      for (let row = 1; row <= 5000; row += 1) {
        lastRead = row;
        const value: CellValue = { type: "number", number: row };
        const empty: CellValue = { type: "empty" };
        const cells = [
          { row, col: 1, value },
          { row, col: 2, value: empty, formula: `A${row}+1` },
        ];
        yield {
          index: row,
          height: null,
          cells: row > 1 ? cells : [cells[0]!, { ...cells[1]!, formula }],
        };
      }
    }
    const sheets = [{ name: "Long", sheetId: 1, rId: "" }];
    const book = new BookResults({
      sheets,
      names: [],
      usesDate1904: false,
      wantsResults: false,
      readSharedStrings: () => [],
      readNamedTables: () => [],
      storedRowsOf: rows,
      filteredRangesOf: () => [],
    });
    const numbers: unknown[] = [];
    for (const { index, cells } of book.addTo("Long", rows())) {
      // This must be checked while the first row is in hand, as the loop then draws the rest.
      if (index === 1) expect(lastRead).toBe(needed);
      numbers.push(shown(cells[1]!.value));
    }
    expect(numbers).toHaveLength(5000);
    expect([numbers[0], numbers[1], numbers[4999]]).toEqual([result, 3, 5001]);
  },
);

test("a chance result is the same in its cell, in a chart and on other sheets", () => {
  const sheets = ["RAND()", "'Sheet 1'!A1"].map(
    (formula) => `<sheetData><row><c><f>${formula}</f></c></row></sheetData>`,
  );
  const values = "<c:val><c:numRef><c:f>'Sheet 1'!A1</c:f></c:numRef></c:val>";
  const chart = `<c:chart><c:plotArea><c:barChart><c:ser>${values}</c:ser></c:barChart></c:plotArea></c:chart>`;
  // Both sheets are read from one opened workbook, so that the number drawn for the first can be
  // found again by the second and the chart.
  const source = openWorkbook({ sheets, charts: [chart] });
  const [first, second] = [readSheet(source), readSheet(source, 1)];
  const own = first.rows[0]?.cells[0]?.value;
  expect(own).toMatchObject({ number: expect.any(Number) });
  expect(second.rows[0]?.cells[0]?.value).toEqual(own);
  const [drawn] = elementsOn(first, "chart");
  expect([own]).toMatchObject([{ number: drawn?.chart.series[0]?.values[0] }]);
});

test("cells may lead to each other by names, however many these are", () => {
  // Step1 is A1, Step2 is A2 and so on. Each row adds 1 to the next, down to the 1 in A40, so A1
  // comes to 40. Loop and Back lead only to each other.
  const names = Array.from({ length: 40 }, (_, at) => [`Step${at + 1}`, `'Sheet 1'!$A$${at + 1}`]);
  const steps = names.slice(1).map(([name]) => `<row><c><f>${name}+1</f></c></row>`);
  const parts = { names: { ...Object.fromEntries(names), Loop: "Back", Back: "Loop+1" } };
  const content = `${steps.join("")}<row><c><v>1</v></c></row><row><c><f>Loop</f></c></row>`;
  const values = valuesIn(content, parts);
  expect([values[0], values.at(-1)]).toEqual([40, null]);
});

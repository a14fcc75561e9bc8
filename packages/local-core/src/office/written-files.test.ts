/*
 * Makes documents, slides and sheets from Markdown and cell values, then checks what arrived. The
 * finished bytes go either through read, which turns them back into text as fileWords sees it, or
 * through partOf, which shows the XML of one part where the text can't tell enough. What couldn't
 * be kept shows in one of two ways: as a sentence in leftOut beside a file that was still made, or
 * as an error in place of the file. Expected cell names count the header as row 1, so the first
 * given row is row 2.
 */
import { readFileSync } from "node:fs";
import { recordType } from "@orvane/parsers/xls/xls-records";
import { record, words, writtenWorkbook } from "@orvane/parsers/xls/xls-records.fixture";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { textDocument } from "./documents/document.ts";
import { plainWords } from "./markdown.ts";
import { type DocumentKind, fileWords } from "./reading/file-words.ts";
import { type AskedSheet, askedSheet } from "./sheets/asked-sheet.ts";
import { askedSlides } from "./slides/asked-slides.ts";

/**
 * Spread first in each request, so that a test can put its own language or other fields over
 * these.
 */
const common = { author: "Wren", subtitle: "", language: "en-US", personLanguages: [] };

/**
 * Puts a blank line behind each piece, the last one too, so expected texts may span two pieces.
 */
async function read(kind: DocumentKind, bytes: Uint8Array): Promise<string> {
  let text = "";
  for await (const piece of fileWords(kind, bytes)) text += `${piece}\n\n`;
  return text;
}

const partOf = (bytes: Uint8Array, name: string) => strFromU8(unzipSync(bytes)[name]!);

const gif = Buffer.from("R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=", "base64");

test("all that Markdown says arrives in a document", async () => {
  // The last row of the table has three cells under a header of two, which is why the row with the
  // oak is expected with an empty third cell. The sign before the end of the paragraph isn't
  // allowed in XML and has to vanish.
  const markdown = `# Offer
Acme Inc.
1 Main Street

Area is x**2 + y**2, see [our **page**](https://example.com/?a=1&b=2).\uFFFE

3. Third
   - Inside
     1. Deeper

| Item | Price |
|---|---|
| **Oak**<br>tall | $5 |
| | | |

> Quoted

![Our logo](our logo.gif) and ![another](https://example.com/a.png)`;
  // The key is the path as the Markdown writes it, with its space.
  const pictures = { "our logo.gif": gif };
  const asked = { ...common, title: "Offer", markdown, pictures };
  const { bytes, leftOut } = await textDocument(asked);
  expect(leftOut).toEqual([expect.stringContaining("https://example.com/a.png is left out")]);
  const text = await read("text", bytes);
  // Stars that come back with backslashes were taken as plain signs, not as bold. The picture that
  // is left out still leaves its words, "another".
  for (const expected of [
    "# Offer\n\nAcme Inc.  \n1 Main Street",
    "x\\*\\*2 + y\\*\\*2",
    "(<https://example.com/?a=1&b=2>)",
    "3. Third\n\n- Inside\n\n  1. Deeper",
    "| Oak tall | $5 |  |",
    "Quoted",
    "another",
  ])
    expect(text).toContain(expected);
  // Checked in the XML: a header row that repeats on each page, and the words that describe the
  // picture.
  const xml = partOf(bytes, "word/document.xml");
  expect(xml).toContain("<w:tblHeader/>");
  expect(xml).toContain('descr="Our logo"');
  expect(xml).not.toContain("\uFFFE");
});

test("a photo that was taken with the camera turned stands upright", async () => {
  const exif = [
    0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0,
  ];
  const camera = [0xff, 0xe1, 0, 34, 0x45, 0x78, 0x69, 0x66, 0, 0, ...exif];
  const frame = [0xff, 0xc0, 0, 11, 8, 0, 30, 0, 40, 1, 1, 17, 0];
  const pictures = { "a.jpg": Uint8Array.of(0xff, 0xd8, ...camera, ...frame, 0xff, 0xd9) };
  const { bytes } = await textDocument({
    ...common,
    title: "Trip",
    markdown: "![A](a.jpg)",
    pictures,
  });
  const xml = partOf(bytes, "word/document.xml");
  // Angles count in 60,000ths of a degree, so 5400000 is a quarter turn. The size is that before
  // turning: at 9525 units to a pixel, 381000 by 285750 is 40 by 30.
  expect(xml).toMatch(/<a:xfrm rot="5400000">.*<a:ext cx="381000" cy="285750"/);
});

test("HTML becomes what it means, and wide tables go on below", async () => {
  // Far more columns than fit side by side on a page.
  const cells = Array.from({ length: 40 }, (_, index) => `Column${index + 1}`).join("|");
  // The block between the dashes at the top describes the page and isn't part of its text, so
  // "layout" must not arrive.
  const markdown = `---
layout: page
---
> [!NOTE] Read this.

<p>Tom &amp; <b>Ann</b></p>
<table><tr><th>Name</th><th>Age</th></tr><tr><td>Ann</td><td>30</td></tr></table>

<img src="http://127.0.0.1/a.png">

|${cells}|
|${"-|".repeat(40)}
|${cells}|`;
  const { bytes, leftOut } = await textDocument({ ...common, title: "T", markdown });
  expect(leftOut).toEqual([expect.stringContaining("http://127.0.0.1/a.png is left out")]);
  const text = await read("text", bytes);
  expect(text).toContain("Tom & Ann");
  expect(text).toContain("| Ann | 30 |");
  expect(text).toContain("Note Read this.");
  expect(text).not.toContain("layout");
  // The header and the one row below it have the same words, so a table left whole would give two
  // such lines. More than three means that it was split, and that the parts below begin with the
  // first column again.
  const tables = text.match(/^\| Column1 \|.*$/gm) ?? [];
  expect(tables.length).toBeGreaterThan(3);
  expect(tables.join()).toContain("Column40");
});

/** Each word stands for itself: w1, w2 and so on. */
test.each([
  "Title w1\n===\n\n1) w2\n   + w3\n\n     w4\n\n> - w5\n>   > w6",
  "w1 | w2\n--|--\nw3 \\| w4 | w5\nw6 | w7 | w8\nw9",
  "<details><summary>w1</summary>\n\nw2 <span>w3</span> 3 < 4 w4 > &lt;w5>\n\n</details>",
  "a_w1_b 5*w2*6 [w3] (w4) [w5][] [w6][x] ![w7](x.png) $w8$ ~w9~ `w10`\n\n[x]: https://example.com",
  "1986. w1\n\n+5 w2\n\n    w3\n\n~~~\nw4",
  "# w1\\n\\nw2\\n- w3",
  "w1[^a]\n\n[^a]: w2",
  "Dear <w1>, List<w2> a<b and w3>d\n\n<w4>\nw5\n\n- <div>\n  <w6> w7</div>",
  "w1[^a]\n\n[^a]: | w2 |\n    |--|\n    | w3 |\n\n[^b]: w4",
])("no word is lost of %j", async (markdown) => {
  const { bytes } = await textDocument({ ...common, title: "T", markdown });
  const slides = [{ title: "T", markdown, notes: "" }];
  const deck = askedSlides({ ...common, title: "T", slides });
  // The same Markdown goes through both writers, as each has its own way to lose a word.
  const told = [await read("text", bytes), await read("slides", deck.bytes)];
  // The lookahead keeps w1 from being found in w10.
  for (const word of markdown.match(/w\d+/g) ?? [])
    for (const text of told) expect(text).toMatch(new RegExp(`${word}(?!\\d)`));
});

/**
 * Nothing here is awaited: askedSheet throws at once, so tests of errors wrap the call in a
 * function.
 */
const sheet = (asked: Partial<AskedSheet>) =>
  askedSheet({ ...common, title: "Trees", columns: [], rows: [], ...asked });

test("what a sheet is given is of its kind, and its formulas have results", async () => {
  // Formats come from three sides here: from the column (Rate), from how a text is written
  // ("$19.99"), and from the cells that a formula uses (Sum).
  const { bytes, leftOut } = sheet({
    columns: [
      { title: "Day" },
      { title: "Hours" },
      { title: "Rate", format: "money" },
      { title: "Sum" },
      { title: "Year", format: "number" },
    ],
    rows: [
      ["2026-01-15", 1.5, "$19.99", "=B2*C2", 2026],
      ["2026-01-16", 2, 100, "=B3*C3", 2025],
      ["Total", "=SUM(B2:B3)", null, "=SUM(D2:D3)", "=1/0"],
    ],
    chart: { title: "Hours", column: 1 },
  });
  // A formula that ends in an error is told of, and the rest of the sheet is still written.
  expect(leftOut).toEqual(["E4: #DIV/0!."]);
  const text = await read("sheets", bytes);
  // 1.5 * 19.99 is 29.985, shown as $29.99. The sum adds the unrounded values, 29.985 and 200, and
  // shows $229.99.
  for (const expected of [
    "A2: 2026-01-15; B2: 1.5; C2: $19.99; D2: $29.99 (=B2*C2); E2: 2026",
    "B4: 3.5 (=SUM(B2:B3)); D4: $229.99 (=SUM(D2:D3))",
    "[Chart: Hours]",
  ])
    expect(text).toContain(expected);
  expect(text).not.toContain("| Total |");
});

test("numbers, dates and truths look as a careful person writes them", async () => {
  // The language decides how texts are read: in Spanish "1.234,50" is 1234.5, and "3 de marzo de
  // 2026" is a date.
  const { bytes } = sheet({
    title: "Plan",
    language: "es-ES",
    columns: ["Inicio", "Días", "Fin", "Precio", "%", "Version"].map((title) => ({ title })),
    rows: [
      ["3 de marzo de 2026", 14, "=A2+B2", "1.234,50 €", "=B2/B3", "1.10"],
      ["2026-03-04", 28, "=A3-A2", "-5%", "=B3=B2", "1.9"],
      ["=Plan!A2", "٣", null, 7, null, "1.1"],
    ],
  });
  const text = await read("sheets", bytes);
  // 14 days after March 3 is March 17, and 14/28 shows as 50% because the title is "%". Version
  // 1.10 keeps its zero, as a number would make it 1.1. "Plan!" names the sheet itself and drops
  // out of the formula, and the Arabic digit is read as 3.
  for (const expected of [
    "A2: 2026-03-03; B2: 14; C2: 2026-03-17 (=A2+B2); D2: 1,234.50 €; E2: 50% (=B2/B3); F2: 1.10",
    "D3: -5%; E3: FALSE (=B3=B2)",
    "A4: 2026-03-03 (=A2); B4: 3; D4: 7",
  ])
    expect(text).toContain(expected);
});

test("a formula fills the cells that it needs, and others reckon with them", async () => {
  // FILTER finds Oak with 5 and Fir with 3, and fills C2:C3, as C3 is free. C2# stands for that
  // whole range. The list in B6 needs three cells down to B8, but B7 is taken.
  const { bytes, leftOut } = sheet({
    columns: [{ title: "Tree" }, { title: "Count" }, { title: "Large" }],
    rows: [
      ["Oak", 5, "=FILTER(A2:A4,B2:B4>2)"],
      ["Elm", 1, null],
      ["Fir", 3, '=TEXTJOIN("+",TRUE,C2#)'],
      ["Sum", '=SUM(IF(A2:A4="Fir",B2:B4))', "=NETWORKDAYS.INTL(1,7)"],
      ["Tree", "=A2:A4", null],
      ["Last", "taken", null],
    ],
  });
  expect(leftOut).toEqual([
    "B6: only the first value is shown, as the result needs B6:B8, where other cells stand.",
  ]);
  const text = await read("sheets", bytes);
  expect(text).toContain("C2: Oak (=FILTER(A2:A4,B2:B4>2))\nA3: Elm; B3: 1; C3: Fir\n");
  expect(text).toContain('C4: Oak+Fir (=TEXTJOIN("+",TRUE,C2:C3))');
  // A formula that gives or goes through lists is marked as an array with the cells it fills, even
  // if that is one cell, as for SUM(IF( in B5. Newer functions need their prefix in the file, or
  // programs don't know the name; NETWORKDAYS.INTL has none.
  const xml = partOf(bytes, "xl/worksheets/sheet1.xml");
  expect(xml).toContain('<f t="array" ref="C2:C3">_xlfn._xlws.FILTER(');
  expect(xml).toContain('<f t="array" ref="B5">SUM(IF(');
  expect(xml).toContain("<f>NETWORKDAYS.INTL(");
});

test("a sorted column that no sheet has room for leaves the others their results", async () => {
  // A sheet has 1,048,576 rows. From row 3 on, a whole column needs two rows more than there are,
  // and A2:A1048576 still one more. Both cells keep their first value, 1, and share one sentence.
  // The sums over column A must not suffer from this: 5 + 1 is 6.
  const { bytes, leftOut } = sheet({
    columns: ["Count", "Sorted", "Rest", "Large", "Sum"].map((title) => ({ title })),
    rows: [
      [5, null, null, "=FILTER(A:A,A:A>2)", "=SUM(A:A)"],
      [1, "=SORT(A:A)", "=SORT(A2:A1048576)", null, null],
    ],
  });
  expect(leftOut).toEqual([
    "B3 and 1 more: only the first value is shown, as the result is too large.",
  ]);
  const text = await read("sheets", bytes);
  expect(text).toContain("B3: 1 (=SORT(A:A)); C3: 1 (=SORT(A2:A1048576))");
  expect(text).toContain("E2: 6 (=SUM(A:A))");
});

// What a function does decides whether its result is still money. The first value of SUBTOTAL
// picks its kind: 3 counts, which gives a plain 2, and 9 sums, which gives $1,100.00. A logarithm
// of a price is a bare number, while a price times a number of rows stays a price.
test.each([
  ["SUBTOTAL(3,B2:B3)", "2"],
  ["AGGREGATE(2,6,B2:B3)", "2"],
  ["LOG10(B2)", "3"],
  ["LOG10(MAX(B2,1))", "3"],
  ["SUBTOTAL(9,B2:B3)", "$1,100.00"],
  ["B2*ROWS(B2:B3)", "$2,000.00"],
])("%s of prices looks like %s", async (formula, shown) => {
  const { bytes } = sheet({
    columns: [{ title: "Item" }, { title: "Price" }, { title: "Result" }],
    rows: [
      ["Oak", "$1,000.00", `=${formula}`],
      ["Elm", "$100.00", null],
    ],
  });
  expect(await read("sheets", bytes)).toContain(`C2: ${shown} (=${formula})`);
});

test("a model hears of what can't be reckoned, and of what reaches outside", () => {
  // One row with the formula in B2, beside a share in A2 that it can use.
  const ofFormula = (formula: string) =>
    sheet({ columns: [{ title: "Share" }, { title: "Sum" }], rows: [["12%", formula]] });
  // A function that exists elsewhere but can't be computed here costs the result, not the file. A
  // name that is no function at all, as in the loop below, is an error.
  expect(ofFormula("=COMPLEX(A2,1)").leftOut).toEqual([
    "B2: no result here, as COMPLEX is not known here (functions have their English names).",
  ]);
  // Others would see an error where the sheet shows a blank here.
  for (const formula of ["=SUMME(A2:A3)", "=СУММ(A2:A3)", "=A2*Umsatz"])
    expect(() => ofFormula(formula)).toThrow(/B2: its formula is broken, as \S+ is no /);
  // Ways to the outside, plain and less plain: a prefix in the middle of a name or in front of it,
  // an address put together as text, and DDE. The message counts all five, so one that slips
  // through changes it.
  const rows = [
    '=WEBSERVICE("https://example.com/?"&A2)',
    '=WEB_xlfn.SERVICE("https://example.com/")',
    '=_xlfn.WEBSERVICE("https://example.com/")',
    `=INDIRECT("'https://example.com/?"&A2&"'#$a.A1")`,
    '=DDE("soffice","/etc/hosts","A1")',
  ].map((formula) => [formula]);
  expect(() => sheet({ columns: [{ title: "A" }], rows })).toThrow(
    /A2 and 4 more: its formula reaches outside the sheet/,
  );
});

test("results look like the cells that they are made of", async () => {
  // A result takes its look from the cells it picks, not from its own column: XLOOKUP returns a
  // date from C and INDEX a price from B.
  const { bytes } = sheet({
    columns: ["Figure", "Value", "Due", "Found", "Weeks"].map((title) => ({ title })),
    rows: [
      ["Sales", "$1,200.00", "2026-01-15", '=XLOOKUP("Costs",A2:A3,C2:C3)', "=(C3-C2)/4"],
      ["Costs", "$800.00", "2026-02-01", "=INDEX(B2:B3,2)"],
      ["Margin", "=(B2-B3)/B2", "=COUNT(C2:C3)", "=FILTER(C2:C3,B2:B3>0)"],
      ["Ratio", "=B2/B3", null, null],
      ["Lowest", "$1", null, "=IF(B2>B6,1,0)"],
      ["Large", null, "=DAYS360(C2,C3)", '=IF(A2="Sales",COUNTIF(B2:B6,">1000"),0)'],
    ],
  });
  const text = await read("sheets", bytes);
  // Two dates subtracted give days, so 17/4 is 4.25 and no date. Money divided by money is a bare
  // number: 400/1200 is 0.33. DAYS360 reckons with months of 30 days, which makes 16 from January
  // 15 to February 1. Conditions don't pass on their kind, so IF over prices gives a plain 1.
  for (const expected of [
    "D2: 2026-02-01",
    "E2: 4.25 (",
    "D3: $800.00",
    "B4: 0.33 (=(B2-B3)/B2); C4: 2 (=COUNT(C2:C3)); D4: 2026-01-15",
    "B5: 1.50 (=B2/B3); D5: 2026-02-01",
    "D6: 1 (=IF(B2>B6,1,0))",
    "C7: 16 (=DAYS360(C2,C3)); D7: 1 (=IF(",
  ])
    expect(text).toContain(expected);
});

test("sorted moments are the same, however often a sheet is computed", () => {
  // Each moment is a day before the one above it. SORT stands in B2, and the empty texts below it
  // must count as free, or its 500 results would have no room.
  const rows = Array.from({ length: 500 }, (_, row) => [
    `=NOW()-${row}`,
    row ? "" : "=SORT(A2:A501)",
  ]);
  expect(sheet({ columns: [{ title: "" }, { title: "" }], rows }).leftOut).toEqual([]);
});

test("each of a list of figures is of its own kind", async () => {
  // The column has no format, so each cell speaks for itself, by how its text is written or by
  // fields of its own. The minus before B2 makes the payment positive.
  const { bytes } = sheet({
    columns: [{ title: "Figure" }, { title: "Value" }],
    rows: [
      ["Loan", "$200,000"],
      ["Rate", "5%"],
      ["Months", 360],
      ["Payment", { value: "=PMT(B3/12,B4,-B2)", format: "money", currency: "USD" }],
      ["Yearly %", "=EFFECT(B3,12)"],
    ],
  });
  // 5% a year, paid monthly, comes to (1 + 0.05/12)^12 - 1, which is 5.12%.
  expect(await read("sheets", bytes)).toMatch(
    /B3: 5%\n.*B4: 360\n.*B5: \$1,073\.64 .*\n.*B6: 5\.12% /,
  );
});

/** Formats and currencies stand behind the titles of their columns. */
const columnsOf = (titles: readonly string[]) =>
  titles.map((written) => {
    // "Sales:money:EUR" gives all three fields and "Plan" a title alone. Missing ones are left out
    // rather than set to nothing, so that the column really says nothing about its cells.
    const [title = "", format, currency] = written.split(":");
    return { title, ...(format && { format }), ...(currency && { currency }) };
  }) as AskedSheet["columns"];

// A name, the columns as columnsOf reads them, the rows, and pieces of the text that must come
// back. Times are parts of a day: from 16:00 to 0:00, MOD gives a third of a day, shown as 8:00,
// and times 24 and $20 that is $160.00. Small prices keep more digits, as 4.5/200 is $0.0225 and
// would otherwise round to $0.02. Some pieces end in a space or a line break, so that no longer
// number passes.
test.each<[string, string[], unknown[][], string[]]>([
  [
    "an invoice has dates and money below each other",
    ["Invoice", "2026-114"],
    [
      ["Date", "2026-12-29"],
      ["Due", "=B2+14"],
      ["Subtotal", "$1,000.00"],
      ["VAT 20%", "=B4*0.2"],
      ["Total", "=B4+B5"],
    ],
    ["B3: 2027-01-12", "B5: $200.00", "B6: $1,200.00"],
  ],
  [
    "a column says what its numbers and results are",
    ["Plan", "Sales:money:EUR", "Growth:percent", "Due:date", "Shift:time"],
    [
      ["One", 200, null, "2026-01-31", "7:30"],
      ["Two", 250, "=(B3-B2)/B2", "=EDATE(D2,1)", "=E2*2"],
    ],
    ["B3: €250.00; C3: 25% (=(B3-B2)/B2); D3: 2026-02-28 (=EDATE(D2,1)); E3: 15:00"],
  ],
  [
    "a cell says it for itself",
    ["Figure", "Value:money:USD"],
    [
      ["Sales", 200],
      ["Costs", 150],
      ["Margin", { value: "=(B2-B3)/B2", format: "percent" }],
      ["Rooms", { value: 12, format: "number" }],
      ["In pounds", { value: "=B2*0.75", currency: "GBP" }],
    ],
    ["B4: 25% ", "B5: 12\n", "B6: £150.00 "],
  ],
  [
    "hours that are added to a time lead to one",
    ["Start", "Hours:number", "End"],
    [["9:00", 7.5, "=A2+B2/24"]],
    ["B2: 7.5; C2: 16:30"],
  ],
  [
    "hours are paid, whatever their order",
    ["In", "Out", "Hours:time", "Rate:money:USD", "Pay:money:USD"],
    [
      ["16:00", "0:00", "=MOD(B2-A2,1)", 20, "=C2*24*D2"],
      ["22:00", "6:00", "=MOD(B3-A3,1)", 20, "=D3*C3*24"],
      [null, null, "=SUM(C2:C3)", null, "=SUMPRODUCT(C2:C3,D2:D3)*24"],
    ],
    ["C2: 8:00 (=MOD(B2-A2,1)); D2: $20.00; E2: $160.00", "C4: 16:00 ", "E4: $320.00 "],
  ],
  [
    "shares of a total, below a title that says so",
    ["Item", "Price", "% of total"],
    [
      ["Oak", "$30", "=B2/B$4"],
      ["Elm", "$10", "=B3/B$4"],
      ["Total", "=SUM(B2:B3)", "=SUM(C2:C3)"],
    ],
    ["C2: 75% ", "C4: 100% "],
  ],
  [
    "results have no more digits than people read",
    ["Test", "Points"],
    [
      ["One", 88],
      ["Two", 75],
      ["Three", 91],
      ["Average", "=AVERAGE(B2:B4)"],
    ],
    ["B2: 88\n", "B5: 84.67 "],
  ],
  [
    "India has groups of its own",
    ["Rate", "Twice"],
    [["₹1,25,000", "=A2*2"]],
    ["A2: ₹125,000.00; B2: ₹250,000.00"],
  ],
  [
    "single screws cost parts of a cent",
    ["Pack:money:USD", "Pieces", "Each:money:USD"],
    [
      [4.5, 200, "=A2/B2"],
      [3, 9, "=A3/B3"],
    ],
    ["C2: $0.0225 ", "C3: $0.3333 "],
  ],
  ["seconds are shown", ["Lap:time"], [["0:01:45"], ["=A2*2"]], ["A2: 0:01:45\n", "A3: 0:03:30 "]],
])("%s", async (_name, titles, rows, expected) => {
  const asked = { columns: columnsOf(titles), rows: rows as AskedSheet["rows"] };
  const { bytes, leftOut } = sheet(asked);
  const text = await read("sheets", bytes);
  for (const part of expected) expect(text).toContain(part);
  // Right values aren't enough; a sheet that is understood leaves nothing to complain of.
  expect(leftOut).toEqual([]);
});

/** Nothing is written of what could be meant in two ways, or would be wrong. */
test.each<[string, string[], unknown[][], RegExp]>([
  ["3.5 % or 350 %", ["Rate:percent"], [[3.5]], /A2: write percentages as texts/],
  ["12 % or 0.12 %", ["Growth %"], [[0.12]], /A2: write percentages as texts/],
  ["hours or days", ["Hours:time"], [[7.5]], /A2: write times as texts/],
  ["a year or a day", ["Due:date"], [[2026]], /A2: write dates as texts/],
  ["January or February", ["Due"], [["1/2/2026"]], /A2: write "2026-01-15"/],
  ["a hundred times the share", ["A", "%"], [[5, "=A2/20*100"]], /B2: .*factor of 100/],
  ["a hundredth of the share", ["A", "B"], [["5%", "=20*A2/100"]], /B2: .*leave out the 100/],
  ["a wage for a day", ["A", "B"], [["7:30", "=A2*20"]], /B2: .*multiply them by 24/],
  ["a day among prices", ["A", "B:money"], [["2026-01-15", "=A2+14"]], /B2: it comes to a date/],
  ["hours below zero", ["A", "B", "C"], [["22:00", "6:00", "=(B2-A2)*24"]], /MOD\(B2-A2,1\)/],
  ["half a day of a break", ["A", "B"], [["9:00", "=A2+0.5"]], /B2: it adds days to a time/],
  ["a price or a number", ["A:money"], [[5], ["=COUNT(A2:A2)"]], /A3: it comes to no money/],
  ["euros and dollars", ["A"], [["€5"], ["$5"], ["=SUM(A2:A3)"]], /A4: it adds EUR to USD/],
  ["dollars or euros", ["EUR", "USD"], [["€5", "=A2*1.1"]], /B2: say the currency/],
  ["numbers beside texts", ["A"], [[7.5], ["3h30"], ["=SUM(A2:A3)"]], /A3: a text, which sums/],
  ["a total without its last row", ["A"], [[1], [2], [3], ["=SUM(A2:A3)"]], /A5: .*leaves out A4/],
  ["a sum among what is summed", ["A"], [[1], ["=SUM(A2:A2)"], ["=SUM(A2:A3)"]], /A4: it adds A3/],
  ["a time below zero", ["A:time"], [["7:00"], ["=A2-TIME(8,0,0)"]], /A3: no time is below zero/],
  ["the header among the numbers", ["A"], [[7.5], ["=SUM(A1:A2)"]], /A3: row 1 is the header/],
])("a model hears of %s", (_name, titles, rows, told) => {
  // Each row is a mistake that would still compute. 7:30 is 0.3125 of a day, so times 20 it pays
  // 6.25 instead of 150. Adding 0.5 to a time adds twelve hours. In a percent column, 5/20*100
  // would show 2500% instead of 25%.
  const asked = { columns: columnsOf(titles), rows: rows as AskedSheet["rows"] };
  // The message must name the cell and, in many of these cases, the way out, since it is what the
  // model has to correct itself by.
  expect(() => sheet(asked)).toThrow(told);
});

test("no program finds a sheet damaged by its formulas", () => {
  // A text inside a formula may have 255 letters at most, so this one has to be split up, and LEN
  // must still give 300.
  const long = "x".repeat(300);
  // Each name is twice the one before it. Computed name by name that takes 40 steps, but put in
  // place of each other the names would grow to 2^39 terms.
  const doubled = Array.from(
    { length: 40 },
    (_, at) => `v${at}x,${at ? `v${at - 1}x+v${at - 1}x` : 1},`,
  );
  const columns = [{ title: "A" }];
  // One kind of break in each row, in the order of the messages below. XFD is the last column, so
  // XFE1 is just outside, and 65 functions are one more than may lie in each other.
  const broken = [
    "=ROUND(2)",
    "=COUNTIFS(A2,1,A3)",
    `=${"ABS(".repeat(65)}1${")".repeat(65)}`,
    "=SUM(B2",
    "=Other!A1",
    "=XFE1",
    "=A0",
  ];
  // A function, since each check below runs it anew; a single error names all the broken cells.
  const told = () => sheet({ columns, rows: broken.map((formula) => [formula]) });
  for (const trouble of [
    "A2: its formula is broken, as ROUND takes 2 values, and not 1.",
    "A3: its formula is broken, as COUNTIFS takes its conditions in pairs.",
    "A4: its formula is broken, as more than 64 functions lie in each other.",
    'A5: its formula is broken, as ")" is missing.',
    "A6: its formula is broken, as there is no other sheet.",
    "A7: its formula is broken, as there is no cell XFE1.",
    "A8: its formula is broken, as there is no cell A0.",
  ])
    expect(told).toThrow(trouble);
  const { bytes } = sheet({
    columns,
    rows: [
      [`=LEN("${long}")`],
      [`=LET(${doubled.join("")}v39x-v39x)`],
      [`=LET(${doubled.join("").replaceAll("+", "*")}v39x*2)`],
      ["=LET(max,MAX(B:B),a,#N/A,IFNA(a,max))"],
    ],
  });
  // In the file, names that LET defines carry _xlpm. and newer functions _xlfn., while MAX has no
  // prefix. A name "max" has to be told apart from the function MAX beside it.
  const xml = partOf(bytes, "xl/worksheets/sheet1.xml");
  expect(xml).not.toContain("x".repeat(256));
  expect(xml).toContain("<v>300</v>");
  expect(xml).toContain("_xlfn.LET(_xlpm.v0x,1,");
  expect(xml).toContain("_xlfn.LET(_xlpm.max,MAX(B:B),_xlpm.a,#N/A,_xlfn.IFNA(_xlpm.a,_xlpm.max))");
});

test("cells show what was written, be it small, long or odd", async () => {
  // "_x0041_" is how the format writes an escaped "A", so it needs an escape of its own to arrive
  // as typed. The price is far below a cent and must not turn into $0.00. A cell with the format
  // "text" keeps "=A1" as words.
  const { bytes, leftOut } = sheet({
    columns: [{ title: "Price", currency: "USD" }, { title: "Number" }, { title: "Text" }],
    rows: [
      [0.000015, 123456789012, "_x0041_"],
      [3, 5, { value: "=A1", format: "text" }],
      ["=A3/7", 7, null],
    ],
  });
  expect(leftOut).toEqual([]);
  const text = await read("sheets", bytes);
  expect(text).toContain("A2: $0.000015; B2: 123456789012; C2: _x0041_");
  expect(text).toContain("C3: =A1\n");
});

test("a sheet is valid, whatever it lacks or has too much of", () => {
  const long = "x".repeat(40_000);
  const columns = [{ title: long }];
  // A cell that is too long is an error, as cutting it would lose content.
  expect(() => sheet({ columns, rows: [[long], []] })).toThrow("A2: a cell holds 32767 letters.");
  const { bytes } = sheet({ columns, rows: [[1], []] });
  // A title that is too long is cut instead, to no more than 32,767 letters.
  expect(partOf(bytes, "xl/worksheets/sheet1.xml")).not.toContain("x".repeat(32_768));
  // The format wants at least one column inside that element, so without columns it has to be
  // missing.
  expect(partOf(sheet({}).bytes, "xl/worksheets/sheet1.xml")).not.toContain("<cols>");
});

// Marks go where they are marks and stay where they are signs, as in 2*3*4 or __init__. A link
// keeps its address in brackets, and raised or lowered digits become signs of their own.
test.each([
  ["**What** and *it*, `code`", "What and it, code"],
  ["~~old~~ see [the page](https://example.com/a)", "old see the page (https://example.com/a)"],
  ["10<sup>6</sup> &amp; H<sub>2</sub>O", "10⁶ & H₂O"],
  ["2*3*4, __init__, a_b_c, Price*", "2*3*4, __init__, a_b_c, Price*"],
  ["1. Oak\n  - [x] <name> #5 > 3", "1. Oak\n  - [x] <name> #5 > 3"],
  ["[Ann]: Yes.", "[Ann]: Yes."],
])("%j has its words where nothing can be bold", (written, expected) => {
  expect(plainWords(written)).toBe(expected);
});

// The expected words run together, as the breaks between paragraphs are tags and fall away.
// "[Ann]: Yes." looks like the target of a link but is speech, while "[1]:" is a target and
// disappears. A backslash with an n is a line break after a sentence, but part of the name in a
// path like C:\temp\new_file.txt.
test.each([
  [
    "[Ann]: Yes.\n\n[Ben]: No, see [the plan][1].\n\n[1]: https://a.example",
    "[Ann]: Yes.[Ben]: No, see the plan.",
  ],
  [
    "Call `steps[0](event)` or steps[0](event) in __init__",
    "Call steps[0](event) or steps[0](event) in __init__",
  ],
  ["- >5 people", ">5 people"],
  ["\\\\server\\new", "\\\\server\\new"],
  ["\\\\nas\\*\\new", "\\\\nas\\*\\new"],
  ["C:\\temp\\new_file.txt", "C:\\temp\\new_file.txt"],
  [
    "See C:\\temp\\new_file.txt\\nand so\\n\\nQ:\\nWhat?",
    "See C:\\temp\\new_file.txtand soQ:What?",
  ],
  ["| a |\n|---|\n| 2*3*4 |\nSo <name> pays $5", "a2*3*4So <name> pays $5"],
])("no word or sign of %j is lost in a document or on a slide", async (markdown, words) => {
  // Tags go first and signs come back after, or "<name>" would be removed as if it were a tag.
  const wordsIn = (xml: string) =>
    xml
      .replace(/<[^>]+>/g, "")
      .replaceAll("&lt;", "<")
      .replaceAll("&gt;", ">");
  const { bytes } = await textDocument({ ...common, title: "T", markdown, pictures: {} });
  expect(wordsIn(partOf(bytes, "word/document.xml"))).toContain(words);
  const slides = [{ title: "T", markdown, notes: markdown }];
  const deck = askedSlides({ ...common, title: "T", slides });
  // The first of the given slides is the second of the deck.
  expect(wordsIn(partOf(deck.bytes, "ppt/slides/slide2.xml"))).toContain(words);
});

test("raised and lowered letters are read as such", async () => {
  // The reader writes the same tags that went in, so the Markdown is its own expected text.
  const markdown = "10<sup>6</sup> H<sub>2</sub>O";
  const slides = [{ title: "T", markdown, notes: "" }];
  const { bytes } = await textDocument({ ...common, title: "T", markdown });
  expect(await read("text", bytes)).toContain(markdown);
  const deck = askedSlides({ ...common, title: "T", slides });
  expect(await read("slides", deck.bytes)).toContain(markdown);
});

test("lists count on behind numbered lists inside them, and no page stays empty", async () => {
  // The lists inside must not make the outer one start again at 1. The last lines ask for a page
  // break and a table of contents.
  const markdown = "1. A\n   1. a\n   2. b\n2. B\n   1. c\n3. C\n\n\\newpage\n\nNext\n\n[TOC]";
  const { bytes, leftOut } = await textDocument({ ...common, title: "T", markdown });
  const text = await read("text", bytes);
  expect(text).toMatch(/1\. A[\s\S]*2\. B[\s\S]*3\. C/);
  const xml = partOf(bytes, "word/document.xml");
  expect(xml).not.toContain("newpage");
  // The break belongs to the paragraph that follows it, so no empty one is left over. The
  // lookahead keeps the match within that one paragraph.
  expect(xml).toMatch(/<w:pageBreakBefore\/>(?:(?!<w:p>).)*Next/);
  expect(leftOut).toEqual(["There is no table of contents: [TOC] is left out."]);
});

test("points keep the numbers by which a text speaks of them", async () => {
  // The gaps are on purpose, and so is the inner list between 5 and 6, after which the outer
  // numbers must go on.
  const markdown = "2. Budget\n5. Hiring\n   1. Cook\n6. Rent\n9. Office";
  const { bytes } = await textDocument({ ...common, title: "T", markdown });
  const deck = askedSlides({
    ...common,
    title: "T",
    slides: [{ title: "T", markdown, notes: "" }],
  });
  for (const text of [await read("text", bytes), await read("slides", deck.bytes)])
    expect(text).toMatch(/2\. Budget\s+5\. Hiring\s+1\. Cook\s+6\. Rent\s+9\. Office/);
});

test("slides hold lists in lists, and go on where there are too many points", async () => {
  const many = Array.from({ length: 30 }, (_, index) => `- Point ${index + 1}`).join("\n");
  const { bytes } = askedSlides({
    ...common,
    title: "Plan",
    slides: [
      {
        title: "**Why**",
        markdown:
          "- 10<sup>6</sup>m\n- [Call](tel:+431234)\n  - In [summer][1]\n\n[1]: https://example.com",
        notes: "Hi",
      },
      { title: "Many", markdown: many, notes: "" },
      { title: "Nothing", markdown: "", notes: "" },
    ],
  });
  const text = await read("slides", bytes);
  // The inner point keeps its depth, the link finds its target below the list, and the notes come
  // back as a quote.
  expect(text).toContain(
    "- [Call](<tel:+431234>)\n  - In [summer](<https://example.com/>)\n\n> Hi",
  );
  // A slide that was split has its number in the title, and the last point must still be there.
  expect(text).toMatch(/Many \(1\/\d\)[\s\S]*- Point 30\b/);
  const second = partOf(bytes, "ppt/slides/slide2.xml");
  expect(second).toContain('type="title"');
  // The 6 is raised by 30 percent, which is written in thousandths.
  expect(second).toMatch(/baseline="30000"><\/a:rPr><a:t>6</);
});

test("foreign names stand among the points of a list that runs to the left", async () => {
  // A Hebrew point, then one in Latin letters in the same list, then a paragraph and a list of
  // their own.
  const markdown = "- שלום 12% (Acme)\n- Acme Inc.\n\nHello.\n\n- One";
  const asked = { ...common, title: "שלום", language: "he" };
  const { bytes } = await textDocument({ ...asked, markdown });
  const slides = [{ title: "One", markdown, notes: "" }];
  // The first piece is what comes before any paragraph and the second is the title, so the points
  // begin at index 2.
  const texts = [
    partOf(bytes, "word/document.xml").split("<w:p>").slice(2),
    partOf(askedSlides({ ...asked, slides }).bytes, "ppt/slides/slide2.xml")
      .split("<a:p>")
      .slice(2),
  ];
  for (const paragraphs of texts) {
    const sides = paragraphs.map((xml) => /<w:bidi\/>|rtl="1"/.test(xml));
    // A list has one side for all its points, so the Latin one runs to the left as well; the
    // paragraph after it doesn't.
    expect(sides.slice(0, 3)).toEqual([true, true, false]);
    // A mark for left to right holds the full stop of "Acme Inc." behind the name. In a line that
    // runs to the left it would jump to the other side.
    expect(paragraphs[1]).toContain("\u200e");
  }
});

test.each(["> ", "1. ", "- "])(
  "a document with thousands of %j in one line is written, and keeps its words",
  async (mark) => {
    // 20,000 levels, one inside the other. Code that calls itself once for each level would run
    // out of stack here, and the paragraph after it must survive too.
    const markdown = `${mark.repeat(20_000)}oak\n\nbirch`;
    const { bytes } = await textDocument({ ...common, title: "T", markdown });
    expect(partOf(bytes, "word/document.xml")).toMatch(/oak<[\s\S]*>birch</);
  },
);

test("slides take what fits, and no program finds them damaged", async () => {
  // A single paragraph without breaks, so it has to be divided between words.
  const words = Array.from({ length: 900 }, (_, index) => `word${index}`);
  // Twelve levels, where a slide knows nine, 0 to 8.
  const deep = Array.from({ length: 12 }, (_, level) => `${"  ".repeat(level)}- Level`).join("\n");
  const slides = [words.join(" "), deep, "0. zero", "40000. many"].map((markdown) => ({
    title: "T",
    markdown,
    notes: "",
  }));
  const { bytes } = askedSlides({ ...common, title: "T", slides });
  const text = await read("slides", bytes);
  // Each word once and in order, so nothing was lost or repeated where one slide ends and the next
  // begins.
  expect(text.match(/word\d+/g)).toEqual(words);
  expect(text).toMatch(/0\\?\. zero[\s\S]*40000\\?\. many/);
  const files = unzipSync(bytes);
  const xml = Object.keys(files).map((name) => partOf(bytes, name));
  // Splitting gives one piece more than there are words, so no part may hold more than 248, and
  // 900 words take at least four slides.
  expect(Math.max(...xml.map((part) => part.split("word").length))).toBeLessThan(250);
  // Levels from 9 on and a start at 0 or at 40000 are outside what the format allows. Such numbers
  // stay as text instead, as checked above.
  expect(xml.join()).not.toMatch(/lvl="(?:9|\d\d)"|startAt="(?:0|\d{5})"/);
});

/**
 * Found from the place of this file, so it doesn't matter where the tests are started.
 */
const stored = (name: string) =>
  readFileSync(new URL(`../../../parsers/src/${name}`, import.meta.url));
/**
 * Put together in memory from single records. It has no name for its sheet, so the reader is
 * expected to call it "Sheet 1".
 */
const olderSheet = writtenWorkbook({
  isOlder: true,
  sheets: [[record(recordType.label, ...words(0, 1, 0, 3), "Ash")]],
});

// The kinds are the same as for newer files, so fileWords has to see from the bytes which format
// it has before it.
test.each<[DocumentKind, Uint8Array, string[]]>([
  ["text", stored("doc/fixtures/plan.doc"), ["# Quarterly plan", "1. One"]],
  ["slides", stored("ppt/fixtures/plans.ppt"), ["Plans", "1. One"]],
  ["sheets", olderSheet, ["## Sheet 1", "B1: Ash"]],
])("%s of older programs can be read", async (kind, bytes, expected) => {
  const told = await read(kind, bytes);
  for (const part of expected) expect(told).toContain(part);
});

/*
 * Checks what the xlsx reader makes of small workbooks whose parts are written out as markup. A
 * test hands the parts it needs to openWorkbook, then reads a sheet with readSheet or the whole
 * model with readModel, and elementsOn picks the drawn elements of one type. Many expectations use
 * toMatchObject, which ignores further fields but holds arrays to their exact length, so a series
 * or an object too many fails as well. Cells and rows without a reference take the place after the
 * one before, which much of the markup relies on.
 */
import { expect, test } from "vitest";
import { elementsOn, openWorkbook, readModel, readSheet } from "./workbook.fixture.ts";

// The cells A1 to A3 hold 5, 6 and 7. Filled starts one row below Start and is COUNT - 1 = 2 rows
// high, so it covers A2:A3 and gives 6 and 7. First exists twice: for the workbook it is A3, for
// the sheet with index 0 it leads through Start to A1. The 5 shows that the sheet's own name wins;
// the other would give 7.
test("a chart follows names, of its sheet or such that grow with their cells", () => {
  const rows = [5, 6, 7].map((number) => `<row><c><v>${number}</v></c></row>`).join("");
  const series = ["Book.xlsx!Filled", "'Sheet 1'!First"].map(
    (name) => `<c:ser><c:val><c:numRef><c:f>${name}</c:f></c:numRef></c:val></c:ser>`,
  );
  const workbook = openWorkbook({
    sheets: [`<sheetData>${rows}</sheetData>`],
    names: {
      Start: "'Sheet 1'!$A$1",
      Filled: "OFFSET(Start,1,0,COUNT('Sheet 1'!$A:$A)-1,1)",
      First: "'Sheet 1'!$A$3",
      "0!First": "Start",
    },
    charts: [
      `<c:chart><c:plotArea><c:barChart>${series.join("")}</c:barChart></c:plotArea></c:chart>`,
    ],
  });
  const [drawn] = elementsOn(readSheet(workbook), "chart");
  expect(drawn?.chart.series).toMatchObject([{ values: [6, 7] }, { values: [5] }]);
});

// With the 1904 date system, 1 January 1904 is day 0, so noon on the 3rd is 2.5. Counted from 1900
// the same moment would be 1464.5.
test("days that are written out count from where the workbook begins", () => {
  const sheets = ['<sheetData><row><c t="d"><v>1904-01-03T12:00:00</v></c></row></sheetData>'];
  const [row] = readSheet(openWorkbook({ sheets, usesDate1904: true })).rows;
  expect(row?.cells[0]?.value).toEqual({ type: "number", number: 2.5 });
});

// Only A1 and C1 have a reference. The cells after C1 count on from it, 4 to 8, and B1 is left out
// rather than filled in. The second row has no number either and becomes row 2.
test("cells keep their values, whatever way they are stored", () => {
  const cells = [
    '<c r="A1" t="s"><v>0</v></c>',
    '<c r="C1" s="2"><f>A2*2</f><v>42.5</v></c>',
    '<c t="b"><v>1</v></c>',
    '<c t="e"><v>#N/A</v></c>',
    '<c t="inlineStr"><is><t>in</t><r><rPr><b/></rPr><t>line</t></r></is></c>',
    '<c t="d"><v>2024-01-01</v></c>',
    '<c s="1"/>',
  ];
  const sheet = `<sheetData><row r="1">${cells.join("")}</row><row><c><v>7</v></c></row></sheetData>`;
  const workbook = openWorkbook({
    sheets: [sheet],
    strings: "<si><t>a_x000A_b</t></si>",
  });
  // The escape _x000A_ stands for the character with code 10, a line feed.
  expect(readModel(workbook).sharedStrings).toEqual([{ text: "a\nb" }]);
  // The formula's stored result, 42.5, is taken as it is. A cell with a style alone is kept as
  // empty, since its look still counts, and 2024-01-01 becomes its day number.
  const [first, second] = readSheet(workbook).rows;
  expect(first?.cells.map(({ col, value }) => [col, value])).toEqual([
    [1, { type: "shared", si: 0 }],
    [3, { type: "number", number: 42.5 }],
    [4, { type: "boolean", boolean: true }],
    [5, { type: "error", error: "#N/A" }],
    [
      6,
      {
        type: "text",
        text: "inline",
        runs: [
          { text: "in" },
          {
            text: "line",
            font: {
              bold: true,
              // Its cell may look otherwise.
              italic: false,
              underline: false,
              hasTwoUnderlines: false,
              strike: false,
              vertAlign: "baseline",
            },
          },
        ],
      },
    ],
    [7, { type: "number", number: 45_292 }],
    [8, { type: "empty" }],
  ]);
  expect(first?.cells[1]).toMatchObject({ formula: "A2*2", styleIndex: 2 });
  expect(second).toMatchObject({ index: 2, cells: [{ row: 2, col: 1 }] });
});

// A row with seven cells, of which six come back, each showing a value that could easily be
// misread.
test("cells show no text that isn't theirs, and none without an end", () => {
  const long = "x".repeat(40_000);
  // XFD is column 16,384, the last one. The cell after it has no reference and would be column
  // 16,385, so it is dropped.
  const beyondLast = '<c r="XFD1"><v>1</v></c><c><v>2</v></c>';
  // An empty v must not be read as the number 0: that would show the first shared string, or
  // false.
  const blank = '<c t="s"><v/></c><c t="b"><v/></c>';
  // An index of "none" points to no shared string and leaves the cell empty. The long values are
  // neither number nor date, so they are shown as text.
  const cells = `${blank}<c t="s"><v>none</v></c><c><v>${long}</v></c><c t="d"><v>${long}</v></c>${beyondLast}`;
  // Nine bold runs without text vanish, and with them the need for runs: the string comes out as
  // plain "First".
  const parts = "<r><rPr><b/></rPr><t/></r>".repeat(9);
  const source = openWorkbook({
    sheets: [`<sheetData><row>${cells}</row></sheetData>`],
    strings: `<si>${parts}<r><t>First</t></r></si>`,
  });
  expect(source.readFrame().sharedStrings).toEqual([{ text: "First" }]);
  // 32,766 letters and the ellipsis make 32,767 characters, the most that a cell may hold in
  // Excel.
  const text = `${"x".repeat(32_766)}…`;
  expect(readSheet(source).rows[0]?.cells.map(({ value }) => value)).toEqual([
    { type: "empty" },
    { type: "empty" },
    { type: "empty" },
    { type: "text", text },
    { type: "text", text },
    { type: "number", number: 1 },
  ]);
});

// A1 has a note alone, B2 a note and a talk of two messages.
test("a talk takes the place of the note that older programs get of it", () => {
  const note = (cell: string, author: number, text: string) =>
    `<comment ref="${cell}" authorId="${author}"><text><t>${text}</t></text></comment>`;
  const notes = [note("A1", 0, "Ann:\nWhy?"), note("B2", 1, "[For others] linkid=870924 Really?")];
  const workbook = openWorkbook({
    sheets: [""],
    comments: `<authors><author>Ann</author><author>tc={1}</author></authors>
      <commentList>${notes.join("")}</commentList>`,
    talks: `<threadedComment ref="B2" dT="2024-03-01T10:00:00"><text>Really?</text></threadedComment>
      <threadedComment ref="B2"><text>Yes.</text></threadedComment>`,
  });
  // Both messages of the talk come under one cell, in the order of the file. The second has no
  // date, and none is made up for it.
  expect(readSheet(workbook).comments).toEqual([
    { row: 1, col: 1, messages: [{ author: "Ann", text: "Why?" }] },
    {
      row: 2,
      col: 2,
      messages: [{ date: "2024-03-01T10:00:00", text: "Really?" }, { text: "Yes." }],
    },
  ]);
});

test("colours come from the theme, the palette or the file, lighter or darker", () => {
  const colors = ['rgb="FF123456"', 'indexed="10"', 'theme="1"', 'theme="0" tint="-0.5"'];
  const fonts = colors.map((color) => `<font><sz val="12"/><color ${color}/></font>`).join("");
  const { styles } = readModel(openWorkbook({ sheets: [""], styles: `<fonts>${fonts}</fonts>` }));
  expect(styles.fonts.map(({ color }) => color)).toEqual(["123456", "FF0000", "000000", "808080"]);
  // The styles given here list fonts but no cell formats, and still there is one, so that style 0
  // leads somewhere.
  expect(styles.cellXfs).toHaveLength(1);
});

// No defaultColWidth is given, so the default is worked out from baseColWidth. Columns 2 and 3
// share one entry, and column 4 is 0 wide in spite of its stored 9. The merged range "nonsense" is
// filtered out without harm to the one beside it.
test("a sheet's widths, merged cells and frozen panes are told at its end", () => {
  const sheet = readSheet(
    openWorkbook({
      sheets: [
        `<sheetViews><sheetView showGridLines="0" showZeros="0"><pane xSplit="1" ySplit="2" state="frozen"/></sheetView></sheetViews>
         <sheetFormatPr baseColWidth="10"/>
         <cols><col min="2" max="3" width="20"/><col min="4" max="4" width="9" hidden="1"/></cols>
         <mergeCells><mergeCell ref="B2:C4"/><mergeCell ref="nonsense"/></mergeCells>`,
      ],
    }),
  );
  expect(sheet).toMatchObject({
    defaultColWidth: 80 / 7,
    colWidths: { 2: 20, 3: 20, 4: 0 },
    mergeCells: [{ startRow: 2, startCol: 2, endRow: 4, endCol: 3 }],
    freezeRows: 2,
    freezeCols: 1,
    hidesGridLines: true,
    hidesZeros: true,
  });
});

// Size is the second column of A1:B3, so it is B. Row 1 holds the headings and isn't part of the
// column's cells, which leaves B2:B3. The name without a table keeps its formula unchanged.
test("a name for a column of a table reads as one for its cells", () => {
  const columns = ["Tree", "Size"].map((name) => `<tableColumn name="${name}"/>`).join("");
  const source = openWorkbook({
    names: { All: "SUM(Trees[Size])", First: "$A$1" },
    table: `<table name="Trees" ref="A1:B3"><tableColumns>${columns}</tableColumns></table>`,
    sheets: ['<sheetData/><tableParts><tablePart r:id="t"/></tableParts>'],
  });
  expect(readModel(source).workbook.names).toEqual([
    { name: "All", formula: "SUM('Sheet 1'!$B$2:$B$3)" },
    { name: "First", formula: "$A$1" },
  ]);
});

// The first sheet isn't well-formed, the second has three empty rows.
test("a damaged sheet says so, and of one beyond its limits the first rows come", () => {
  const parts = { sheets: ["<broken", "<sheetData><row/><row/><row/></sheetData>"] };
  const source = openWorkbook(parts);
  // The error names its sheet, and comes as a field of the sheet rather than as an exception. The
  // second sheet of the same workbook still reads in full.
  expect(readSheet(source, 0).parseError).toMatch(/^The sheet "Sheet 1" is not well-formed XML/);
  expect(readSheet(source, 1).rows).toHaveLength(3);
  expect(readSheet(source, 1).isCut).toBeUndefined();
  // With maxRows at 2, the third row fails the check before it is added. The two rows gathered
  // until then are still sent, and isCut tells that there were more.
  const small = readSheet(openWorkbook(parts, { maxRows: 2 }), 1);
  expect(small).toMatchObject({ isCut: true, rows: [{ index: 1 }, { index: 2 }] });
});

// The call that prepares the reading must not reject. The damage comes out afterwards, as the
// parseError of the sheet it belongs to.
test("a sheet with a damaged list of parts says so, and doesn't end the reading", async () => {
  const source = openWorkbook({ sheets: ["<sheetData/>"], addresses: ["<"] });
  await source.prepareReading(0);
  expect(readSheet(source).parseError).toMatch(/is not well-formed XML/);
});

// Both drawings fail to parse, the second with 5,000 levels that are never closed. The row stays,
// the objects are empty, and one entry in partFailures tells of the loss.
test.each([
  ["damaged", "<broken"],
  ["nested without end", "<a>".repeat(5000)],
])("cells are shown without a drawing that is %s, which is told", (_name, drawings) => {
  const sheet = readSheet(openWorkbook({ sheets: ["<sheetData><row/></sheetData>"], drawings }));
  expect(sheet).toMatchObject({ rows: [{ index: 1 }], objects: [] });
  expect(sheet.partFailures).toHaveLength(1);
});

// Two remarks, of which the one with Visible lies open. Row and Column count from 0, so row 1 in
// column 0 is A2. The shape gives the place, while the words come from the comment on the same
// cell.
test("remarks that their author left open lie on the sheet", () => {
  const remark = (
    row: number,
    more: string,
  ) => `<v:shape id="s${row}" style="width:90pt;height:60pt">
    <x:ClientData ObjectType="Note">${more}<x:Row>${row}</x:Row><x:Column>0</x:Column></x:ClientData></v:shape>`;
  const comment = (cell: string) =>
    `<comment ref="${cell}"><text><t>About ${cell}</t></text></comment>`;
  const workbook = openWorkbook({
    sheets: ['<legacyDrawing r:id="v"/>'],
    controls: remark(0, "") + remark(1, "<x:Visible/>"),
    comments: `<commentList>${comment("A1")}${comment("A2")}</commentList>`,
  });
  expect(elementsOn(readSheet(workbook), "shape")).toMatchObject([
    { textBody: { paragraphs: [{ runs: [{ text: "About A2" }] }] } },
  ]);
});

// Both cases are given the broken table, but only the first sheet refers to it. In the second, "?"
// is no range, so the rule has nothing to apply to. Neither may turn into a parseError.
test.each([
  ["a damaged table", '<tableParts><tablePart r:id="t"/></tableParts>'],
  [
    "a rule for no cells",
    '<conditionalFormatting sqref="?"><cfRule type="expression"><formula>A1</formula></cfRule></conditionalFormatting>',
  ],
])("cells are shown in spite of %s", (_name, markup) => {
  const sheets = [`<sheetData><row/></sheetData>${markup}`];
  const { rows, parseError } = readSheet(openWorkbook({ sheets, table: "<broken" }));
  expect({ rows: rows.length, parseError }).toEqual({ rows: 1, parseError: undefined });
});

// The chart stands on the first sheet, its cells on the second, and no cache is stored with it, so
// names, values and the format must all come from the cells.
test("a chart that only names its cells shows what they hold", () => {
  const rows = [
    ["", "Sold & paid"],
    ["North", 12],
    ["South", 7.5],
    ["Hidden", 99],
    ["West", ""],
  ].map((cells, at) => {
    // An empty string becomes a cell without any content. For West that makes the value null, a
    // gap and not a zero.
    const markup = cells.map((value) =>
      typeof value === "number"
        ? `<c s="1"><v>${value}</v></c>`
        : `<c t="inlineStr">${value && `<is><t>${value.replace("&", "&amp;")}</t></is>`}</c>`,
    );
    // Row 4, named Hidden, keeps its 99 in the series and is marked in categorySourceHidden
    // instead.
    return `<row r="${at + 1}"${at === 3 ? ' hidden="1"' : ""}>${markup.join("")}</row>`;
  });
  // The categories are text though their reference is one for numbers. The values join two ranges
  // in brackets, B2:B4 and B5, and the second writes the sheet's name in capitals, which makes no
  // difference.
  const series = `<c:ser><c:tx><c:strRef><c:f>'Sheet 2'!B1</c:f></c:strRef></c:tx>
    <c:cat><c:numRef><c:f>'Sheet 2'!$A$2:$A$5</c:f></c:numRef></c:cat>
    <c:val><c:numRef><c:f>('Sheet 2'!$B$2:$B$4,'SHEET 2'!$B$5)</c:f></c:numRef></c:val></c:ser>`;
  // The reference spans all cells of a sheet that doesn't exist. It must give an empty series, not
  // a billion blanks.
  const nowhere =
    "<c:ser><c:val><c:numRef><c:f>Gone!$A$1:$XFD$1048576</c:f></c:numRef></c:val></c:ser>";
  const chart = `<c:chart><c:plotArea><c:barChart>${series}${nowhere}</c:barChart></c:plotArea></c:chart>`;
  const workbook = openWorkbook({
    sheets: ["", `<sheetData>${rows.join("")}</sheetData>`],
    styles: '<cellXfs><xf numFmtId="0"/><xf numFmtId="9"/></cellXfs>',
    charts: [chart],
  });
  expect(elementsOn(readSheet(workbook), "chart")[0]?.chart).toMatchObject({
    categories: ["North", "South", "Hidden", "West"],
    categorySourceHidden: [false, false, true, false],
    series: [
      { name: "Sold & paid", values: [12, 7.5, 99, null], valFormatCode: "0%" },
      { values: [] },
    ],
  });
});

// The same names, once side by side in columns and once one above the other in rows. In both, the
// level next to the values comes first in categoryLevels and also serves as the categories. The
// blank between "a" and "b" stays, so that each level has one entry for each value.
test.each([
  [
    "columns",
    "A1:B3",
    "C1:C3",
    [
      ["a", 1],
      ["", 2],
      ["b", 3],
    ],
  ],
  [
    "rows",
    "A1:C2",
    "A3:C3",
    [
      ["a", "", "b"],
      [1, 2, 3],
      [7, 8, 9],
    ],
  ],
])("two %s of names stand in groups", (_name, names, values, rows) => {
  const cell = (value: string | number) =>
    typeof value === "number" ? `<c><v>${value}</v></c>` : `<c t="str"><v>${value}</v></c>`;
  // The 5 that ends each row lies in column C in the first case, where it makes up the values, and
  // in D in the second, outside both ranges.
  const sheet = rows.map((row) => `<row>${row.map(cell).join("")}<c><v>5</v></c></row>`).join("");
  const reference = (range: string) => `<c:numRef><c:f>'Sheet 1'!${range}</c:f></c:numRef>`;
  const series = `<c:ser><c:cat>${reference(names)}</c:cat><c:val>${reference(values)}</c:val></c:ser>`;
  const chart = `<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`;
  const sheets = [`<sheetData>${sheet}</sheetData>`];
  expect(
    elementsOn(readSheet(openWorkbook({ sheets, charts: [chart] })), "chart")[0]?.chart,
  ).toMatchObject({
    categories: ["1", "2", "3"],
    categoryLevels: [
      ["1", "2", "3"],
      ["a", "", "b"],
    ],
  });
});

// None of these caches holds a number that could be drawn, so each is passed over and A1 is read,
// which holds 3.
test.each([
  ["points without values", '<c:pt idx="0"/>'],
  ["a count alone", '<c:ptCount val="1"/>'],
  ["words among its numbers", '<c:pt idx="0"><c:v>03/01/2024</c:v></c:pt>'],
])("a cache with %s is none", (_name, cache) => {
  const sheet = "<sheetData><row><c><v>3</v></c></row></sheetData>";
  const values = `<c:numRef><c:f>'Sheet 1'!A1</c:f><c:numCache>${cache}</c:numCache></c:numRef>`;
  const series = `<c:ser><c:val>${values}</c:val></c:ser>`;
  const chart = `<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`;
  const charts = elementsOn(readSheet(openWorkbook({ sheets: [sheet], charts: [chart] })), "chart");
  expect(charts[0]?.chart.series[0]?.values).toEqual([3]);
});

// General says nothing about how to show a number, so the format of the cell takes its place: id
// 10 is 0.00%. A format that does say something, like 0.0, wins over the cell's.
test.each([
  ["General", "0.00%"],
  ["0.0", "0.0"],
])("numbers that a chart keeps as %s are shown as %s", (stored, shown) => {
  const sheets = ['<sheetData><row r="2"><c r="C2" s="1"><v>0.3</v></c></row></sheetData>'];
  const cache = `<c:formatCode>${stored}</c:formatCode><c:pt idx="0"><c:v>0.3</c:v></c:pt>`;
  const values = `<c:numRef><c:f>'Sheet 1'!$C$2</c:f><c:numCache>${cache}</c:numCache></c:numRef>`;
  const series = `<c:ser><c:val>${values}</c:val></c:ser>`;
  const charts = [`<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`];
  const styles = '<cellXfs><xf/><xf numFmtId="10"/></cellXfs>';
  const [drawn] = elementsOn(readSheet(openWorkbook({ sheets, charts, styles })), "chart");
  expect(drawn?.chart.series).toMatchObject([{ values: [0.3], valFormatCode: shown }]);
});

// One reference serves for both axes. As categories the cells keep their text, so "none" stays and
// 1234.5 isn't rounded by its format, #,##0. As values they must be numbers, and "none" becomes 0.
test("words among the numbers of a chart are zeros, and change no number beside them", () => {
  const rows = '<row><c s="1"><v>1234.5</v></c></row><row><c t="str"><v>none</v></c></row>';
  const numbers = "<c:numRef><c:f>'Sheet 1'!$A$1:$A$2</c:f></c:numRef>";
  const series = `<c:ser><c:xVal>${numbers}</c:xVal><c:yVal>${numbers}</c:yVal></c:ser>`;
  const plot = `<c:plotArea><c:scatterChart>${series}</c:scatterChart></c:plotArea>`;
  const charts = [`<c:chart>${plot}</c:chart>`];
  const sheets = [`<sheetData>${rows}</sheetData>`];
  const styles = '<cellXfs><xf/><xf numFmtId="3"/></cellXfs>';
  const [drawn] = elementsOn(readSheet(openWorkbook({ sheets, charts, styles })), "chart");
  expect(drawn?.chart.series).toMatchObject([
    { categories: ["1234.5", "none"], values: [1234.5, 0], valFormatCode: "#,##0" },
  ]);
});

// The formula 2*3 has a stored result of 0. Unless results are wanted, that 0 is shown. If they
// are, the chart gets 6, with one exception: where the sheet is long and the chart has points
// other than 0, its stored 5 is kept.
test.each([
  ["none are", false, 0, 0, 0],
  ["a form", true, 0, 0, 6],
  ["a form with older points", true, 0, 5, 6],
  ["a long sheet", true, 600_000, 0, 6],
  ["a long sheet, where older points hold", true, 600_000, 5, 5],
])("a chart follows formulas that are yet to be computed: %s", (...given) => {
  const [, wantsResults, length, stored, value] = given;
  const row = "<row><c><f>2*3</f><v>0</v></c></row>";
  // The spaces make the markup long without adding a cell, so that length alone tells the cases
  // apart.
  const sheets = [`<sheetData>${row}${" ".repeat(length)}</sheetData>`];
  const cache = `<c:numCache><c:pt idx="0"><c:v>${stored}</c:v></c:pt></c:numCache>`;
  const series = `<c:ser><c:val><c:numRef><c:f>'Sheet 1'!$A$1</c:f>${cache}</c:numRef></c:val></c:ser>`;
  const charts = [`<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`];
  const [drawn] = elementsOn(readSheet(openWorkbook({ sheets, charts, wantsResults })), "chart");
  expect(drawn?.chart.series[0]?.values).toEqual([value]);
});

// The reserved names _xlchart.v1.N stand for the cells of these charts. Row 2 is hidden, so b with
// its 4 must be missing from both.
test("newer charts show the cells of hidden names, without filtered rows", () => {
  const text = (value: string) => `<c t="inlineStr"><is><t>${value}</t></is></c>`;
  const row = (names: readonly string[], value: number, isHidden = 0) =>
    `<row hidden="${isHidden}">${names.map(text).join("")}<c s="1"><v>${value}</v></c></row>`;
  const rows = [row(["x", "a"], 3), row(["x", "b"], 4, 1), row(["y", "c"], 5)];
  const names = {
    "_xlchart.v1.0": "'Sheet 1'!$A$1:$B$3",
    "_xlchart.v1.1": "'Sheet 1'!$C$1:$C$3",
    "_xlchart.v1.2": "('Sheet 1'!$B$1,'Sheet 1'!$B$3)",
    "_xlchart.v1.3": "('Sheet 1'!$C$1,'Sheet 1'!$C$3)",
  };
  // The number is that of the first name to use. The treemap takes names 0 and 1, whole ranges in
  // which the hidden row has to be skipped, and two columns of names make a path such as x, a. The
  // waterfall takes names 2 and 3, which list the visible cells one by one.
  const charts = [
    ["treemap", 0],
    ["waterfall", 2],
  ].map(([layout, first]) => {
    const lists = `<cx:strDim type="cat"><cx:f>_xlchart.v1.${first}</cx:f></cx:strDim>
      <cx:numDim type="val"><cx:f>_xlchart.v1.${Number(first) + 1}</cx:f></cx:numDim>`;
    const series = `<cx:series layoutId="${layout}"><cx:dataId val="0"/></cx:series>`;
    return `<cx:chartData><cx:data id="0">${lists}</cx:data></cx:chartData><cx:chart><cx:plotArea>
      <cx:plotAreaRegion>${series}</cx:plotAreaRegion></cx:plotArea></cx:chart>`;
  });
  const sheets = [`<sheetData>${rows.join("")}</sheetData>`];
  const styles = '<cellXfs><xf/><xf numFmtId="3"/></cellXfs>';
  const drawn = elementsOn(readSheet(openWorkbook({ sheets, charts, names, styles })), "chart");
  expect(drawn.map(({ chart }) => chart)).toMatchObject([
    {
      chartexTreemap: {
        rows: [
          { path: ["x", "a"], value: 3 },
          { path: ["y", "c"], value: 5 },
        ],
      },
    },
    { categories: ["a", "c"], series: [{ values: [3, 5], valFormatCode: "#,##0" }] },
  ]);
});

// The cell holds day 45658, which is 1 January 2025, and format 17 is mmm-yy. The name must read
// as the cell does, not as a bare number.
test("names of series are days where these stand above their columns", () => {
  const sheets = ['<sheetData><row><c s="1"><v>45658</v></c></row></sheetData>'];
  const series = "<c:ser><c:tx><c:strRef><c:f>'Sheet 1'!A1</c:f></c:strRef></c:tx></c:ser>";
  const charts = [`<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`];
  const styles = '<cellXfs><xf/><xf numFmtId="17"/></cellXfs>';
  const [drawn] = elementsOn(readSheet(openWorkbook({ sheets, charts, styles })), "chart");
  expect(drawn?.chart.series[0]?.name).toBe("Jan-25");
});

test("a shape with the text of a cell follows formulas that are yet to be computed", () => {
  const sheets = ['<sheetData><row><c s="1"><f>1/4</f><v>0</v></c></row></sheetData>'];
  const text = '<a:p><a:fld id="{1}" type="TxLink"><a:rPr/><a:t>0%</a:t></a:fld></a:p>';
  const shape = `<xdr:sp textlink="$A$1"><xdr:txBody>${text}</xdr:txBody></xdr:sp>`;
  const drawings = `<xdr:oneCellAnchor>${shape}</xdr:oneCellAnchor>`;
  const styles = '<cellXfs><xf/><xf numFmtId="9"/></cellXfs>';
  const workbook = openWorkbook({ sheets, drawings, styles, wantsResults: true });
  // The search is for the whole string with its quotes, wherever in the objects it stands.
  expect(JSON.stringify(readSheet(workbook).objects)).toContain('"25%"');
});

// A:A would be 1,048,576 rows, but the sheet ends with row 3, and so does the series. The hidden
// row 2 keeps its place and is marked.
test("a chart of whole columns ends with the last row of their sheet", () => {
  const sheet =
    '<sheetData><row><c><v>3</v></c></row><row hidden="1"><c><v>4</v></c></row><row r="3"><c><v>5</v></c></row></sheetData>';
  const series = "<c:ser><c:val><c:numRef><c:f>'Sheet 1'!$A:$A</c:f></c:numRef></c:val></c:ser>";
  const chart = `<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`;
  const charts = elementsOn(readSheet(openWorkbook({ sheets: [sheet], charts: [chart] })), "chart");
  expect(charts[0]?.chart.series).toMatchObject([
    { values: [3, 4, 5], sourceHidden: [false, true, false] },
  ]);
});

// A cache with a count of 0 doesn't end the matter: the cells are looked up, and A1 gives 3.
// Column B is hidden, so the 4 in B1 is not shown and minus stays empty.
test("error bars with an empty cache are as long as their cells say", () => {
  const sheet =
    '<cols><col min="2" max="2" hidden="1"/></cols><sheetData><row><c><v>3</v></c><c><v>4</v></c></row></sheetData>';
  const numbers = (cell: string) =>
    `<c:numRef><c:f>'Sheet 1'!${cell}</c:f><c:numCache><c:ptCount val="0"/></c:numCache></c:numRef>`;
  const bars = `<c:errBars><c:errValType val="cust"/><c:plus>${numbers("A1")}</c:plus><c:minus>${numbers("B1")}</c:minus></c:errBars>`;
  const series = `<c:ser>${bars}<c:val>${numbers("A1")}</c:val></c:ser>`;
  const chart = `<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`;
  const charts = elementsOn(readSheet(openWorkbook({ sheets: [sheet], charts: [chart] })), "chart");
  expect(charts[0]?.chart.series).toMatchObject([
    { values: [3], errBars: [{ plus: [3], minus: [] }] },
  ]);
});

// Row 2 and column C are hidden. Each series tests another state of the cache: A has stored both
// points, B just the visible one, and C has none.
test("charts leave hidden cells out unless their author shows them", () => {
  const sheet = `<cols><col min="3" max="3" hidden="1"/></cols><sheetData>
    <row><c><v>1</v></c><c><v>5</v></c><c><v>7</v></c></row>
    <row hidden="1"><c><v>2</v></c><c><v>6</v></c><c><v>8</v></c></row></sheetData>`;
  const stored = (...values: number[]) =>
    `<c:numCache><c:ptCount val="${values.length}"/>${values
      .map((value, at) => `<c:pt idx="${at}"><c:v>${value}</c:v></c:pt>`)
      .join("")}</c:numCache>`;
  const series = (column: string, cache = "") =>
    `<c:ser><c:val><c:numRef><c:f>'Sheet 1'!${column}1:${column}2</c:f>${cache}</c:numRef></c:val></c:ser>`;
  const plot = `<c:plotArea><c:barChart>${series("A", stored(1, 2))}${series("B", stored(5))}${series("C")}</c:barChart></c:plotArea>`;
  const chart = (isVisibleOnly: number) =>
    `<c:chart>${plot}<c:plotVisOnly val="${isVisibleOnly}"/></c:chart>`;
  const charts = elementsOn(
    readSheet(openWorkbook({ sheets: [sheet], charts: [chart(1), chart(0)] })),
    "chart",
  );
  // With visible cells only, A keeps both points and marks the second, B stays as stored, and C is
  // gone altogether, as the exact length of the array proves.
  expect(charts[0]?.chart.series).toMatchObject([
    { values: [1, 2], sourceHidden: [false, true] },
    { values: [5] },
  ]);
  // With hidden cells shown, C comes back and is read from its cells, 7 and 8. B still has one
  // point, since its cache is believed over the sheet.
  expect(charts[1]?.chart.series).toMatchObject([
    { values: [1, 2] },
    { values: [5] },
    { values: [7, 8] },
  ]);
  expect(charts[1]?.chart.categorySourceHidden).toBeUndefined();
  // Programs of the first edition leave the switch out where it is off.
  const early = openWorkbook({
    sheets: [sheet],
    charts: [`<c:chart>${plot}</c:chart>`],
    version: "12.0000",
  });
  expect(
    elementsOn(readSheet(early), "chart")[0]?.chart.series.map(({ values }) => values),
  ).toEqual([[1, 2], [5], [7, 8]]);
});

// Row 2 lies within A1:A2 and must be marked as hidden. Row 9 doesn't, and is no reason to read
// the whole sheet.
test("a hidden row far from a chart's cells costs no reading of their sheet", () => {
  const stored = '<c:numCache><c:ptCount val="2"/><c:pt idx="0"><c:v>1</c:v></c:pt></c:numCache>';
  const series = `<c:ser><c:val><c:numRef><c:f>'Sheet 2'!A1:A2</c:f>${stored}</c:numRef></c:val></c:ser>`;
  const chart = `<c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart>`;
  // Reading a sheet whose markup ends too early would fail.
  const sheet = '<sheetData><row r="1"/><row r="2" hidden="1"/><row r="9" hidden="1"/>';
  const workbook = openWorkbook({ sheets: ["", sheet], charts: [chart] });
  expect(elementsOn(readSheet(workbook), "chart")[0]?.chart.series[0]?.sourceHidden).toEqual([
    false,
    true,
  ]);
});

/**
 * Place and size of a drawing. What is passed as inside can add a group's own coordinate space.
 */
const frame = (x: number, y: number, cx: number, cy: number, inside = "") =>
  `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/>${inside}</a:xfrm>`;
/**
 * Columns and rows of an anchor count from 0, and the expectations below use the same numbers.
 */
const anchored = (drawing: string) => `<xdr:twoCellAnchor>
  <xdr:from><xdr:col>1</xdr:col><xdr:row>2</xdr:row></xdr:from>
  <xdr:to><xdr:col>3</xdr:col><xdr:row>4</xdr:row></xdr:to>${drawing}</xdr:twoCellAnchor>`;

// A drawing with a lone shape and a group, beside a chart that comes first.
test("what lies over the cells keeps its order, and groups are dissolved in their anchor", () => {
  const shape = (place: string, text = "") =>
    `<xdr:sp><xdr:spPr>${place}</xdr:spPr>${text}</xdr:sp>`;
  const text = "<xdr:txBody><a:bodyPr/><a:p><a:r><a:t>Start</a:t></a:r></a:p></xdr:txBody>";
  // The group is 200 by 400, its inner space 100 by 100, so what is in it grows twofold across and
  // fourfold down. The shape at 50, 0 with 50 by 100 comes to 100, 0 with 100 by 400.
  const space = '<a:chOff x="0" y="0"/><a:chExt cx="100" cy="100"/>';
  // The chart in the group points to a part that isn't there. It still takes its place, 50 by 50
  // grown to 100 by 200, and is marked as unavailable.
  const group = `<xdr:grpSp><xdr:grpSpPr>${frame(5000, 6000, 200, 400, space)}</xdr:grpSpPr>
    ${shape(frame(50, 0, 50, 100))}<xdr:graphicFrame>${frame(0, 0, 50, 50).replaceAll("a:xfrm", "xdr:xfrm")}
    <a:graphic><a:graphicData><c:chart r:id="gone"/></a:graphicData></a:graphic></xdr:graphicFrame></xdr:grpSp>`;
  // The lone shape's offset of 700, 800 doesn't count: within its anchor it begins at 0, 0.
  const drawings = anchored(shape(frame(700, 800, 90, 30), text)) + anchored(group);
  const { objects, partFailures } = readSheet(
    openWorkbook({ sheets: [""], charts: ["<c:chart/>"], drawings }),
  );
  const place = { from: { col: 1, row: 2 }, to: { col: 3, row: 4 } };
  expect(objects).toMatchObject([
    { elements: [{ type: "chart" }] },
    {
      anchor: place,
      elements: [{ x: 0, y: 0, width: 90, textBody: { paragraphs: [{ defFontSize: 11 }] } }],
      height: 30,
    },
    {
      anchor: place,
      elements: [
        { x: 100, y: 0, width: 100, height: 400 },
        { width: 100, height: 200, isUnavailable: true },
      ],
      width: 200,
    },
  ]);
  // The missing chart is told as well, so the gap on the sheet has a reason.
  expect(partFailures).toMatchObject([{ message: expect.stringContaining("chart") }]);
});

// Four controls, one of them a note, which gives no object here. The checkbox comes first, since
// the drawing holds a place for it; then the picture, the button and the list.
test("controls of forms stand where the drawing keeps their place", () => {
  // The label is HTML with an open br, so it can't be read as strict XML. Its size counts
  // twentieths of a point: 160 is 8. The width of 75 points is 952,500 EMU, at 12,700 to the
  // point.
  const control = (id: string, kind: string, inside: string) => `<v:shape id="${id}"
    style="width:75pt;height:15pt"><v:textbox><div><font size="160">Agreed<br></font></div></v:textbox>
    <x:ClientData ObjectType="${kind}"><x:Anchor>1,0,1,0,2,0,2,0</x:Anchor>${inside}</x:ClientData></v:shape>`;
  const controls =
    control("_x0000_s7", "Note", "") +
    control("_x0000_s8", "Button", "") +
    control("_x0000_s9", "Checkbox", "<x:Checked>1</x:Checked>") +
    control("_x0000_s10", "Drop", "<x:FmlaRange>$A$1:$A$2</x:FmlaRange><x:Sel>2</x:Sel>");
  // The shape is hidden and empty, but its spid names the checkbox. It lends its place to that
  // control and doesn't show up itself.
  const place = `<xdr:sp><xdr:nvSpPr><xdr:cNvPr hidden="1"><a14:compatExt spid="_x0000_s9"
    xmlns:a14="http://schemas.microsoft.com/office/drawing/2010/main"/></xdr:cNvPr></xdr:nvSpPr></xdr:sp>`;
  const picture = { svg: "<svg/>", crop: "", transform: "" };
  const rows = "<row><c><v>10</v></c></row><row><c><v>20</v></c></row>";
  const sheet = `<sheetData>${rows}</sheetData><legacyDrawing r:id="v"/>`;
  const { objects } = readSheet(
    openWorkbook({ sheets: [sheet], drawings: anchored(place), picture, controls }),
  );
  const text = { textBody: { paragraphs: [{ runs: [{ text: "Agreed", fontSize: 8 }] }] } };
  expect(objects).toMatchObject([
    { elements: [{ geometry: "rect" }, { custGeom: expect.anything() }, text] },
    { elements: [{ type: "picture" }] },
    { elements: [{ geometry: "rect", width: 952_500 }, text] },
    { elements: [{}, {}, { textBody: { paragraphs: [{ runs: [{ text: "20" }] }] } }] },
  ]);
});

// The drawing offers two versions, and a reader takes the first whose requirements it knows. As
// a14 is known, the slicer is shown by its name, and the notice in the fallback must not appear
// beside it.
test("a filter to click shows its name, not the notice for older programs", () => {
  const mc = "http://schemas.openxmlformats.org/markup-compatibility/2006";
  const a14 = "http://schemas.microsoft.com/office/drawing/2010/main";
  const notice = `<xdr:sp><xdr:spPr>${frame(0, 0, 900_000, 900_000)}</xdr:spPr>
    <xdr:txBody><a:p><a:r><a:t>This shape represents a slicer.</a:t></a:r></a:p></xdr:txBody></xdr:sp>`;
  const drawings =
    anchored(`<mc:AlternateContent xmlns:mc="${mc}"><mc:Choice Requires="a14" xmlns:a14="${a14}">
    <xdr:graphicFrame><a:graphic><a:graphicData><sle:slicer name="Region"
    xmlns:sle="http://schemas.microsoft.com/office/drawing/2010/slicer"/></a:graphicData></a:graphic></xdr:graphicFrame>
    </mc:Choice><mc:Fallback>${notice}</mc:Fallback></mc:AlternateContent>`);
  const sheet = readSheet(openWorkbook({ sheets: [""], drawings }));
  const texts = elementsOn(sheet, "shape").flatMap(({ textBody }) =>
    textBody?.paragraphs.flatMap(({ runs }) => runs),
  );
  // Shapes without text give undefined here, which the filter takes out.
  expect(texts.filter(Boolean)).toMatchObject([{ text: "Region" }]);
});

// Every plain JavaScript object inherits a member called constructor, so looking up such a kind in
// a table of known ones could find a function instead of nothing. The row must come through all
// the same.
test("a rule of a kind that nobody knows is no reason to lose its sheet", () => {
  const rules = ['type="constructor"', 'type="timePeriod" timePeriod="constructor"'].map(
    (kind) => `<cfRule ${kind} dxfId="0"/>`,
  );
  const sheet = `<sheetData><row><c><v>7</v></c></row></sheetData>
    <conditionalFormatting sqref="A1">${rules.join("")}</conditionalFormatting>`;
  expect(readSheet(openWorkbook({ sheets: [sheet] })).rows).toHaveLength(1);
});

// The pivot table covers B2:C3. Whether it was written shows in the values of the cells there, so
// the first case counts as empty: A2 lies outside, and B2 has a style but no value.
test("an outline stands for a pivot table whose results were never written", () => {
  const pivot = '<location ref="B2:C3" firstDataRow="1"/>';
  const objectsOver = (cell: string) =>
    readSheet(openWorkbook({ sheets: [`<sheetData><row r="2">${cell}</row></sheetData>`], pivot }))
      .objects;
  // The anchor counts from 0 and ends behind the last cell: B2 is column 1, row 1, and C3 ends
  // where column 3 and row 3 begin.
  expect(objectsOver('<c r="A2"><v>1</v></c><c r="B2" s="1"/>')).toMatchObject([
    {
      anchor: { from: { col: 1, row: 1 }, to: { col: 3, row: 3 } },
      elements: [{ width: 1_000_000, isUnavailable: true }],
      width: 1_000_000,
    },
  ]);
  // One value inside the range is enough, and no outline is drawn over it.
  expect(objectsOver('<c r="B2"><v>1</v></c>')).toEqual([]);
});

/*
 * Checks how tables come out of whole documents. Small helpers write the XML of cells, rows,
 * tables and styles as strings, `readDocument` reads it together with optional parts such as
 * styles, and `tablesOf` or `cellsOf` pick the records to compare. The cases go from the looks
 * that styles give, over measures and margins, to merged cells, limits on columns, revisions and
 * hidden rows. Lengths are mostly written in twentieths of a point, so 1000 is expected as 50.
 */
import type { Table, TableCell } from "@orvane/core/models/word-tables";
import { expect, test } from "vitest";
import {
  type DocumentParts,
  paragraph,
  paragraphText,
  readDocument,
  run,
  style,
  textRuns,
} from "../document.fixture.ts";

/**
 * `properties` goes inside `w:tcPr`, whereas `row` takes complete elements to put before its
 * cells.
 */
const cell = (text: string, properties = "") =>
  `<w:tc><w:tcPr>${properties}</w:tcPr>${paragraph(run(text))}</w:tc>`;
const row = (cells: string, properties = "") => `<w:tr>${properties}${cells}</w:tr>`;
/**
 * The grid has two columns, so a row whose spans add up to more than 2 counts as too wide.
 */
const table = (rows: string, properties = "") =>
  `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tblGrid><w:gridCol w:w="1000"/><w:gridCol w:w="2000"/></w:tblGrid>${rows}</w:tbl>`;

function tablesOf(body: string, parts?: DocumentParts): Table[] {
  return readDocument(body, parts).body.filter((block) => block.type === "table");
}

/**
 * One flat list, row by row: with two cells to a row, index 2 is the first cell of the second row.
 */
function cellsOf(body: string, parts?: DocumentParts): TableCell[] {
  return tablesOf(body, parts).flatMap(({ rows }) => rows.flatMap(({ cells }) => cells));
}

function firstRunOf({ content }: TableCell) {
  const [first] = content;
  return first?.type === "paragraph" ? textRuns(first)[0] : undefined;
}

/**
 * Sizes are eighths of a point, so 16 and 24 come out as 2 and 3.
 */
const border = (side: string, size: number) => `<w:${side} w:val="single" w:sz="${size}"/>`;
const part = (type: string, content: string) =>
  `<w:tblStylePr w:type="${type}">${content}</w:tblStylePr>`;
const grid = style(
  "Grid",
  `<w:rPr><w:sz w:val="18"/></w:rPr>
   <w:tblPr><w:tblInd w:w="60"/><w:tblBorders>${border("top", 8)}${border("insideV", 8)}</w:tblBorders>
     <w:tblCellMar><w:left w:w="100" w:type="dxa"/></w:tblCellMar></w:tblPr>
   ${part("firstRow", `<w:rPr><w:b/></w:rPr><w:tcPr><w:tcBorders>${border("bottom", 16)}${border("insideV", 24)}</w:tcBorders><w:shd w:val="clear" w:fill="AABBCC"/></w:tcPr>`)}
   ${part("band1Horz", '<w:tcPr><w:shd w:val="clear" w:fill="111111"/></w:tcPr>')}
   ${part("band2Horz", '<w:tcPr><w:shd w:val="clear" w:fill="222222"/></w:tcPr>')}
   ${part("firstCol", "<w:rPr><w:i/></w:rPr>")}
   ${part("nwCell", '<w:tcPr><w:vAlign w:val="bottom"/></w:tcPr>')}`,
  "table",
);

test("gives cells the look that a table style has for their place", () => {
  const look = '<w:tblStyle w:val="Grid"/><w:tblLook w:val="04A0"/>';
  // The second cell has a fill of its own, which must win over those of the first row and the
  // bands.
  const rows = [1, 2, 3].map(() => row(cell("a") + cell("b", '<w:shd w:fill="333333"/>')));
  const cells = cellsOf(table(rows.join(""), look), { styles: grid });
  const looks = cells.map((one) => ({
    bold: firstRunOf(one)?.bold,
    italic: firstRunOf(one)?.italic,
    size: firstRunOf(one)?.fontSize,
    background: one.background,
    vAlign: one.vAlign,
  }));
  // The rows behind the first are bands 1 and 2, as counting starts after the first row. The font
  // size of 18 is in half points, hence 9.
  expect(looks).toEqual([
    { bold: true, italic: true, size: 9, background: "AABBCC", vAlign: "bottom" },
    { bold: true, size: 9, background: "333333" },
    { italic: true, size: 9, background: "111111" },
    { size: 9, background: "333333" },
    { italic: true, size: 9, background: "222222" },
    { size: 9, background: "333333" },
  ]);
  // From the first row's part: 16 gives 2 at the bottom, and the inner 24 gives 3, on the right
  // here and on the left in the next cell. The lines that the style states for the table itself
  // don't show up in cells.
  expect(cells[0]?.borders).toEqual({
    bottom: { style: "single", width: 2 },
    right: { style: "single", width: 3 },
  });
  expect(cells[1]?.borders).toEqual({
    bottom: { style: "single", width: 2 },
    left: { style: "single", width: 3 },
  });
  expect(cells[2]).not.toHaveProperty("borders");
});

test("covers columns with rows, and both with corners", () => {
  const fills = { firstRow: "111111", lastRow: "222222", firstCol: "333333", lastCol: "444444" };
  // No `swCell` is stated, so the lower left cell shows that the last row beats the first column,
  // while `seCell` beats both in its corner.
  const parts = Object.entries({ ...fills, seCell: "555555" }).map(([type, fill]) =>
    part(type, `<w:tcPr><w:shd w:val="clear" w:fill="${fill}"/></w:tcPr>`),
  );
  const look = '<w:tblStyle w:val="Framed"/><w:tblLook w:val="01E0"/>';
  const rows = row(cell("a") + cell("b")).repeat(3);
  const cells = cellsOf(table(rows, look), { styles: style("Framed", parts.join(""), "table") });
  expect(cells.map(({ background }) => background)).toEqual([
    ...["111111", "111111"],
    ...["333333", "444444"],
    ...["222222", "555555"],
  ]);
});

test("lines without a width are thin, but there", () => {
  // No size and a size of 0 both come out as 0.25, whereas `nil` gives 0.
  const lines = `<w:tcBorders><w:top w:val="single"/>${border("left", 0)}<w:bottom w:val="nil"/></w:tcBorders>`;
  expect(cellsOf(table(row(cell("a", lines))))[0]?.borders).toMatchObject({
    top: { width: 0.25 },
    left: { width: 0.25 },
    bottom: { width: 0 },
  });
});

test("weighs the measures that a style, a table, a row and a cell state", () => {
  const properties =
    '<w:tblStyle w:val="Grid"/><w:tblW w:w="2500" w:type="pct"/><w:jc w:val="center"/>';
  const height =
    '<w:trPr><w:trHeight w:val="400"/><w:tblHeader/><w:tblCellSpacing w:w="20"/></w:trPr>';
  // This is the first row, so its indent of 200 moves the whole table to 10 and beats the style's
  // 60, but its justification stays with the row.
  const exception =
    '<w:tblPrEx><w:jc w:val="right"/><w:tblInd w:w="200"/><w:tblCellMar><w:left w:w="60"/><w:right w:w="80"/></w:tblCellMar></w:tblPrEx>';
  const margins = '<w:tcW w:w="1000" w:type="dxa"/><w:tcMar><w:left w:w="40"/></w:tcMar>';
  const [first] = tablesOf(
    table(row(cell("a", margins), exception + height) + row(cell("b")), properties),
    { styles: grid },
  );
  // In the cell, 2 is its own 40 over the row's 60, and 4 is the row's 80. For the table, 5 is the
  // style's 100 and 5.4 the default.
  expect(first).toMatchObject({
    colWidths: [50, 100],
    widthPct: 0.5,
    jc: "center",
    tblInd: 10,
    cellMarginLeft: 5,
    cellMarginRight: 5.4,
    cellMarginTop: 0,
    styleId: "Grid",
    rows: [
      {
        height: 20,
        heightRule: "atLeast",
        isHeader: true,
        jc: "right",
        tblInd: 10,
        cellSpacingPt: 1,
        cells: [{ marginLeft: 2, marginRight: 4, widthPt: 50 }],
      },
      { cells: [{ content: [{ type: "paragraph" }] }] },
    ],
  });
});

test("keeps a table's own margins in cells whose style has others", () => {
  const styles = style(
    "Roomy",
    '<w:tcPr><w:tcMar><w:left w:w="300"/><w:right w:w="300"/></w:tcMar></w:tcPr>',
    "table",
  );
  const own = '<w:tblStyle w:val="Roomy"/><w:tblCellMar><w:left w:w="100"/></w:tblCellMar>';
  const [first] = cellsOf(table(row(cell("a")), own), { styles });
  // The table's 100 beats the style's 300 on the left; on the right the table states nothing, so
  // 300 gives 15.
  expect(first).toMatchObject({ marginLeft: 5, marginRight: 15 });
});

test("turns sides that follow the reading direction where the table does", () => {
  const margins = '<w:tcMar><w:start w:w="100"/><w:left w:w="180"/></w:tcMar>';
  const cells = ["", "<w:bidiVisual/>"].flatMap((direction) =>
    cellsOf(table(row(cell("a", margins)), direction)),
  );
  // Left to right, `start` and `left` mean the same side and `start` wins with 5. Right to left,
  // `start` is the right side and `left` keeps its 9.
  expect(cells.map(({ marginLeft, marginRight }) => [marginLeft, marginRight])).toEqual([
    [5, undefined],
    [9, 5],
  ]);
});

test("joins cells across and marks those that are joined downwards", () => {
  // Without a value the element has no `w:val`, which marks a continued cell.
  const merge = (kind: string, value = "") => `<w:${kind}${value && ` w:val="${value}"`}/>`;
  const rows =
    row(cell("a", merge("vMerge", "restart")) + cell("b", merge("gridSpan", "2"))) +
    row(
      cell("c", merge("vMerge")) +
        cell("d", merge("hMerge", "restart")) +
        cell("e", merge("hMerge")),
    );
  const [first] = tablesOf(table(rows));
  const spans = first?.rows.map(({ cells }) =>
    cells.map(({ vMerge, colSpan }) => ({ vMerge, colSpan })),
  );
  expect(spans).toEqual([
    [{ vMerge: true }, { colSpan: 2 }],
    [{ vMerge: false }, { colSpan: 2 }],
  ]);
});

test("cells without a width or a column are none", () => {
  const nothing = cell("", '<w:tcW w:w="0" w:type="dxa"/><w:vMerge/>');
  const grid = '<w:tblGrid><w:gridCol w:w="900"/><w:gridCol w:w="900"/></w:tblGrid>';
  const rows = row(cell("a") + nothing + nothing + cell("b")) + row(cell("c") + nothing);
  // In the first row four cells exceed two columns, so both leftovers go. In the second the two
  // cells fit, so its leftover stays.
  const [first] = tablesOf(`<w:tbl>${grid}${rows}</w:tbl>`);
  expect(first?.rows.map(({ cells }) => cells.length)).toEqual([2, 2]);
});

test("names no more columns than a layout can hold", () => {
  const wide = cell("a", '<w:gridSpan w:val="900"/>');
  const before = '<w:trPr><w:gridBefore w:val="900000000"/></w:trPr>';
  const [first] = tablesOf(table(row(wide + wide + wide) + row(cell("b") + wide, before)));
  const spans = first?.rows.map(({ gridBefore = 0, cells }) => [
    gridBefore,
    ...cells.map(({ colSpan = 1 }) => colSpan),
  ]);
  // The first row has 1000 columns to share: 900, 100, then the least of 1. In the second,
  // `gridBefore` takes all 1000, so each cell gets 1.
  expect(spans).toEqual([
    [0, 900, 100, 1],
    [1000, 1, 1],
  ]);
});

test("ends each cell with a paragraph", () => {
  const [first] = cellsOf(table(row(`<w:tc>${table(row(cell("inner")))}</w:tc>`)));
  expect(first?.content.map(({ type }) => type)).toEqual(["table", "paragraph"]);
});

test("marks the text of rows that were inserted", () => {
  const inserted = '<w:trPr><w:ins w:id="1" w:author="Ann"/></w:trPr>';
  const [first, second] = cellsOf(table(row(cell("a"), inserted) + row(cell("b"))));
  expect(first && firstRunOf(first)?.revision).toEqual({ kind: "insertion", author: "Ann" });
  // The mark has to end with its row and not run on into the next.
  expect(second && firstRunOf(second)).not.toHaveProperty("revision");
  expect(
    second?.content.map((block) => block.type === "paragraph" && paragraphText(block)),
  ).toEqual(["b"]);
});

test("leaves out rows whose end is hidden, unless they hold text that is not", () => {
  const hidden = "<w:trPr><w:hidden/></w:trPr>";
  // Depends on `run` writing an empty `w:rPr`; otherwise nothing is replaced and the text stays
  // visible.
  const secret = cell("secret").replace("<w:rPr></w:rPr>", "<w:rPr><w:vanish/></w:rPr>");
  const empty = "<w:tc><w:p/></w:tc>";
  const gone = empty.replace("<w:p/>", "<w:p><w:pPr><w:rPr><w:vanish/></w:rPr></w:pPr></w:p>");
  const rows = [
    row(cell("a")),
    ...[secret, secret + cell("b"), gone, empty + empty + empty].map((own) => row(own, hidden)),
    row(secret),
  ];
  const [{ rows: shown } = expect.unreachable()] = tablesOf(table(rows.join("")));
  // Gone are the row with only hidden text and the one whose empty paragraph is hidden. The last
  // row holds hidden text too, but isn't marked as hidden itself.
  expect(shown.map(({ cells }) => cells.length)).toEqual([1, 2, 3, 1]);
});

test.each([
  ["paragraph", '<w:pStyle w:val="Secret"/>', ""],
  ["character", "", '<w:rStyle w:val="Secret"/>'],
])("leaves out hidden rows whose text is hidden by a %s style", (type, ofParagraph, ofRun) => {
  const styles = style("Secret", "<w:rPr><w:vanish/></w:rPr>", type);
  const secret = `<w:tc>${paragraph(run("secret", ofRun), ofParagraph)}</w:tc>`;
  const rows = row(cell("a")) + row(secret, "<w:trPr><w:hidden/></w:trPr>");
  // Arrays have to match in length, so this demands that just one row is left.
  expect(tablesOf(table(rows), { styles })).toMatchObject([{ rows: [{}] }]);
});

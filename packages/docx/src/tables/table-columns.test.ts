/*
 * Lays out small Word tables and compares the column widths or row places that come out with
 * expected whole points. One builder fills rows from text, width and span and reads the columns;
 * the other repeats two like cells with margins and reads where rows begin and how wide they are.
 * Both put the table first in the body and read the first block of the first page, so nothing may
 * come before it. The tests on nested tables write their markup by hand and read the node
 * themselves.
 */
import { expect, test } from "vitest";
import { inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";

/** A letter is 5 points wide, and the page has room for 160. */
const page = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
/**
 * With no margins a column that follows its text is exactly as wide as its letters, so "ab" must
 * give 10 points.
 */
const margins = `<w:tblCellMar><w:left w:w="0" w:type="dxa"/><w:right w:w="0" w:type="dxa"/></w:tblCellMar>`;
/**
 * Two columns of 5 points, narrower than nearly all the text in the tests, so a width taken from
 * the grid by mistake shows at once.
 */
const grid = '<w:gridCol w:w="100"/><w:gridCol w:w="100"/>';

/**
 * The text goes into the markup unescaped. A test can therefore close the run and paragraph inside
 * it and slip in a tab or a whole nested table, as long as it opens them again.
 */
interface Cell {
  readonly text: string;
  readonly width?: string;
  readonly span?: number;
  readonly noWrap?: true;
}

/**
 * Gives an empty list when the first block is no table, so that a table lost on the way fails the
 * comparison instead of throwing.
 */
function widthsOf(rows: readonly (readonly Cell[])[], table: string) {
  const markup = rows.map(
    (cells) =>
      `<w:tr>${cells
        .map(
          ({ text, width = 'w:w="0" w:type="auto"', span = 1, noWrap }) =>
            `<w:tc><w:tcPr><w:tcW ${width}/><w:gridSpan w:val="${span}"/>${noWrap ? "<w:noWrap/>" : ""}</w:tcPr><w:p><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p></w:tc>`,
        )
        .join("")}</w:tr>`,
  );
  const body = `<w:tbl><w:tblPr>${table}${margins}</w:tblPr><w:tblGrid>${grid}</w:tblGrid>${markup.join("")}</w:tbl><w:p/>`;
  const node = pagesOf(`${body}${page}`, { settings: inMode(15) })[0]?.roots[0]?.node;
  return node?.kind === "table" ? node.columnWidthsPt.map((width) => Math.round(width)) : [];
}

/**
 * Widths of type dxa are twentieths of a point: 50 points are written as 1000.
 */
const points = (width: number) => `w:w="${20 * width}" w:type="dxa"`;
/**
 * Widths of type pct are fiftieths of a percent: 25 percent is written as 1250.
 */
const percent = (width: number) => `w:w="${50 * width}" w:type="pct"`;

const filledCell = (text: string) =>
  `<w:tc><w:tcPr><w:tcW ${percent(100)}/></w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`;
/**
 * It leaves out the zero margins of the outer table, so its own cells keep the default ones. That
 * is why six letters, 30 points, ask for 41 in the case below.
 */
const fillingTable = (text: string) =>
  `<w:tbl><w:tblPr><w:tblW ${percent(100)}/><w:tblLayout w:type="fixed"/></w:tblPr><w:tblGrid><w:gridCol w:w="100"/></w:tblGrid><w:tr>${filledCell(text)}</w:tr></w:tbl>`;

// Each case holds a name, the cells of one row, extra table properties, the expected widths and,
// where needed, a title row. Sharing goes by proportion: words of 150 and 250 points on a line of
// 160 get 60 and 100, and a title of 60 points over columns that ask for 5 and 10 gives them 20
// and 40.
test.each<[string, readonly Cell[], string, readonly number[], (readonly Cell[])?]>([
  ["follow their text when nobody sized them", [{ text: "ab" }, { text: "abc de" }], "", [10, 30]],
  [
    "share what is left of the line by what they could use",
    [{ text: "ab" }, { text: "abcd ".repeat(20) }],
    "",
    [10, 150],
  ],
  [
    "keep their authored width, but never cut a word",
    [
      { text: "abcdefgh", width: points(20) },
      { text: "a", width: points(50) },
    ],
    "",
    [40, 50],
  ],
  [
    "are no wider for a tab to their own margin",
    [
      {
        text: `a</w:t><w:ptab w:relativeTo="margin" w:alignment="right"/><w:t>b`,
        width: points(50),
      },
      { text: "a", width: points(50) },
    ],
    "",
    [50, 50],
  ],
  [
    "take their part of a table that fills the line",
    [
      { text: "a", width: percent(25) },
      { text: "a", width: percent(75) },
    ],
    `<w:tblW ${percent(100)}/>`,
    [40, 120],
  ],
  [
    "leave no room for a column that lost its cells",
    [{ text: "a", width: points(20) }],
    `<w:tblW ${percent(100)}/>`,
    [160],
  ],
  [
    "cut words when the line cannot hold them all",
    [{ text: "a".repeat(30) }, { text: "a".repeat(50) }],
    "",
    [60, 100],
  ],
  [
    "make room for a title over both of them",
    [
      { text: "a", width: points(20) },
      { text: "b", width: points(20) },
    ],
    "",
    [30, 30],
    [{ text: "abcd efgh ij", span: 2 }],
  ],
  [
    "make room for a title though nobody sized them",
    [{ text: "a" }, { text: "bc" }],
    "",
    [20, 40],
    [{ text: "abcd efgh ij", span: 2 }],
  ],
  [
    "give all the line to a title that is longer",
    [{ text: "a" }, { text: "bcd" }],
    "",
    [40, 120],
    [{ text: "abcd ".repeat(20), span: 2 }],
  ],
  [
    "stay as authored in a fixed table",
    [
      { text: "abcdefgh", width: points(20) },
      { text: "a", width: points(300) },
    ],
    '<w:tblLayout w:type="fixed"/>',
    [20, 300],
  ],
  [
    "widen alike in a fixed table that is wider than they are",
    [
      { text: "a", width: points(20) },
      { text: "a", width: points(40) },
    ],
    `<w:tblLayout w:type="fixed"/><w:tblW ${points(120)}/>`,
    [40, 80],
  ],
  [
    "give no room to a fixed table that only fills its cell",
    [
      { text: `a</w:t></w:r></w:p>${fillingTable("")}<w:p><w:r><w:t>`, width: points(50) },
      { text: "a", width: points(50) },
    ],
    "",
    [50, 50],
  ],
  [
    "hold the words of a fixed table that only fills its cell",
    [{ text: `</w:t></w:r></w:p>${fillingTable("abcdef")}<w:p><w:r><w:t>` }, { text: "a" }],
    "",
    // Its cells have margins.
    [41, 5],
  ],
])("columns %s", (_name, cells, table, widths, title) => {
  // The title is laid out as the first row, above the cells that it spans.
  expect(widthsOf(title ? [title, cells] : [cells], table)).toEqual(widths);
});

test.each([
  ["gives way to text that shall not wrap", "a b c d", [62, 98]],
  ["gives nothing up where its own words need the room", "a".repeat(15), [90, 70]],
])("a column %s", (_name, text, widths) => {
  // Both columns are authored at 100 points, but the line has 160, so 40 must go. The second text
  // is 19 letters, 95 points unbroken, and fits its own width, which is what makes its wish not to
  // wrap count. A first word of 75 points leaves too little to take, and the second column ends at
  // 70.
  const cells = [
    { text, width: points(100) },
    { text: "abcd ".repeat(4).trim(), width: points(100), noWrap: true } as const,
  ];
  expect(widthsOf([cells], "")).toEqual(widths);
});

test("columns of a fixed table are those of its grid where the rows disagree", () => {
  const rowOf = (first: number, second: number) => [
    { text: "a", width: points(first) },
    { text: "a", width: points(second) },
  ];
  const fixed = '<w:tblLayout w:type="fixed"/>';
  // The widest cells, 8 and 5, would make 13 points, though both rows are 10 wide, so the grid's 5
  // and 5 win. In the next check the widest cells make 140.5 against rows of 140, which is mere
  // rounding, and the cells win.
  expect(widthsOf([rowOf(8, 2), rowOf(5, 5)], fixed)).toEqual([5, 5]);
  // The grid is often older than the cells.
  expect(widthsOf([rowOf(60, 80), rowOf(60.5, 79.5)], fixed)).toEqual([61, 80]);
});

test("the widest cell of a long table counts, wherever it stands", () => {
  // The widest cells stand late, in different rows, and the ones before them are narrower. A
  // measurement that skips cells no wider than earlier ones must still find "ab cdefgh" with 45
  // points and "abcdef" with 30.
  const rows = Array.from({ length: 60 }, (_, at): Cell[] => [
    { text: at === 40 ? "ab cdefgh" : "ab cdef" },
    { text: at === 50 ? "abcdef" : "ab cd" },
  ]);
  expect(widthsOf(rows, "")).toEqual([45, 30]);
});

test("a column of blanks is a line to write on", () => {
  // Eight blanks keep their full 40 points, though blanks at the end of a line usually take no
  // room.
  expect(widthsOf([[{ text: "ab" }, { text: "        " }]], "")).toEqual([10, 40]);
});

/** Margins of 10 points on both sides of the cells. */
function placesOf(properties: string, rows: readonly string[] = [""], mode = 15, text = "a") {
  // The default "a" comes with an authored width of 60 points. Other text leaves the cells
  // unsized, so that the text alone drives the width.
  const width = text === "a" ? `<w:tcW ${points(60)}/>` : "";
  const cell = `<w:tc><w:tcPr>${width}</w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`;
  const markup = rows.map((row) => `<w:tr>${row}${cell}${cell}</w:tr>`).join("");
  const sides = '<w:tblCellMar><w:left w:w="200"/><w:right w:w="200"/></w:tblCellMar>';
  const body = `<w:tbl><w:tblPr>${properties}${sides}</w:tblPr><w:tblGrid><w:gridCol w:w="2000"/><w:gridCol w:w="2000"/></w:tblGrid>${markup}</w:tbl><w:p/>`;
  const node = pagesOf(`${body}${page}`, { settings: inMode(mode) })[0]?.roots[0]?.node;
  if (node?.kind !== "table") return [];
  // Each row gives its left edge on the page and its width, both in whole points.
  return node.rows.map(({ flowBounds: { xPt, widthPt } }) => [xPt, widthPt].map(Math.round));
}

test.each([
  [16, "30 160"],
  [15, "30 150"],
  [14, "20 170"],
  [12, "20 180"],
  [15, "20 160", '<w:jc w:val="center"/>'],
  [14, "15 170", '<w:jc w:val="center"/>'],
])("in mode %i text widens an indented table at most to %s", (mode, expected, jc = "") => {
  // The text is 300 characters, 1500 points, far more than the line holds, so the width that comes
  // out is the limit itself. In mode 15 the table starts at 30 and ends at 180, where the line
  // ends.
  const places = placesOf(`${jc}<w:tblInd w:w="200"/>`, [""], mode, "word ".repeat(60));
  expect(places.map((place) => place.join(" "))).toEqual([expected]);
});

test.each([
  [13, 100 + 60 + 60],
  [14, 60 + 60],
])("in mode %i a fixed table whose first column is unused is %i points wide", (mode, widthPt) => {
  // The cells move to the second and third column. The first keeps the grid's 100 points in mode
  // 13 and takes none in mode 14.
  const skipped = '<w:trPr><w:gridBefore w:val="1"/></w:trPr>';
  const places = placesOf('<w:tblLayout w:type="fixed"/>', [skipped], mode);
  expect(places.map(([, width]) => width)).toEqual([widthPt]);
});

const aligned = (jc: string) => `<w:trPr><w:jc w:val="${jc}"/></w:trPr>`;
/**
 * Its left margin is 20 points instead of 10. As first cell it draws the row that much further
 * left, to 0, and the width becomes 160 + 20 + 10 = 190.
 */
const wideInside =
  '<w:tc><w:tcPr><w:tcMar><w:left w:w="400" w:type="dxa"/></w:tcMar></w:tcPr><w:p/></w:tc>';
/**
 * An indent of 5 points for a single row. The expected places show that a row without one follows
 * the first row, not the table's edge at 20.
 */
const indented = '<w:tblPrEx><w:tblInd w:w="100"/></w:tblPrEx>';

/** The text stands between 20 and 180 points. */
test.each<[string, string, (readonly string[])?, number?]>([
  ["20 120", ""],
  ["40 120 | 60 120 | 20 120", "", [aligned("center"), aligned("right"), ""]],
  ["25 120 | 25 120 | 35 120", "", [indented, "", indented.replace("100", "300")]],
  ["0 200", `<w:jc w:val="center"/><w:tblW ${points(200)}/>`],
  ["0 200", `<w:jc w:val="center"/><w:tblW ${points(200)}/>`, [""], 12],
  ["10 176", `<w:tblInd w:w="-200"/><w:tblW ${percent(110)}/>`],
  ["10 120", '<w:tblInd w:w="0"/>', [""], 12],
  ["10 180", `<w:tblInd w:w="0"/><w:tblW ${percent(100)}/>`, [""], 12],
  [
    "6 188",
    `<w:tblInd w:w="0"/><w:tblW ${percent(100)}/><w:tblCellSpacing w:w="40" w:type="dxa"/>`,
    [""],
    12,
  ],
  ["0 190", `<w:tblInd w:w="0"/><w:tblW ${percent(100)}/>`, [wideInside], 12],
  ["20 160", `<w:tblW ${percent(100)}/>`, [""], 12],
])("rows stand at %s", (expected, table, rows, mode) => {
  // A place reads as left edge and width: a row of 120 points aligned right on the line from 20 to
  // 180 is "60 120".
  const places = placesOf(table, rows, mode).map((place) => place.join(" "));
  expect(places.join(" | ")).toBe(expected);
});

test("a fixed table within a cell is widened up to the end of that cell", () => {
  const table = (width: number, cells: string) =>
    `<w:tbl><w:tblPr><w:tblW ${points(width)}/><w:tblLayout w:type="fixed"/>${margins}</w:tblPr><w:tblGrid/><w:tr>${cells}</w:tr></w:tbl>`;
  const cell = (width: number, content = "") =>
    `<w:tc><w:tcPr><w:tcW ${points(width)}/></w:tcPr>${content}<w:p/></w:tc>`;
  // The inner table wants 160 points, but its cell has 80. Its two cells of 20 are doubled to 40,
  // not taken to 80.
  const outer = table(160, cell(80, table(160, cell(20).repeat(2))) + cell(80));
  const node = pagesOf(`${outer}<w:p/>${page}`)[0]?.roots[0]?.node;
  const inner = node?.kind === "table" && node.rows[0]?.cells[0]?.blocks[0]?.layout;
  expect(inner).toMatchObject({ columnWidthsPt: [40, 40] });
});

test.each([14, 15])("text of a table within a cell stays on its line in mode %i", (mode) => {
  // Border sizes are eighths of a point, so each line is 1 point thick.
  const lines = ["left", "right"].map((side) => `<w:${side} w:val="single" w:sz="8"/>`).join("");
  const table = (content: string, properties = "") =>
    `<w:tbl><w:tblPr>${properties}${margins}</w:tblPr><w:tr><w:tc>${content}</w:tc></w:tr></w:tbl>`;
  const text = "<w:p><w:r><w:t>abc de</w:t></w:r></w:p>";
  const inner = table(text, `<w:tblBorders>${lines}</w:tblBorders>`);
  const [page1] = pagesOf(`${table(`${inner}<w:p/>`)}<w:p/>${page}`, { settings: inMode(mode) });
  // The height of 10 is a single line. If the outer column left out the room for the inner
  // borders, "abc de" would break at its blank and the table would grow.
  expect(page1!.roots[0]!.node.flowBounds.heightPt).toBe(10);
});

/*
 * Builds small WordprocessingML bodies from string helpers, lays them out with `pagesOf` and
 * checks which rows and lines land on which page. The helpers nest: paragraphs go into cells,
 * cells into rows, rows into a table, and the section properties close the body. Widths and
 * heights are in twips, twenty to a point, so the text area is 160 by 80 points and a line is 10
 * points high. The expected results depend on those sizes, so a change to the page or the helpers
 * shifts nearly all of them.
 */
import { expect, test } from "vitest";
import { blockText, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";

/** A page has room for eight lines, and a line for sixteen letters. */
const page = `<w:sectPr><w:pgSz w:w="4000" w:h="2400"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
/**
 * Takes the place of the closing section tag, so it brings that tag along. The columns are 40 and
 * 120 points wide: a text such as "long a0" needs about 70 and stands on one line only in the
 * second.
 */
const unevenColumns = `<w:cols w:equalWidth="0"><w:col w:w="800"/><w:col w:w="2400"/></w:cols></w:sectPr>`;
/**
 * Without widow control a page may end after any line. Some tests patch this markup by text
 * replacement, so `<w:pPr>` and the closing tag have to keep this spelling.
 */
const paragraph = (text: string) =>
  `<w:p><w:pPr><w:widowControl w:val="0"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
/**
 * Each text is short enough for one line of its cell, so the count is also the height: 8 lines
 * fill the 80 points of a page.
 */
const lines = (name: string, count: number) =>
  Array.from({ length: count }, (_, at) => paragraph(`${name}${at}`)).join("");
const cell = (content: string, properties = "") =>
  `<w:tc><w:tcPr><w:tcW w:w="1600" w:type="dxa"/>${properties}</w:tcPr>${content}</w:tc>`;
const row = (cells: string, properties = "") =>
  `<w:tr><w:trPr>${properties}</w:trPr>${cells}</w:tr>`;
/**
 * Takes 10 points, which leaves seven lines below it on each page that repeats it.
 */
const heading = row(cell(paragraph("h")), "<w:tblHeader/>");
/**
 * The paragraph holds no text, so it shows up as an empty entry between slashes in the expected
 * strings.
 */
const hanging = `<w:p>${anchoredPicture("<wp:wrapNone/>")}</w:p>`;
const exact = (twips: number) => `<w:trHeight w:val="${twips}" w:hRule="exact"/>`;
/**
 * The fixed layout keeps both columns at 80 points whatever the cells hold. One case swaps the
 * word "fixed" for "autofit", so that the table can adapt to a narrow column.
 */
const table = (rows: string) =>
  `<w:tbl><w:tblPr><w:tblLayout w:type="fixed"/></w:tblPr><w:tblGrid><w:gridCol w:w="1600"/><w:gridCol w:w="1600"/></w:tblGrid>${rows}</w:tbl>`;

// Each expected string is one page. Brackets enclose a table, semicolons part its rows, bars its
// cells and slashes the blocks of a cell; a space parts what stands outside. In the first case ten
// lines meet room for eight, so a8 and a9 go on, beside a cell that has already ended and stays
// empty.
test.each<[string, string, readonly string[]]>([
  [
    "is cut between the lines of its cells",
    table(row(cell(lines("a", 10)) + cell(lines("b", 2)))),
    ["[a0/a1/a2/a3/a4/a5/a6/a7|b0/b1]", "[a8/a9|] end"],
  ],
  [
    "that may not be cut begins the next page",
    lines("p", 4) + table(row(cell(lines("a", 5)) + cell(lines("b", 1)), "<w:cantSplit/>")),
    ["p0 p1 p2 p3", "[a0/a1/a2/a3/a4|b0] end"],
  ],
  [
    "that may not be cut stands whole where headings would take its room",
    table(heading + row(cell(paragraph("b"))) + row(cell(lines("a", 8)), "<w:cantSplit/>")),
    ["[h;b]", "[a0/a1/a2/a3/a4/a5/a6/a7]", "end"],
  ],
  [
    "that no page can hold begins right below its heading",
    table(heading + row(cell(lines("a", 9)), "<w:cantSplit/>")),
    ["[h;a0/a1/a2/a3/a4/a5/a6]", "[h;a7/a8] end"],
  ],
  [
    "in a cell stands whole where the headings around its table would take its room",
    lines("p", 7) +
      table(
        heading +
          row(
            cell(table(heading + row(cell(lines("a", 8)), "<w:cantSplit/>")) + paragraph("")),
            "<w:cantSplit/>",
          ),
      ),
    ["p0 p1 p2 p3 p4 p5 p6 [h]", "[h;[h]]", "[[a0/a1/a2/a3/a4/a5/a6/a7]]", "end"],
  ],
  [
    "that no narrow column can hold stands whole in the wider one behind it",
    table(heading + row(cell(lines("long a", 6)), "<w:cantSplit/>")).replace("fixed", "autofit") +
      `<w:p><w:pPr>${page.replace("</w:sectPr>", unevenColumns)}</w:pPr></w:p>`,
    ["[h] [h;long a0/long a1/long a2/long a3/long a4/long a5] ", "end"],
  ],
  [
    "that no column can hold begins right below its heading where none is wider",
    table(heading + row(cell(lines("a", 9)), "<w:cantSplit/>")) +
      `<w:p><w:pPr>${page.replace("</w:sectPr>", '<w:cols w:num="2" w:space="100"/></w:sectPr>')}</w:pPr></w:p>`,
    ["[h;a0/a1/a2/a3/a4/a5/a6] [h;a7/a8] ", "end"],
  ],
  [
    "that no page can hold begins without headings that fill half of one",
    table(
      row(cell(lines("h", 5)), "<w:tblHeader/>") +
        row(cell(paragraph("b"))) +
        row(cell(lines("a", 10)), "<w:cantSplit/>"),
    ),
    ["[h0/h1/h2/h3/h4;b]", "[a0/a1/a2/a3/a4/a5/a6/a7]", "[h0/h1/h2/h3/h4;a8/a9] end"],
  ],
  [
    "that no page can hold leaves the page to such headings also right below them",
    table(row(cell(lines("h", 5)), "<w:tblHeader/>") + row(cell(lines("a", 10)), "<w:cantSplit/>")),
    ["[h0/h1/h2/h3/h4]", "[a0/a1/a2/a3/a4/a5/a6/a7]", "[h0/h1/h2/h3/h4;a8/a9] end"],
  ],
  [
    "that no page can hold ends above a picture that would leave the page",
    lines("p", 2) +
      table(row(cell(lines("a", 3) + hanging + lines("b", 8)), '<w:trHeight w:val="200"/>')),
    ["p0 p1 [a0/a1/a2]", "[/b0/b1/b2/b3/b4/b5/b6]", "[b7] end"],
  ],
  [
    "goes on with a picture that would leave the page",
    lines("p", 2) +
      table(row(cell(lines("a", 3) + hanging + lines("b", 2)), '<w:trHeight w:val="200"/>')),
    ["p0 p1", "[a0/a1/a2//b0/b1] end"],
  ],
  [
    "that no page can hold goes on as a whole with a picture in the middle of its cell",
    lines("p", 2) +
      table(
        row(
          cell(lines("a", 10)) + cell(lines("b", 1) + hanging, '<w:vAlign w:val="center"/>'),
          '<w:trHeight w:val="200"/>',
        ),
      ),
    ["p0 p1", "[a0/a1/a2/a3/a4/a5/a6/a7|b0/]", "[a8/a9|] end"],
  ],
  [
    "needs room for the space below its text",
    lines("p", 5) +
      table(
        ["a", "b"]
          .map((name) => row(cell(paragraph(name))))
          .join("")
          .replaceAll("<w:pPr>", '<w:pPr><w:spacing w:after="200"/>'),
      ),
    ["p0 p1 p2 p3 p4 [a]", "[b] end"],
  ],
  [
    "lets a merged cell flow on beside the rows that follow",
    table(
      row(cell(lines("m", 10), '<w:vMerge w:val="restart"/>') + cell(lines("a", 4))) +
        row(cell(paragraph(""), "<w:vMerge/>") + cell(lines("b", 4))) +
        row(cell(paragraph(""), "<w:vMerge/>") + cell(lines("c", 1))),
    ),
    ["[m0/m1/m2/m3/m4/m5/m6/m7|a0/a1/a2/a3;b0/b1/b2/b3]", "[m8/m9|c0] end"],
  ],
  [
    "is cut inside the table in its cell",
    table(
      row(
        cell(
          table(Array.from({ length: 9 }, (_, at) => row(cell(paragraph(`n${at}`)))).join("")) +
            paragraph(""),
        ) + cell(lines("b", 1)),
      ),
    ),
    ["[[n0;n1;n2;n3;n4;n5;n6;n7]|b0]", "[[n8]|] end"],
  ],
])("a row %s", (_name, body, expected) => {
  // The closing paragraph shows where text goes on behind the table, and so whether the last
  // fragment left room for it.
  const pages = pagesOf(`${body}${paragraph("end")}${page}`, pictureFiles);
  expect(pages.map(({ roots }) => roots.map(({ node }) => blockText(node)).join(" "))).toEqual(
    expected,
  );
});

// The merged text needs 50 points and the exact last row gives 15. A first row that can grow
// supplies the other 35; one that is also held to 15 leaves 30, and the cell is clipped.
test.each<[string, string, readonly [number, boolean]]>([
  ["gets what it lacks from a row that can grow", "", [50, false]],
  ["is clipped where no row can grow", exact(300), [30, true]],
])("a merged cell that ends in a row of exact height %s", (_name, first, expected) => {
  const rows =
    row(cell(lines("m", 5), '<w:vMerge w:val="restart"/>') + cell(lines("a", 1)), first) +
    row(cell(paragraph(""), "<w:vMerge/>") + cell(lines("b", 1)), exact(300));
  const [node] = pagesOf(`${table(rows)}${paragraph("end")}${page}`)[0]?.roots ?? [];
  const merged = node?.node.kind === "table" ? node.node.rows[0]?.cells[0] : undefined;
  // Should the first root be no table, the height is undefined and matches neither case.
  expect([merged?.flowBounds.heightPt, merged?.clipBounds !== undefined]).toEqual(expected);
});

// The widths are 70 and 85 points, and what the picture needs lies between them. The neighbouring
// cell must stay unclipped in both cases.
test.each([
  ["narrower", 1400, true],
  ["wider", 1700, false],
])("a picture in a %s cell is cut off at its edge", (_name, width, expected) => {
  const held = cell(`<w:p>${pictureInText(0.5)}</w:p>`).replace("1600", `${width}`);
  // Replacing a string changes its first match only. The line above altered the cell's own width,
  // this one alters the first grid column, and the second column keeps its 80 points.
  const fixed = table(row(held + cell(paragraph("a")))).replace("1600", `${width}`);
  const [node] = pagesOf(`${fixed}${paragraph("end")}${page}`, pictureFiles)[0]?.roots ?? [];
  const cells = node?.node.kind === "table" ? node.node.rows[0]?.cells : [];
  expect(cells?.map(({ clipBounds }) => clipBounds !== undefined)).toEqual([expected, false]);
});

// The heading and six lines leave 10 points on the first page, where the unbreakable row does not
// begin. Its 20 lines then stand below repeated headings as 7, 7 and 6, which makes four pages.
test("headings stand above a row that no page can hold", () => {
  const high = row(cell(lines("a", 20)), "<w:cantSplit/>");
  const pages = pagesOf(`${table(heading + row(cell(lines("b", 6))) + high)}${page}`);
  expect(pages.map(({ roots }) => blockText(roots[0]!.node).slice(0, 3))).toEqual(
    Array.from({ length: 4 }, () => "[h;"),
  );
});

// Six heading lines leave 20 points, enough for two rows a page. Eight leave nothing, so the rows
// that follow go without them and all four share the second page.
test.each([
  ["that leave little room are repeated", 6, ["[h;a;b]", "[h;c;d]"]],
  ["that leave no room stand only once", 8, ["[h]", "[a;b;c;d]"]],
])("headings %s", (_name, count, expected) => {
  const heading = row(cell(lines("h", count)), "<w:tblHeader/>");
  const rows = ["a", "b", "c", "d"].map((name) => row(cell(paragraph(name)))).join("");
  // The pattern folds "h0/h1/h2" and so on into a single "h". It expects one digit after each
  // letter, so a heading may have ten lines at most.
  const pages = pagesOf(`${table(heading + rows)}${page}`).map(({ roots }) =>
    blockText(roots[0]!.node).replace(/h.(.h.)*/, "h"),
  );
  expect(pages).toEqual(expected);
});

// The row asks for 80 points and finds 70 below the heading. The next page would offer the same 70
// under the repeated heading, so moving on gains nothing and the row is cut down to what is left.
test("a row as high as the page begins below its heading, which would follow it to the next", () => {
  const high = row(cell(paragraph("a")), '<w:trHeight w:val="1600"/>');
  const pages = pagesOf(`${table(heading + high)}${paragraph("end")}${page}`);
  expect(pages.map(({ roots }) => blockText(roots[0]!.node))).toEqual(["[h;a]", "end"]);
});

// The row asks for 450 points. It does not fit behind the first line, moves to an empty page and
// is held to that page's 80.
test("a row that asks for more than a page has fills one, behind the text before it", () => {
  const frame = row(cell(paragraph("a")), '<w:trHeight w:val="9000"/>');
  const pages = pagesOf(`${paragraph("p")}${table(frame)}${paragraph("end")}${page}`);
  expect(
    pages.map(({ roots }) => roots.map(({ node }) => [blockText(node), node.flowBounds.heightPt])),
  ).toEqual([[["p", 10]], [["[a]", 80]], [["end", 10]]]);
});

test("a frame as high as the page leaves room for the notes of its text", () => {
  const text = paragraph("a").replace("</w:p>", '<w:r><w:footnoteReference w:id="1"/></w:r></w:p>');
  const frame = row(cell(text + paragraph("b")), '<w:trHeight w:val="1600"/>');
  const footnotes = `<w:footnote w:id="1">${paragraph("note")}</w:footnote>`;
  const [root] = pagesOf(`${table(frame)}${paragraph("end")}${page}`, { footnotes })[0]!.roots;
  expect(blockText(root!.node)).toBe("[a1/b]");
  // The two lines of text need only 20 points, so a height above 40 shows that the frame still
  // stretches although the note takes part of the page.
  expect(root!.node.flowBounds.heightPt).toBeGreaterThan(40);
});

test("the line below the last row of a page ends with the page", () => {
  // Border sizes count eighths of a point, so 48 gives lines of 6 points.
  const lined = ["top", "bottom", "insideH"].map((side) => `<w:${side} w:val="single" w:sz="48"/>`);
  const borders = `<w:tblPr><w:tblBorders>${lined.join("")}</w:tblBorders>`;
  const rows = Array.from({ length: 6 }, (_, at) => row(cell(paragraph(`r${at}`)))).join("");
  const pages = pagesOf(table(rows).replace("<w:tblPr>", borders) + page);
  // Rows are 16 points high, of which their upper line takes 6; a page has room for 80.
  expect(pages.map(({ roots }) => roots[0]!.node.flowBounds.heightPt)).toEqual([70, 38]);
});

// With no rows to take, the cut returns an empty fragment and no cursor to go on from. An empty
// fragment with a cursor would mean that the table begins further on.
test("a table without rows does not ask for page after page", () => {
  expect(pagesOf(`${table("")}${paragraph("end")}${page}`)).toHaveLength(1);
});

test("text at the foot of a row is seen, though a picture beside it is higher than the page", () => {
  const picture = `<w:p>${pictureInText(5)}</w:p>`;
  const foot = cell(paragraph("foot"), '<w:vAlign w:val="bottom"/>');
  const [{ roots } = { roots: [] }] = pagesOf(
    table(row(cell(picture) + foot)) + page,
    pictureFiles,
  );
  const [, below] = roots[0]!.node.kind === "table" ? roots[0]!.node.rows[0]!.cells : [];
  // The zeros stand in when the cell or its block is absent, and their sum then misses the
  // expected value.
  const { yPt = 0, heightPt = 0 } = below?.blocks[0]?.layout.flowBounds ?? {};
  // The text has to end at the foot of the text area: a top margin of 20 points plus 80. Zero
  // digits of precision allow less than half a point of difference.
  expect(yPt + heightPt).toBeCloseTo(100, 0);
});

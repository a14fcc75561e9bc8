/*
 * Lays out whole documents and checks where tables end up: beside floats, below them, in frames,
 * in the margin or on the next page. The helpers write the markup in twentieths of a point,
 * `pagesOf` lays it out, and the expectations are in points. Several tests split the markup of
 * `table` at its tags to change a single row or cell, so they depend on the exact strings that it
 * writes.
 */
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";

/** The text stands between 20 and 180 points, and a letter is 5 points wide. */
const page = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const paragraph = (text: string) => `<w:p><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
/**
 * The width is in points. Each row holds two paragraphs, a and b, of one line each, which makes it
 * 20 points high; the side margins of the cells are zero so that the widths come out even.
 */
const table = (width: number, properties = "", rows = 1) =>
  `<w:tbl><w:tblPr>${properties}<w:tblLayout w:type="fixed"/><w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar></w:tblPr><w:tblGrid><w:gridCol w:w="${20 * width}"/></w:tblGrid>${`<w:tr><w:tc><w:tcPr><w:tcW w:w="${20 * width}" w:type="dxa"/></w:tcPr>${paragraph("a")}${paragraph("b")}</w:tc></w:tr>`.repeat(rows)}</w:tbl>`;
const floating = (content: string) => `<w:tblpPr ${content}/>`;

// The float takes the right 60 of the 160 points. Twenty characters of 5 points fill the 100
// beside it, so the only line ends at 120. The second table needs the full width and finds it only
// below the float.
test("text flows around a floating table, and a wide table begins below it", () => {
  const place = 'w:horzAnchor="margin" w:vertAnchor="text" w:tblpXSpec="right" w:tblpY="1"';
  const body = `${table(60, floating(place))}${paragraph("word ".repeat(4))}${table(160)}`;
  const [float, text, below] =
    pagesOf(`${body}<w:p/>${page}`)[0]?.roots.map(({ node }) => node) ?? [];
  expect(float?.flowBounds).toMatchObject({ xPt: 120, widthPt: 60 });
  const ends =
    text?.kind === "paragraph" && text.lines.map(({ bounds }) => bounds.xPt + bounds.widthPt);
  expect(ends).toEqual([120]);
  const endPt = (float?.flowBounds.yPt ?? 0) + (float?.flowBounds.heightPt ?? 0);
  expect(below?.flowBounds.yPt).toBeGreaterThanOrEqual(endPt);
});

// Two columns of 70 points with 20 between them. The picture keeps text away on both sides, but
// only in its own column. In the other one the table begins at 30, a line below the top at 20,
// because the paragraph with the column break ends there.
test.each([
  ["its own column", "", 102],
  ["another column", '<w:p><w:r><w:br w:type="column"/></w:r></w:p>', 30],
])("a table keeps clear of a picture that parts the text of %s", (_name, between, expected) => {
  const columns = page.replace("</w:sectPr>", '<w:cols w:num="2" w:space="400"/></w:sectPr>');
  const parting = `<w:p>${anchoredPicture("<wp:wrapTopAndBottom/>")}</w:p>`;
  const [first] = pagesOf(parting + between + table(30) + columns, pictureFiles);
  const found = first?.roots.find(({ node }) => node.kind === "table");
  expect(found?.node.flowBounds.yPt).toBe(expected);
});

// The number is that of the rows, and each pair gives the top and end of a part. An offset of 3500
// means 175 points, where two rows would end at 215 on a page of 200, so they move up to end with
// the text at 180. Nine rows are 180 high: begun at 30, they are cut at 180, and the other 30
// points follow at the top of the next page.
test.each<[string, string, number, readonly [number, number][]]>([
  ["stands in the margins when nothing else is said", 'w:tblpYSpec="bottom"', 1, [[160, 180]]],
  ["may reach into the margin", 'w:vertAnchor="page" w:tblpY="3400"', 1, [[170, 190]]],
  ["moves up when it would leave the page", 'w:vertAnchor="page" w:tblpY="3500"', 2, [[140, 180]]],
  ["is led into the margin by an offset", 'w:vertAnchor="text" w:tblpY="2960"', 1, [[168, 188]]],
  [
    "is cut in the text when no offset leads it out",
    'w:vertAnchor="text" w:tblpY="200"',
    9,
    [
      [30, 180],
      [20, 50],
    ],
  ],
  [
    "ends with the text of its page when it is too long",
    'w:vertAnchor="page" w:tblpY="1000"',
    9,
    [
      [50, 180],
      [20, 70],
    ],
  ],
])("a floating table %s", (_name, place, rows, expected) => {
  const pages = pagesOf(`${table(60, floating(place), rows)}${paragraph("text")}${page}`);
  const tables = pages.flatMap(({ roots }) =>
    roots.flatMap(({ node }) => (node.kind === "table" ? [node.flowBounds] : [])),
  );
  expect(tables.map(({ yPt, heightPt }) => [yPt, yPt + heightPt].map(Math.round))).toEqual(
    expected,
  );
});

// The first two rows make a float of their own at 120 points, and the third stays in the flow at
// the left margin. The text begins beside the float, where a line of 100 points holds four of the
// twelve words.
test("rows that begin in a frame stand where it does, and text flows around them", () => {
  const frame = 'w:hAnchor="page" w:vAnchor="page" w:x="2400" w:y="400" w:wrap="around"';
  // Only the first paragraph of a row gets the frame; the second stays as it is.
  const framed = (row: string) => row.replace("<w:p>", `<w:p><w:pPr><w:framePr ${frame}/></w:pPr>`);
  const rows = table(60, "", 3).split("<w:tr>");
  const [open = "", first = "", second = "", third = ""] = rows;
  const mixed = [open, framed(first), framed(second), third].join("<w:tr>");
  const [float, rest, text] =
    pagesOf(`${mixed}${paragraph("word ".repeat(12))}${page}`)[0]?.roots.map(({ node }) => node) ??
    [];
  const placeOf = (node = float) => [node?.flowBounds.xPt, node?.flowBounds.yPt];
  expect([placeOf(), placeOf(rest)]).toEqual([
    [120, 20],
    [20, 20],
  ]);
  expect(float?.kind === "table" && float.rows).toHaveLength(2);
  // Two lines of six words without the float.
  expect(text?.kind === "paragraph" && text.lines).toHaveLength(3);
});

// Both paragraphs have the same frame and end up as two blocks of one cell. Its 600 by 1600
// twentieths are the 30 by 80 points expected below.
test("text on its side in a frame stands on its side, with the next paragraph of the frame", () => {
  const frame = `<w:pPr><w:framePr w:w="600" w:h="1600" w:hRule="exact" w:hAnchor="page" w:vAnchor="page" w:x="2400" w:y="800"/><w:textDirection w:val="tbRl"/></w:pPr>`;
  const framed = paragraph("word").replace("<w:p>", `<w:p>${frame}`);
  const [first] = pagesOf(`${framed}${framed}${paragraph("text")}${page}`);
  const [table, text] = first?.roots.map(({ node }) => node) ?? [];
  expect(table?.flowBounds).toMatchObject({ xPt: 120, yPt: 40, widthPt: 30, heightPt: 80 });
  const [cell] = (table?.kind === "table" && table.rows[0]?.cells) || [];
  expect(cell?.blocks).toHaveLength(2);
  // Downwards: what follows in the line stands further down.
  expect(cell?.verticalText?.transform).toMatchObject({ b: 1 });
  expect(text?.flowBounds).toMatchObject({ xPt: 20, yPt: 20 });
});

// Eight lines and the first row end at 120, so the last row itself has room down to 180, and only
// its picture reaches further. That moves a row with a least height to the next page, but not one
// of exact height.
test.each([
  ["of a least height moves on with a picture that would leave the page", "atLeast", [1, 1]],
  ["of exact height lets its picture hang over the end of the text", "exact", [2]],
])("a row %s", (_name, rule, expected) => {
  const height = `<w:trPr><w:trHeight w:val="400" w:hRule="${rule}"/></w:trPr>`;
  const [first = "", last = ""] = table(60, "", 2).split("</w:tr>");
  const picture = anchoredPicture("<wp:wrapNone/>");
  // The picture hangs in the first paragraph of the last row, since only the first match is
  // replaced.
  const hanging = last.replace("<w:tr>", `<w:tr>${height}`).replace("</w:p>", `${picture}</w:p>`);
  const rows = `${first}</w:tr>${hanging}</w:tr></w:tbl>`;
  const pages = pagesOf(`${paragraph("text").repeat(8)}${rows}<w:p/>${page}`, pictureFiles);
  const counts = pages.map(
    ({ roots }) => roots.flatMap(({ node }) => (node.kind === "table" ? node.rows : [])).length,
  );
  expect(counts).toEqual(expected);
});

test("the last of merged cells decides about the line below them", () => {
  const borders = `<w:tblBorders>${["top", "left", "bottom", "right"].map((side) => `<w:${side} w:val="single" w:sz="8"/>`).join("")}</w:tblBorders>`;
  const merged = (state: string, bottom = "") =>
    `<w:tcPr>${state}<w:tcBorders>${bottom}</w:tcBorders></w:tcPr>`;
  const linesBelow = (bottom: string) => {
    // Splitting at the cell properties leaves the opening of the table and a piece for each cell.
    // What stood in the properties is dropped below and the merge state put in its place.
    const [open = "", first = "", second = ""] = table(60, borders, 2).split("<w:tcPr>");
    const opener = merged('<w:vMerge w:val="restart"/>') + first.split("</w:tcPr>")[1];
    const last = merged("<w:vMerge/>", bottom) + second.split("</w:tcPr>")[1];
    const [{ node } = {}] = pagesOf(`${open}${opener}${last}<w:p/>${page}`)[0]!.roots;
    return node?.kind === "table" && node.borders.map(({ edge }) => edge).sort();
  };
  // Without a border of its own the last cell takes the bottom line of the table; with `nil` that
  // line is gone, although the cell that opens the merge says nothing of the kind.
  expect(linesBelow("")).toEqual(["bottom", "left", "right", "top"]);
  expect(linesBelow('<w:bottom w:val="nil"/>')).toEqual(["left", "right", "top"]);
});

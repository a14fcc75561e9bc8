/*
 * Lays out sections with turned text directions and checks where things stand on the finished
 * page. Nodes are laid out lying, with yPt leading from line to line, and pointToPage turns them
 * onto the sheet, so the tests map points through that matrix or read advances along the flow.
 * Lengths in the section markup are twentieths of a point: 6000 by 4000 is a page of 300 by 200,
 * and 400 a margin of 20.
 */
import { multiply, transformPoint } from "@orvane/core/canvas/affine";
import { part } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import { collectPageRuns } from "../paint/page-runs.ts";
import { type RectPt, transformedBounds } from "../text/rects.ts";

const text = (content: string) => `<w:p><w:r><w:t>${content}</w:t></w:r></w:p>`;

/** The page is 300 points wide and 200 high, with margins of 20. */
test.each([
  ["tbRl", [280, 20], "left"],
  ["tbLrV", [20, 20], "right"],
  ["btLr", [20, 180], "right"],
])(
  "lines of a section with %s begin at %j and follow each other to the %s",
  (direction, corner, side) => {
    const section = `<w:sectPr><w:headerReference w:type="default" r:id="h"/><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400" w:header="0"/><w:textDirection w:val="${direction}"/></w:sectPr>`;
    const [page] = pagesOf(text("a") + text("b") + section, {
      links: ["h header header1.xml"],
      files: { "word/header1.xml": part("w:hdr", text("h")) },
    });
    const starts = page!.roots.map(({ node, pointToPage }) => {
      const { xPt: x, yPt, heightPt } = node.flowBounds;
      // Each line is turned in its place there.
      const isMirrored = direction === "tbLrV" && node.source.story === "body";
      return transformPoint(pointToPage, { x, y: isMirrored ? yPt + heightPt : yPt });
    });
    const [header, first, second] = starts;
    expect([page!.widthPt, page!.heightPt]).toEqual([300, 200]);
    // The header is not turned with the lines: it starts at the left margin of 20 and, with a
    // header distance of 0, at the very top.
    expect(header).toEqual({ x: 20, y: 0 });
    const isFromRight = direction === "tbRl";
    expect([first!.x, first!.y]).toEqual(corner);
    // Both comparisons are needed: together they also fail when the two lines share one x.
    expect(second!.x > first!.x).toBe(side === "right");
    expect(second!.x < first!.x).toBe(isFromRight);
  },
);

test("the empty line behind a last break is as high as an empty paragraph", () => {
  // Size 60 counts half points, so the mark has 30 points. The run before the break does not set
  // this size, which lets the last line stand out from the first.
  const mark = '<w:pPr><w:rPr><w:sz w:val="60"/></w:rPr></w:pPr>';
  const broken = `<w:p>${mark}<w:r><w:t>漢字</w:t><w:br/></w:r></w:p>`;
  const section = '<w:sectPr><w:textDirection w:val="tbRl"/></w:sectPr>';
  const [page] = pagesOf(`${broken}<w:p>${mark}</w:p>${section}`);
  const [text, empty] = page!.roots.map(({ node }) => node);
  const lines = text!.kind === "paragraph" ? text!.lines : [];
  expect(lines).toHaveLength(2);
  expect(lines[1]!.advancePt).toBeCloseTo(empty!.advancePt);
  expect(lines[1]!.advancePt).toBeGreaterThan(2 * lines[0]!.advancePt);
});

test("a table among vertical lines stands upright, and the text goes on beside it", () => {
  const cell = '<w:tc><w:tcPr><w:tcW w:w="1000" w:type="dxa"/></w:tcPr><w:p/></w:tc>';
  const table = `<w:tbl><w:tblGrid>${'<w:gridCol w:w="1000"/>'.repeat(2)}</w:tblGrid><w:tr>${cell.repeat(2)}</w:tr></w:tbl>`;
  const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/><w:textDirection w:val="tbRl"/></w:sectPr>`;
  const [page] = pagesOf(table + text("a") + section);
  const [lying, next] = page!.roots.map(({ node }) => node);
  // Two columns of 1000 make 50 points each. The lines follow each other across the page, so the
  // upright table advances the flow by its width and not by its height.
  expect(lying!.advancePt).toBe(100);
  expect(next!.flowBounds.yPt).toBe(lying!.flowBounds.yPt + 100);
  const cells = lying!.kind === "table" ? lying!.rows[0]!.cells : [];
  // The turn of the cell has to undo that of the page, which leaves the identity. The shifts e and
  // f are not compared.
  const { a, b, c, d } = multiply(page!.roots[0]!.pointToPage, cells[0]!.verticalText!.transform);
  expect([a, b, c, d]).toEqual([1, 0, 0, 1]);
});

test("a table among vertical lines begins a page when no page holds it", () => {
  const row = `<w:tr><w:tc>${text("row")}</w:tc></w:tr>`;
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid>${row.repeat(20)}</w:tbl>`;
  const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/><w:textDirection w:val="tbRl"/></w:sectPr>`;
  const pages = pagesOf(text("a") + table + text("b") + section);
  // The table does not start beside the first letter but on a page of its own. Its rest goes on to
  // the third page, where the next paragraph follows it.
  expect(pages.map(({ roots }) => roots.map(({ node }) => node.kind).join())).toEqual([
    "paragraph",
    "table",
    "table,paragraph",
  ]);
});

test.each(["tbRl", "btLr", "tbLrV"])(
  "a picture among lines with %s stands upright on its page",
  (direction) => {
    const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/><w:textDirection w:val="${direction}"/></w:sectPr>`;
    // The new offset of 1270000 is 100 points, at 12700 to the point, and returns below as yPt.
    const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page").replace(
      /(<wp:positionV .*?>).*?(<\/wp:positionV>)/,
      "$1<wp:posOffset>1270000</wp:posOffset>$2",
    );
    const content = `<w:p>${picture}<w:r><w:t>${"word ".repeat(300)}</w:t></w:r></w:p>`;
    const [page] = pagesOf(content + section, pictureFiles);
    const [root] = page!.roots;
    const { drawings = [] } = root!.node.kind === "paragraph" ? root!.node : {};
    const { transform, bounds } = drawings[0]!.upright!;
    const { a, b, c, d, e, f } = multiply(root!.pointToPage, transform);
    // Adding 0 turns -0 into 0, since toEqual tells the two apart.
    expect([a, b, c, d, e, f].map((value) => value + 0)).toEqual([1, 0, 0, 1, 0, 0]);
    expect(bounds).toEqual({ xPt: 0, yPt: 100, widthPt: 72, heightPt: 72 });
    const words = collectPageRuns(page!).map(({ bounds, pointToPage }) =>
      transformedBounds(bounds, pointToPage),
    );
    const isBeside = ({ xPt }: RectPt) => xPt > 21 && xPt < 72;
    // The picture reaches from 100 to 172 down the page; one point at either end is left as
    // tolerance.
    const isCovered = ({ yPt, heightPt }: RectPt) => yPt + heightPt > 101 && yPt < 171;
    // Without words in this strip, the next check would pass with nothing to look at.
    expect(words.filter(isBeside).length).toBeGreaterThan(3);
    expect(words.filter(isBeside).filter(isCovered)).toEqual([]);
  },
);

test("an object among vertical lines is placed from the letter before it", () => {
  const picture = anchoredPicture("<wp:wrapNone/>").replace('"paragraph"', '"line"');
  const word = "<w:r><w:t>abc</w:t></w:r>";
  const section = '<w:sectPr><w:textDirection w:val="tbRl"/></w:sectPr>';
  const [first, second] = [picture + word, word + picture].map((content) => {
    const [root] = pagesOf(`<w:p>${content}</w:p>${section}`, pictureFiles)[0]!.roots;
    return root!.node.kind === "paragraph" ? root!.node.drawings[0]!.upright!.bounds.yPt : 0;
  });
  // Both pictures have the same offset, so the difference leaves only how far the letters before
  // the second one moved it down the page.
  expect(second! - first!).toBe(10);
});

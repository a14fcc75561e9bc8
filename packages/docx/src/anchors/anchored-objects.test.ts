/*
 * Lays out small documents with a picture of 72 by 72 points anchored in a table, and checks where
 * it lands on the page and how high its row gets. The page, cell and table strings are put
 * together into a body, pagesOf lays it out, and measuresOf turns the place of the picture in its
 * flow into one on the page. The expected numbers follow from the sizes in these strings.
 */
import { part } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import type { PageRoot } from "../layout/laid-out-page.ts";

/**
 * Sizes are in twentieths of a point: the page is 200 points square with margins of 20.
 */
const page = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;

/**
 * The content stands inside a paragraph, and may close it and open another.
 */
const cell = (content: string) =>
  `<w:tc><w:tcPr><w:tcW w:w="1000" w:type="dxa"/></w:tcPr><w:p>${content}</w:p></w:tc>`;
/**
 * Both columns are 50 points wide and have no side margins, so the second cell begins at 20 + 50 =
 * 70.
 */
const table = (row: string) =>
  `<w:tbl><w:tblPr><w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar></w:tblPr><w:tblGrid><w:gridCol w:w="1000"/><w:gridCol w:w="1000"/></w:tblGrid><w:tr>${row}</w:tr></w:tbl>`;
/**
 * Takes 10 points and is a root of its own, so the table after it is the second root and begins at
 * 20 + 10 = 30.
 */
const above = "<w:p><w:r><w:t>above</w:t></w:r></w:p>";

/** The height of the table's row, and the place of the picture in its second cell. */
function measuresOf(root: PageRoot | undefined) {
  if (root?.node.kind !== "table") throw new Error("There is no table");
  const [row] = root.node.rows;
  const layout = row?.cells[1]?.blocks[0]?.layout;
  const [drawing] = layout?.kind === "paragraph" ? layout.drawings : [];
  const { xPt = 0, yPt = 0 } = drawing?.flowBounds ?? {};
  // Bounds are those of the flow, and e and f are the shift that leads from there to the page.
  return [row?.heightPt, xPt + root.pointToPage.e, yPt + root.pointToPage.f];
}

// Expected are the row's height, then x and y. A row that makes room is 72 + 10 high, and a
// picture placed by the page stands in its corner at 0, 0.
test.each<[string, boolean, number, [number, number, number]]>([
  ["the cell around it, which makes room for it", true, 14, [82, 70, 30]],
  ["the page, wherever its table stands", false, 14, [10, 0, 0]],
  ["its cell all the same in documents of 2013", false, 15, [82, 70, 30]],
])("an object in a table that asks for it is placed by %s", (_name, inCell, mode, expected) => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page", inCell);
  const body = table(cell("") + cell(picture));
  const parts = { ...pictureFiles, settings: inMode(mode) };
  const [, inBody] = pagesOf(`${above}${body}<w:p/>${page}`, parts)[0]?.roots ?? [];
  expect(measuresOf(inBody)).toEqual(expected);
});

test("an object of a header's table finds the page as well", () => {
  const picture = anchoredPicture("<wp:wrapNone/>", "page", false);
  const header = part("w:hdr", `${above}${table(cell("") + cell(picture))}<w:p/>`);
  const own = page.replace("<w:pgSz", '<w:headerReference w:type="default" r:id="h"/><w:pgSz');
  const [, root] =
    pagesOf(`<w:p/>${own}`, {
      links: [...pictureFiles.links, "h header header.xml"],
      files: {
        ...pictureFiles.files,
        "word/header.xml": header,
        "word/_rels/header.xml.rels": relationships("image image image.png"),
      },
    })[0]?.roots ?? [];
  expect(measuresOf(root)).toEqual([10, 0, 0]);
});

test("an object may stand at the foot of its cell", () => {
  // Swaps what is inside the vertical position for an alignment and keeps the tags around it.
  const picture = anchoredPicture("<wp:wrapNone/>", "page").replace(
    /(<wp:positionV .*?>).*?(<\/wp:positionV>)/,
    "$1<wp:align>bottom</wp:align>$2",
  );
  const height = '<w:trPr><w:trHeight w:val="2000"/></w:trPr>';
  const body = table(height + cell("") + cell(picture));
  const [root] = pagesOf(`${body}<w:p/>${page}`, pictureFiles)[0]?.roots ?? [];
  // The row is 2000 twentieths, or 100 points, high and begins at the top margin. The foot of the
  // picture ends with it.
  expect(measuresOf(root)).toEqual([100, 70, 20 + 100 - 72]);
});

test("text of a cell flows around an object that hangs on later text", () => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page");
  // Closes the paragraph of the letter, so that the picture hangs on the one after it.
  const content = `<w:r><w:t>a</w:t></w:r></w:p><w:p>${picture}`;
  // At 120 points, the cell leaves 48 beside the picture for the letter.
  const wide = table(cell(content)).replaceAll('w:w="1000"', 'w:w="2400"');
  const [root] = pagesOf(`${wide}<w:p/>${page}`, pictureFiles)[0]?.roots ?? [];
  const [text] = root?.node.kind === "table" ? (root.node.rows[0]?.cells[0]?.blocks ?? []) : [];
  const line = text?.layout.kind === "paragraph" ? text.layout.lines[0] : undefined;
  expect(line?.placements[0]?.bounds.xPt).toBe(20 + 72);
});

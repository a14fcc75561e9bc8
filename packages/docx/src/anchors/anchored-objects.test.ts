import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";

const page = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;

test.each<[string, boolean, [number, number, number]]>([
  ["the cell around it, which makes room for it", true, [70, 30, 82]],
  ["the page, wherever its table stands", false, [0, 0, 10]],
])("an object in a table that asks for it is placed by %s", (_name, inCell, expected) => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page", inCell);
  const cell = (content: string) =>
    `<w:tc><w:tcPr><w:tcW w:w="1000" w:type="dxa"/></w:tcPr><w:p>${content}</w:p></w:tc>`;
  const margins = '<w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar>';
  const table = `<w:tbl><w:tblPr>${margins}</w:tblPr><w:tblGrid><w:gridCol w:w="1000"/><w:gridCol w:w="1000"/></w:tblGrid><w:tr>${cell("")}${cell(picture)}</w:tr></w:tbl>`;
  const above = "<w:p><w:r><w:t>above</w:t></w:r></w:p>";
  const [, root] = pagesOf(`${above}${table}<w:p/>${page}`, pictureFiles)[0]?.roots ?? [];
  if (root?.node.kind !== "table") throw new Error("The table stands below the paragraph");
  const [row] = root.node.rows;
  const layout = row?.cells[1]?.blocks[0]?.layout;
  const [drawing] = layout?.kind === "paragraph" ? layout.drawings : [];
  const { xPt, yPt } = drawing?.flowBounds ?? {};
  expect([xPt, yPt, row?.heightPt]).toEqual(expected);
});

/*
 * Checks through whole laid out pages that a remembered paragraph layout can be used again without
 * carrying over what belongs to its former place. Each test builds a small document body, lays it
 * out with pagesOf and reads the nodes of the first page. One looks at positions after a move, the
 * other at names, paths and writing directions.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";

// The continuous section at the end has the two columns balanced, which brings the host into the
// second one.
test("an object of the page stays there when its paragraph moves to another column", () => {
  const sectionOf = (content: string) => `<w:sectPr>${content}
    <w:pgSz w:w="8000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/>
    </w:sectPr>`;
  const lines = Array.from({ length: 5 }, () => paragraph(run("line"))).join("");
  const host = paragraph(anchoredPicture("<wp:wrapNone/>", "page") + run("host"));
  const balanced = paragraph(run("end"), sectionOf('<w:cols w:num="2" w:space="200"/>'));
  const after = `${paragraph(run("after"))}${sectionOf('<w:type w:val="continuous"/>')}`;
  const [page] = pagesOf(lines + host + balanced + after, pictureFiles);
  const nodes = page?.roots.map(({ node }) => node) ?? [];
  const node = nodes.find((one) => one.kind === "paragraph" && one.drawings.length > 0);
  // The page is 400 points wide with margins of 20. Two columns with 10 between them are 175 wide
  // each, so the second begins at 205.
  expect(node?.flowBounds.xPt).toBeGreaterThan(200);
  const drawing = node?.kind === "paragraph" ? node.drawings[0] : undefined;
  // The picture is placed from the page and must not take part in the paragraph's move.
  expect(drawing?.flowBounds).toMatchObject({ xPt: 0, yPt: 0 });
});

// All five have the same text, so one layout could serve them all.
test("paragraphs that say the same keep their own names, places and directions", () => {
  const named = (id: number) => `<w:p w14:paraId="0000000${id}"><w:r><w:t>同じ</w:t></w:r></w:p>`;
  const cell = (id: number, direction = "") =>
    `<w:tc><w:tcPr><w:tcW w:w="2000" w:type="dxa"/>${direction}</w:tcPr>${named(id)}</w:tc>`;
  const upright = cell(4, '<w:textDirection w:val="tbRlV"/>');
  const table = `<w:tbl><w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(3)}</w:tblGrid><w:tr>${cell(2)}${cell(3)}${upright}</w:tr></w:tbl>`;
  const [page] = pagesOf(named(1) + table + named(5));
  const paragraphs = (page?.roots ?? []).flatMap(({ node }) =>
    node.kind === "paragraph"
      ? node
      : node.rows[0]!.cells.flatMap(({ blocks }) => blocks.map(({ layout }) => layout)),
  );
  const facts = paragraphs.map((node) => {
    const [text] = (node.kind === "paragraph" && node.lines[0]?.placements) || [];
    const direction = text?.kind === "text" && text.paintOps[0]?.writingMode;
    return node.kind === "paragraph" && [node.paragraphId, node.source.path.join(), direction];
  });
  // A path leads from block to row, cell and block: "1,0,2,0" is the third cell of the table, the
  // only one with turned text.
  expect(facts).toEqual([
    ["00000001", "0", "horizontal-tb"],
    ["00000002", "1,0,0,0", "horizontal-tb"],
    ["00000003", "1,0,1,0", "horizontal-tb"],
    ["00000004", "1,0,2,0", "vertical-rl"],
    ["00000005", "2", "horizontal-tb"],
  ]);
});

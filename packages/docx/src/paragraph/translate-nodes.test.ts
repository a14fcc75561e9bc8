/*
 * Lays out the same markup twice, with the top margin at 72 and at 172 points, and moves the first
 * result down by 100 points. Both must then be equal, so a coordinate that the move forgets shows
 * up as a difference. One paragraph gathers many kinds of line content and objects, the other
 * holds text alone.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import type { BlockNode } from "./paragraph-node.ts";
import { translateBlock } from "./translate-nodes.ts";

const border = '<w:left w:val="single" w:sz="8" w:space="4"/>';
const everything = paragraph(
  [
    `<w:r><w:ruby><w:rt>${run("guide")}</w:rt><w:rubyBase>${run("base")}</w:rubyBase></w:ruby></w:r>`,
    run("marked", '<w:em w:val="dot"/><w:u w:val="wave"/><w:highlight w:val="yellow"/>'),
    run("framed", '<w:bdr w:val="single" w:sz="4"/>'),
    '<w:r><w:u w:val="single"/><w:tab/></w:r>',
    pictureInText(1),
    anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>'),
    run("word ".repeat(40)),
  ].join(""),
  `<w:pBdr>${border}</w:pBdr><w:tabs><w:tab w:val="bar" w:pos="500"/><w:tab w:val="left" w:leader="dot" w:pos="5000"/></w:tabs>`,
);

const onlyText = paragraph(run("word ".repeat(40)), '<w:jc w:val="both"/>');

function blockBelow(marginPt: number, markup: string): BlockNode {
  // Margins are written in twentieths of a point, so 72 becomes 1440.
  const margin = `<w:pgMar w:top="${20 * marginPt}" w:right="1440" w:bottom="1440" w:left="1440"/>`;
  const pages = pagesOf(`${markup}<w:sectPr>${margin}</w:sectPr>`, pictureFiles);
  return pages[0]!.roots[0]!.node;
}

test.each([
  ["with objects", everything],
  ["of nothing but text", onlyText],
])("a paragraph %s that is moved looks like one that was laid out there", (_name, markup) => {
  // Rounded, and without what only tells which objects are its own.
  const seen = (block: BlockNode) =>
    JSON.parse(
      JSON.stringify({ ...block, anchorFrames: [] }, (_key, value) =>
        typeof value === "number" ? Math.round(value * 1000) / 1000 : value,
      ),
    );
  // The shift must equal the difference of the two margins: 72 + 100 = 172.
  const moved = translateBlock(blockBelow(72, markup), 0, 100);
  expect(seen(moved)).toEqual(seen(blockBelow(172, markup)));
});

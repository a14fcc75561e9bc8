/*
 * Lays out small WordprocessingML bodies and checks how far the text of the first page moves down
 * when its section is aligned to the foot or the middle. The cases share one section string, which
 * some of them edit by replacement, and the expected heights follow from its page size and the 10
 * point line.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";

/** Text has room from 20 to 180 points; a line is 10 points high. */
const section = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/><w:vAlign w:val="bottom"/></w:sectPr>`;
const line = paragraph(run("a"));
const note = '<w:r><w:endnoteReference w:id="2"/></w:r>';
const frame =
  '<w:framePr w:w="900" w:h="1000" w:hRule="exact" w:wrap="around" w:vAnchor="text" w:hAnchor="text"/>';
/**
 * The pattern has two groups, so $11 reads as the first group and then a digit 1. The offset
 * becomes 1270000 EMU, which is 100 points below the page's top.
 */
const onPage = anchoredPicture("<wp:wrapTopAndBottom/>", "page").replace(
  /(relativeFrom="page"><wp:posOffset>)0(<\/wp:posOffset><\/wp:positionV>)/,
  "$11270000$2",
);

test.each([
  ["all of it, with its endnotes", paragraph(run("a") + note), [154, 164, 170]],
  ["as far as its frame lets it", paragraph(run("f"), frame) + line, [130, 130]],
  ["nowhere if an object on the page is in its way", paragraph(run("a") + onPage) + line, [20, 30]],
])("text at the foot of a page goes down: %s", (_name, body, tops) => {
  const endnotes = `<w:endnote w:id="2">${line}</w:endnote>`;
  const [page] = pagesOf(body + section, { ...pictureFiles, endnotes });
  // Body blocks carry the shift in their own bounds and endnotes in their matrix, so the sum
  // compares both.
  const places = page?.roots.map(({ node, pointToPage }) => node.flowBounds.yPt + pointToPage.f);
  expect(places).toEqual(tops);
});

test("what belongs to text at the foot of a page goes down with it", () => {
  const extras = '<w:lnNumType w:countBy="1"/><w:cols w:num="2" w:sep="1"/><w:vAlign';
  const columns = section.replace("<w:vAlign", extras);
  const [page] = pagesOf(line + columns);
  const [root] = page!.roots;
  const [number] = root?.node.kind === "paragraph" ? (root.node.lineNumbers ?? []) : [];
  expect(number?.origin.yPt).toBeGreaterThan(170);
  const [rule] = page!.rules;
  expect((rule?.line.from.yPt ?? 0) + (rule?.pointToPage.f ?? 0)).toBe(170);
});

// One line leaves 150 of the 160 points free, and center puts half of that above it: 20 + 75 = 95.
test.each([
  ["top", 20],
  ["both", 20],
  ["center", 95],
])("text of a page that is not full, aligned to %s, begins at %i points", (alignment, topPt) => {
  const [page] = pagesOf(
    line + section.replace('bottom"/></w:sectPr>', `${alignment}"/></w:sectPr>`),
  );
  expect(page?.roots[0]?.node.flowBounds.yPt).toBe(topPt);
});

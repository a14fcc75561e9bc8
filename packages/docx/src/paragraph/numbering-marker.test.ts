/*
 * Lays out small numbered lists from WordprocessingML and checks where their labels stand, how
 * wide they are and how they are painted. Each test compares placements with one another, a styled
 * label with a plain one or an empty item with a filled one, so that few numbers depend on the
 * font. In a drawn line the label comes first and the text behind it, and the tests rely on that
 * order.
 */
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { placedLine } from "../text/placement/text-line.ts";
import type { ParagraphNode } from "./paragraph-node.ts";

/** The label and the text behind it, of a list whose labels look so. */
function labelledLine(look: string) {
  // With no suffix the text starts right where the label ends, so its shift shows the label's
  // width.
  const level = `<w:lvl w:ilvl="0"><w:start w:val="1"/><w:suff w:val="nothing"/><w:lvlText w:val="No %1"/><w:rPr>${look}</w:rPr></w:lvl>`;
  const numbering = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`;
  const item =
    '<w:p><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr><w:r><w:t>x</w:t></w:r></w:p>';
  const [page] = pagesOf(item, { numbering });
  const [line] = (page!.roots[0]!.node as ParagraphNode).lines;
  return placedLine(line!).placements.flatMap((item) => (item.kind === "text" ? item : []));
}

test("a list label is as wide, as high and as small as its level says", () => {
  const [plain, text] = labelledLine("");
  // Spacing is in twentieths of a point and scale in percent: 40 is 2pt, and 200 is double width.
  const [spaced, behind] = labelledLine('<w:spacing w:val="40"/><w:w w:val="200"/>');
  // Spacing isn't scaled: four characters add 2pt each, 8 in all, to twice the plain width.
  expect(spaced!.advancePt).toBe(2 * plain!.advancePt + 2 * "No 1".length);
  expect(behind!.origin.xPt - text!.origin.xPt).toBe(spaced!.advancePt - plain!.advancePt);
  expect(spaced!.paintOps[0]).toMatchObject({ letterSpacingPt: 2, scaleX: 2 });

  const [raised] = labelledLine('<w:vertAlign w:val="superscript"/><w:position w:val="10"/>');
  expect(raised!.fontSizePt).toBeLessThan(plain!.fontSizePt);
  // A position of 10 half-points raises by 5pt, and the superscript raises further.
  expect(raised!.paintOps[0]!.offset.yPt).toBeLessThan(-5);
});

test("a hidden list label takes no room", () => {
  // Only the text is left, so it comes first.
  const [text, ...rest] = labelledLine("<w:vanish/>");
  expect([text!.text, rest]).toEqual(["x", []]);
});

test.each([
  ["at the left", '<w:jc w:val="left"/>', 0],
  ["in the middle", '<w:jc w:val="center"/>', -0.5],
  ["at the right", '<w:jc w:val="right"/>', -1],
  ["in the middle of Hebrew", '<w:bidi/><w:jc w:val="center"/>', 0.5],
])(
  "an empty item %s has its label as if text of no width stood there",
  (_name, properties, part) => {
    const level = `<w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="-"/><w:pPr><w:ind w:left="400" w:hanging="400"/></w:pPr></w:lvl>`;
    const numbering = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`;
    const item = (runs: string) =>
      `<w:p><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr>${properties}</w:pPr>${runs}</w:p>`;
    const [page] = pagesOf(item("") + item("<w:r><w:t>text</w:t></w:r>"), { numbering });
    const [empty, filled] = page!.roots.map(({ node }) =>
      placedLine((node as ParagraphNode).lines[0]!).placements.flatMap((placement) =>
        placement.kind === "text" ? placement : [],
      ),
    );
    // Centred text of 20pt pulls its label 10pt to the left, hence -0.5. In a right-to-left
    // paragraph the label stands on the other side and moves the other way.
    const movedPt = filled![0]!.origin.xPt - empty![0]!.origin.xPt;
    expect(movedPt).toBe(part * filled![1]!.advancePt);
  },
);

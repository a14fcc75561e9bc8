/*
 * Lays out small document bodies and checks where the boxes of borders and shading end up. The
 * helpers build paragraphs with given edges and spacing, run them through the page layout and
 * collect the paragraph nodes of all pages in order. The tests then compare line positions, ink
 * bounds and border edges of neighbours, to see when two paragraphs share one box and how far it
 * stands from the text.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";
import type { ParagraphNode } from "./paragraph-node.ts";

function paragraphsOf(body: string, mode = 15): readonly ParagraphNode[] {
  const settings = inMode(mode);
  const nodes = pagesOf(body, { settings }).flatMap(({ roots }) => roots.map(({ node }) => node));
  return nodes.filter((node) => node.kind === "paragraph");
}

/**
 * Sizes are in eighths of a point and spaces in points, so each border is 2 points thick and 3
 * away from the text.
 */
const edges = (...names: readonly string[]) =>
  `<w:pBdr>${names.map((name) => `<w:${name} w:val="single" w:sz="16" w:space="3"/>`).join("")}</w:pBdr>`;
/**
 * Twentieths of a point: 5 before and 10 after.
 */
const spacing = '<w:spacing w:before="100" w:after="200"/>';
const boxed = (properties: string) => paragraph(run("text"), properties + spacing);
const box = edges("top", "left", "bottom", "right");
const isAt = (node: ParagraphNode | undefined) => {
  const { yPt = 0, heightPt = 0 } = node?.inkBounds ?? {};
  return { topPt: yPt, endPt: yPt + heightPt };
};

test("a border takes room above and below the text", () => {
  const [plain, framed, after] = paragraphsOf(boxed("") + boxed(box) + boxed(""));
  const lineTop = (node: ParagraphNode | undefined) => node?.lines[0]?.bounds.yPt ?? 0;
  const stepPt = lineTop(framed) - lineTop(plain);
  const linePt = plain?.lines[0]?.advancePt ?? 0;
  // Of the 5 before and the 10 after only the larger counts between two paragraphs. To it come the
  // 3 of space and the 2 of border.
  expect(stepPt).toBeCloseTo(linePt + 10 + 3 + 2);
  expect(lineTop(after) - lineTop(framed)).toBeCloseTo(stepPt);
});

test("the lines of a triple border stay clear of the text", () => {
  const [framed] = paragraphsOf(boxed(box.replaceAll("single", "triple")));
  const { xPt = 0, yPt = 0 } = framed?.lines[0]?.bounds ?? {};
  const { xPt: leftPt = 0, yPt: topPt = 0 } = framed?.inkBounds ?? {};
  // A triple border of size 2 counts as five widths, 10 in all, and half of that joins the space
  // of 3, which makes 8.
  const clearPt = 3 + (5 * 2) / 2;
  expect([xPt - leftPt, yPt - topPt]).toEqual([clearPt, clearPt]);
});

test.each([
  ["equal borders", box, box, true],
  ["equal shading", '<w:shd w:val="clear" w:fill="EEEEEE"/>', undefined, true],
  ["different borders", box, edges("top"), false],
  ["different indents", box, `${box}<w:ind w:left="200"/>`, false],
  ["equal borders, one in a frame", box, `<w:framePr w:w="900" w:y="1"/>${box}`, false],
])("paragraphs with %s", (_name, first, second = first, isOneBox) => {
  const [upper, lower] = paragraphsOf(boxed(first) + boxed(second));
  const sides = upper?.borders.map(({ edge }) => edge) ?? [];
  // Paragraphs in one box touch without a gap; the spacing between separate boxes keeps them
  // apart. The upper one draws a bottom border only when its box ends there.
  expect(isAt(upper).endPt === isAt(lower).topPt).toBe(isOneBox);
  expect(sides.includes("bottom")).toBe(first === box && !isOneBox);
});

test.each([
  [14, true],
  [15, false],
])("in mode %i paragraphs with equal sides and nothing between them", (mode, isOneBox) => {
  // The upper paragraph lacks a bottom edge and the lower one a top edge, so only left and right
  // match.
  const parts = boxed(edges("top", "left", "right")) + boxed(edges("left", "bottom", "right"));
  const [upper, lower] = paragraphsOf(parts, mode);
  expect(isAt(upper).endPt === isAt(lower).topPt).toBe(isOneBox);
});

test("the box of hanging text is as wide on the next page", () => {
  // The first line hangs 18 points out to the left, which the part on the next page has no line
  // for.
  const hanging = `${box}<w:ind w:left="720" w:hanging="360"/>`;
  const [first, next] = paragraphsOf(paragraph(run("word ".repeat(1500)), hanging));
  const sidesOf = (node: ParagraphNode | undefined) => [
    node?.inkBounds.xPt,
    node?.inkBounds.widthPt,
  ];
  expect(next?.continuation.continuesFromPrevious).toBe(true);
  expect(sidesOf(next)).toEqual(sidesOf(first));
});

test("a line between two boxed paragraphs parts them", () => {
  const parted = edges("top", "left", "bottom", "right", "between");
  const [upper, lower] = paragraphsOf(boxed(parted) + boxed(parted));
  const between = lower?.borders.find(({ edge }) => edge === "between");
  // The line between them belongs to the lower paragraph and lies where the upper one ends.
  expect(between?.from.yPt).toBeCloseTo(isAt(upper).endPt);
});

/*
 * Lays out small documents written as WordprocessingML and checks where frames, drop caps and the
 * text around them stand. Each test builds its paragraphs as strings, joins them to one shared
 * section and reads the roots of the pages that come back, so it relies on the order of those
 * roots. The markup counts in twentieths of a point, the expectations in points: the page is 200
 * points square, and its text runs from 20 to 180 across and from 20 to 170 down. Tests without a
 * footer cut its reference out of the section, as they hand over no file for it.
 */
import { part } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";

/** A letter is 5 points wide and a line 10 high; the margins are 20 points. */
const page = `<w:sectPr><w:footerReference w:type="default" r:id="f"/><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="600" w:left="400" w:footer="200"/></w:sectPr>`;

// The two pairs are x and y of the number on the first and on the second page. At the right margin
// x is 200 - 20 - 5 = 175. The outside is right on the first page and left on the second, hence
// 175 and then 20.
test.each<[string, string, readonly [number, number], readonly [number, number]]>([
  [
    "the right margin",
    'w:vAnchor="text" w:hAnchor="margin" w:xAlign="right" w:y="1"',
    [175, 180],
    [175, 180],
  ],
  [
    "the outside of the page",
    'w:vAnchor="text" w:hAnchor="margin" w:xAlign="outside"',
    [175, 180],
    [20, 180],
  ],
  [
    "its place on the page",
    'w:vAnchor="page" w:hAnchor="page" w:x="200" w:y="3600"',
    [10, 180],
    [10, 180],
  ],
])("a framed page number of a footer stands at %s", (_name, frame, first, second) => {
  const framed = `<w:p><w:pPr><w:framePr w:wrap="around" ${frame}/></w:pPr><w:r><w:t>7</w:t></w:r></w:p>`;
  const footer = `${framed}<w:p><w:r><w:t>text</w:t></w:r></w:p>`;
  // The page break makes a second page, so that the same footer is laid out on an odd and on an
  // even one.
  const body = `<w:p><w:r><w:br w:type="page"/></w:r></w:p><w:p/>${page}`;
  const pages = pagesOf(body, {
    links: ["f footer footer.xml"],
    files: { "word/footer.xml": part("w:ftr", footer) },
  });
  // The bounds of a node become places on the page only with the offset of its root added.
  // Rounding drops the 0.05 points that an offset of 1 in the markup amounts to.
  const places = pages.map(({ roots }) => {
    const [number, text] = roots.filter(({ layer }) => layer === "footer");
    const heightPt = text?.node.flowBounds.heightPt;
    expect(heightPt).toBe(10);
    const { e = 0, f = 0 } = number?.pointToPage ?? {};
    const { xPt = 0, yPt = 0 } = number?.node.flowBounds ?? {};
    return [xPt + e, Math.round(yPt + f)];
  });
  expect(places).toEqual([first, second]);
});

// The frame lies at 3600 / 20 = 180, the very height of the footer's line: 200 - 10 below the
// footer - 10 for the line. Unwrapped and anchored to the page, it must not push that line away.
test("text of a footer keeps its place where a frame of the page asks for no room", () => {
  const place = 'w:wrap="none" w:vAnchor="page" w:hAnchor="page" w:x="200" w:y="3600"';
  const footer = `<w:p><w:pPr><w:framePr ${place}/></w:pPr><w:r><w:t>7</w:t></w:r></w:p><w:p><w:r><w:t>text</w:t></w:r></w:p>`;
  const [first] = pagesOf(`<w:p/>${page}`, {
    links: ["f footer footer.xml"],
    files: { "word/footer.xml": part("w:ftr", footer) },
  });
  const { node, pointToPage } = first!.roots.at(-1)!;
  const [line] = node.kind === "paragraph" ? node.lines : [];
  expect(line!.bounds.yPt + pointToPage.f).toBe(180);
});

// Six letters need 30 points, and indents of 10 and 5 make that 45. The width must come from the
// letters alone: a line aligned to the right of the column would otherwise count the empty space
// before it.
test.each([
  ["that are aligned to its other side", '<w:jc w:val="right"/>', 30],
  ["that run from right to left", "<w:bidi/>", 30],
  ["between indents", '<w:ind w:left="200" w:right="100"/><w:jc w:val="center"/>', 45],
])("a frame is as wide as its lines, also those %s", (_name, look, widthPt) => {
  const framed = `<w:p><w:pPr><w:framePr w:wrap="around" w:vAnchor="text" w:hAnchor="margin" w:y="1"/>${look}</w:pPr><w:r><w:t>framed</w:t></w:r></w:p>`;
  const section = page.replace(/<w:footerReference.*?>/, "");
  const [frame, text] = pagesOf(`${framed}<w:p><w:r><w:t>text</w:t></w:r></w:p>${section}`)[0]!
    .roots;
  // The text that follows starts on the same line, right where the frame ends, so a frame that is
  // too wide shows here as well.
  expect(frame?.node.flowBounds).toMatchObject({ xPt: 20, widthPt });
  const [line] = text?.node.kind === "paragraph" ? text.node.lines : [];
  expect(line?.placements[0]?.bounds).toMatchObject({ xPt: 20 + widthPt, yPt: 20 });
});

// The place also closes the quotes of the dropCap attribute, so that one string can carry several.
// In the margin the letter hangs by its own width: 20 - 5 = 15 on the left, or from 180 onwards on
// the right. With an x of its own it does not hang and stands at 200 / 20 = 10.
test.each([
  ["in the text", 'drop" w:hAnchor="text', "", 20],
  ["in the text that runs from right to left", 'drop" w:hAnchor="text', "<w:bidi/>", 175],
  ["in the margin", 'margin" w:hAnchor="page', "", 15],
  ["in the other margin", 'margin" w:hAnchor="page', "<w:bidi/>", 180],
  ["at its own place on the page", 'margin" w:hAnchor="page" w:x="200', "", 10],
])("a drop cap stands %s", (_name, place, look, xPt) => {
  const letter = `<w:p><w:pPr><w:framePr w:dropCap="${place}" w:lines="2" w:wrap="around" w:vAnchor="text"/>${look}</w:pPr><w:r><w:t>O</w:t></w:r></w:p>`;
  const text = `<w:p><w:pPr>${look}</w:pPr><w:r><w:t>nce</w:t></w:r></w:p>`;
  const section = page.replace(/<w:footerReference.*?>/, "");
  const [frame] = pagesOf(letter + text + section)[0]!.roots;
  expect(frame?.node.flowBounds).toMatchObject({ xPt, widthPt: 5 });
});

// The frame begins at 50 and is at least 40 high, so its box ends at 90. With auto the given
// height is ignored: a border of 1, a line of 10 and the middle of the lower border lead to 61.5.
test.each([
  ["exact", 90],
  ["atLeast", 90],
  // The height of the text counts alone.
  ["auto", 61.5],
])("the borders of its text surround a frame whose height is %s", (rule, endPt) => {
  const sides = ["top", "left", "bottom", "right"].map(
    (side) => `<w:${side} w:val="single" w:sz="8"/>`,
  );
  const framed = `<w:p><w:pPr><w:framePr w:w="1000" w:h="800" w:hRule="${rule}" w:wrap="around" w:vAnchor="page" w:hAnchor="page" w:x="400" w:y="1000"/><w:pBdr>${sides.join("")}</w:pBdr></w:pPr><w:r><w:t>a</w:t></w:r></w:p>`;
  const section = page.replace(/<w:footerReference.*?>/, "");
  const node = pagesOf(`${framed}<w:p/>${section}`)[0]!.roots[0]?.node;
  const borders = node?.kind === "paragraph" ? node.borders : [];
  const ends = borders.map(({ edge, from, to }) => [edge, from.yPt, to.yPt]);
  expect(ends).toEqual([
    ["top", 50.5, 50.5],
    ["bottom", endPt, endPt],
    ["left", 50.5, endPt],
    ["right", 50.5, endPt],
  ]);
});

// The letter is 22 points high and two lines beside it only 20, so the third would still touch it.
// The float gives up half a line's share, 22 / 2 / 2 = 5.5, and ends at 16.5: the second line
// still meets it, the third begins clear of it at 20.
test("as many lines stand beside a drop cap as it says, though they are lower than it", () => {
  const frame = `<w:framePr w:dropCap="drop" w:lines="2" w:wrap="around" w:vAnchor="text" w:hAnchor="text"/><w:spacing w:line="440" w:lineRule="exact"/>`;
  const letter = `<w:p><w:pPr>${frame}</w:pPr><w:r><w:t>O</w:t></w:r></w:p>`;
  const text = `<w:p><w:r><w:t>${"word ".repeat(24)}</w:t></w:r></w:p>`;
  const section = page.replace(/<w:footerReference.*?>/, "");
  const node = pagesOf(letter + text + section)[0]!.roots[1]?.node;
  const lines = node?.kind === "paragraph" ? node.lines : [];
  expect(lines.map(({ placements }) => placements[0]?.bounds.xPt)).toEqual([25, 25, 20, 20]);
});

// The first frame is 20 high with its space below, from 50 to 70, and would reach into the second
// at 62. Only its text, down to 60, counts as covered, so the second need not move.
test("frames below each other stay there, though the space below the text of one is longer", () => {
  const framed = (y: number) =>
    `<w:p><w:pPr><w:framePr w:w="1000" w:wrap="around" w:vAnchor="page" w:hAnchor="page" w:x="400" w:y="${y}"/><w:spacing w:after="200"/></w:pPr><w:r><w:t>a</w:t></w:r></w:p>`;
  const section = page.replace(/<w:footerReference.*?>/, "");
  const [pageOfFrames] = pagesOf(`${framed(1000)}${framed(1240)}<w:p/>${section}`);
  const places = pageOfFrames!.roots.map(({ node: { flowBounds } }) => flowBounds);
  expect(places.slice(0, 2)).toMatchObject([
    { xPt: 20, yPt: 50 },
    { xPt: 20, yPt: 62 },
  ]);
});

// A place down the page counts from the margins: 170 - 10 = 160 at the bottom, 20 + 50 = 70 for
// the offset. With neither, the frame stands in the text below the first line, at 20 + 10 = 30.
test.each([
  ['w:yAlign="bottom"', 160],
  ['w:y="1000"', 70],
  ['w:w="1000"', 30],
])("a frame without an anchor stands at %s", (place, yPt) => {
  const line = "<w:p><w:r><w:t>a</w:t></w:r></w:p>";
  const framed = line.replace("<w:p>", `<w:p><w:pPr><w:framePr w:wrap="around" ${place}/></w:pPr>`);
  const section = page.replace(/<w:footerReference.*?>/, "");
  const [first] = pagesOf(line + framed + line + section);
  expect(first!.roots[1]!.node.flowBounds.yPt).toBe(yPt);
});

// An offset of 9000 is 450 points, far below the page. A space of 140 with a line of 10 just fills
// the 150 points between the margins, so that frame fits only where it starts at the top of a
// page.
test.each([
  ["an offset from the text", 'w:vAnchor="text" w:y="9000"', 0],
  ["an offset on the page", 'w:vAnchor="page" w:y="9000"', 0],
  ["its own space above", 'w:vAnchor="text" w:y="1"', 2800],
])("%s leads no frame off the page", (_name, frame, before) => {
  const line = "<w:p><w:r><w:t>a</w:t></w:r></w:p>";
  const framed = `<w:p><w:pPr><w:framePr w:wrap="around" w:hAnchor="text" ${frame}/><w:spacing w:before="${before}"/></w:pPr><w:r><w:t>framed</w:t></w:r></w:p>`;
  const section = page.replace(/<w:footerReference.*?>/, "");
  const pages = pagesOf(line.repeat(5) + framed + line + section);
  const ends = pages.flatMap(({ roots }) =>
    roots.flatMap(({ node }) => node.flowBounds.yPt + node.flowBounds.heightPt),
  );
  // Five lines, the frame and the last line: none is lost, repeated or split, whichever page they
  // land on.
  expect(ends).toHaveLength(7);
  expect(Math.max(...ends)).toBeLessThanOrEqual(200);
});

test("a frame has no room for its hidden paragraphs", () => {
  const frame = '<w:framePr w:wrap="around" w:vAnchor="text" w:hAnchor="margin" w:y="20"/>';
  const framed = (content: string, look = "") =>
    `<w:p><w:pPr>${frame}${look}</w:pPr>${content}</w:p>`;
  const hidden = framed("", "<w:rPr><w:vanish/></w:rPr>");
  const word = "<w:r><w:t>a</w:t></w:r>";
  const section = page.replace(/<w:footerReference.*?>/, "");
  const [first] = pagesOf(`${framed(word)}${hidden}${framed(word)}<w:p/>${section}`);
  // The hidden paragraph has no root at all. The second word follows the first at once, at 31 and
  // not 41, and the last root is the empty paragraph of the text at 20.
  expect(first!.roots.map(({ node }) => node.flowBounds.yPt)).toEqual([21, 31, 20]);
});

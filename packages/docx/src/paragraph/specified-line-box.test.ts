/*
 * Lays out single paragraphs on a grid and compares the heights of their first lines, then the
 * room below the baseline. The grid's pitch of 360 twentieths makes rows of 18 points, so the
 * expected heights are 18, 36, or whatever the text or its author asks for instead.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";

/**
 * Sizes are written in half points, hence the doubling.
 */
const arial = (size: number) =>
  `<w:rFonts w:ascii="Arial" w:hAnsi="Arial" w:cs="Arial"/><w:sz w:val="${2 * size}"/>`;

function linesOf(size: number, spacing: string, text: string) {
  const grid = '<w:sectPr><w:docGrid w:type="lines" w:linePitch="360"/></w:sectPr>';
  const [page] = pagesOf(paragraph(text, spacing && `<w:spacing ${spacing}/>`) + grid, {
    styles: `<w:docDefaults><w:rPrDefault><w:rPr>${arial(size)}</w:rPr></w:rPrDefault></w:docDefaults>`,
    settings: inMode(15),
  });
  const node = page?.roots[0]?.node;
  return node?.kind === "paragraph" ? node.lines : [];
}

const single = 'w:line="240" w:lineRule="auto"';
/**
 * Here the unit is a twentieth of a point: 12 points become 240.
 */
const atLeast = (points: number) => `w:line="${20 * points}" w:lineRule="atLeast"`;

// Arial of 20 points needs about 23, more than one row, so it takes two. The bold word makes the
// runs unequal, and the rows no longer apply.
test.each([
  ["one row of the grid", 12, single, run("text"), 18],
  ["two rows where one is too low", 20, single, run("text"), 36],
  ["whole rows, or more where the author asks for it", 20, atLeast(12), run("text"), 36],
  ["what the author asks for above whole rows", 20, atLeast(40), run("text"), 40],
  ["their own height where the author set none", 20, "", run("text"), 20],
  ["their own height with a bold word", 20, single, run("text") + run("bold", "<w:b/>"), 20],
])("plain Latin lines take %s", (_name, size, spacing, text, advancePt) => {
  const [line] = linesOf(size, spacing, text);
  expect(line?.advancePt).toBeCloseTo(advancePt, 1);
});

test("what rows are higher than their text lies above and below it, and the author's part above", () => {
  const [onRows] = linesOf(20, single, run("text"));
  const [higher] = linesOf(20, atLeast(40), run("text"));
  const belowPt = (line = onRows) =>
    line ? line.bounds.yPt + line.advancePt - line.baselinePt : 0;
  // Half of the 13 spare points plus the descent: 6.5 + 4.9 = 11.4.
  expect(belowPt()).toBeCloseTo((36 - 23) / 2 + 0.2446 * 20, 1);
  expect(belowPt(higher)).toBeCloseTo(belowPt());
});

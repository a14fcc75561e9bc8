/*
 * Runs small table markup through parsing and page layout, then reads the laid-out nodes to check
 * how turned cells come out: which level of nested tables is turned, where the text stands when a
 * row is cut, and how high a row gets. A cell counts as turned when its laid-out form has
 * `verticalText`, whatever direction its markup asks for.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { blockText, pagesOf } from "../document/laid-out-pages.fixture.ts";

const turned = '<w:textDirection w:val="btLr"/>';
/**
 * `width` is in points and the markup wants twentieths, so 200 becomes 4000. The empty paragraph
 * closes the cell, which may not end with a table.
 */
const table = (width: number, content: string, properties = "") =>
  `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="${20 * width}"/></w:tblGrid><w:tr><w:tc><w:tcPr>
    <w:tcW w:w="${20 * width}" w:type="dxa"/>${properties}</w:tcPr>${content}${paragraph("")}</w:tc></w:tr></w:tbl>`;

/** Whether the cell of each table is turned, from the outside in. */
function turnsOf(markup: string): boolean[] {
  const [root] = pagesOf(markup + paragraph(run("end")))[0]!.roots;
  const turns: boolean[] = [];
  let node = root?.node;
  while (node?.kind === "table") {
    const cell = node.rows[0]?.cells[0];
    turns.push(cell?.verticalText !== undefined);
    // Only the first block is followed, so the walk ends at the first paragraph.
    node = cell?.blocks[0]?.layout;
  }
  return turns;
}

test("a turned cell turns the table that it holds", () => {
  expect(turnsOf(table(200, table(60, paragraph(run("inside"))), turned))).toEqual([true, false]);
});

test("turned text stands once in a row that goes on over pages, which is no higher for it", () => {
  const cell = (content: string, properties = "") =>
    `<w:tc><w:tcPr><w:tcW w:w="900" w:type="dxa"/>${properties}</w:tcPr>${content}</w:tc>`;
  const lines = paragraph(run("line")).repeat(100);
  const row = `<w:tr>${cell(paragraph(run("turned")), turned)}${cell(lines)}</w:tr>`;
  const pages = pagesOf(`<w:tbl><w:tblPr/>${row}</w:tbl>${paragraph(run("end"))}`);
  const parts = pages.map(({ roots }) => roots[0]!.node);
  // The second part keeps the turned cell, but with nothing in it.
  expect(parts.map((part) => blockText(part).split("|")[0])).toEqual(["[turned", "["]);
  const linePt = parts[0]!.advancePt / blockText(parts[0]!).split("/").length;
  const rest = blockText(parts[1]!).split("/").length;
  expect(parts[1]!.advancePt).toBeCloseTo(rest * linePt, 0);
});

test("a row is as high as its turned text is long, where that is centred and has too little width", () => {
  const centred = (content: string) => paragraph(run(content), '<w:jc w:val="center"/>');
  const [root] = pagesOf(table(20, centred("first line") + centred("second"), turned))[0]!.roots;
  // On an endless line centred text stands near the middle, hundreds of points in; the row must
  // get only the length from first letter to last.
  expect(root!.node.advancePt).toBeLessThan(80);
});

// Each level is laid out several times, and would multiply those of the next.
test("of turned cells inside each other only the innermost is turned", () => {
  const depth = 12;
  let markup = paragraph(run("deep"));
  for (let level = 0; level < depth; level++) markup = table(100 + 20 * level, markup, turned);
  expect(turnsOf(markup)).toEqual([...Array(depth - 1).fill(false), true]);
});

/*
 * Checks how the XML of a table becomes rows of cells, with their fills, borders, spans and text
 * settings. The helpers write a table of three columns into a deck of one slide, read that deck
 * and hand back its only drawing. The tests then look at what a cell gets from a style, how merged
 * cells fill the grid, and which line wins where two cells meet.
 */
import type { TableElement } from "@orvane/core/models/slide";
import { expect, test } from "vitest";
import { deck, element, ownElements, readOnly, sheet } from "./deck.fixture.ts";

const cell = (text: string, attributes = "", properties = "") =>
  `<a:tc ${attributes}><a:txBody><a:bodyPr/><a:p><a:r><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr>${properties}</a:tcPr></a:tc>`;

/**
 * The text for `properties` starts inside the open `a:tblPr` tag and has to close it, so a table
 * without settings passes just ">".
 */
function readTable(properties: string, rows: readonly string[], styles = ""): TableElement {
  const table = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name=""/></p:nvGraphicFramePr>
    <p:xfrm><a:off x="0" y="0"/><a:ext cx="60" cy="50"/></p:xfrm><a:graphic><a:graphicData><a:tbl>
    <a:tblPr ${properties}</a:tblPr><a:tblGrid>${'<a:gridCol w="20"/>'.repeat(3)}</a:tblGrid>
    ${rows.map((row) => `<a:tr h="10">${row}</a:tr>`).join("")}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`;
  const parts = { "ppt/tableStyles.xml": element("a:tblStyleLst", styles) };
  const [drawing] = ownElements(readOnly(deck([sheet("p:sld", table)], {}, parts)));
  if (drawing?.type !== "table") throw new Error("no table");
  return drawing;
}

const accent = (tint: string) => ({ fillType: "solid", color: tint });

test("looks like the built-in style that the file only names", () => {
  const { rows } = readTable(
    'firstRow="1" bandRow="1"><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId>',
    ["a", "b", "c"].map((text) => cell(text).repeat(3)),
  );
  // Row 1 comes right after the header and counts as the first band, (1 + 1) % 2 + 1 = 1; row 2
  // gives 3 % 2 + 1 = 2, the second.
  expect(rows.map(({ cells }) => cells[0]?.fill)).toEqual([
    accent("4F81BD"),
    accent("D0D8E8"),
    accent("E9EDF4"),
  ]);
  const [head, first] = rows.map(({ cells }) => cells[0]);
  expect(head).toMatchObject({ textColor: "FFFFFF", borderB: { width: 38100, color: "FFFFFF" } });
  expect(head?.textBody?.paragraphs[0]).toMatchObject({ defBold: true, defFontSize: 18 });
  // The style's text colour is given as `textColor` of the cell and is kept out of the paragraphs.
  expect(first?.textBody?.paragraphs[0]).not.toHaveProperty("defColor");
  // The header's heavier line also counts for the row below it.
  expect(first?.borderT).toEqual(head?.borderB);
});

test("gives each grid column a cell, and spans no further than the table", () => {
  const { rows } = readTable(">", [
    cell("a", 'gridSpan="2" rowSpan="9"') + cell("", 'hMerge="1"') + cell("b"),
    cell("", 'vMerge="1"'),
  ]);
  // The cell asks for nine rows, but only one row below says that it is covered, so the span ends
  // at 2.
  expect(rows[0]?.cells).toMatchObject([{ gridSpan: 2, rowSpan: 2 }, { hMerge: true }, {}]);
  // The second row holds a single written cell; the other two columns are filled with empty
  // records.
  expect(rows[1]?.cells).toEqual([{ vMerge: true }, {}, {}]);
});

test("finds the columns of cells behind a wide one whose covered cells were left out", () => {
  const { rows } = readTable(">", [cell("a", 'gridSpan="2"') + cell("b")]);
  expect(rows[0]?.cells).toMatchObject([
    { gridSpan: 2 },
    { hMerge: true },
    { textBody: { paragraphs: [{ runs: [{ text: "b" }] }] } },
  ]);
});

test("lets a line that was set directly win over the neighbour's style", () => {
  const line = '<a:lnR w="12700"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:lnR>';
  // The style draws lines between cells, so the two null borders below show that a direct
  // `a:noFill` beats a style's line as well.
  const { rows } = readTable(
    "><a:tableStyleId>{5940675A-B579-460E-94D1-54222C63F5DA}</a:tableStyleId>",
    [cell("a", "", line) + cell("b") + cell("c", "", "<a:lnL><a:noFill/></a:lnL>")],
  );
  const [first, second, third] = rows[0]?.cells ?? [];
  expect(first?.borderR).toMatchObject({ color: "FF0000" });
  expect(second?.borderL).toEqual(first?.borderR);
  expect([second?.borderR, third?.borderL]).toEqual([null, null]);
  expect(third?.borderR).toMatchObject({ color: "000000" });
});

test("keeps the wider of two lines that were both set directly", () => {
  const line = (side: string, width: number) =>
    `<a:ln${side} w="${width}"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:ln${side}>`;
  // The middle cell has the wider line on both sides, once as the right neighbour and once as the
  // left one, so both directions of the comparison are covered.
  const { rows } = readTable(">", [
    cell("a", "", line("R", 12700)) +
      cell("b", "", line("L", 38100) + line("R", 38100)) +
      cell("c", "", line("L", 12700)),
  ]);
  const [first, , third] = rows[0]?.cells ?? [];
  expect([first?.borderR?.width, third?.borderL?.width]).toEqual([38100, 38100]);
});

test("shows the lines of single cells along a merged one", () => {
  const line = (side: string, color: string, width: number) =>
    `<a:ln${side} w="${width}"><a:solidFill><a:srgbClr val="${color}"/></a:solidFill></a:ln${side}>`;
  const { rows } = readTable(">", [
    cell("a", 'gridSpan="3"', line("B", "0000FF", 12700)) + cell("", 'hMerge="1"').repeat(2),
    cell("b") + cell("c", "", line("T", "FF0000", 38100)) + cell("d"),
  ]);
  // The red line is stronger than the blue one but covers just one of three columns. The merged
  // cell therefore gives up its own line, and the cells below tell theirs piece by piece.
  expect(rows[0]?.cells[0]?.borderB).toBeNull();
  expect(rows[1]?.cells.map(({ borderT }) => borderT?.color)).toEqual([
    "0000FF",
    "FF0000",
    "0000FF",
  ]);
});

test("moves the margins and anchor of a cell into its text", () => {
  // An empty `properties` leaves a bare `<a:tcPr>` tag in the text, which is what makes this
  // replacement find its place.
  const { rows } = readTable(">", [
    cell("a").replace("<a:tcPr>", '<a:tcPr marL="0" anchor="b" vert="vert270">'),
  ]);
  expect(rows[0]?.cells[0]?.textBody).toMatchObject({
    lIns: 0,
    rIns: 91440,
    tIns: 45720,
    bIns: 45720,
    verticalAnchor: "b",
    vert: "vert270",
  });
});

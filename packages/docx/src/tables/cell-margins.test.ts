/*
 * Lays out small documents and compares positions in points, to pin how borders, cell spacing and
 * neighbouring tables move text and lines. The helpers build the markup of a table of two rows and
 * two columns, and layoutOf returns the first node of the first page. Side margins are 0, so any
 * distance from the grid comes from lines and gaps alone.
 */
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";

/** The text begins at 20 points on both axes; a line of it is 10 points high. */
const page = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const bare = '<w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar>';
/**
 * Border sizes are written in eighths of a point, hence the factor of 8.
 */
const box = (points: number, sides = ["top", "left", "bottom", "right", "insideH", "insideV"]) =>
  `<w:tblBorders>${sides.map((side) => `<w:${side} w:val="single" w:sz="${8 * points}"/>`).join("")}</w:tblBorders>`;
const cell =
  '<w:tc><w:tcPr><w:tcW w:w="1000" w:type="dxa"/></w:tcPr><w:p><w:r><w:t>a</w:t></w:r></w:p></w:tc>';
const table = (properties: string) =>
  `<w:tbl><w:tblPr>${properties}${bare}</w:tblPr><w:tblGrid><w:gridCol w:w="1000"/><w:gridCol w:w="1000"/></w:tblGrid>${`<w:tr>${cell}${cell}</w:tr>`.repeat(2)}</w:tbl>`;

/**
 * The throw also narrows the type, so that tests can read rows and borders directly.
 */
function layoutOf(tables: string) {
  const node = pagesOf(`${tables}<w:p/>${page}`)[0]?.roots[0]?.node;
  if (node?.kind !== "table") throw new Error("The page begins with a table");
  return node;
}

// With shared lines of 4, text starts at 20 + 2 across and 20 + 4 down; the next row follows at 24
// + 10 + 4 = 38. With a spacing of 1, the left edge takes a gap of 2 and a border of 4, which
// gives 26. The top adds the table's own line: 20 + 2 + 4 + 4 = 30.
test.each<[string, string, readonly (readonly number[])[]]>([
  [
    "half of a line that cells share, and all of the one above them",
    box(4),
    [
      [22, 24],
      [72, 24],
      [22, 38],
      [72, 38],
    ],
  ],
  [
    "the gap and the borders of cells that stand apart",
    `${box(4)}<w:tblCellSpacing w:w="20" w:type="dxa"/>`,
    [
      [26, 30],
      [78, 30],
      [26, 50],
      [78, 50],
    ],
  ],
])("text keeps clear of %s", (_name, properties, expected) => {
  const places = layoutOf(table(properties)).rows.flatMap(({ cells }) =>
    cells.map(({ blocks }) => {
      const { xPt = 0, yPt = 0 } = blocks[0]?.layout.flowBounds ?? {};
      return [xPt, yPt];
    }),
  );
  expect(places).toEqual(expected);
});

// Where both have lines, the one at 42 appears once: the tables share it.
test.each<[string, string, string, readonly number[]]>([
  ["only the second has lines", "", box(1), [40, 51, 62]],
  ["only the first has lines", box(1), "", [20, 31, 42]],
  ["the second has a frame", box(1), box(1, ["top", "bottom"]), [20, 31, 42, 63]],
  ["both have the same lines", box(1), box(1), [20, 31, 42, 53, 64]],
])("neighbouring tables keep their lines when %s", (_name, first, second, expected) => {
  const { rows, borders } = layoutOf(table(first) + table(second));
  // Both tables have become one node with the rows of both.
  expect(rows).toHaveLength(4);
  const across = borders.filter(({ from, to }) => from.yPt === to.yPt);
  expect(across.map(({ from }) => Math.floor(from.yPt))).toEqual(expected);
});

test("tables of another grid share the line between them", () => {
  const wide = table(box(1)).replaceAll('w:w="1000"', 'w:w="1200"');
  const roots = pagesOf(`${table(box(2))}${wide}<w:p/>${page}`)[0]?.roots ?? [];
  const places = roots.map(({ node }) => [node.flowBounds.yPt, node.flowBounds.heightPt]);
  // The first has lines of 2 points, of which the second takes one.
  expect(places.slice(0, 2)).toEqual([
    [20, 26],
    [45, 23],
  ]);
});

test.each(["", '<w:tblCellSpacing w:w="20" w:type="dxa"/>'])(
  "the line through a cell runs from corner to corner: %s",
  (spacing) => {
    // A string pattern replaces its first match only, so just the first cell is crossed.
    const crossed = '<w:tcPr><w:tcBorders><w:tl2br w:val="single" w:sz="8"/></w:tcBorders>';
    const { rows, borders } = layoutOf(table(box(1) + spacing).replace("<w:tcPr>", () => crossed));
    const { xPt = 0, yPt = 0, widthPt = 0, heightPt = 0 } = rows[0]?.cells[0]?.flowBounds ?? {};
    // Borders of the grid keep one coordinate; the diagonal alone changes both.
    const [line] = borders.filter(({ from, to }) => from.xPt !== to.xPt && from.yPt !== to.yPt);
    expect(line).toMatchObject({
      from: { xPt, yPt },
      to: { xPt: xPt + widthPt, yPt: yPt + heightPt },
    });
  },
);

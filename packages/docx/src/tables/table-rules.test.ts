/*
 * Two stages are checked here: tableRules settles which border wins on each edge of the grid, and
 * ruleLines turns the winners into lines with coordinates. The first table of cases reads a single
 * edge out of the rules. The second runs both stages on a small grid and compares end points.
 */
import type { TableBorders } from "@orvane/core/models/word-tables";
import { expect, test } from "vitest";
import { ruleLines, tableRules } from "./table-rules.ts";

const border = (width: number, style = "single", color = "000000") => ({ style, width, color });
const grid = { borders: { insideH: border(1), insideV: border(1) } };

/** The line between two cells, one above the other. */
function lineBetween(above: TableBorders, below: TableBorders) {
  const cell = (borders: TableBorders, rowStart: number) => ({
    borders,
    rowStart,
    rowEnd: rowStart + 1,
    columnStart: 0,
    columnEnd: 1,
    startsRow: true,
    endsRow: true,
    opensTable: false,
    closesTable: false,
    around: grid,
  });
  const rules = tableRules([cell(above, 0), cell(below, 1)], 2, 1);
  // Edge 0 is the top of the upper row, so 1 is the edge that both cells share; the second index
  // is the column.
  return rules.horizontal[1]?.[0];
}

// An empty object leaves the edge to the table's insideH, while null and the style "nil" both
// refuse a line. In the last case the table's own black is darker than either grey, yet 333333
// wins: a cell's border displaces the table's before the two cells are compared.
test.each<[string, TableBorders, TableBorders, ReturnType<typeof border> | undefined]>([
  ["is the table's own when the cells say nothing", {}, {}, border(1)],
  ["is the wider one", { bottom: border(2) }, { top: border(3) }, border(3)],
  ["is drawn when only one cell says no", { bottom: null }, { top: border(1) }, border(1)],
  ["is left out when both say no", { bottom: null }, { top: border(1, "nil") }, undefined],
  [
    "is the darker of two equals",
    { bottom: border(1, "single", "CCCCCC") },
    { top: border(1, "single", "333333") },
    border(1, "single", "333333"),
  ],
])("the line between two cells %s", (_name, above, below, expected) => {
  expect(lineBetween(above, below)).toEqual(expected);
});

// Row edges lie at 10 and 20. A single line of width 1 runs half its width below, at 10.5; a
// double one takes three widths, hence 11.5.
test.each([
  [
    "a line that runs on is one line, and stops where a wide cell covers the grid",
    "single",
    [
      [0, 10.5, 100, 10.5],
      [0, 20.5, 100, 20.5],
      [50, 0, 50, 20.5],
    ],
  ],
  [
    "double lines end where they meet, to open into each other",
    "double",
    [
      [0, 11.5, 50, 11.5],
      [50, 11.5, 100, 11.5],
      [0, 21.5, 50, 21.5],
      [50, 21.5, 100, 21.5],
      [50, 0, 50, 11.5],
      [50, 11.5, 50, 21.5],
    ],
  ],
])("%s", (_name, style, expected) => {
  // With inside borders alone, nothing is expected along the outer edges.
  const around = { borders: { insideH: border(1, style), insideV: border(1, style) } };
  const cell = (rowStart: number, columnStart: number, columnEnd: number) => ({
    rowStart,
    rowEnd: rowStart + 1,
    columnStart,
    columnEnd,
    startsRow: columnStart === 0,
    endsRow: columnEnd === 2,
    opensTable: false,
    closesTable: false,
    around,
  });
  // The last cell spans both columns, so the vertical line at 50 must end at the second row edge.
  const cells = [cell(0, 0, 1), cell(0, 1, 2), cell(1, 0, 1), cell(1, 1, 2), cell(2, 0, 2)];
  const columns = [0, 50, 100];
  const lines = ruleLines(tableRules(cells, 3, 2), () => columns, [0, 10, 20, 30]);
  // The order counts too: horizontal lines come before vertical ones.
  expect(lines.map(({ from, to }) => [from.xPt, from.yPt, to.xPt, to.yPt])).toEqual(expected);
});

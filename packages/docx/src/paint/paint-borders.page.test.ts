/*
 * Paints borders onto a canvas of 17 by 11 pixels and compares the result with rows of text, one
 * character for each pixel. The context is not scaled, so one point is one pixel and the expected
 * rows can be counted against the coordinates.
 */
import { expect, test } from "vitest";
import type { BorderLine } from "../text/placement/border-lines.ts";
import { paintBorders } from "./paint-borders.ts";

type Corners = readonly [fromX: number, fromY: number, toX: number, toY: number];

function drawn(authoredStyle: string, widthPt: number, lines: readonly Corners[]): string[] {
  const context = new OffscreenCanvas(17, 11).getContext("2d")!;
  const borders = lines.map(
    ([fromX, fromY, toX, toY]): BorderLine => ({
      from: { xPt: fromX, yPt: fromY },
      to: { xPt: toX, yPt: toY },
      color: "000000",
      widthPt,
      authoredStyle,
      style: "solid",
    }),
  );
  paintBorders(context, borders);
  const { data } = context.getImageData(0, 0, 17, 11);
  // The fourth byte of a pixel is its opacity. Anything above 0 counts as painted, so colours and
  // faint edges are not told apart.
  return Array.from({ length: 11 }, (_, y) =>
    Array.from({ length: 17 }, (_, x) => (data[(y * 17 + x) * 4 + 3] ? "#" : ".")).join(""),
  );
}

const box: readonly Corners[] = [
  [2, 2, 14, 2],
  [2, 8, 14, 8],
  [2, 2, 2, 8],
  [14, 2, 14, 8],
];

test("the lines of a double box turn at its corners", () => {
  // The top line at 2 has two rails and a gap of one pixel each: 2 - 1.5 rounds to 1, which gives
  // rows 1 and 3.
  expect(drawn("double", 1, box)).toEqual([
    ".................",
    ".###############.",
    ".#.............#.",
    ".#.###########.#.",
    ".#.#.........#.#.",
    ".#.#.........#.#.",
    ".#.#.........#.#.",
    ".#.###########.#.",
    ".#.............#.",
    ".###############.",
    ".................",
  ]);
});

test("between two cells, double lines leave each cell a box of its own", () => {
  // The horizontal lines are split at 8, so that their ends meet the middle line there.
  const cells: readonly Corners[] = [
    [2, 2, 8, 2],
    [8, 2, 14, 2],
    [2, 8, 8, 8],
    [8, 8, 14, 8],
    [2, 2, 2, 8],
    [8, 2, 8, 8],
    [14, 2, 14, 8],
  ];
  expect(drawn("double", 1, cells)).toEqual([
    ".................",
    ".###############.",
    ".#.............#.",
    ".#.#####.#####.#.",
    ".#.#...#.#...#.#.",
    ".#.#...#.#...#.#.",
    ".#.#...#.#...#.#.",
    ".#.#####.#####.#.",
    ".#.............#.",
    ".###############.",
    ".................",
  ]);
});

test("a hairline is a whole pixel wide, and its corners are closed", () => {
  const [, , , right] = box;
  // The rail is raised to one pixel. The top line reaches through column 14, where the right one
  // stands, and so fills 13 pixels, not 12.
  expect(drawn("single", 0.25, [[2, 2, 14, 2], right!])).toEqual([
    ...Array.from({ length: 2 }, () => "................."),
    "..#############..",
    ...Array.from({ length: 5 }, () => "..............#.."),
    ...Array.from({ length: 3 }, () => "................."),
  ]);
});

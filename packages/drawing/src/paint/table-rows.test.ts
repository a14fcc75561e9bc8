/*
 * Checks how high table rows become when `layOutRows` measures real paragraphs on a test canvas.
 * Each case builds a table of one column, runs it through `heightsOf` and compares the rounded
 * heights. The cases differ in the height rule, in the direction of the text, in merged cells, and
 * in whether the frame is higher than its rows together.
 */
import type { SlideCell, TableElement } from "@orvane/core/models/slide";
import { expect, test } from "vitest";
import { SharedParagraphLayouts } from "../text/paragraph-layouts.ts";
import { paragraph, pointScale, textBody, textCanvas } from "../text/text-canvas.fixture.ts";
import { PixelAllowance } from "./depth/pixel-allowance.ts";
import { tableOf } from "./slide.fixture.ts";
import type { SlidePainting } from "./slide-painting.ts";
import { layOutRows } from "./table-rows.ts";

/** Text of 10 points takes 12 for each of its lines. */
const lines = (count: number, look: Partial<SlideCell["textBody"]> = {}): SlideCell => ({
  textBody: textBody(
    Array.from({ length: count }, () => paragraph("x")),
    look,
  ),
});
const covered: SlideCell = { vMerge: true };

/**
 * `options` is spread last, so a case can override any default. Heights are rounded to tenths,
 * which keeps floating-point remainders out of the comparison.
 */
function heightsOf(table: TableElement, options: Partial<SlidePainting> = {}): number[] {
  const own = { textColor: "#000", slideNumber: 1, pictures: new Map() };
  const painting = { ...own, depthAllowance: new PixelAllowance(), ...options };
  const { context } = textCanvas();
  const layouts = new SharedParagraphLayouts();
  const heights = layOutRows(context, table, { ...pointScale, ...painting }, layouts);
  return heights.map((height) => Math.round(height * 10) / 10);
}

/**
 * Without `frameHeight` the table is exactly as high as its rows, so it has nothing to spare. Rows
 * beyond the given cells get a covered one, which the layout skips.
 */
function column(heights: readonly number[], cells: readonly SlideCell[], frameHeight?: number) {
  const whole = heights.reduce((sum, height) => sum + height, 0);
  const rows = heights.map((height, row) => ({ height, cells: [cells[row] ?? covered] }));
  return tableOf([0, 0, 50, frameHeight ?? whole], [50], rows);
}

/**
 * Under this rule no cell counts as growing its row, so text is measured only for a row of height
 * 0 or a table with slack.
 */
const rigid = { tableRowHeightRule: "fixedUnlessSlack" } as const;

// In the merged cases four lines need 48 where two rows give 20, and the missing 28 all go to the
// last row: 10 + 28 = 38. With `rigid` and a frame of 30 the bare size is 40, and the missing 20
// are shared, 10 to each row.
test.each<[string, TableElement, Partial<SlidePainting>, number[]]>([
  ["a row grows with its text", column([20, 20], [lines(3), lines(1)]), {}, [36, 20]],
  ["unless the rows keep their heights", column([20, 20], [lines(3), lines(1)]), rigid, [20, 20]],
  [
    "and the table has nothing to spare; the text then counts with its bare size",
    column([20, 20], [lines(3), lines(1)], 60),
    rigid,
    [30, 20],
  ],
  ["a row without a height takes that of its text", column([0], [lines(2)]), rigid, [24]],
  ["turned text keeps to its row", column([20], [lines(3, { vert: "vert" })]), {}, [20]],
  [
    "also where the table has something to spare",
    column([20], [lines(3, { vert: "vert" })], 21),
    {},
    [20],
  ],
  [
    "and gives a row without a height the length of its lines",
    column([0], [lines(3, { vert: "vert270" })]),
    {},
    [5],
  ],
  [
    "text that shrinks does so instead",
    column([20], [lines(3, { autoFit: "norm", shrinkOnOverflow: true })]),
    {},
    [20],
  ],
  [
    "a merged cell makes its last row grow",
    column([10, 10], [{ ...lines(4), rowSpan: 2 }]),
    {},
    [10, 38],
  ],
  [
    "or all of them, where rows keep their heights",
    column([10, 10], [{ ...lines(4), rowSpan: 2 }], 30),
    rigid,
    [20, 20],
  ],
])("%s", (_name, table, options, expected) => {
  expect(heightsOf(table, options)).toEqual(expected);
});

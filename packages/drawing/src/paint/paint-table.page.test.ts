/*
 * Paints small tables on a slide and reads single pixels back as three digits for red, green and
 * blue, 9 being full strength. `paint` sets rows of 40 into two columns of 40 that start at 10, so
 * the inner grid lines run at 50. The last test builds its own tables, to see a row grow with its
 * text.
 */
import type { Line } from "@orvane/core/drawingml/drawing-records";
import type { SlideCell } from "@orvane/core/models/slide";
import { expect, test, vi } from "vitest";
import { paragraph, textBody } from "../text/text-canvas.fixture.ts";
import { paintSlide, slideOf, tableOf } from "./slide.fixture.ts";

const red: Line = { width: 12_700 * 4, color: "FF0000" };
const blue: Line = { width: 12_700 * 4, color: "0000FF" };
const filled = (color: string): SlideCell => ({ fill: { fillType: "solid", color } });

async function paint(rows: readonly (readonly SlideCell[])[], look = {}) {
  const cells = rows.map((row) => ({ height: 40, cells: row }));
  return paintSlide(slideOf([tableOf([10, 10, 80, 80], [40, 40], cells, look)]));
}

test("where two cells meet, one line is drawn for both", async () => {
  const at = await paint([
    [{ borderB: red }, { borderL: blue }],
    [{ borderT: blue, borderR: null }, { borderT: blue }],
  ]);
  // Above 70, 50 nothing is given, so the lower cell's blue shows; at 30, 50 both cells name a
  // line and the upper one's red wins. A null border and a missing one leave the ground white.
  expect([at(30, 50), at(70, 50), at(50, 30), at(50, 70)]).toEqual(["900", "009", "009", "999"]);
});

test("the lines around a cell meet in its corners", async () => {
  const box = { borderL: red, borderR: red, borderT: red, borderB: red };
  const at = await paint([[box, {}]]);
  expect([at(8, 8), at(51, 8), at(8, 51), at(51, 51)]).toEqual(Array(4).fill("900"));
});

test("a table from right to left begins on the right", async () => {
  const cells = [{ ...filled("00FF00"), borderR: red }, filled("FFFF00")];
  const at = await paint([cells], { rtl: true });
  // The first cell's `borderR` shows at 50, which is its left edge here: the sides of a cell are
  // mirrored along with the columns.
  expect([at(70, 30), at(30, 30), at(50, 30)]).toEqual(["090", "990", "900"]);
});

test("merged cells are filled as one", async () => {
  const whole = { ...filled("FF0000"), gridSpan: 2, rowSpan: 2 };
  const at = await paint([
    [whole, { hMerge: true }],
    [{ vMerge: true }, { hMerge: true, vMerge: true }],
  ]);
  expect([at(15, 15), at(85, 85), at(50, 50)]).toEqual(["900", "900", "900"]);
});

test("text keeps to its column, and the table tells how high it has become", async () => {
  const cellOf = (horzOverflow?: "overflow"): SlideCell => ({
    textBody: textBody([paragraph("████████"), paragraph("x"), paragraph("x")], { wrap: "none" }),
    ...(horzOverflow && { horzOverflow }),
  });
  const onTableExtent = vi.fn();
  const colours = await Promise.all(
    [cellOf(), cellOf("overflow")].map(async (cell) => {
      const table = tableOf([10, 10, 80, 10], [20, 60], [{ height: 10, cells: [cell, {}] }]);
      // The first column ends at 30, so 36 lies in its neighbour, where black appears only if the
      // text may overflow.
      return (await paintSlide(slideOf([table]), { onTableExtent }))(36, 16);
    }),
  );
  expect(colours).toEqual(["999", "000"]);
  const [index, extent] = onTableExtent.mock.calls[0] ?? [];
  expect([index, extent.width]).toEqual([0, 12_700 * 80]);
  expect(extent.height).toBeGreaterThan(12_700 * 30);
});

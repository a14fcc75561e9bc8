/*
 * Checks what a chart shows when its fills are pictures, and how pictures that were made ready are
 * found again. The table of fills goes through `paintArea`, which paints a chart without series
 * and boils its middle row down to four letters, so that stretching, tiling and turning can be
 * compared as strings. The later tests paint whole charts whose lookup has no picture, ask at
 * which sizes fills show, and search a store by size. The pictures are small two-coloured canvases
 * that reach the painters through the lookup.
 */
import { describe, expect, test } from "vitest";
import type { ImageFill } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { renderChart } from "../render-chart.ts";
import { testChart } from "../test-chart.fixture.ts";
import type { ChartImageFillLookup } from "./fill-lookup.ts";
import { chartFillRenderedSizeKey } from "./picture-keys.ts";
import { chartImageFillStoreLookup } from "./prepared-lookup.ts";
import { collectChartFillRenderedSizes } from "./rendered-sizes.ts";

const plain: ImageFill = { fillType: "image", imagePath: "a.png", mimeType: "image/png" };
/**
 * The effect is what makes the key of this fill depend on its size; `plain` has one key for all
 * sizes.
 */
const blurred: ImageFill = { ...plain, blipEffects: [{ type: "blur", radius: 100, grow: false }] };
const rect = { x: 0, y: 0, w: 40, h: 40 };

/** Its left half is red, its right half blue. */
function picture(size = 2): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size, size);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#f00";
  context.fillRect(0, 0, size / 2, size);
  context.fillStyle = "#00f";
  context.fillRect(size / 2, 0, size / 2, size);
  return canvas;
}

/** The colours of the chart area along its middle: red, blue, or nothing. */
function paintArea(
  chartFill: ImageFill,
  {
    rotation = 0,
    lookup = () => picture(),
  }: { rotation?: number; lookup?: ChartImageFillLookup } = {},
  fields: Partial<ChartModel> = {},
): string {
  const context = new OffscreenCanvas(40, 40).getContext("2d", { willReadFrequently: true })!;
  const chart = testChart({ authoredWithoutSeries: true, chartFill, ...fields });
  renderChart(context, chart, rect, 1, rotation, undefined, undefined, lookup);
  // The samples lie in the middle of four quarters of 10 pixels each, clear of the borders at 10,
  // 20 and 30 where colours may blend. A stretched picture changes colour at 20, which reads
  // "rrbb".
  return [5, 15, 25, 35]
    .map((x) => context.getImageData(x, 20, 1, 1).data)
    .map(([red, , blue, opacity]) => (opacity === 0 ? "-" : red! > blue! ? "r" : "b"))
    .join("");
}

describe("a picture fills the chart area", () => {
  // With an inset of half on the right, the picture is squeezed into 20 pixels: red to 10, blue to
  // 20, then nothing. At 72 dpi and a scale of 1, a picture of 20 pixels makes tiles of 20, so two
  // stand side by side. The canvas itself is not turned here, so a picture that stays upright in a
  // chart turned by 180 degrees shows its blue half first.
  test.each<[string, ImageFill, Parameters<typeof paintArea>[1], string]>([
    ["stretched", plain, {}, "rrbb"],
    ["inside its insets", { ...plain, fillRect: { r: 0.5 } }, {}, "rb--"],
    [
      "not at all when the insets leave nothing",
      { ...plain, fillRect: { l: 0.6, r: 0.6 } },
      {},
      "----",
    ],
    [
      "in tiles as large as itself",
      { ...plain, tile: {}, dpi: 72 },
      { lookup: () => picture(20) },
      "rbrb",
    ],
    [
      "in tiles of which every other is mirrored",
      { ...plain, tile: { flip: "x" }, dpi: 72 },
      { lookup: () => picture(20) },
      "rbbr",
    ],
    [
      "upright although the chart is turned",
      { ...plain, rotWithShape: false },
      { rotation: 180 },
      "bbrr",
    ],
    ["not when it is turned and nothing says how", plain, { rotation: 30 }, "----"],
    ["not when it is unavailable", plain, { lookup: () => null }, "----"],
  ])("%s", (_name, fill, options, expected) => {
    expect(paintArea(fill, options)).toBe(expected);
  });
});

test.each<[string, Partial<ChartModel>]>([
  ["bars", {}],
  ["slices", { chartType: "pie" }],
  ["three-dimensional bars", { view3D: {} }],
  [
    "markers",
    { chartType: "scatter", series: [{ values: [1], markerSize: 20, lineHidden: true }] },
  ],
])("%s whose picture can't be had keep their colour, as does the legend", (_name, fields) => {
  const context = new OffscreenCanvas(400, 300).getContext("2d", { willReadFrequently: true })!;
  const red = { color: "FF0000", markerFill: plain, fill: plain };
  // Rows without series get one with a single value, and the red colour and both picture fills are
  // then laid over whichever series it is.
  const [series = { values: [1] }] = fields.series ?? [];
  const base = { categories: ["a"], varyColors: false, showLegend: true, ...fields };
  const chart = testChart({ ...base, series: [{ ...series, ...red }] });
  renderChart(
    context,
    chart,
    { x: 0, y: 0, w: 400, h: 300 },
    1,
    0,
    undefined,
    undefined,
    () => null,
  );
  const { data } = context.getImageData(0, 0, 400, 300);
  // Each pixel takes four bytes in rows of 400, so the pixel at 3, 2 starts at 4 * (400 * 2 + 3) =
  // 3212. Green must be exactly zero, which leaves out edges that are blended with white.
  const isRed = (x: number, y: number) =>
    data[4 * (400 * y + x)]! > 200 && !data[4 * (400 * y + x) + 1];
  // A column counts as soon as one of its pixels is red. A run then starts at each red column
  // without a red one to its left.
  const columns = Array.from({ length: 400 }, (_, x) =>
    Array.from({ length: 300 }, (_, y) => y).some((y) => isRed(x, y)),
  );
  // What shows the value, and right of it the swatch.
  const runs = columns.filter((is, x) => is && !columns[x - 1]).length;
  expect(runs).toBe(2);
});

test("only pictures with effects are made ready for the sizes at which they show", () => {
  const sizes = (chartFill: ImageFill) =>
    collectChartFillRenderedSizes(testChart({ authoredWithoutSeries: true, chartFill }), rect, 2);
  // A fill without effects ends the search before anything is painted.
  expect(sizes(plain)).toEqual([]);
  // At a scale of 2, the 40 pixels of the area are 20 points.
  expect(sizes(blurred)).toEqual([{ fill: blurred, occurrence: { widthPt: 20, heightPt: 20 } }]);
});

describe("a picture that was made ready", () => {
  const image = picture();
  const store = new Map([
    [chartFillRenderedSizeKey(blurred, undefined, { widthPt: 100, heightPt: 50 }), image],
  ]);
  // The height always fits, so the width alone decides. Leaving out `isStrict` passes undefined,
  // which brings in the default of true.
  const find = (widthPt: number, isStrict?: boolean) =>
    chartImageFillStoreLookup(store, undefined, isStrict)(blurred, { widthPt, heightPt: 50 });

  test("is found for nearly the same size", () => {
    // The exact key is not in the store, so this goes through the search for close sizes: 0.004 is
    // far below the hundredth of 100.004 that is allowed.
    expect(find(100.004)).toBe(image);
  });

  test("is missing for another size, and a strict painter must know", () => {
    // A hundredth of 102 is 1.02, and the stored width is 2 away.
    expect(find(102, false)).toBeUndefined();
    expect(() => find(102)).toThrow("Chart picture occurrence was not prepared");
  });
});

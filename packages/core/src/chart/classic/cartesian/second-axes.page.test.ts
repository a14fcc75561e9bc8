/*
 * Paints small charts with a second value axis or a second category axis and checks the result in
 * the pixels. Each test finds an axis number among the painted texts and then expects red at the
 * place of that number. The expected places thus follow the layout instead of being fixed. Red is
 * given only to the element under test, which lets its colour alone identify it.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ChartModel } from "../../chart-model.ts";
import { paint } from "../paint-chart.fixture.ts";
import { testSeries } from "../test-chart.fixture.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

/** The middle of what is red, in pixels. */
function redMiddle(pixel: ReturnType<typeof paint>["pixel"]): number {
  // Columns 0 to 399 are searched, on every second row down to 298. The limit on green keeps white
  // from counting as red.
  const across = Array.from({ length: 400 }, (_, x) => x).filter((x) =>
    Array.from({ length: 150 }, (_, y) => pixel(x, 2 * y)).some(([r, g]) => r! > 200 && g! < 90),
  );
  // Red from column 100 to 108 gives 104. Without any red the result is NaN, which fails the
  // comparison in the test.
  return (across[0]! + across.at(-1)!) / 2;
}

test("gridlines stand at the numbers of the second value axis, too", () => {
  const { texts, pixel } = paint({
    categories: ["a"],
    series: [testSeries([1]), testSeries([70], { seriesType: "line", useSecondaryAxis: true })],
    secondaryValAxis: {
      min: 0,
      max: 90,
      majorUnit: 30,
      majorGridlines: true,
      majorGridlineStyle: { color: "FF0000", widthEmu: 38_100 },
    },
  });
  // Only the second axis, running from 0 to 90 in steps of 30, has a 60; the first one shows a
  // series whose value is 1.
  const sixty = texts.find(({ text }) => text === "60")!;
  expect(pixel(60, Math.round(sixty.canvasY))).toEqual([255, 0, 0, 255]);
});

test.each<[string, Partial<ChartModel>]>([
  ["points", { chartType: "scatter", categories: [] }],
  ["bars", {}],
  ["bars whose second value axis was deleted", { secondaryValAxis: undefined }],
  [
    "points whose second value axis was deleted",
    { chartType: "scatter", categories: [], secondaryValAxis: undefined },
  ],
])("points beside other %s stand where their own x axis has their numbers", (_name, fields) => {
  // A case's fields are spread over the defaults below, so an explicit `undefined` there removes
  // the second value axis.
  const kind = fields.chartType === "scatter" ? "scatter" : "bar";
  const { texts, pixel } = paint({
    categories: ["a", "b"],
    secondaryValAxis: { hidden: true },
    ...fields,
    series: [
      testSeries([1, 2], { seriesType: kind, categories: ["1", "2"], color: "00FF00" }),
      testSeries([1.5], {
        seriesType: "scatter",
        categories: ["250"],
        color: "FF0000",
        markerSize: 9,
        useSecondaryAxis: true,
      }),
    ],
    plotGroups: [
      { kind, seriesStart: 0, seriesCount: 1 },
      { kind: "scatter", seriesStart: 1, seriesCount: 1, categoryAxis: "secondary" },
    ],
    secondaryCatAxis: { crosses: "max", scale: { min: 200, max: 300, majorUnit: 50 } },
  });
  // Three digits pick out the second x axis, as the other series has only small numbers.
  const own = texts.filter(({ text }) => /^\d{3}$/.test(text));
  expect(own.map(({ text }) => text)).toEqual(["200", "250", "300"]);
  expect(Math.max(...own.map(({ canvasY }) => canvasY))).toBeLessThan(60);
  // The point's x is 250, so it belongs under the middle one of the three labels.
  expect(Math.abs(redMiddle(pixel) - own[1]!.canvasX)).toBeLessThan(3);
});

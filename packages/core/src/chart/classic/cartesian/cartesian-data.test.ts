/*
 * Checks the numbers that a chart is laid out from, before anything is painted: where points end
 * once stacked, how far the value axes must reach, and how wide bars become. Small models built
 * from fixtures go through `cartesianData`, and `measure` reduces the result to ends and extent,
 * keeping the full data for tests that look further. The bar widths skip that path and ask
 * `barLayout` directly.
 */
import { describe, expect, test } from "vitest";
import type { ChartModel, PlotGroup } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { barLayout } from "../bars/bar-layout.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";
import { cartesianData } from "./cartesian-data.ts";
import { scaleOfAxis } from "./value-extents.ts";

const categories = ["a", "b"];
const line = (values: ChartSeries["values"], fields: Partial<ChartSeries> = {}) =>
  testSeries(values, { seriesType: "line", ...fields });
/**
 * Covers the first two series unless told otherwise; a case with bars in front has to move
 * `seriesStart`.
 */
const group = (fields: Partial<PlotGroup>): PlotGroup => ({
  kind: "line",
  seriesStart: 0,
  seriesCount: 2,
  ...fields,
});

function measure(fields: Partial<ChartModel>) {
  const data = cartesianData(testChart({ categories, ...fields }));
  // `cartesianData` may return undefined. Throwing here makes such a case fail at once and lets
  // the lines below use the data without checks.
  if (!data) throw new Error("Too many places");
  const { low, high } = data.values.extent;
  return { ends: data.series.map(({ ends }) => ends), extent: [low, high], data };
}

describe("points", () => {
  // Columns pile up separately by sign: −1 over 3 starts from zero, and −4 goes below −2 to −6.
  // Lines simply add, so 5 and −3 give 2, and null counts as 0. A share of 1 beside 3 is 25 on a
  // percent axis but 0.25 next to plain columns, and a category whose total is zero gives 0 for
  // its shares.
  test.each<[string, Partial<ChartModel>, { ends: number[][]; extent: number[] }]>([
    [
      "of stacked columns pile up on both sides of zero",
      { chartType: "stackedBar", series: [testSeries([3, -2]), testSeries([-1, -4])] },
      {
        ends: [
          [3, -2],
          [-1, -6],
        ],
        extent: [-6, 3],
      },
    ],
    [
      "of stacked lines add up with their signs",
      {
        chartType: "stackedLine",
        series: [line([5, null]), line([-3, 2])],
        plotGroups: [group({ grouping: "stacked" })],
      },
      {
        ends: [
          [5, 0],
          [2, 2],
        ],
        extent: [0, 5],
      },
    ],
    [
      "of shares are parts of a hundred, and the axis shows the whole",
      { chartType: "stackedBarPct", series: [testSeries([1, 0]), testSeries([3, null])] },
      {
        ends: [
          [25, 0],
          [100, 0],
        ],
        extent: [0, 100],
      },
    ],
    [
      "of shares beside plain ones stay fractions",
      {
        chartType: "clusteredColumn",
        series: [testSeries([8, 2]), line([1, 1]), line([3, 3])],
        plotGroups: [
          { kind: "bar", seriesStart: 0, seriesCount: 1 },
          group({ seriesStart: 1, grouping: "percentStacked" }),
        ],
      },
      {
        ends: [
          [8, 2],
          [0.25, 0.25],
          [1, 1],
        ],
        extent: [0, 8],
      },
    ],
    [
      "that are all zero still have an axis",
      { series: [testSeries([0, 0])] },
      { ends: [[0, 0]], extent: [0, 1] },
    ],
  ])("%s", (_name, fields, expected) => {
    // `measure` also returns the whole data, which the table does not list, so only the named
    // fields are compared.
    expect(measure(fields)).toMatchObject(expected);
  });

  test("of zero have an axis that ends at one", () => {
    const { axis, extent } = measure({ series: [testSeries([0, 0])] }).data.values;
    expect(scaleOfAxis(axis, extent, 60, false, false).majorLines).toEqual([0, 0.5, 1]);
  });

  test("on the secondary axis do not stretch the primary one", () => {
    const { extent, data } = measure({
      series: [testSeries([1, 2]), line([50, 90], { useSecondaryAxis: true })],
      secondaryValAxis: {},
    });
    // Counted on the primary axis, the line would have pushed the first extent up to 90.
    expect([extent, data.secondaryValues?.extent.high]).toEqual([[0, 2], 90]);
  });

  test("with error bars have room for them", () => {
    const series = testSeries([1, 2], { errBars: [{ plus: [0, 3], minus: [4, null] }] });
    // 1 − 4 gives the low end and 2 + 3 the high one; the null adds nothing.
    expect(measure({ series: [series] }).extent).toEqual([-3, 5]);
    const aroundMean = { plus: [1, 1], minus: [1, 1], offsets: [4, -4] };
    // The offsets move both bars to 5, since 1 + 4 and 9 − 4 agree, so they span 4 to 6 and change
    // nothing. Around the points themselves, 9 + 1 would need 10.
    expect(measure({ series: [testSeries([1, 9], { errBars: [aroundMean] })] }).extent).toEqual([
      0, 9,
    ]);
  });
});

test.each([
  ["may be long", 15_000, true],
  ["is not multiplied by lines without end", 100_000, false],
])("a second category axis %s", (_name, length, isShown) => {
  // Far more names than the single value of the series, so the length of the axis comes from its
  // categories alone.
  const own = Array.from({ length }, (_, at) => String(at));
  const chart = testChart({
    categories,
    series: [line([1]), line([1], { categories: own }), line([1])],
    plotGroups: [group({ seriesCount: 1 }), group({ seriesStart: 1, categoryAxis: "secondary" })],
  });
  expect(cartesianData(chart) !== undefined).toBe(isShown);
});

describe("bars of a group", () => {
  const bars = (grouping: "clustered" | "stacked", fields: Partial<ChartSeries> = {}) =>
    [1, 2].map(() => ({ grouping, series: testSeries([1], fields) }));
  // Two bars side by side and a gap of one and a half bars make 3.5 widths; a shared place makes
  // 2.5, hence 0.4. An overlap of 250 moves the bars no further than onto each other, and a stack
  // ignores its overlap of −50.
  test.each<[string, ReturnType<typeof bars>, object]>([
    ["stand side by side", bars("clustered"), { barWidth: 1 / 3.5, step: 1 / 3.5 }],
    [
      "can lie on top of each other",
      bars("clustered", { barGroupOverlap: 250 }),
      { barWidth: 0.4, step: 0 },
    ],
    [
      "share one place in a stack",
      bars("stacked", { barGroupOverlap: -50 }),
      { barWidth: 0.4, step: 0 },
    ],
  ])("%s", (_name, group, expected) => {
    // With a band of 1 the results read as shares of the band.
    expect(barLayout({ chartType: "clusteredColumn" }, group, 1)).toMatchObject(expected);
  });
});

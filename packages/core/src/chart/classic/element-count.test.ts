/*
 * Feeds small chart models to chartElementCount and compares the exact cost. Each case sets only
 * the fields that matter to it and leaves the rest to the fixture. The cases cover the budget's
 * edge, the cheaper rate for plain paths, what labels, trendlines and error bars add, and whether
 * plot groups fit the series.
 */
import { expect, test } from "vitest";
import type { ChartModel } from "../chart-model.ts";
import { chartElementCount } from "./element-count.ts";
import { testChart, testSeries } from "./test-chart.fixture.ts";

/**
 * Not a real count: whatever passes the budget, or has groups that don't fit, gives this same
 * number.
 */
const over = 10_001;
const values = (count: number) => Array<number>(count).fill(1);
/**
 * Groups have to follow one another from series 0 without gap or overlap, and end with the last
 * series.
 */
const group = (seriesStart: number, seriesCount: number) =>
  ({ kind: "bar", seriesStart, seriesCount }) as const;
const trend = { type: "linear" } as const;

test.each<[string, Partial<ChartModel>, number]>([
  ["10,000 points are the most", { series: [testSeries(values(10_000))] }, 10_000],
  ["one more is too many", { series: [testSeries(values(10_001))] }, over],
  [
    "lines without markers cost a twentieth",
    { series: [testSeries(values(12_000), { seriesType: "line", showMarker: false })] },
    600,
  ],
  [
    "so do the values of a histogram, which shows none of them",
    {
      chartType: "histogram",
      series: [testSeries(values(12_000), { seriesDataLabels: { showVal: true } })],
    },
    600,
  ],
  [
    "bars between such lines count for every point",
    {
      series: [testSeries(values(12_000), { seriesType: "line", showMarker: false })],
      plotGroups: [{ ...group(0, 1), upDownBars: {} }],
    },
    over,
  ],
  ["each marker counts", { series: [testSeries(values(12_000), { seriesType: "line" })] }, over],
  [
    "a series counts as many points as it has labels or categories",
    {
      categories: ["a", "b", "c"],
      series: [
        testSeries([1]),
        testSeries([], { dataLabelOverrides: [0, 1, 2, 3].map((idx) => ({ idx })) }),
      ],
    },
    7,
  ],
  [
    "each trendline goes over all points",
    {
      series: [testSeries(values(4000), { trendLines: [trend, trend, trend] })],
    },
    over,
  ],
  [
    "error bars count for every point",
    {
      series: [testSeries([1, 2], { errBars: [{ plus: [1, 1, 1], minus: [] }] })],
    },
    2 + 1 + 3,
  ],
  [
    "groups that hold every series once",
    {
      series: [testSeries([1]), testSeries([1])],
      plotGroups: [group(0, 1), group(1, 1)],
    },
    4,
  ],
  [
    "a series without a group",
    { series: [testSeries([1]), testSeries([1])], plotGroups: [group(0, 1)] },
    over,
  ],
  [
    "groups that overlap",
    { series: [testSeries([1]), testSeries([1])], plotGroups: [group(0, 2), group(1, 1)] },
    over,
  ],
])("%s", (_name, fields, expected) => {
  // Three categories and four labels make 3 + 4 = 7. Three trendlines over 4,000 points add 12,000
  // to the points themselves. Two groups cost one each, beside their two series.
  expect(chartElementCount(testChart(fields))).toBe(expected);
});

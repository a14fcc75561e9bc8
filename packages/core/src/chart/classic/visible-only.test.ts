/*
 * Checks what is left of a chart after applyPlotVisibleOnly when some of its source rows are
 * hidden. The first case hides a shared category and follows it through the lists and indices tied
 * to the points; the second gives scatter series hidden flags of their own.
 */
import { expect, test } from "vitest";
import { isNumericCategory, setCategorySideData } from "./statistics/category-side-data.ts";
import { testChart, testSeries } from "./test-chart.fixture.ts";
import { applyPlotVisibleOnly } from "./visible-only.ts";

test("points of hidden rows go with all that belongs to them", () => {
  const categories = ["a", "b", "3", "d"];
  setCategorySideData(categories, { numeric: [false, false, true, false] });
  const chart = applyPlotVisibleOnly(
    testChart({
      plotVisibleOnly: true,
      categories,
      categorySourceHidden: [false, true, false, false],
      subtotalIndices: [1, 3],
      series: [
        testSeries([1, 2, 3], {
          dataPointColors: ["AA0000", "BB0000"],
          dataPointOverrides: [{ idx: 1 }, { idx: 2, explosion: 5 }],
          errBars: [{ plus: [1, 2, 3, 4], minus: [], offsets: [5, 6, 7] }],
        }),
        testSeries([null, 7, null, null], { name: "Only hidden values" }),
      ],
      plotGroups: [
        { kind: "bar", seriesStart: 0, seriesCount: 1 },
        { kind: "line", seriesStart: 1, seriesCount: 1 },
      ],
    }),
  );
  // With index 1 hidden, the old indices 0, 2 and 3 become 0, 1 and 2. So subtotal 3 turns into 2
  // and override 2 into 1, while the subtotal and override at 1 vanish.
  expect(chart).toMatchObject({
    categories: ["a", "3", "d"],
    subtotalIndices: [2],
    series: [
      {
        values: [1, 3],
        dataPointColors: ["AA0000"],
        dataPointOverrides: [{ idx: 1, explosion: 5 }],
        errBars: [{ plus: [1, 3, 4], offsets: [5, 7] }],
      },
    ],
    plotGroups: [
      { seriesStart: 0, seriesCount: 1 },
      { seriesStart: 1, seriesCount: 0 },
    ],
  });
  // The second series had its only value in the hidden row, so it goes, but its plot group stays
  // with a count of 0.
  expect(chart.series).toHaveLength(1);
  expect([0, 1, 2].map((index) => isNumericCategory(chart.categories, index, false))).toEqual([
    false,
    true,
    false,
  ]);
});

test("a scatter chart hides the points of each series by themselves", () => {
  const { series } = applyPlotVisibleOnly(
    testChart({
      chartType: "scatter",
      plotVisibleOnly: true,
      categories: ["1", "2", "3"],
      series: [
        testSeries([5, 6, 7], { sourceHidden: [true, false, false] }),
        testSeries([5, 6, 7], { sourceHidden: [true, true, true] }),
        testSeries([8, 9]),
      ],
    }),
  );
  // The fully hidden series is gone. The last one has no flags and keeps its points, and it now
  // carries the chart's three categories although it has just two values.
  expect(series.map(({ values, categories }) => [values, categories])).toEqual([
    [
      [6, 7],
      ["2", "3"],
    ],
    [
      [8, 9],
      ["1", "2", "3"],
    ],
  ]);
});

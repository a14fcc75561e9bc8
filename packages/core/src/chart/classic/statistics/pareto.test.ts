/*
 * Sorts small series with paretoOrder and checks that labels, values, shares, colours and
 * overrides move together. The second test makes sure that the flags for numeric categories follow
 * their labels.
 */
import { expect, test } from "vitest";
import { testSeries } from "../test-chart.fixture.ts";
import { isNumericCategory } from "./category-side-data.ts";
import { paretoOrder } from "./pareto.ts";

const categories = ["A", "B", "C", "D"];

test("the largest come first, what has no value last, and what is below zero not at all", () => {
  const series = testSeries([3, -1, null, 5], {
    dataPointColors: ["AA0000", null, null, "00DD00"],
    dataPointOverrides: [{ idx: 3, color: "DDDDDD" }, { idx: 1 }],
  });
  const pareto = paretoOrder(series, categories);
  expect(pareto.categories).toEqual(["D", "A", "C"]);
  expect(pareto.orderedSeries.values).toEqual([5, 3, null]);
  // The whole is 5 + 3, so the first share is 5 / 8 and the second completes it. The blank repeats
  // the share reached before it.
  expect(pareto.series.values).toEqual([0.625, 1, 1]);
  expect(pareto.orderedSeries.dataPointColors).toEqual(["00DD00", "AA0000", null]);
  expect(pareto.orderedSeries.dataPointOverrides).toEqual([{ idx: 0, color: "DDDDDD" }]);
});

test("numbers among the categories are still known after sorting", () => {
  // The series names just its first category, and the second comes from the chart. That gives a
  // mixed list.
  const series = testSeries([1, 2], { categories: ["2020"], categoriesNumeric: true });
  const sorted = paretoOrder(series, categories);
  expect(sorted.categories).toEqual(["B", "2020"]);
  expect(sorted.categories.map((_, at) => isNumericCategory(sorted.categories, at, false))).toEqual(
    [false, true],
  );
});

/*
 * Checks the legend code through its results, without painting anything. One table of cases lays a
 * few chart fields over a fixture chart and compares the labels that buildLegendEntries returns,
 * order included. Two single tests follow: one for the dash that a series hands on to its swatch,
 * one for the column widths and rows that legendGrid finds.
 */
import { expect, test } from "vitest";
import type { ChartModel } from "../../chart-model.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";
import { buildLegendEntries } from "./legend-entries.ts";
import { legendGrid } from "./legend-layout.ts";

const north = testSeries([1, 2], { name: "North" });
const south = testSeries([3, 4], { name: "South" });
/**
 * With this `seriesType` the series no longer counts as bars, so a single one is listed by its
 * name and not by its points.
 */
const line = { ...north, seriesType: "line" } as const;

test.each<[string, Partial<ChartModel>, string[]]>([
  ["series in their order", { series: [north, south] }, ["North", "South"]],
  [
    "the layers of a stack from the top",
    { chartType: "stackedBar", series: [north, south] },
    ["South", "North"],
  ],
  [
    "a stack above its legend in order",
    { chartType: "stackedBar", legendPos: "b", series: [north, south] },
    ["North", "South"],
  ],
  [
    "bars that lie above each other from the top",
    { chartType: "clusteredBarH", series: [north, south] },
    ["South", "North"],
  ],
  [
    "them in order where the first is at the top",
    { chartType: "clusteredBarH", catAxis: { orientation: "maxMin" }, series: [north, south] },
    ["North", "South"],
  ],
  ["the points of a single series of bars", { series: [north] }, ["a", "b"]],
  ["the series when its bars have one colour", { varyColors: false, series: [north] }, ["North"]],
  ["a single line by its name", { chartType: "line", series: [line] }, ["North"]],
  ["the slices of all rings once", { chartType: "doughnut", series: [north, south] }, ["a", "b"]],
  [
    "trendlines behind the series",
    { series: [{ ...north, trendLines: [{ type: "linear" }] }, south] },
    ["North", "South", "Linear (North)"],
  ],
  [
    "what is left of them",
    { series: [north, south], legendEntries: [{ idx: 0, deleted: true }] },
    ["South"],
  ],
])("a legend lists %s", (_name, fields, expected) => {
  // The labels "a" and "b" expected by some cases come from these categories; the other cases
  // expect series names.
  const entries = buildLegendEntries(testChart({ categories: ["a", "b"], ...fields }));
  expect(entries.map(({ label }) => label)).toEqual(expected);
});

test("a legend tells lines of one colour apart by their dashes", () => {
  const planned = { ...line, chartexStyle: { lineDash: "dash" } };
  const entries = buildLegendEntries(testChart({ chartType: "line", series: [line, planned] }));
  expect(entries.map(({ outline }) => outline?.dash)).toEqual([undefined, "dash"]);
});

test("rows of a legend share their columns, as many as fit", () => {
  const items = [40, 90, 30, 60, 20].map((itemWidth) => ({ itemWidth }));
  // Three columns would need 60 + 90 + 30 and two gaps, 200 in all, so two remain with 40 + 90 +
  // 10 = 140. At a width of 50 even two are too many, and the single column is cut from 90 to 50.
  const { rows, columnWidths } = legendGrid(items, 190, 10);
  expect(columnWidths).toEqual([40, 90]);
  expect(rows.map((row) => row.length)).toEqual([2, 2, 1]);
  expect(legendGrid(items, 50, 10)).toMatchObject({ columnWidths: [50], rows: { length: 5 } });
});

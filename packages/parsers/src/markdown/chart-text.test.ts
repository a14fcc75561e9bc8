/*
 * Runs chartText on three small charts and checks that certain pieces of Markdown stand somewhere
 * in the result. Each chart takes another way to its table: shared categories, places of each
 * point, or the leaves of a tree.
 */
import type { ChartModel } from "@orvane/core/chart/chart-model";
import { expect, test } from "vitest";
import { chartText } from "./chart-text.ts";

// 46037 is a day number, which the format of the axis turns into 2026-01-15.
test.each<[string, ChartModel, string[]]>([
  [
    "days as they are shown, and what the axes are about",
    {
      chartType: "line",
      categories: ["46037"],
      categoriesNumeric: true,
      catAxis: { formatCode: "yyyy-mm-dd" },
      valAxis: { title: "Hours" },
      series: [{ name: "Ann", values: [2] }],
    },
    ["[Chart (up: Hours)]", "| 2026-01-15 | 2 |"],
  ],
  [
    "each point of a cloud with its own place",
    {
      chartType: "scatter",
      categories: ["1"],
      series: [
        { name: "Big", categories: ["1"], values: [5] },
        { name: "Small", categories: ["9"], values: [7] },
      ],
    },
    ["| Big | 1 | 5 |", "| Small | 9 | 7 |"],
  ],
  [
    "the leaves of a tree",
    {
      chartType: "treemap",
      categories: [],
      series: [],
      chartexTreemap: { rows: [{ path: ["Fruit", "Pear"], value: 3 }] },
    },
    ["| Fruit / Pear | 3 |"],
  ],
])("a chart tells %s", (_name, chart, expected) => {
  const text = chartText(chart);
  for (const part of expected) expect(text).toContain(part);
});

/*
 * Checks the text that resolvePointLabel puts together for one point, and the category text that
 * categoryText finds for it. Both tables build a chart and a one-point series from fixtures and
 * change only the fields that a case is about. The first goes through labelOf, the second calls
 * categoryText directly.
 */
import { describe, expect, test } from "vitest";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries, DataLabelOverride } from "../../series-model.ts";
import { categoryText } from "../category-text.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";
import { resolvePointLabel } from "./point-label.ts";

/**
 * Resolves the label of point 0 in a series with a single value. The fields of a case are spread
 * last, so they win over the name "Sales" and the en-US format.
 */
function labelOf(
  fields: Partial<ChartSeries>,
  {
    value = 12,
    share,
    units,
    chart = {},
  }: { value?: number; share?: number | true; units?: number; chart?: Partial<ChartModel> } = {},
) {
  const series = testSeries([value], { name: "Sales", ...fields });
  // With nothing visible by default, a label appears only if the series or the point asks for it.
  const defaults = { visible: false };
  const model = testChart({ regionalFormat: "en-US", ...chart });
  return resolvePointLabel(model, series, 0, "Apples", value, defaults, share, units);
}

describe("the text of a label", () => {
  const all = { showCatName: true, showSerName: true, showVal: true, showPercent: true };
  // The idx of 0 has to match the index that labelOf resolves, or the override would not apply.
  const own = (override: Omit<DataLabelOverride, "idx">) => [{ idx: 0, ...override }];

  // Display units divide before formatting: 1234 by 1000 is 1.234, shown as 1.2. Each trailing
  // comma in a code divides by 1000 as well, so two of them turn 1234567 into 1.2M. In the last
  // case the point's code "0" replaces "0," of the series, and 1500 stays whole.
  test.each<[string, Partial<ChartSeries>, Parameters<typeof labelOf>[1], string | undefined]>([
    [
      "has its parts in a fixed order",
      { seriesDataLabels: { ...all, separator: "; " } },
      { share: 0.25 },
      "Apples; Sales; 12; 25%",
    ],
    [
      "has a blank between parts",
      { seriesDataLabels: { showVal: true, showCatName: true } },
      {},
      "Apples 12",
    ],
    [
      "is the point's own text, whatever else it shows",
      { seriesDataLabels: all, dataLabelOverrides: own({ text: "Best" }) },
      {},
      "Best",
    ],
    [
      "counts the value in display units",
      { seriesDataLabels: { showVal: true, formatCode: "0.0" } },
      { value: 1234, units: 1000 },
      "1.2",
    ],
    [
      "shows the share in place of the value",
      { seriesDataLabels: { showVal: true, showCatName: true } },
      { share: true },
      "Apples",
    ],
    [
      "is missing where it was deleted",
      { seriesDataLabels: all, dataLabelOverrides: own({ deleted: true }) },
      {},
      undefined,
    ],
    ["is missing where nobody asks for it", {}, {}, undefined],
    [
      "counts in millions by the code of its series",
      { valFormatCode: '0.0,,"M"', seriesDataLabels: { showVal: true } },
      { value: 1_234_567 },
      "1.2M",
    ],
    [
      "divides by what the point's own code says",
      {
        seriesDataLabels: { showVal: true, formatCode: "0," },
        dataLabelOverrides: own({ formatCode: "0" }),
      },
      { value: 1500 },
      "1500",
    ],
  ])("%s", (_name, fields, options, expected) => {
    // A label that does not exist gives undefined here, which is what the cases without a label
    // expect.
    expect(labelOf(fields, options)?.text).toBe(expected);
  });
});

describe("a category", () => {
  // Each case holds its name, the chart's fields, the series' fields and the expected text. Index
  // 0 without a text becomes "1", since categories count from one.
  test.each<[string, Partial<ChartModel>, Partial<ChartSeries>, string]>([
    [
      "that is a text stays as it is",
      { categories: ["1.10"], categoriesNumeric: false, catAxis: { formatCode: "General" } },
      {},
      "1.10",
    ],
    [
      "that is a number is formatted",
      { categories: ["0.5"], categoriesNumeric: true, catAxis: { formatCode: "0%" } },
      {},
      "50%",
    ],
    ["of the series wins", { categories: ["a"] }, { categories: ["b"] }, "b"],
    [
      "can be a built-in date",
      { categories: ["45000"], categoriesNumeric: true },
      { catFormatBuiltinId: 14 },
      "3/15/2023",
    ],
    ["without a text is its number", {}, {}, "1"],
  ])("%s", (_name, fields, series, expected) => {
    const chart = testChart({ regionalFormat: "en-US", ...fields });
    expect(categoryText(chart, testSeries([1], series), 0).text).toBe(expected);
  });
});

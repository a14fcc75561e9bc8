/*
 * Checks the numbers behind floating bars and box plots without painting: small charts pass
 * through the waterfall and funnel conversions, and bare lists of values through the spread
 * calculation.
 */
import { expect, test } from "vitest";
import { valueSpread } from "../statistics/value-spread.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";
import { funnelBars, waterfallColumns } from "./floating-bars.ts";

test("each step of a waterfall begins where the last one ended, and totals at zero", () => {
  const { series } = waterfallColumns(
    testChart({ series: [testSeries([10, 5, -20, null, -5])], subtotalIndices: [0, 4] }),
  );
  // The last -5 lands in Total, not Decrease, because being a subtotal outranks the sign.
  expect(series.map(({ name, values }) => [name, ...values])).toEqual([
    ["Increase", null, 5, null, null, null],
    ["Decrease", null, null, -20, null, null],
    ["Total", 10, null, null, null, -5],
  ]);
  // Every series carries the starts of all steps; the null adds nothing, so the level stays at 15
  // - 20 = -5.
  for (const { starts } of series) expect(starts).toEqual([0, 10, 15, -5, 0]);
});

test("the bars of a funnel share their middle", () => {
  const { series, valAxis } = funnelBars(testChart({ series: [testSeries([10, 4])] }));
  expect(series[0]?.starts).toEqual([-5, -2]);
  expect(valAxis).toMatchObject({ min: -5, max: 5 });
});

// With median 4 left out, the halves 1 2 3 and 5 6 7 give 2 and 6; sharing it gives 2.5 and 5.5.
test.each<[string, Parameters<typeof valueSpread>, object | undefined]>([
  [
    "quartiles leave the median out",
    [[1, 2, 3, 4, 5, 6, 7]],
    { low: 1, lowerQuartile: 2, median: 4, upperQuartile: 6, high: 7, mean: 4, points: [] },
  ],
  [
    "or count it to both halves",
    [[1, 2, 3, 4, 5, 6, 7], { isMedianShared: true }],
    { lowerQuartile: 2.5, upperQuartile: 5.5 },
  ],
  [
    "values far from the box are points",
    [[1, 2, 3, 4, 5, 6, 7, 50]],
    { low: 1, high: 7, points: [50] },
  ],
  ["no values have no box", [[Number.NaN]], undefined],
])("%s", (_name, parameters, expected) => {
  const spread = valueSpread(...parameters);
  // Only the fields a row names are compared.
  if (expected) expect(spread).toMatchObject(expected);
  else expect(spread).toBeUndefined();
});

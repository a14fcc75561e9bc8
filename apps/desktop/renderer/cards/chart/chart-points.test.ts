/*
 * Checks how chartData turns ranges and series into points, and how compactChartNumber shortens
 * what stands beside an axis. Ranges go through one helper that samples a single line, and the
 * other tests call the functions directly.
 */
import type { UiPlot } from "@orvane/protocol/cards/spec/nodes";
import { expect, test } from "vitest";
import { chartData, compactChartNumber } from "./chart-points.ts";

/**
 * With the formula "x" each value equals its own place. The scope has an x of 5 too, so a sample
 * that failed to override it would show.
 */
const plot = (range: Partial<UiPlot>, y = "x") =>
  chartData(
    { type: "chart", kind: "line", plot: { from: 0, to: 0, lines: [{ name: "y1", y }], ...range } },
    { x: 5, end: 10 },
  ).points;

// Counts include both ends: 0 to 0.5 in steps of 0.01 gives 51. The step of 0.001 would need a
// million samples, so it gives way to 400 steps of 2.5.
test.each<[string, Partial<UiPlot>, number, string]>([
  ["whole numbers", { to: "end" }, 11, "10"],
  ["a long range", { to: 100 }, 51, "100"],
  ["a short range", { to: 0.5 }, 51, "0.5"],
  ["too fine a step", { to: 1000, step: 0.001 }, 401, "1000"],
  ["a range of one number", { from: 3, to: 3 }, 1, "3"],
])("%s: every sample, and the end", (_name, range, count, last) => {
  const points = plot(range);
  expect(points).toHaveLength(count);
  expect(points.at(-1)).toEqual({ x: last, values: [Number(last)] });
});

// At x = 1 the formula divides by zero; the point stays and only its value is missing.
test("A range that ends before it begins is empty, and a formula without value a gap", () => {
  expect(plot({ from: 2, to: 1 })).toEqual([]);
  expect(plot({ to: 2 }, "1 / (x - 1)").map(({ values }) => values[0])).toEqual([-1, undefined, 1]);
});

test("Series keep apart what has one name, and labels may outnumber values", () => {
  const series = [
    { name: "x", values: [1, "2 * 2"] },
    { name: "x", values: [3], axis: "right" as const },
  ];
  // Three labels against two values make three points, the last without any value.
  const node = { type: "chart", kind: "bar", series, labels: ["a", "{{n}}", "c"] } as const;
  expect(chartData(node, { n: 7 }).points).toEqual([
    { x: "a", values: [1, 3] },
    { x: "7", values: [4, undefined] },
    { x: "c", values: [undefined, undefined] },
  ]);
});

test("Numbers beside an axis stay short", () => {
  expect([0, 0.004, -0.025, 0.126, 1234, 12345, 2.5e6, -3e9].map(compactChartNumber)).toEqual([
    "0",
    "0.004",
    "-0.025",
    "0.13",
    "1234",
    "12.3K",
    "2.5M",
    "-3B",
  ]);
});

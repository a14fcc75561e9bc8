/*
 * Fits curves with fitCurve to points computed from known formulas and compares the results with
 * those formulas. Further tests cover large x values, a fixed intercept and too few points.
 */
import { describe, expect, test } from "vitest";
import { type CurveKind, fitCurve } from "./regression.ts";

/**
 * All are above zero, as the logarithmic and power fits take the logarithm of x.
 */
const xs = [1, 2, 3, 5, 8];

describe("a curve through points that lie on it", () => {
  test.each<[CurveKind, number | undefined, (x: number) => number]>([
    ["linear", undefined, (x) => 3 - 2 * x],
    ["poly", 3, (x) => x ** 3 - 4 * x + 7],
    ["exp", undefined, (x) => 2 * Math.exp(0.3 * x)],
    ["log", undefined, (x) => 1 + 4 * Math.log(x)],
    ["power", undefined, (x) => 5 * x ** 1.5],
  ])("%s", (kind, order, valueAt) => {
    const samples = xs.map((x) => [x, valueAt(x)] as const);
    const curve = fitCurve(samples, kind, order);
    expect(curve?.rSquared).toBeCloseTo(1, 9);
    // 10 lies beyond the last sample, so this also checks how the curve goes on.
    expect(curve?.valueAt(10) ?? 0).toBeCloseTo(valueAt(10), 6);
  });
});

test("keeps its precision far from zero, where dates are", () => {
  const samples = xs.map((x) => [45_000 + x, x ** 2] as const);
  // The samples are squares of the distance from 45,000, so 45,010 must give 10² = 100.
  expect(fitCurve(samples, "poly", 2)?.valueAt(45_010)).toBeCloseTo(100, 6);
});

test("goes through the intercept that is asked for", () => {
  const samples = xs.map((x) => [x, 2 * x + 1] as const);
  expect(fitCurve(samples, "linear", 1, 0)?.valueAt(0)).toBe(0);
});

test("needs more points than it has bends", () => {
  // A line needs two different x values and a parabola three.
  expect(fitCurve([[1, 1]], "linear")).toBeUndefined();
  expect(
    fitCurve(
      [
        [1, 1],
        [2, 4],
      ],
      "poly",
      2,
    ),
  ).toBeUndefined();
});

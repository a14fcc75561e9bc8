import { expect, test } from "vitest";
import { computeScrollGeometry, uniformUnitRange, visibleRangeOf } from "./unit-range.ts";

const padding = { leading: 16, trailing: 64 };
const gap = 10;
const geometryOf = (count: number) =>
  computeScrollGeometry(
    Array.from({ length: count }, () => 100),
    gap,
    padding,
  );

// Five units of 100 px begin at 16, 126, 236, 346 and 456.
test.each([
  ["the top inset belongs to the first unit", 5, 0, 100, 0, { start: 0, end: 0, topIndex: 0 }],
  ["a unit is on top from its first pixel", 5, 126, 100, 0, { start: 1, end: 1, topIndex: 1 }],
  [
    "nor does a rounded scroll position hide it",
    5,
    125.4,
    90,
    0,
    { start: 0, end: 1, topIndex: 1 },
  ],
  ["the last pixel of a unit still needs it", 5, 225, 20, 0, { start: 1, end: 2, topIndex: 1 }],
  ["more are kept on both sides", 5, 236, 100, 1, { start: 1, end: 3, topIndex: 2 }],
  ["as far as there are any", 5, 456, 300, 9, { start: 0, end: 4, topIndex: 4 }],
  ["an empty stack needs nothing", 0, 0, 100, 1, { start: 0, end: -1, topIndex: 0 }],
])("%s", (_name, count, scrollTop, height, overscan, expected) => {
  const geometry = geometryOf(count);
  const range = uniformUnitRange(count, 100, gap, scrollTop, height, overscan, padding);
  expect(range).toEqual({ ...expected, totalHeight: geometry.totalHeight });
  expect(visibleRangeOf(geometry, scrollTop, height, overscan)).toEqual(range);
});

test("units of different heights lie below each other", () => {
  expect(computeScrollGeometry([100, 50], gap, padding)).toEqual({
    offsets: [16, 126],
    totalHeight: 240,
  });
});

/*
 * Checks where a UnitColumn places its units and which of them it says a viewport needs. Gap,
 * insets and pixel ratio are fixed, so the expected numbers can be worked out by hand: tops come
 * from the leading inset, the gaps and the scaled heights before a unit, and the ranges come from
 * searching those tops.
 */
import { expect, test } from "vitest";
import { UnitColumn } from "./unit-range.ts";

const metrics = {
  gap: () => 10,
  verticalPadding: () => ({ leading: 16, trailing: 64 }),
  dpr: () => 1,
};

function columnOf(heights: readonly number[], scale = 1): UnitColumn {
  const column = new UnitColumn({ metrics, scale: () => scale });
  column.setSizes(heights.map((contentHeight) => ({ contentWidth: 80, contentHeight })));
  return column;
}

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
  // With 125.4 the search for the start still finds unit 0, as 126 lies below it, but the top
  // index is searched at 126.4 and is 1.
  const column = columnOf(Array.from({ length: count }, () => 100));
  expect(column.rangeAt(scrollTop, height, overscan)).toEqual(expected);
});

test("units of different heights lie below each other, and only they grow with the zoom", () => {
  expect([0, 1].map(columnOf([100, 50]).offset)).toEqual([16, 126]);
  // 16 + 100 + 10 + 50 + 64; no gap follows the last unit.
  expect(columnOf([100, 50]).totalHeight()).toBe(240);
  // At zoom 2 the second top is 16 + 200 + 10: inset and gap keep their size.
  expect([0, 1].map(columnOf([100, 50], 2).offset)).toEqual([16, 226]);
  expect(columnOf([100, 50], 2).totalHeight()).toBe(390);
});

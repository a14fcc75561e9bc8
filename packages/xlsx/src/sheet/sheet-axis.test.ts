/*
 * Checks that offsets and places are found from each other on an axis with unusual sizes, and that
 * long hidden runs cost few lookups.
 */
import { expect, test, vi } from "vitest";
import { SheetAxis } from "./sheet-axis.ts";

test("places are found among columns of different widths", () => {
  const axis = new SheetAxis(
    10,
    new Map([
      [5, 0],
      [2, 30],
    ]),
  );
  // Place 5 starts at 4 * 10 + 20 = 60; having no width, it shares that start with place 6.
  expect([1, 2, 3, 5, 6, 1000].map((place) => axis.start(place))).toEqual([
    0, 10, 40, 60, 60, 10_000,
  ]);
  expect([0, 9, 10, 39, 40, 60, 1e9].map((offset) => axis.placeAt(offset, 1000))).toEqual([
    1, 1, 2, 2, 3, 6, 1000,
  ]);
});

test("hidden places are passed over in one step", () => {
  const hidden = Array.from({ length: 100_000 }, (_, at) => [at + 3, 0] as const);
  const axis = new SheetAxis(20.1, new Map(hidden));
  const size = vi.spyOn(axis, "size");
  expect(axis.shownPlaces(1, 100_004)).toEqual([1, 2, 100_003, 100_004]);
  expect(axis.shownPlaces(5, 90)).toEqual([]);
  expect([axis.firstShown(3, 100_004), axis.firstShown(5, 90)]).toEqual([100_003, undefined]);
  expect([axis.countShown(1, 100_004), axis.countShown(2, 90)]).toEqual([4, 1]);
  // Asking each hidden place for its size would take 100,000 calls.
  expect(size.mock.calls.length).toBeLessThan(100);
});

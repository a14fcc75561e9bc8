import { expect, test } from "vitest";
import { SheetAxis } from "./sheet-axis.ts";

test("places are found among columns of different widths", () => {
  const axis = new SheetAxis(
    10,
    new Map([
      [5, 0],
      [2, 30],
    ]),
  );
  expect([1, 2, 3, 5, 6, 1000].map((place) => axis.start(place))).toEqual([
    0, 10, 40, 60, 60, 10_000,
  ]);
  expect([0, 9, 10, 39, 40, 60, 1e9].map((offset) => axis.placeAt(offset, 1000))).toEqual([
    1, 1, 2, 2, 3, 6, 1000,
  ]);
});

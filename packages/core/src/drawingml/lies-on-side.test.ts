/*
 * Checks the limits of liesOnSide from both sides; of the negative turns, -90 counts as 90 and -45
 * as 135.
 */
import { expect, test } from "vitest";
import { liesOnSide } from "./lies-on-side.ts";

test("a shape lies on its side from an eighth of a turn up to three of them", () => {
  expect([0, 45, 90, 134, 225, 270, -90].filter((degrees) => !liesOnSide(degrees))).toEqual([0]);
  expect([44, 135, 180, 315, 330, -45].filter(liesOnSide)).toEqual([]);
});

/*
 * Checks that withFewerMarks keeps short heaps of marks whole and cuts longer ones to 64 marks.
 */
import { expect, test } from "vitest";
import { withFewerMarks } from "./fewer-marks.ts";

/**
 * Two marks twenty times make 40, below the limit of 64.
 */
const few = "\u0301\u0316".repeat(20);

test.each([
  ["marks that somebody may have written", `x${few}`.repeat(9), `x${few}`.repeat(9)],
  ["pictures that are joined to each other", "👩‍👩‍👧‍👦‍".repeat(50), "👩‍👩‍👧‍👦‍".repeat(50)],
  [
    "the first marks of each heap",
    `a${"\u0301".repeat(1000)}b${"\u0e34".repeat(1000)}c`,
    `a${"\u0301".repeat(64)}b${"\u0e34".repeat(64)}c`,
  ],
])("%s are shown", (_name, text, shown) => {
  expect(withFewerMarks(text)).toBe(shown);
});

/*
 * Checks the three ways of repeating a step until it confirms itself: by equal states, by a number
 * and by the frames of a page. The steps are small formulas whose answer is known beforehand, and
 * the last two would run away if each result were simply fed back.
 */
import { expect, test } from "vitest";
import {
  convergeExactly,
  convergeNumericFixedPoint,
  iterateAnchorFrame,
  type MovingFrames,
} from "./convergence.ts";

test.each([
  ["settles when a pass repeats the state before it", [1, 2, 2, 3], undefined, "settled", 3],
  ["settles at once on the state it was seeded with", [1, 2], "1", "settled", 1],
  ["stops when an older state returns", [1, 2, 1, 2], undefined, "cycle", 3],
  ["stops at its limit", [1, 2, 3, 4, 5], undefined, "limit", 4],
] as const)("%s", (_name, values, seedState, outcome, passes) => {
  // The pass counts from 1, so the state after pass n is the nth value; in the first row 2 follows
  // 2 at pass 3.
  const result = convergeExactly({
    step: (_previous, pass) => values[pass - 1]!,
    stateOf: String,
    limit: 4,
    ...(seedState && { seedState }),
  });
  expect(result).toEqual({ value: values[passes - 1], passes, outcome });
});

test("finds the place that implies itself where repeating would run away", () => {
  // Feeding back gives 0, 100, -200, 700. The first two trials bracket the answer, and their
  // secant hits 25.
  const step = (at: number) => ({ value: at, implied: 100 - 3 * at });
  expect(convergeNumericFixedPoint(0, step, 16)).toBeCloseTo(25, 2);
});

test("settles the page that a text box implies by moving it", () => {
  const rect = { xPt: 0, yPt: 0, widthPt: 600, heightPt: 800 };
  const start: MovingFrames = { page: rect, margin: rect, storyFlowPt: { xPt: 10, yPt: 20 } };
  // The flow moves against the page, as it must for these frames to count as a pure shift of the
  // start.
  const at = (yPt: number): MovingFrames => ({
    page: { ...rect, yPt },
    margin: { ...rect, yPt },
    storyFlowPt: { xPt: 10, yPt: 20 - yPt },
  });
  let passes = 0;
  const value = iterateAnchorFrame(
    start,
    ({ page }) => {
      passes++;
      return { value: page.yPt, next: at(30 - 2 * page.yPt) };
    },
    16,
  );
  expect(value).toBeCloseTo(10, 2);
  // Three passes do: 0 implies 30, 30 implies -30, and the secant between them gives 10, which
  // implies itself.
  expect(passes).toBeLessThan(8);
});

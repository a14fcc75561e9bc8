/*
 * Feeds convergeExactly fixed values in place of real passes and checks which pass it stops at and
 * why.
 */
import { expect, test } from "vitest";
import { convergeExactly } from "./convergence.ts";

test.each([
  ["settles when a pass repeats the state before it", [1, 2, 2, 3], undefined, "settled", 3],
  ["settles at once on the state it was seeded with", [1, 2], "1", "settled", 1],
  ["stops when an older state returns", [1, 2, 1, 2], undefined, "cycle", 3],
  ["stops at its limit", [1, 2, 3, 4, 5], undefined, "limit", 4],
] as const)("%s", (_name, values, seedState, outcome, passes) => {
  const result = convergeExactly({
    // Passes count from 1. In the third row, pass 3 brings back "1" while the state before was
    // "2": a cycle, not settled.
    step: (_previous, pass) => values[pass - 1]!,
    stateOf: String,
    limit: 4,
    ...(seedState && { seedState }),
  });
  expect(result).toEqual({ value: values[passes - 1], passes, outcome });
});

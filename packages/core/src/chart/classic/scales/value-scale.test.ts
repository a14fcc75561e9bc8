/*
 * Checks which ticks a value axis gets and where a value stands on it. The rows of the first table
 * go to axisTicks as its arguments. Those of the second go to valueAxisScale as axis, lowest
 * value, highest value, length and percent flag, and their majorLines are compared. A row's name
 * completes the title of its group.
 */
import { describe, expect, test } from "vitest";
import type { ValueAxis } from "../../axis-model.ts";
import { axisTicks } from "./axis-ticks.ts";
import { valueAxisScale } from "./value-scale.ts";

describe("ticks", () => {
  test.each<[string, Parameters<typeof axisTicks>, number[]]>([
    ["minor ones leave out the major", [0, 10, 1, "skip", 5], [1, 2, 3, 4, 6, 7, 8, 9]],
    ["a hair too far still counts", [0, 1 - 1e-12, 0.5], [0, 0.5, 1]],
    ["a step that is lost beside the start ends them", [1e20, 1e20 + 1e5, 1], [1e20]],
    ["no step, no ticks", [0, 10, 0], []],
  ])("%s", (_name, given, expected) => {
    expect(axisTicks(...given)).toEqual(expected);
  });

  test("are never more than 512", () => {
    // From 0 to 512 in steps of 1 there are 513 ticks, one too many: "skip" then gives none, while
    // "clamp" stops at 512.
    expect(axisTicks(0, 512, 1, "skip")).toEqual([]);
    expect(axisTicks(0, 512, 1, "clamp")).toHaveLength(512);
  });
});

describe("an axis", () => {
  test.each<[string, [ValueAxis, number, number, number?, boolean?], number[]]>([
    ["leaves air above the data", [{}, 0, 5], [0, 1, 2, 3, 4, 5, 6]],
    ["holds zero", [{}, 90, 100], [0, 20, 40, 60, 80, 100, 120]],
    ["has fewer labels where it is short", [{}, 0, 5, 60], [0, 2, 4, 6]],
    ["reaches below zero", [{}, -30, 20], [-40, -30, -20, -10, 0, 10, 20, 30]],
    ["keeps bounds that were given", [{ min: 10, max: 25, majorUnit: 10 }, 0, 99], [10, 20]],
    [
      "ends near data that begins at a given bound",
      [{ min: 900 }, 0, 950],
      [900, 910, 920, 930, 940, 950, 960],
    ],
    ["of shares ends with them", [{}, 0, 100, 120, true], [0, 20, 40, 60, 80, 100]],
    ["of shares counts from zero", [{}, -12, 100, 120, true], [0, 20, 40, 60, 80, 100]],
    ["has a plain zero", [{}, -0.28, 0.02], [-0.3, -0.25, -0.2, -0.15, -0.1, -0.05, 0, 0.05]],
    [
      "of shares keeps bounds as fractions",
      [{ max: 0.5, majorUnit: 0.25 }, 0, 100, 120, true],
      [0, 25, 50],
    ],
    ["with a logarithm counts in powers", [{ logBase: 10 }, 0, 4000], [1, 10, 100, 1000, 10_000]],
    ["without a usable base does not", [{ logBase: 1.5 }, 0, 5], [0, 1, 2, 3, 4, 5, 6]],
  ])("%s", (_name, given, expected) => {
    expect(valueAxisScale(...given).majorLines).toEqual(expected);
  });

  test("can run backwards", () => {
    // The maximum is given, as an automatic one would leave air above 10 and change the share. 2.5
    // lies a quarter of the way up, so it stands at 1 − 0.25 when reversed.
    expect(valueAxisScale({ orientation: "maxMin", max: 10 }, 0, 10).frac(2.5)).toBe(0.75);
  });
});

/*
 * The cases pin how clusters are classed, how "any" and "exclusive" read those classes, and how
 * far a substitute reaches around the letters that prove its script.
 */
import { expect, test } from "vitest";
import { classifyScriptClusters, substitutionApplies } from "./substitution-scripts.ts";

const arabic = { script: "arabic" };

test.each([
  ["letters among digits", "سلام 123", true, false],
  ["letters, a shared comma and a space", "سلام، ", true, true],
  ["shared digits alone", "١٢٣", false, false],
  ["a mark on a Latin letter", "a\u064b", false, false],
  ["nothing", "", false, false],
])("%s", (_name, text, any, exclusive) => {
  expect(substitutionApplies(arabic, text, "any")).toBe(any);
  expect(substitutionApplies(arabic, text, "exclusive")).toBe(exclusive);
});

test("a rule without a script serves every text, one for an unknown script none", () => {
  expect(substitutionApplies({}, "", "exclusive")).toBe(true);
  expect(substitutionApplies({ script: "latin" }, "abc", "any")).toBe(false);
});

test("a substitute covers the letters and what follows them up to another script", () => {
  const scope = (text: string, test?: (start: number, end: number) => boolean) =>
    classifyScriptClusters("arabic", text, test)
      .filter(({ inScope }) => inScope)
      .map(({ start }) => start);
  // The letters start at 4. The space at 3 precedes any proof and stays out, while the comma at 8
  // and the space at 9 follow one and are covered.
  const text = "abc سلام، def";
  expect(scope(text)).toEqual([4, 5, 6, 7, 8, 9]);
  // Refusing the lam leaves the seen on one side, the other letters on the other.
  expect(scope(text, (start) => start !== 5)).toEqual([4, 6, 7, 8, 9]);
  // The digit at 0 is only shared, and "abc" cuts it off from the letter at 6.
  expect(scope("١ abc س")).toEqual([6]);
});

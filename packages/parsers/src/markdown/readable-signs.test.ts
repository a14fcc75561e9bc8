/*
 * Checks with three texts that signs of symbol fonts come out as ordinary ones, also where a
 * second font supplies only the shifted signs.
 */
import { expect, test } from "vitest";
import { readableSigns } from "./readable-signs.ts";

test.each([
  ["a checked box", "\uf0fe", "Wingdings", undefined, "\u{1f5f9}"],
  ["letters of the Greek alphabet", "a = 2", "Symbol", undefined, "α = 2"],
  ["a sign among ordinary letters", "\uf0fc done", "Arial", "Wingdings", "✓ done"],
])("%s reads as it looks", (_name, text, family, signFamily, expected) => {
  expect(readableSigns(text, family, signFamily)).toBe(expected);
});

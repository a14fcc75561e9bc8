/*
 * Checks, name by name, which single sign is shown, through scripts, flags, parentheses and empty
 * text.
 */
import { expect, test } from "vitest";
import { personInitial } from "./initials.ts";

test.each([
  ["Ada Moreno", "A"],
  ["张伟", "伟"],
  ["김철수 (Design)", "수"],
  ["เอก", "อ"],
  ["🇩🇪 Max", "🇩🇪"],
  ["ßeta", "ß"],
  ["()", "("],
  ["", "?"],
])("“%s” is shown as %s", (name, initial) => {
  expect(personInitial(name)).toBe(initial);
});

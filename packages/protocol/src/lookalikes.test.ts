/*
 * Two names pass for each other when glanceOf folds both to one key, so either one may be
 * disguised.
 */
import { expect, test } from "vitest";
import { glanceOf } from "./lookalikes.ts";

test.each([
  ["Оrvаne", "Orvane", true],
  ["0rvane.", "Orvane", true],
  ["Or\u200bv\u00e1ne\u3164", "ORVANE", true],
  ["Mi1o", "Milo", true],
  ["Milo", "Mila", false],
  ["Ольга", "Олега", false],
])("%s passes for %s: %s", (name, other, passes) =>
  expect(glanceOf(name) === glanceOf(other)).toBe(passes),
);

/*
 * Checks that texts sharing a line come back in their order from left to right, with the
 * paragraph's direction taken from all of them joined.
 */
import { expect, test } from "vitest";
import { beginsRtl, partsFromLeft } from "./parts-from-left.ts";

test.each([
  ["Hebrew runs stand from the right", ["ראשון ", "שני ", "שלישי"], ["שלישי", "שני ", "ראשון "]],
  ["Latin ones from the left", ["one ", "two"], ["one ", "two"]],
  ["a number keeps its digits together", ["שנת ", "20", "24"], ["20", "24", "שנת "]],
  ["a run of both directions is cut", ["אב ab ", "cd גד"], [" גד", "ab ", "cd", "אב "]],
  ["a Hebrew word in English text", ["see ", "אב", "גד", " there"], ["see ", "גד", "אב", " there"]],
])("%s", (_name, texts, expected) => {
  const items = texts.map((text) => ({ text }));
  const parts = partsFromLeft(items, beginsRtl(texts.join("")));
  // Cutting can give more parts than items, as two become four in the mixed case.
  expect(parts.map(({ part }) => part.text)).toEqual(expected);
});

/*
 * Checks the levels, mirror images and right-to-left detection of the bidi engine on short texts.
 * Levels are compared as a string with one sign for each UTF-16 unit, so a level that slips by one
 * place shows.
 */
import { expect, test } from "vitest";
import { computeLevels, getMirror, hasRtlText } from "./bidi-engine.ts";

test.each([
  ["Latin and Hebrew", "abc אבג", "ltr", "0000111"],
  ["Latin around a space and a tab", "ab \tcd", "rtl", "221122"],
  ["a space at the end of the line", "abc ", "rtl", "2221"],
  ["a tab between Arabic words, with spaces before it", "سل \tسل", "ltr", "110011"],
  ["a joiner has no level", "س\u200dل", "ltr", "1x1"],
  ["an embedding's controls have none, and raise the text between", "\u202aa\u202c", "ltr", "x2x"],
  ["both units of a character beyond the first plane", "a\u{1e900}b", "ltr", "0110"],
  ["a paragraph separator changes nothing for what follows", "ab\u2029ab", "rtl", "22122"],
  ["the text decides by its first strong character", " سab", undefined, "1122"],
  ["but not by one inside an isolate", "\u2067س\u2069 1", undefined, "01000"],
])("%s", (_name, text, direction, levels) => {
  // 255 marks a character without a level. One "x" for it keeps the signs in step with the
  // offsets.
  const result = Array.from(computeLevels(text, direction).levels, (level) =>
    level === 255 ? "x" : level,
  );
  expect(result.join("")).toBe(levels);
});

test("an empty text has the level of its direction", () => {
  const levels = ["rtl", "ltr", "auto"].map((direction) => computeLevels("", direction));
  expect(levels.map(({ paragraphLevel }) => paragraphLevel)).toEqual([1, 0, 0]);
});

// As a separator the first letter falls back to the paragraph's level 0, while its neighbour keeps
// 1.
test("an override takes the place of the character's own class", () => {
  expect([...computeLevels("אב", "ltr", ["S"]).levels]).toEqual([0, 1]);
});

test("brackets have mirror images, letters none", () => {
  expect([..."(»a"].map((character) => getMirror(character.codePointAt(0)!))).toEqual([
    0x29,
    0xab,
    undefined,
  ]);
  // Arabic digits are not enough: they get an even level and still run from left to right. An
  // override control counts even before Latin letters.
  expect(["abc 123", "a א", "\u202eabc", "١٢"].map(hasRtlText)).toEqual([false, true, true, false]);
});

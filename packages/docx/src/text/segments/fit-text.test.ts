/*
 * Checks how spaceFitText fills a region of fixed width with text that is too short, a single
 * letter or too long.
 */
import { expect, test } from "vitest";
import { spaceFitText } from "./fit-text.ts";
import { textRun, textSegmentsOf } from "./segments-of.fixture.ts";

/** Runs of one region, 20 points wide; a character is 5 points wide. */
const regionOf = (...texts: readonly string[]) => {
  // The width is in twentieths of a point, and 7 and "+07" are one id once normalized.
  const segments = textSegmentsOf(
    texts.map((text, index) => textRun(text, { fitTextVal: 400, fitTextId: index ? "+07" : 7 })),
  );
  spaceFitText(segments, ({ text }) => text.length * 5);
  return segments.map((segment) => segment.fitText);
};

// Three characters leave 20 - 15 = 5 points for two gaps; eight need 40 and shrink by half.
test.each([
  ["spread over its width", ["ab", "c"], { perGapPt: 2.5, glyphScale: 1, trailingPadPt: 0 }],
  ["followed by a gap if it is one letter", ["a"], { perGapPt: 0, trailingPadPt: 15 }],
  ["condensed if it is too long", ["abcd", "efgh"], { perGapPt: 0, glyphScale: 0.5 }],
])("fit text is %s", (_name, texts, expected) => {
  const members = regionOf(...texts);
  expect(members.at(-1)).toMatchObject({ ...expected, isEnd: true });
  expect(new Set(members.map((member) => member?.regionIndex)).size).toBe(1);
});

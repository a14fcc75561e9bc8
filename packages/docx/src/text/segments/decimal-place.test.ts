/*
 * Looks up where numbers align in several languages. "12.50" in German has no comma, and a point
 * before two digits parts no thousands, so its place is behind "12", at 2.
 */
import { expect, test } from "vitest";
import { decimalPlace } from "./decimal-place.ts";
import { textRun, textSegmentsOf } from "./segments-of.fixture.ts";

test.each([
  ["1,234.56 kg", "en-US", 5],
  ["1.234,56", "de-DE", 5],
  ["1,234", "en-US", 5],
  ["1.234", "de-DE", 5],
  ["12.50", "de-DE", 2],
  ["12.50", undefined, 2],
  ["12.50", "no language", 2],
  ["none", "en-US", undefined],
])("%j in the language %s stands at its character %s", (text, lang, offset) => {
  const run = textRun(text, lang === undefined ? {} : { lang });
  expect(decimalPlace(textSegmentsOf([run]))?.offset).toBe(offset);
});

// The offset runs over all three texts: "1234.5" has its sign at 4.
test("a number may change its looks", () => {
  const texts = textSegmentsOf(["12", textRun("34", { bold: true }), ".5"]);
  expect(decimalPlace(texts)).toEqual({ offset: 4, isSign: true });
});

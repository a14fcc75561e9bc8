/*
 * Runs made-up faces through chartFontFamily and fontText and matches the weight in front; where
 * none is written, it is 400.
 */
import { expect, test } from "vitest";
import { chartFontFamily, fontText } from "./chart-fonts.ts";

test.each([
  ["Unheard Black", false, /^900 10px "Unheard Black"/],
  ["Unheard Light", false, /^10px /],
  ["Unheard Light", true, /^700 10px /],
])("what stands in for %s in a chart is as heavy (bold: %s)", (face, bold, font) => {
  expect(fontText({ size: 10, family: chartFontFamily({}, face, "minor"), bold })).toMatch(font);
});

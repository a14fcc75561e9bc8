/*
 * Runs formatNumber and customNumberFormat over tables of inputs and expected texts, one case per
 * row. The first table leaves the language at its default, the second passes one, and the third
 * gives a written sample in place of a format name.
 */
import { expect, test } from "vitest";
import { customNumberFormat } from "./custom-number-format.ts";
import { formatNumber } from "./number-formats.ts";

// Many rows stand at an edge: 781 is one past 30 rounds of 26 letters and gives nothing, while 11
// is one past ten circled signs and turns decimal.
test.each([
  [0, "upperRoman", "0"],
  [-3, "upperLetter", "-3"],
  [5, "none", ""],
  [2.5, "decimal", "2.5"],
  [1994, "lowerRoman", "mcmxciv"],
  [28, "lowerLetter", "bb"],
  [781, "lowerLetter", ""],
  [10, "decimalZero", "10"],
  [9, "decimalZero", "09"],
  [20, "decimalEnclosedCircle", "⑳"],
  [11, "decimalEnclosedCircleChinese", "11"],
  [255, "hex", "FF"],
  [4, "numberInDash", "- 4 -"],
  [116, "hebrew1", "קטז"],
  [23, "hebrew2", "תא"],
  [15, "ganada", "가"],
  [24, "koreanLegal", "스물넷"],
  [101, "chineseCounting", "一〇一"],
  [11, "chineseCounting", "十一"],
  [110, "chineseCountingThousand", "一百一十"],
  [10_010, "chineseCountingThousand", "一万零一十"],
  [2005, "chineseCountingThousand", "二千零五"],
  [1111, "japaneseCounting", "千百十一"],
  [10_000, "koreanCounting", "일만"],
  [110, "ideographLegalTraditional", "壹佰壹拾"],
  [2, "decimalEnclosedParen", "⑵"],
  [21, "decimalEnclosedFullstop", "21"],
  [10, "ideographTraditional", "癸"],
  [12, "ideographZodiac", "亥"],
  [11, "ideographZodiacTraditional", "甲戌"],
  [2, "irohaFullWidth", "ロ"],
  [1, "ordinal", "1st"],
  [112, "ordinal", "112th"],
  [122, "ordinal", "122nd"],
  [21, "cardinalText", "Twenty-one"],
  [1115, "cardinalText", "One thousand one hundred fifteen"],
  [12, "ordinalText", "Twelfth"],
  [30, "ordinalText", "Thirtieth"],
  [101, "ordinalText", "One hundred first"],
  [7, "unheardOf", "7"],
])("writes %d as %s", (number, format, text) => {
  expect(formatNumber(number, format)).toBe(text);
});

// 0 gets no dot in German because endings are asked for from 1 upwards.
test.each([
  [3, "ordinalText", "fr-FR", "3"],
  [1, "ordinal", "fr-FR", "1er"],
  [21, "ordinal", "fr", "21e"],
  [2, "ordinal", "de-CH", "2."],
  [22, "ordinal", "sv-SE", "22:a"],
  [3, "ordinal", "ja-JP", "3"],
  [0, "ordinal", "de-DE", "0"],
])("writes %d as %s in the language %s", (number, format, language, text) => {
  expect(formatNumber(number, format, language)).toBe(text);
});

// After a sample 28 is "ab", though the format lowerLetter writes "bb". Samples such as "•" leave
// the plain number.
test.each([
  [7, "(1), (2), (3), ...", "(7)"],
  [12, "001, 002, 003, ...", "012"],
  [7, "٠١", "٠٧"],
  [28, "a, b, c, ...", "ab"],
  [2, "A.", "B."],
  [4, "i)", "iv)"],
  [3, "第1章", "3"],
  [3, "•", "3"],
  [-1, "01", "-1"],
])("writes %d after the sample %s", (number, pattern, text) => {
  expect(customNumberFormat(number, pattern)).toBe(text);
});

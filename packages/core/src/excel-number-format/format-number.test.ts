/*
 * Pins the text painted for given values, codes and locales, mostly as tables of input and
 * expected string. Plain numbers go through formatNumberWithCode; the cell cases mostly take the
 * cell functions, which first clear the rests of sums or fit the number to a width. Offsets for
 * held breaks and fills are checked beside the text, and bestFraction is measured against a
 * brute-force search.
 */
import { describe, expect, test } from "vitest";
import {
  formatCellNumber,
  formatCellText,
  formatNumberWithCode,
  formatTextValue,
} from "./format-number.ts";
import { joinFormattedText, maskHeldBreaks } from "./formatted-text.ts";
import { bestFraction } from "./fraction-section.ts";
import { generalCellText } from "./general-section.ts";

/**
 * The locale is fixed, so that the expected separators do not depend on the region the tests run
 * in.
 */
const shown = (value: number, code: string, locale = "en-US") =>
  formatNumberWithCode(value, code, false, locale).text;

describe("numbers", () => {
  // Several rows guard a carry or a blank. 12 as "?,???" gives three blanks: two for the empty
  // places and one for the separator between them. 99999 as "0.0E+0" rounds up to 10.0 and has to
  // move the exponent to 5.
  test.each([
    [-1234.5, "#,##0.00;(#,##0.00)", "(1,234.50)"],
    [-1234.5, "#,##0.00", "-1,234.50"],
    [-5, "0;0", "5"],
    [0, '0;-0;"zero"', "zero"],
    [-5, "0;;", ""],
    [50, "[>100]0;[<0]0", "#"],
    [-5, '[<0]"neg "0;0', "neg 5"],
    [-5, '[<1000]0;0.0,"K"', "-5"],
    [-25, "[<=-25]0.0;[>=25]0.00;0", "-25.0"],
    [-25, "[>=25]0.00;[<=-25]0.0;0", "25.0"],
    [0.256, "0.0%", "25.6%"],
    [0.00035, "0.00%", "0.04%"],
    [12, "[<10]0.0", "12"],
    [12, "?,???", "   12"],
    [-0.5, "0%", "-50%"],
    [1.5, "0.##", "1.5"],
    [0, "#", ""],
    [5, "00", "05"],
    [0, '_(* "-"??_)', " -   "],
    [1234567, "0,", "1235"],
    [1234567, '0.0,,"M"', "1.2M"],
    [1234567, "#,##0,.0", "1,234.6"],
    [-5000, "0;#,##0.0,", "5.0"],
    [123456789, "000-00-0000", "123-45-6789"],
    [5551234567, "(000) 000-0000", "(555) 123-4567"],
    [3, "00\\:00", "00:03"],
    [5, "0###", "05"],
    [12345, "#0#######", "012345"],
    [0.5, "#.0?", ".5 "],
    [1.005, "0.00", "1.01"],
    [9.995, "0.00", "10.00"],
    [12345, "0.00E+00", "1.23E+04"],
    [0.000123, "0.0E+0", "1.2E-4"],
    [12345, "##0.0E+0", "12.3E+3"],
    [99999, "0.0E+0", "1.0E+5"],
    [1234, "0.0E-0", "1.2E3"],
    [0, "0.00E+00", "0.00E+00"],
    [2.5, "# ?/?", "2 1/2"],
    [2, "# ?/?", "2"],
    [0, "# ?/?", "0"],
    [0.25, "# ?/?", "1/4"],
    [-2.5, "# ?/?", "-2 1/2"],
    [2.5, "?/?", "5/2"],
    [0.999, "# ?/4", "1"],
    [1.75, "0 ?/8", "1 6/8"],
    [0.333, "# ??/??", "1/3"],
    [-3.5, 'General" kg"', "-3.5 kg"],
    [-3.5, "General;-General", "-3.5"],
    [2, "[$€-407]General", "€2"],
    [2, "[$€-407]#,##0.00", "€2.00"],
    [-1234.5, "#,##0.00 [$€-407]", "-1,234.50 €"],
    [0.1 + 0.2, "General", "0.3"],
    [1234.5678901, "General", "1234.56789"],
    [1e21, "General", "1e+21"],
    [1e-7, "General", "0.0000001"],
    [-2.5e-12, "General", "-2.5E-12"],
    [-7, "@", "-7"],
    [10_050, "[DBNum1][$-804]General", "一万〇五十"],
    [-1_234_567_890, '[DBNum2][$-804]General"元"', "-壹拾贰亿叁仟肆佰伍拾陆万柒仟捌佰玖拾元"],
    [105, "[DBNum2][$-804]0.0", "壹零伍.零"],
    [105, "[DBNum2][$-zh-CN]General", "壹佰零伍"],
    [1234, "[DBNum3][$-411]#,##0", "１,２３４"],
    [15, "[$-2000401]0.0", "١٥.٠"],
  ])("%d as %s is %j", (value, code, text) => {
    expect(shown(value, code)).toBe(text);
  });

  test("languages bring their own separators, and hold lines together at groups", () => {
    expect(shown(1234.5, "#,##0.00", "de-DE")).toBe("1.234,50");
    // The offsets count in the finished text 1,234,567.50, where the commas stand at 1 and 5.
    expect(formatNumberWithCode(1234567.5, "#,##0.00", false, "en-US").heldBreaks).toEqual([1, 5]);
    const joined = joinFormattedText(["≤ ", { text: "1,234", heldBreaks: [1] }]);
    expect(joined).toEqual({ text: "≤ 1,234", heldBreaks: [3] });
    // Only a separator that is white space is masked, by one character for one, so later offsets
    // stay valid; a comma gives null.
    expect(maskHeldBreaks("1\u00a0234 km", [1])).toBe("10234 km");
    expect(maskHeldBreaks("1,234", [1])).toBeNull();
  });

  test("a fraction is the nearest that its denominator allows", () => {
    for (let at = 0; at < 400; at += 1) {
      const value = (at * 0.618_033_988_7) % 1;
      const [top, bottom] = bestFraction(value, 99);
      let best = Number.POSITIVE_INFINITY;
      for (let under = 1; under <= 99; under += 1) {
        // For each denominator the nearest numerator is tried, which leaves the smallest error
        // that any fraction up to 99 can reach.
        best = Math.min(best, Math.abs(Math.round(value * under) / under - value));
      }
      expect(bottom).toBeLessThanOrEqual(99);
      // The errors are compared, not the fractions, since 1/2 and 2/4 are equally near.
      expect(Math.abs(top / bottom - value)).toBeCloseTo(best, 12);
    }
  });
});

// A blank text has to stay blank, although Number would read it as 0. The text section in the
// "abc" row is not applied here; formatCellText does that.
test.each([
  ["12.5", "0.00", "12.50"],
  [" ", "0.00", " "],
  ["abc", '0;0;0;"x"@', "abc"],
  ["0x10", "0", "16"],
  ["1.2.3", "0", "1.2.3"],
])("the text %j as %s is %j", (text, code, result) => {
  expect(formatTextValue(text, code, false, false, "en-US")).toBe(result);
});

test("a numeric text without a code takes the language's decimal sign", () => {
  expect(formatTextValue("12.5", undefined, false, true, "de-DE")).toBe("12,5");
  expect(formatTextValue("12.5", undefined, false, false, "de-DE")).toBe("12.5");
});

describe("cells", () => {
  // The minus sign is not counted in the room: -0.333333333 has twelve characters in a room of 11.
  // A power of ten needs at least five, as 1E+06 does, so a room of 4 gives undefined.
  test.each([
    [0.0000005, 11, "0.0000005"],
    [0.123456789, 11, "0.123456789"],
    [0.123456789, 6, "0.1235"],
    [-1 / 3, 11, "-0.333333333"],
    [0.0000123456789, 11, "1.23457E-05"],
    [12345678901.5, 11, "12345678902"],
    [123456789012, 11, "1.23457E+11"],
    [1234567.891, 5, "1E+06"],
    [1234567.891, 4, undefined],
  ])("%d without a format, in %d characters, is %j", (value, room, text) => {
    expect(generalCellText(value, ".", room)).toBe(text);
  });

  // The last row has sixteen digits. Whole numbers skip the rounding to fifteen, which would turn
  // its final 1 into a 0.
  test.each([
    [1.1 * 1.15, "0.00", "1.27"],
    [-94617.42499999999, "#,##0.00", "-94,617.43"],
    [4111111111111111, "0", "4111111111111111"],
  ])("%d as %s is %j, whatever sums left behind", (value, code, text) => {
    expect(formatCellNumber(value, code, false, "en-US").text).toBe(text);
  });

  // An empty fourth section hides the text, while a code with no text section leaves it alone,
  // unless its single section is nothing but literal text.
  test.each([
    ["Ann", "0;0;0;", ""],
    ["Ann", '"Dr. "@', "Dr. Ann"],
    ["Ann", "0.00", "Ann"],
    ["Ann", '"yes"', "yes"],
  ])("the text %j as %s is %j", (text, code, shownText) => {
    expect(formatCellText(text, code).text).toBe(shownText);
  });

  test("an account's sign stands at one edge of its cell, the amount at the other", () => {
    const { text, fill } = formatNumberWithCode(-5, '_($* #,##0_);_($* (#,##0);"-"', false);
    // The fill sits at offset 2, right behind the blank and the dollar sign, so the widening
    // happens between the sign and the amount.
    expect([text, fill]).toEqual([" $(5)", { at: 2, text: " " }]);
  });

  // The expected text is the bare 5, not a 5 padded with zeros to a million places.
  test("a code longer than any honest one costs nothing", () => {
    expect(shown(5, "0".repeat(1_000_000))).toBe("5");
  });
});

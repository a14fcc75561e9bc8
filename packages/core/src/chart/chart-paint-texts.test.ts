/*
 * Checks that the texts collected from a chart cover whatever the number and date formatters print
 * for it. `characters` flattens the collected texts into a set, and each printed character is
 * looked up there. Extra characters in the set do no harm; a missing one fails the test.
 */
import { describe, expect, test } from "vitest";
import { formatBuiltinDate } from "../excel-number-format/built-in-dates.ts";
import { formatNumberText } from "../excel-number-format/format-number.ts";
import { collectChartPaintTexts } from "./chart-paint-texts.ts";

/**
 * Sets and spreads both split strings by code point, so a surrogate pair counts as one character
 * on either side.
 */
const characters = (chart: unknown, locale: string) =>
  new Set(collectChartPaintTexts(chart, locale).join(""));

describe("what a chart can paint", () => {
  test("every printed character is in the list, for random codes, values and languages", () => {
    const pieces = [
      "0",
      "#,##0.00",
      "yyyy",
      "mmm",
      "mmmm",
      "dddd",
      "h:mm AM/PM",
      "[h]",
      "[Q]",
      "[QQ]",
      "aaa",
      '"é"',
      "[$-411]ggge",
      "[$-407]",
      "General",
      "0.0E+0",
      "# ?/?",
      ";",
      "%",
      " ",
    ];
    const locales = [
      "en-US",
      "de-DE",
      "fr-FR",
      "ja-JP",
      "ar-EG",
      "th-TH",
      "hi-IN",
      "pl-PL",
      "ru-RU",
      "fa-IR",
    ];
    // A fixed seed makes each run try the same codes. The first step gives 117649, and `random(4)`
    // makes 1 of it, so the first code has two pieces. An added or reordered call changes all that
    // follow.
    let seed = 7;
    const random = (below: number) => {
      seed = (seed * 16807) % 2147483647;
      return seed % below;
    };
    for (let round = 0; round < 600; round += 1) {
      const code = Array.from({ length: 1 + random(4) }, () => pieces[random(pieces.length)]).join(
        "",
      );
      const locale = locales[random(locales.length)] ?? "en-US";
      const listed = characters({ formatCode: code }, locale);
      const printed = formatNumberText(random(90000) + random(1000) / 1000, code, false, locale);
      // Code and locale stand on both sides so that a failure names the case.
      expect({
        code,
        locale,
        missing: [...printed].filter((character) => !listed.has(character)),
      }).toEqual({
        code,
        locale,
        missing: [],
      });
    }
  });

  test("names follow the code's language, and faces are no texts", () => {
    const texts = collectChartPaintTexts(
      {
        chartType: "regionMap",
        formatCode: "[$-40C]mmmm",
        fontFace: "Nobody",
        series: [{ name: "Nord" }],
      },
      "en-US",
    );
    // The code's own language tag wins over the locale passed in, hence a French month under
    // "en-US".
    expect(texts).toEqual(expect.arrayContaining(["février", "Nord"]));
    expect(texts).not.toContain("Nobody");
  });

  test("dates are listed in the digits and calendars of every language", () => {
    for (const locale of ["en-US", "ar-EG", "th-TH", "fa-IR", "bg-BG", "ko-KR"]) {
      const listed = characters({ catFormatBuiltinId: 22 }, locale);
      // The fraction .9 adds a time of day, 21:36, to the date.
      const printed = formatBuiltinDate(22, 45_678.9, false, locale) ?? "";
      expect([...printed].filter((character) => !listed.has(character))).toEqual([]);
    }
  });
});

import { describe, expect, test } from "vitest";
import { formatNumberText } from "../excel-number-format/format-number.ts";
import { collectChartPaintTexts, isKnownChartImage } from "./chart-paint-texts.ts";

const characters = (chart: unknown, locale: string) => {
  const texts = collectChartPaintTexts(chart, locale);
  return texts === "all" ? "all" : new Set(texts.join(""));
};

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
      if (listed === "all") continue;
      const printed = formatNumberText(random(90000) + random(1000) / 1000, code, false, locale);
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
        formatCode: "[$-40C]mmmm",
        fontFace: "Nobody",
        series: [{ name: "Nord" }],
      },
      "en-US",
    );
    expect(texts).toEqual(expect.arrayContaining(["février", "Nord"]));
    expect(texts).not.toContain("Nobody");
  });

  test("what has no bound is all characters", () => {
    expect(collectChartPaintTexts({ chartType: "regionMap" }, "en-US")).toBe("all");
    expect(
      collectChartPaintTexts({ fill: { imagePath: "c.heic", mimeType: "image/heic" } }, "en-US"),
    ).toBe("all");
    expect(collectChartPaintTexts({ catFormatBuiltinId: 22 }, "ar-EG")).toBe("all");
    expect(collectChartPaintTexts({ catFormatBuiltinId: 22 }, "en-US")).toContain(" :");
  });
});

test("known pictures are told by ending or type", () => {
  expect(isKnownChartImage("b.EMF", undefined)).toBe(true);
  expect(isKnownChartImage("a.png", "image/PNG")).toBe(true);
  expect(isKnownChartImage("a.png", undefined)).toBe(false);
});

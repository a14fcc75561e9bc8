/*
 * Pins down how font names are read from CSS family lists, document text, language tags and chart
 * objects. The checks are tables of literal inputs and expected answers, so each test stands alone
 * and shares no state. Names written by `cssString` are fed back to `parseFontFamilyList`, which
 * ties the writer and the reader together.
 */
import { describe, expect, test } from "vitest";
import { chartFontFamilies } from "./chart-font-families.ts";
import { cjkLanguageOfFamily, regionOfLanguage, scriptFamilies } from "./cjk-language.ts";
import { cssString } from "./css-family.ts";
import { classifyFamily } from "./family-class.ts";
import { fontFamilyKey, normalizeFamilyKey } from "./family-key.ts";
import { parseFontFamilyList } from "./family-list.ts";

describe("family lists", () => {
  test("items keep their text, and names lose quotes, escapes and extra spaces", () => {
    // The escape `\41` is the letter A, and the space behind it only ends the escape, so `\41 x`
    // reads as "Ax". Quoted 'serif' is an ordinary family name; only the bare word is generic.
    expect(parseFontFamilyList(`"A \\"B\\" \\41 x", Two   Words , serif, 'serif'`)).toEqual([
      { text: `"A \\"B\\" \\41 x"`, name: `A "B" Ax`, generic: false },
      { text: "Two   Words", name: "Two Words", generic: false },
      { text: "serif", name: "serif", generic: true },
      { text: "'serif'", name: "serif", generic: false },
    ]);
    // Code point 0 turns into U+FFFD, and hex 110000, one past the last code point, is capped at
    // 10FFFF.
    expect(parseFontFamilyList(`"\\0 \\110000 "`)?.[0]?.name).toBe("\ufffd\u{10ffff}");
    expect(parseFontFamilyList("Arial,")).toHaveLength(1);
  });

  test.each(["", " ", '"open', '"a" b, c', "a,, b", ", a", "Arial, "])("%j is no list", (text) => {
    expect(parseFontFamilyList(text)).toBeUndefined();
  });

  test("a quoted name reads back whole, whatever it holds", () => {
    // The digit after U+007F matters: a hex escape written without an end would take the 1 as its
    // own next digit.
    for (const name of ['a\n;color:red;x:"', "back\\slash", "tab\there", "\u007f1", "游ゴシック"]) {
      expect(parseFontFamilyList(cssString(name))?.[0]?.name).toBe(name);
    }
    // A raw line break would end a CSS string early, so it has to be written as an escape.
    expect(cssString("a\nb")).not.toContain("\n");
  });
});

test("family keys look through quotes only where documents write them", () => {
  expect(fontFamilyKey(` "Open Sans" `)).toBe("open sans");
  expect(normalizeFamilyKey(` "Open Sans" `)).toBe('"open sans"');
});

// A region suffix outranks the name before it: "KaiTi" alone gives sc, "KaiTi TC" gives tc.
test.each([
  ["Noto Sans CJK JP", "jp"],
  ["Noto Serif HK", "hk"],
  ["MS Mincho", "jp"],
  ["ＭＳ Ｐ明朝", "jp"],
  ["Yu Gothic UI", "jp"],
  ["Malgun Gothic", "kr"],
  ["HYGothic-Medium", "kr"],
  ["Lucida Calligraphy", undefined],
  ["SimSun", "sc"],
  ["PMingLiU", "tc"],
  ["DFKai-SB", "tc"],
  ["KaiTi TC", "tc"],
  ["KaiTi", "sc"],
  ["Calibri", undefined],
  ["", undefined],
])("the family %s speaks for %s", (family, language) => {
  expect(cjkLanguageOfFamily(family)).toBe(language);
});

// Ideographs without a known language fall back to the Japanese fonts. Hangul in the same text
// turns them Korean, even in a document of sc. Accented Latin asks for nothing.
test.each([
  ["漢字", undefined, ["Noto Sans JP", "Noto Serif JP"]],
  ["漢字", "tc", ["Noto Sans TC", "Noto Serif TC"]],
  ["漢字", "hk", ["Noto Sans HK"]],
  ["漢字 한글", "sc", ["Noto Sans KR", "Noto Serif KR"]],
  ["Ünïcödé", undefined, []],
  ["Ελλάς ไทย", undefined, ["Noto Sans", "Noto Serif", "Noto Sans Thai"]],
] as const)("%s in a document of %s asks for %o", (text, language, families) => {
  expect(scriptFamilies(text, language)).toEqual(families);
});
test("ideographs beside Hangul are Chinese where the text says so", () => {
  const families = ["Noto Sans KR", "Noto Serif KR", "Noto Sans SC", "Noto Serif SC"];
  // The third argument adds the Chinese fonts behind the Korean ones; `toEqual` checks that order
  // too.
  expect(scriptFamilies("漢字 한글", "sc", true)).toEqual(families);
});

// A region in the tag beats its script: zh-Hant-HK gives hk, not tc.
test.each([
  ["zh-Hant-HK", "hk"],
  ["zh-TW", "tc"],
  ["zh", "sc"],
  ["ja-JP", "jp"],
  ["en", undefined],
])("%s reads the fonts of %s", (tag, region) => {
  expect(regionOfLanguage(tag)).toBe(region);
});

// Single words don't decide the class: "Gothic" is mono in MS Gothic but sans in Century Gothic,
// and "Typewriter" is mono for Lucida but serif for American.
test.each([
  ["Courier New", "mono"],
  ["MS Gothic", "mono"],
  ["Noto Serif JP", "serif"],
  ["Times New Roman", "serif"],
  ["ＭＳ Ｐ明朝", "serif"],
  ["Noto Sans Mono", "mono"],
  ["Lucida Sans Typewriter", "mono"],
  ["American Typewriter", "serif"],
  ["Century Gothic", "sans"],
  ["Lucida Sans", "sans"],
  ["Calibri", "sans"],
])("%s counts as %s", (family, kind) => {
  expect(classifyFamily(family)).toBe(kind);
});

test("a chart names its fonts once, wherever they stand", () => {
  const title = { fontFace: "+mn-lt", size: 12 };
  const chart = {
    themeMinorFontLatin: "Calibri",
    title,
    axes: [{ titleFontFace: "+mj-lt" }, { labelFontFace: " Georgia " }, { fontFace: "  " }, title],
  };
  // The chart holds itself, so the search must end on cycles, and `title` is reached twice. Theme
  // references never come out as names, " Georgia " is trimmed and the blank name is dropped.
  expect(chartFontFamilies(Object.assign(chart, { self: chart }))).toEqual(["Calibri", "Georgia"]);
});

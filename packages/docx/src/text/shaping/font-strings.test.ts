/*
 * Checks the CSS family lists and generic families that come from a small font table. The first
 * test compares the start of each list and its last two entries, and leaves the long middle open.
 * The second looks for East Asian fonts by name, with and without a region.
 */
import { expect, test } from "vitest";
import { fallbackFamilyList, genericFamilyOf, readFontTable } from "./font-strings.ts";

/**
 * Twice and twice share one key but state different classes, so neither counts and the name alone
 * gives sans-serif.
 */
const table = readFontTable({
  fontFamilyClasses: { Corporate: "roman", Ledger: "modern", Twice: "roman", twice: "swiss" },
  fontFamilyPitches: { Ledger: "fixed" },
  fontFamilyAlternates: {
    Switzerland: "Not here, Times New Roman",
    Antique: "Garamond",
    Georgia: "Georgia",
    "MS Gothic": "ＭＳ ゴシック",
  },
});

test.each([
  ["Corporate", '"Corporate", "Times New Roman"', "serif"],
  ["Ledger", '"Ledger", "Courier New"', "monospace"],
  ["Switzerland", '"Switzerland", "Not here", "Times New Roman"', "sans-serif"],
  ["Antique", '"Antique", "Garamond"', "serif"],
  ["MS Gothic", '"MS Gothic", "ＭＳ ゴシック"', "monospace"],
  ["Twice", '"Twice", "Arial"', "sans-serif"],
  ["Georgia", '"Georgia", "Wide Serif", "Times New Roman"', "serif"],
  ["Meiryo UI", '"Meiryo UI", "Meiryo"', "sans-serif"],
  ["Amiri", '"Amiri", "Noto Naskh Arabic"', "serif"],
  ["Traditional Arabic", '"Traditional Arabic", "Small Naskh", "Noto Naskh Arabic"', "serif"],
  ['Bad"; x', '"Bad\\"; x", "Arial"', "sans-serif"],
  ["monospace", '"Courier New"', "monospace"],
])("%s falls back to %s … %s", (family, start, generic) => {
  const list = fallbackFamilyList(family, table);
  expect(list.slice(0, start.length)).toBe(start);
  expect(list.split(", ").slice(-2)).toEqual([generic, '"Noto Sans Tamil"']);
  expect(genericFamilyOf(family, table)).toBe(generic);
});

test("the language of a text decides between East Asian fonts, that of a family before it", () => {
  const place = (family: string, name: string, region?: "sc" | "kr") =>
    fallbackFamilyList(family, table, region).includes(name);
  expect(place("Arial", "Noto Sans JP")).toBe(true);
  expect(place("Arial", "Noto Sans SC", "sc")).toBe(true);
  expect(place("Arial", "Noto Sans JP", "sc")).toBe(false);
  // Malgun Gothic is a Korean family, so its own country wins over the region sc of the text.
  expect(place("Malgun Gothic", "Noto Sans KR", "sc")).toBe(true);
});

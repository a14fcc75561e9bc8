/*
 * The encoding tables are compared code by code with a published library, then characters, texts
 * and runs are mapped under different probes. The probes stand for what a machine can draw: native
 * for the font's own sign, monochrome for a sign in the text's colour. Leaving one out is a case
 * of its own, not the same as answering no.
 */
import { codePoint } from "dingbat-to-unicode";
import { expect, test } from "vitest";
import { primarySymbols } from "./symbol-encoding.ts";
import {
  isSymbolFont,
  mapSymbolFontChar,
  mapSymbolFontRuns,
  mapSymbolFontText,
} from "./symbol-font.ts";

const yes = () => true;
const no = () => false;

test("the tables agree with published ones", () => {
  // Mathematical signs for their typewriter look-alikes, plain bullets for pictures.
  const corrections = new Map([
    ["symbol 27", "∋"],
    ["symbol 2a", "∗"],
    ["symbol 7e", "∼"],
    ["symbol f0", undefined],
    ["wingdings 6c", "●"],
    ["wingdings 6e", "■"],
    ["wingdings 2 a1", "▪"],
    ["webdings 63", "□"],
    ["webdings 67", "■"],
  ]);
  for (const [font, table] of Object.entries(primarySymbols)) {
    if (font === "monotype sorts" || font === "zapfdingbats") continue;
    for (let code = 0x20; code <= 0xff; code++) {
      const name = `${font} ${code.toString(16)}`;
      const published = codePoint(
        font.replace(/\b\w/g, (c) => c.toUpperCase()),
        code,
      )?.string;
      // The lookup asks has before get because "symbol f0" is listed as undefined: the table must
      // leave that code out. Codes that neither side knows compare as undefined too, so a surplus
      // entry in a table fails as well as a wrong one.
      const expected = corrections.has(name) ? corrections.get(name) : published;
      expect(table().get(code), name).toBe(expected);
    }
  }
});

test("only symbol fonts count, whatever their case", () => {
  expect(["Wingdings ", "WEBDINGS", "Symbol", "Monotype Sorts"].every(isSymbolFont)).toBe(true);
  // A lookup in a plain object would find "constructor" among the inherited properties.
  expect(["Marlett", "Wingdings 4", "constructor"].some(isSymbolFont)).toBe(false);
});

// Codes count from 0xf000 or from zero: U+F0FC and U+00FC are both 0xfc, and U+F100 is one past
// the last code, 0xff. U+F0FB gives 🗶 here, but the plainer ✗ where no probes are passed.
test.each([
  ["without probes the plain sign serves", "\uf0fc", {}, "✓"],
  ["shifted or not", "\u00fc", {}, "✓"],
  ["a missing font gives the very sign", "\uf0fb", { native: no, monochrome: yes }, "🗶"],
  ["a colour picture is no letter", "K", {}, undefined],
  ["unless it draws in the text's colour", "K", { monochrome: yes }, "😐\ufe0e"],
  ["a font that draws the sign keeps it", "\u00fc", { native: yes }, undefined],
  ["no code of the font", "\u0100", { native: no }, undefined],
  ["beyond the shifted codes", "\uf100", { native: no }, undefined],
])("%s", (_name, character, probes, text) => {
  expect(mapSymbolFontChar(character, "wingdings", probes)?.text).toBe(text);
});

test("old bullets are dots and arrows, not letters", () => {
  for (const family of ["Monotype Sorts", "ZapfDingbats"]) {
    // Both families share one table, so "l" (0x6c) is ● and "þ" (0xfe) is ➾ in either.
    expect(mapSymbolFontText("ln4äåþ", family)).toBe("●■✔\ufe0e➤➥➾");
  }
});

test("brackets that the font draws go shifted, or mapped where that is not kept", () => {
  const probes = { native: yes, keepsShifted: yes };
  // The bracket is 0x28, so shifted it is U+F028; mapped stays false because the font itself still
  // draws it.
  const shifted = { text: "\uf028", mapped: false };
  expect(mapSymbolFontChar("(", "wingdings", probes)).toEqual(shifted);
  expect(mapSymbolFontChar("(", "wingdings", { native: yes, keepsShifted: no })).toEqual({
    text: "🕿",
    mapped: true,
  });
});

test("an unknown font's signs are the letters that were typed, unless it draws them", () => {
  const shown = (native?: () => boolean) =>
    mapSymbolFontRuns("x\uf041\uf02a", "Bar Code", native && { native });
  // Taking 0xf000 from U+F041 and U+F02A leaves "A" and "*". Without a probe the codes stay as
  // they are, just as when the font draws them.
  expect([shown(no), shown(yes), shown()]).toEqual([
    [{ text: "xA*", mapped: false }],
    [{ text: "x\uf041\uf02a", mapped: false }],
    [{ text: "x\uf041\uf02a", mapped: false }],
  ]);
});

test("a text falls into runs of ordinary and authored characters", () => {
  expect(mapSymbolFontRuns("a\uf0fc\uf0fb", "Wingdings")).toEqual([
    { text: "a", mapped: false },
    { text: "✓✗", mapped: true },
  ]);
  expect(mapSymbolFontRuns("AB", "Arial")).toEqual([{ text: "AB", mapped: false }]);
  expect(mapSymbolFontText("\uf0a7", "Symbol")).toBe("♣\ufe0e");
});

test("a no-break space stays one, and is drawn by an ordinary font", () => {
  // Both characters have the low byte 0xa0, but only the shifted one becomes the euro sign. The
  // typed space counts as mapped even where the font is native.
  const shown = mapSymbolFontRuns("\u00a0\uf0a0", "Symbol", { native: no, monochrome: yes });
  expect(shown).toEqual([{ text: "\u00a0€", mapped: true }]);
  expect(mapSymbolFontRuns("\u00a0", "Symbol", { native: yes })[0]?.mapped).toBe(true);
});

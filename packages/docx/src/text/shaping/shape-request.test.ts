/*
 * Checks the two decisions behind a run's font: which of the four slots a character falls in, and
 * which family that slot then gets from the theme and the run's own fonts.
 */
import { expect, test } from "vitest";
import { classifyFontSlot, slotFontFamily } from "./shape-request.ts";
import type { FontSelection, FontSlot } from "./shaping-records.ts";

const noFonts = {
  ascii: undefined,
  highAnsi: undefined,
  eastAsia: undefined,
  complexScript: undefined,
};

const eastAsia = { fontHint: "eastAsia" } as const;

// With the hint, · moves to East Asian whatever the language, é needs a Chinese language as well,
// and ā (U+0101) gets there by charset 86 although the language is Japanese.
test.each<[string, Parameters<typeof classifyFontSlot>[1], string | undefined, FontSlot]>([
  ["a", {}, undefined, "ascii"],
  ["a", { complexScript: true }, undefined, "complexScript"],
  ["·", {}, undefined, "highAnsi"],
  ["·", eastAsia, undefined, "eastAsia"],
  ["é", eastAsia, undefined, "highAnsi"],
  ["é", { ...eastAsia, eastAsiaLanguage: "zh_CN" }, undefined, "eastAsia"],
  ["ā", { ...eastAsia, eastAsiaLanguage: "ja-JP" }, "86", "eastAsia"],
  ["“", {}, undefined, "highAnsi"],
  ["一", { complexScript: true }, undefined, "complexScript"],
  ["一", { complexScript: true, ...eastAsia }, undefined, "eastAsia"],
  ["א", {}, undefined, "ascii"],
  ["😀", {}, undefined, "eastAsia"],
])(
  "%s in a run with %o and charset %s is set in the font for %s",
  (character, facts, charset, slot) => {
    expect(classifyFontSlot(character.codePointAt(0)!, facts, charset)).toBe(slot);
  },
);

test("a theme font replaces the run's own, and a slot without a font takes the first one", () => {
  const selection: FontSelection = {
    fonts: { ...noFonts, ascii: "Arial", eastAsia: "Batang" },
    themeFonts: { ...noFonts, ascii: "Cambria" },
    themeFontPresence: { ...noFonts, eastAsia: false },
    weight: 400,
    style: "normal",
  };
  expect(slotFontFamily(selection, "ascii")).toBe("Cambria");
  // This slot has no font of either kind, so it asks the ASCII slot, where the theme goes first
  // again.
  expect(slotFontFamily(selection, "highAnsi")).toBe("Cambria");
  // A presence of false rules the theme out before its font is looked at.
  expect(slotFontFamily(selection, "eastAsia")).toBe("Batang");
});

/*
 * Two checks of the paragraph and letter markup, each on small hand-made formats with only the
 * font names or scheme colours that the case needs. The first looks up the bullet's font among the
 * children of the paragraph, the other the colour inside the list of effects.
 */
import { expect, test } from "vitest";
import { child } from "../xml/xml-element.ts";
import { lettersMarkup, paragraphMarkup } from "./format-markup.ts";

test("numbers are not set in the font of the sign that the bullet had before", () => {
  const bullet = { hasBullet: true, bulletHasFont: true, bulletFont: 0 };
  const sources = {
    fonts: ["Wingdings"],
    schemeColor: () => undefined,
    schemeHex: () => undefined,
    bulletPictures: [],
  };
  const fontOf = (numbering?: { scheme: number; start: number }) =>
    paragraphMarkup(
      "a:pPr",
      bullet,
      { paragraph: {} },
      sources,
      numbering && { added: { numbering } },
    )
      .children.find(({ name }) => name.startsWith("a:buFont"))
      ?.attributes.get("typeface");
  expect(fontOf()).toBe("Wingdings");
  // Scheme 3 makes the bullet a number, so the font element is `a:buFontTx`, which has no
  // typeface.
  expect(fontOf({ scheme: 3, start: 1 })).toBeUndefined();
});

test.each([
  ["light ones cast a black shadow", { shadow: true, color: 0 }, {}, "000000"],
  ["black ones a light shadow", { shadow: true }, {}, "C0C0C0"],
  ["a new colour changes the shadow", { color: 0 }, { shadow: true }, "000000"],
  ["none is left without one", { shadow: false }, { shadow: true }, undefined],
])("the shadow of letters: %s", (_name, letters, below, expected) => {
  // Place 0 is white and place 1, that of usual text, is black.
  const schemeHex = (index: number) => ["FFFFFF", "000000"][index];
  const sources = { fonts: [], schemeColor: () => undefined, schemeHex, bulletPictures: [] };
  const effects = child(lettersMarkup("a:rPr", letters, below, sources), "a:effectLst");
  expect(effects).toBeDefined();
  expect(effects?.children[0]?.children[0]?.attributes.get("val")).toBe(expected);
});

import { expect, test } from "vitest";
import { paragraphMarkup } from "./format-markup.ts";

test("numbers are not set in the font of the sign that the bullet had before", () => {
  const fonts = [{ name: "Wingdings", isSymbol: true }];
  const bullet = { hasBullet: true, bulletHasFont: true, bulletFont: 0 };
  const sources = { fonts, schemeColor: () => undefined, bulletPictures: [] };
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
  expect(fontOf({ scheme: 3, start: 1 })).toBeUndefined();
});

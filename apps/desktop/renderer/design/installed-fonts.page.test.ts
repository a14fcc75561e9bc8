/*
 * Compares drawn signs and reads document.fonts, so it needs a real page.
 */
import { expect, test } from "vitest";
import { canShow } from "./installed-fonts.ts";

test("Signs without a font are told from those that have one", () => {
  expect(canShow(["a", "b"])).toBe(true);
  expect(canShow(["\u{f0123}", "\u{f0456}"])).toBe(false);
});

// The stylesheet comes first, as it declares the fonts. The size check keeps an empty set from
// passing.
test("No text is hidden while the emoji or letters in it load", async () => {
  await import("./styles.css");
  const hiding = [...document.fonts].filter(({ display }) => display !== "swap");
  expect(hiding.map(({ family }) => family)).toEqual([]);
  expect(document.fonts.size).toBeGreaterThan(10);
});

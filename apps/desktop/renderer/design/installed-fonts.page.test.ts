import { expect, test } from "vitest";
import { canShow } from "./installed-fonts.ts";

test("Signs without a font are told from those that have one", () => {
  expect(canShow(["a", "b"])).toBe(true);
  expect(canShow(["\u{f0123}", "\u{f0456}"])).toBe(false);
});

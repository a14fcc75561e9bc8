/*
 * Checks where inFullCells puts word joiners, by splitting its result at them again.
 */
import { expect, test } from "vitest";
import { inFullCells } from "./full-cells.ts";

test("only marks that could narrow each other are parted", () => {
  const parted = inFullCells("「『本』」。\u3000（a）, (b).").split("\u2060");
  expect(parted).toEqual(["「", "『本』", "」", "。\u3000", "（a）, (b)."]);
});

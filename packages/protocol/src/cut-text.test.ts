/*
 * Cuts sample lines to eight units, checking both the visible ellipsis and that no character is
 * split.
 */
import { expect, test } from "vitest";
import { cutText, lineBeginning } from "./cut-text.ts";

test.each([
  ["a short line", "Oak", "Oak"],
  ["a long one", "Oaks and elms", "Oaks an…"],
  ["one that is cut behind a word", "Oaks or elms", "Oaks or…"],
  ["one that is cut within an emoji", "Sapling🌳🌳", "Sapling…"],
])("%s", (_name, line, shown) => {
  expect(lineBeginning(line, 8)).toBe(shown);
  // Unit eight of "Sapling🌳🌳" is half a tree, so cutText keeps only seven.
  expect(cutText(line, 8).isWellFormed()).toBe(true);
});

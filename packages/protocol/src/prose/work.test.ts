// Anybody may send a text, and agents write long ones. Reading it must cost as much as it has letters,
// whatever they are.

import { expect, test } from "vitest";
import { countSteps } from "../../../../scripts/count-steps.ts";
import { wholeTree } from "./whole-tree.ts";

const LENGTH = 1500;

const stepsFor = (part: string, length: number) =>
  countSteps(() => wholeTree(part.repeat(length / part.length)));

test.each([
  "> a\nb\n",
  "> a\n\nb\n",
  "> > - a\nb\n",
  "> <b>\na\n",
  "> ```\nb\n",
  "- a\n\nb\n",
  "- a\n  - b\n    - c\n",
  "- > a\n\n1. b\n",
  "a\n===\n",
  "|a|\n|-|\n> b\n",
  "a|b\n",
  "[a]: https://a.example\n",
  "[a][b] ",
  "[",
  "![a](",
  "*a_ ",
  "**a ~~b ",
  "`",
  "`a ``b ```c ",
  "```md\n```a\n",
  "$a ",
  "\\[a\n",
  "<b>a ",
  "<!--",
  "&amp;",
  "https://a",
  "@ann 😀 ",
  "中文**字**",
])("%j again and again costs no more each time", async (part) => {
  const once = await stepsFor(part, LENGTH);
  const longer = await stepsFor(part, 4 * LENGTH);
  expect(longer / once).toBeLessThan(5);
});

// Anybody may send a text, and agents write long ones. Reading it must cost as much as it has letters,
// whatever they are. What runs is counted, since a busy machine makes times of no use.

import { Session } from "node:inspector/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { wholeTree } from "./whole-tree.ts";

const LENGTH = 1500;
const session = new Session();

beforeAll(async () => {
  session.connect();
  await session.post("Profiler.enable");
  await session.post("Profiler.startPreciseCoverage", { callCount: true, detailed: true });
});
afterAll(async () => {
  await session.post("Profiler.stopPreciseCoverage");
  session.disconnect();
});

/** How often any piece of the program ran. */
async function stepsFor(part: string, length: number): Promise<number> {
  await session.post("Profiler.takePreciseCoverage");
  wholeTree(part.repeat(length / part.length));
  const { result } = await session.post("Profiler.takePreciseCoverage");
  const pieces = result.flatMap(({ functions }) => functions.flatMap(({ ranges }) => ranges));
  return pieces.reduce((sum, { count }) => sum + count, 0);
}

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

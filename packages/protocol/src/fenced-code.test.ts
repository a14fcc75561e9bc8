/*
 * Checks which parts of a text withCodeBlank takes for code with lines of its own, and that its
 * time stays bounded on long texts full of opening marks.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { withCodeBlank } from "./fenced-code.ts";

// The last two rows differ by a line break: a mark that opens on a later line at the very end
// counts as code that was cut off, while a lone "```a" stays.
test.each([
  ["a\n```js {3}\nb\n~~~\n```\nc", "a\n<>\nc"],
  ["````\n```\na\n```\n````", "<>"],
  ["- ```\n  a\n  ```\n- b", "-<>\n- b"],
  ["> ```\n> a\n\nb ```c```", "><>\n\nb ```c```"],
  ["```a b\nc```\nd\n```\ne\n``` f", "<>\nd\n<>f"],
  ["```\na ``` b\nc\n```", "<>"],
  ["```md\n```js\na\n```\nb\n```\nc", "<>\nc"],
  ["```\na\n\nb", "<>"],
  ["```const a = 1;\nb\n```\n```ts a/b.ts\nc\n```", "<>\n<>"],
  ["```a\nb``` c", "<>c"],
  ["`So`:```\na\n```\nb ```\nc", "`So`:<>\nb ```\nc"],
  ["```a", "```a"],
  ["So:\n```typescr", "So:\n<>"],
])("%j holds code from its first mark to its last", (text, read) => {
  const rest = withCodeBlank(text);
  // Blanks replace code unit for unit, so positions found in the result also hold in the original.
  expect(rest).toHaveLength(text.length);
  // A space just before the code joins the run of blanks, which is why "- ```" is read as "-<>".
  expect(rest.replace(/ {4,}/g, "<>")).toBe(read);
});

test("A long text of marks without an end is read in moments", () => {
  const workedMs = watchProcessor();
  for (const line of ["```a\n", "> ```a\n", "~~~\n~~~~a\n", "```md\n", "a```\n"])
    withCodeBlank(line.repeat(40_000));
  // The watch starts once before the loop, so the limit holds for the five texts together.
  expect(workedMs()).toBeLessThan(20_000);
});

import { expect, test } from "vitest";
import { withCode } from "./fenced-code.ts";

test.each([
  ["a\n```js {3}\nb\n~~~\n```\nc", "a\n<b\n~~~>\nc"],
  ["````\n```\na\n```\n````", "<```\na\n```>"],
  ["- ```\n  a\n  ```\n- b", "- <  a>\n- b"],
  ["> ```\n> a\n\nb ```c```", "> <a>\n\nb ```c```"],
  ["```a b\nc```\nd\n```\ne\n``` f", "<a b\nc>\nd\n<e\n> f"],
  ["```\na ``` b\nc\n```", "<a ``` b\nc>"],
  ["```md\n```js\na\n```\nb\n```\nc", "<```js\na\n```\nb>\nc"],
  ["```\na\n\nb", "<a\n\nb>"],
  ["```const a = 1;\nb\n```\n```ts a/b.ts\nc\n```", "<const a = 1;\nb>\n<c>"],
  ["```a\nb``` c", "<a\nb> c"],
  ["```a", "```a"],
  ["So:\n```typescr", "So:\n<>"],
])("%j holds code from its first mark to its last", (text, read) => {
  expect(withCode(text, (code) => `<${code}>`)).toBe(read);
});

test("A long text of marks without an end is read in moments", () => {
  const started = performance.now();
  for (const line of ["```a\n", "> ```a\n", "~~~\n~~~~a\n", "```md\n"])
    withCode(line.repeat(40_000), (code) => code);
  expect(performance.now() - started).toBeLessThan(2000);
});

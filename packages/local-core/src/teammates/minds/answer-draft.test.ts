import { expect, test } from "vitest";
import { inOneLine } from "./answer-draft.ts";

test("The title of a step is one line, and long blanks in it cost no time", () => {
  expect(inOneLine("\n echo a \r\n\n\techo b\n")).toBe("echo a ↵ echo b");
  const started = performance.now();
  expect(inOneLine(`a${" ".repeat(100_000)}b`)).toMatch(/^a +…$/);
  expect(performance.now() - started).toBeLessThan(1000);
});

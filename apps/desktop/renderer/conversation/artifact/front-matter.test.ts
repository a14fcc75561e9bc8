/*
 * Checks that withFactsApart turns facts at the very start of a text into YAML code, and leaves
 * other dashes alone.
 */
import { expect, test } from "vitest";
import { withFactsApart } from "./front-matter.ts";

test.each([
  [
    "---\ntitle: A: b\ntags:\n  - x\n# none\n---\n\n# Trees",
    "```yaml\ntitle: A: b\ntags:\n  - x\n# none\n```\n\n\n# Trees",
  ],
  ["---\r\ntitle: A\r\n---", "```yaml\ntitle: A\n```\n"],
  ["---\n\nNote: this\nis a text\n\n---\n", undefined],
  ["---\nNote: this\nis a text\n---\n", undefined],
  ["# Trees\n\n---\ntitle: A\n---\n", undefined],
])("%j shows its facts as code", (markdown, shown = markdown) => {
  // An undefined second value falls back to the input, which must come back unchanged.
  expect(withFactsApart(markdown)).toBe(shown);
});

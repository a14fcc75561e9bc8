import { expect, test } from "vitest";
import { withDollarMath } from "./math-delimiters.ts";

test.each([
  ["both pairs become dollars", "so \\(a+b\\) and\n\\[\nc\n\\]", "so $$a+b$$ and\n$$\nc\n$$"],
  [
    "code keeps what it says",
    "`\\(a\\)` and\n```\n\\[b\\]\n```",
    "`\\(a\\)` and\n```\n\\[b\\]\n```",
  ],
  ["a pair that isn't closed stays text", "\\(a and more", "\\(a and more"],
  ["an escaped backslash opens nothing", "\\\\(a\\\\)", "\\\\(a\\\\)"],
])("%s", (_name, written, read) => {
  expect(withDollarMath(written)).toBe(read);
  expect(read.length).toBe(written.length);
});

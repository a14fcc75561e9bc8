/*
 * Checks that an id too long for a JavaScript number is turned into a text with its digits intact,
 * even far behind a huge text.
 */
import { expect, test } from "vitest";
import { withExactNumbers } from "./exact-numbers.ts";

test("a long number behind a text of millions of lines keeps its digits", () => {
  // The text starts with an escaped quote. If it were counted, seven quotes would precede the id,
  // an odd number, and the id would pass for part of a text.
  const json = (id: string) => `{"text":"\\"${"\\n".repeat(5_000_000)}","id":${id}}`;
  const exact = withExactNumbers(json("12345678901234567891"));
  expect(exact === json('"12345678901234567891"')).toBe(true);
});

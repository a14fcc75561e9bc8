/*
 * Checks that JSON is refused for its number of values and not for its length, also when it
 * arrives in pieces.
 */
import { expect, test } from "vitest";
import { parseLimited, valueLimit } from "./limited-json.ts";

test("what would keep the parser busy is refused, but for long texts", () => {
  // Each "[]," counts twice, for its bracket and its comma, which makes about two million.
  expect(() => parseLimited(`[${"[],".repeat(1e6)}0]`)).toThrow(RangeError);
  const text = '[{,"\\'.repeat(1e6);
  expect(parseLimited(JSON.stringify([text, 1]))).toEqual([text, 1]);
});

test("two megabytes of the shortest cells are read", () => {
  // Each row counts 525 and the outer list 1,000, so 526,000 stay below the limit of a million.
  const tables = Array.from({ length: 1000 }, () => Array.from({ length: 525 }, () => "1"));
  expect(parseLimited(JSON.stringify(tables))).toHaveLength(1000);
});

test("a text ends with its line, and not where its bytes come in two pieces", () => {
  expect(valueLimit(2)(Buffer.from(': "\\\n[[[]]]'))).toBe(false);
  const isFew = valueLimit();
  // The backslash ending the first piece escapes the quote that begins the second, so the brackets
  // are still text; the next quote closes it, and from there they count.
  for (const piece of ['["a\\', `"${"[".repeat(1e6)}`])
    expect(isFew(Buffer.from(piece))).toBe(true);
  expect(isFew(Buffer.from(`"${"[".repeat(1e6)}`))).toBe(false);
});

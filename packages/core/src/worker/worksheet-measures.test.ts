/*
 * Holds measured JSON sizes against what JSON.stringify and TextEncoder make of the same values,
 * then checks how sums stop and which error a worksheet gets. Rows are measured and judged under
 * the same policy, so a sum that passes its limit shows up as one more than that limit, and the
 * expected messages and records rely on it.
 */
import { expect, test } from "vitest";
import { validateResourceLimitDetails } from "../errors/resource-limit-record.ts";
import { measureJsonValue, saturatingAdd } from "./json-size.ts";
import {
  checkWorksheetJsonLimit,
  checkWorksheetModelLimits,
  measureWorksheetRows,
} from "./worksheet-measures.ts";
import { normalizeWorksheetLimits } from "./worksheet-policy.ts";

// A lone surrogate is written as an escape of six characters. Functions and undefined become null
// in a list, and undefined vanishes from an object.
test.each<unknown>([
  null,
  "",
  "é",
  "\ud800",
  "😀",
  '\u0001\b\t\n\f\r"\\/\u007f\u2028',
  [undefined, () => 1, null],
  { a: undefined, b: { 'k"ey': [1.5e300, -0, Number.NaN, true, false] }, c: "x" },
  { a: undefined },
])("%j is as long as it would be written", (value) => {
  const text = JSON.stringify(value);
  const { jsonBytes } = measureJsonValue(value);
  expect(jsonBytes).toBe(new TextEncoder().encode(text).length);
  // With a limit of 3 the count stops at 4, while the empty text stays at the 2 bytes of its
  // quotes.
  expect(measureJsonValue(value, 3).jsonBytes).toBe(Math.min(4, jsonBytes));
});

test("sums stop above their limit", () => {
  expect(saturatingAdd(10, 1, 10)).toBe(11);
  expect(saturatingAdd(2 ** 53 - 1, 1, 2 ** 53 - 1)).toBe(2 ** 53 - 1);
  expect(() => saturatingAdd(-1, 0, 1)).toThrow(
    "resource measurement must be a non-negative safe integer",
  );
  expect(() => measureJsonValue({ deep: [1n] })).toThrow(TypeError);
});

test("a worksheet fails with the first limit that it passes", () => {
  const rows = [
    { cells: [{ value: { type: "text", text: "é" }, formula: "A1" }] },
    { cells: [{ value: { type: "text", text: "\ud800" } }, { value: { type: "empty" } }] },
  ];
  const measures = measureWorksheetRows(rows);
  // The brackets and the comma of the outer list belong to no row. The é is one character but two
  // bytes.
  const jsonBytes = JSON.stringify(rows).length - "[,]".length + "é".length;
  // Type names count as texts too: "text" and é make 4 + 2, the formula 2, "text" and a lone
  // surrogate 4 + 3, "empty" 5.
  expect(measures).toEqual({ rows: 2, cells: 3, ownedUtf8Bytes: 6 + 2 + 7 + 5, jsonBytes });
  const check = (xlsxWorksheetLimits: object) => () => {
    const policy = normalizeWorksheetLimits({ xlsxWorksheetLimits });
    checkWorksheetModelLimits(measureWorksheetRows(rows, policy), { operation: "parse" }, policy);
  };
  expect(check({ maxRows: 2, maxCells: 3, maxOwnedUtf8Bytes: 20 })).not.toThrow();
  expect(check({ maxRows: 1, maxCells: 1 })).toThrow("(worksheet-model, parsing): rows 2 > 1");
  // There are 3 cells, but their sum stops at 2, one above the limit.
  expect(check({ maxCells: 1, maxOwnedUtf8Bytes: 1 })).toThrow("cells 2 > 1");
  expect(check({ maxOwnedUtf8Bytes: 19 })).toThrow("owned-utf8-bytes 20 > 19");
});

test("the record of a passed limit is one that crosses threads", () => {
  let error: unknown;
  try {
    checkWorksheetJsonLimit(70_000_000, { operation: "parse", part: "xl/worksheets/sheet1.xml" });
  } catch (thrown) {
    error = thrown;
  }
  expect(error).toMatchObject({
    message: expect.stringContaining("bytes 70000000 > 67108864"),
    details: { stage: "serialization", violation: { observed: 67_108_865, configurable: true } },
  });
  expect(validateResourceLimitDetails((error as { details: unknown }).details)).toBe(true);
});

/*
 * Checks how a size limit affects the claim on a real workbook, with a worker that throws if it is
 * ever started.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { olderSource } from "./older-source.ts";

const sales = readFileSync(new URL("../xls/fixtures/sales.xls", import.meta.url));
const noWorker = () => {
  throw new Error("Nothing is to be read.");
};

test("a file over the limit is refused by its own reader, and left alone by others", () => {
  const limited = (maxInputBytes: number) =>
    olderSource("xls", "xlsx", noWorker, { maxInputBytes }).claim(sales);
  // The limit itself still passes; one byte less is refused.
  expect(limited(sales.length)).toBe(true);
  expect(() => limited(sales.length - 1)).toThrow(
    "legacy XLS source input exceeds the configured size limit",
  );
  // The format is compared before the size, so a foreign file gives false, not an error.
  expect(olderSource("ppt", "pptx", noWorker, { maxInputBytes: 1 }).claim(sales)).toBe(false);
  expect(() => limited(1.5)).toThrow("legacy XLS source maxInputBytes is invalid");
});

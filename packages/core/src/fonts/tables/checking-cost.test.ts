/*
 * Builds small fonts in memory whose counts and lengths promise more data than they hold, and asks
 * isCheapToCheck about them. fontOf wraps a list of 16-bit numbers as the only table of a font,
 * and the makers below it point to the same bytes as often as they are told. Two pointers must
 * pass and a hundred must fail.
 */
import { expect, test } from "vitest";
import { isCheapToCheck } from "./checking-cost.ts";

/** A font of one table, with numbers of 16 bits. */
function fontOf(tag: string, table: readonly number[]): Uint8Array {
  // The header takes 12 bytes and the one table record 16, so the table begins at byte 28.
  const view = new DataView(new ArrayBuffer(28 + table.length * 2));
  view.setUint32(0, 0x00010000);
  view.setUint16(4, 1);
  for (const [at, letter] of [...tag].entries()) view.setUint8(12 + at, letter.charCodeAt(0));
  view.setUint32(20, 28);
  view.setUint32(24, table.length * 2);
  for (const [at, value] of table.entries()) view.setUint16(28 + at * 2, value);
  return new Uint8Array(view.buffer);
}

const repeat = (count: number, ...values: readonly number[]) =>
  Array.from({ length: count }, () => values).flat();

const names = (count: number) => [0, count, 6, ...repeat(count, 3, 1, 0, 1, 60_000, 0)];
const namesOfLanguages = (count: number) => [1, 0, 6, count, ...repeat(count, 60_000, 0)];
/** All of them point to the same map of 50,000 groups. */
const maps = (count: number) => [
  ...[0, count],
  ...repeat(count, 3, 10, 0, 4 + count * 8),
  ...[12, 0, 0, 0, 0, 0, 0, 50_000],
];
/** One map whose selectors share a list of 50,000 characters. */
const selectors = (count: number) => {
  const list = 10 + count * 22;
  // A record has 11 bytes, so two for each count fill whole 16-bit words. A count of 2 sums to 4 *
  // 50,001 = 200,004, below the limit of 524,288.
  const bytes = repeat(count * 2, 0, 0xfe, 0, 0, 0, 0, 0, 0, 0, list >> 8, list & 0xff);
  const words = Array.from(
    { length: count * 11 },
    (_, at) => (bytes[at * 2]! << 8) | bytes[at * 2 + 1]!,
  );
  return [0, 1, 0, 5, 0, 12, 14, 0, 0, 0, count * 2, ...words, 0, 50_000];
};

test.each([
  ["names", "name", names],
  ["names of languages", "name", namesOfLanguages],
  ["character maps", "cmap", maps],
  ["variation selectors", "cmap", selectors],
])("a font may not point to the same %s again and again", (_name, tag, table) => {
  expect(isCheapToCheck(fontOf(tag, table(2)))).toBe(true);
  expect(isCheapToCheck(fontOf(tag, table(100)))).toBe(false);
});

test("what is cut short, packed or no font at all is not given to the page", () => {
  const font = fontOf("name", names(2));
  expect(isCheapToCheck(new TextEncoder().encode("wOFF and more of it"))).toBe(false);
  expect(isCheapToCheck(new Uint8Array(3))).toBe(false);
  // Nine names are announced and none follows, so reading the first length is a range error.
  expect(isCheapToCheck(fontOf("name", [0, 9, 6]))).toBe(false);
  expect(isCheapToCheck(font)).toBe(true);
});

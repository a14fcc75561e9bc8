/*
 * Spot checks of the Unicode lookups: code points go through the class tables, and the joining
 * helpers are derived from the joining type.
 */
import { expect, test } from "vitest";
import {
  bidiClassOf,
  joiningTypeOf,
  joinsToNext,
  joinsToPrevious,
  lineBreakClassOf,
  verticalOrientationOf,
} from "./character-properties.ts";

// 1114111 is the last code point, so its lookup spreads the runs as far as a lookup can.
test.each([
  [bidiClassOf, { 1535: "R", 1536: "AN", 65: "L", 64976: "BN", 8399: "ET", 11493: "L" }],
  [joiningTypeOf, { 1575: "R", 1576: "D", 1600: "C", 1611: "T", 1569: "U" }],
  [lineBreakClassOf, { 45: "HY", 8208: "HH", 44032: "H2", 44033: "H3", 3585: "AL", 12353: "NS" }],
  [verticalOrientationOf, { 65: "R", 12289: "Tu", 12296: "Tr", 19968: "U", 1114111: "R" }],
])("%o", (lookup: (codePoint: number) => string, expected) => {
  // Object keys are strings, while the lookups index by number.
  const codes = Object.keys(expected).map(Number);
  expect(Object.fromEntries(codes.map((code) => [code, lookup(code)]))).toEqual(expected);
});

test("an alef joins only to the letter before it", () => {
  const [alef, beh] = [0x0627, 0x0628];
  // Alef has type R and beh type D, and only D, L and C join onwards.
  expect([joinsToPrevious(alef), joinsToNext(alef), joinsToNext(beh)]).toEqual([true, false, true]);
});

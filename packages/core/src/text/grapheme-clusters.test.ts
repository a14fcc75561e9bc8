/*
 * Checks graphemeClusterOffsets against chosen samples, a long text built from parts, and a table
 * of break tests unpacked from a fixture. The last test is about resolveRegionalFormat instead.
 * Expected offsets are gathered as the ends of characters, and the final one is dropped because
 * the text's own length is not reported.
 */
import { readFileSync } from "node:fs";
import { brotliDecompressSync } from "node:zlib";
import { expect, test } from "vitest";
import { resolveRegionalFormat } from "../regional-format.ts";
import { graphemeClusterOffsets } from "./grapheme-clusters.ts";

test.each([
  ["", []],
  ["abc", [1, 2]],
  ["漢字", [1]],
  ["a\r\nb", [1, 3]],
  ["e\u0301x", [2]],
  ["か\u3099き", [2]],
  ["👩‍👧", []],
  ["กำ", []],
  ["می‌شود", [1, 3, 4, 5]],
  ["क्षि", []],
  ["ಸ್ತ್ರೀ", []],
  ["ශ්\u200dරී ක්ක", [5, 6, 8]],
])("%j has characters at %j", (text, offsets) => {
  expect(graphemeClusterOffsets(text)).toEqual(offsets);
});

test("a long text has the characters of its parts", () => {
  const parts = ["👩‍👧", "🇩🇪", "e\u0301", "ก\u0e31", "क्ष", "a", "😀"];
  const expected: number[] = [];
  let text = "";
  for (let round = 0; round < 3000; round++) {
    text += parts[(round * round) % parts.length];
    expected.push(text.length);
  }
  expect(graphemeClusterOffsets(text)).toEqual(expected.slice(0, -1));
  for (const mark of ["\u0301", "\u094d"]) {
    const marks = `क${mark.repeat(20_000)}b`;
    // The letter and its 20,000 marks are one character, so "b" begins at 20,001.
    expect(graphemeClusterOffsets(marks)).toEqual([20_001]);
  }
});

test("characters are those of the Unicode Consortium's own tests", () => {
  const file = new URL("fixtures/grapheme-break-test.txt.br", import.meta.url);
  const lines = brotliDecompressSync(readFileSync(file))
    .toString()
    .split("\n")
    // Takes the scissors for a pictograph, which they are no longer.
    .filter((line) => line !== "÷ 2701 × 200D × 2701 ÷");
  const failures = lines.filter((line) => {
    const clusters = line
      .replace(/^÷|÷$/g, "")
      .split("÷")
      .map((cluster) => cluster.match(/[0-9A-F]+/g)!.map((code) => Number.parseInt(code, 16)));
    // Outer signs are cut off and "÷" parts the clusters, while "×" is passed over by the search
    // for hex codes. A line without a code would throw here.
    const expected: number[] = [];
    let length = 0;
    for (const cluster of clusters) {
      // Counts UTF-16 units, as the offsets do: 1F600 adds 2.
      length += String.fromCodePoint(...cluster).length;
      expected.push(length);
    }
    const text = String.fromCodePoint(...clusters.flat());
    return graphemeClusterOffsets(text).join() !== expected.slice(0, -1).join();
  });
  // An emptied fixture would have no failures either, so the number of lines is checked too.
  expect(lines.length).toBeGreaterThan(700);
  expect(failures).toEqual([]);
});

test("a regional format is canonical, and a wrong one is refused", () => {
  expect(resolveRegionalFormat("de-de")).toBe("de-DE");
  expect(resolveRegionalFormat("auto")).toMatch(/^[a-z]{2,3}\b/);
  for (const wrong of ["", "not a tag", null as unknown as string]) {
    expect(() => resolveRegionalFormat(wrong)).toThrow(
      'regionalFormat must be "auto" or a BCP 47 language tag',
    );
  }
});

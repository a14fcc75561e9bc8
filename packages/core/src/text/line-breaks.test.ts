/*
 * Checks where lines may end: against a compressed file of published cases, for Thai and Japanese
 * samples, and for single pairs of characters. The last test covers the rules that move a wanted
 * break back.
 */
import { readFileSync } from "node:fs";
import { brotliDecompressSync } from "node:zlib";
import { expect, test } from "vitest";
import { defaultKinsokuRules, kinsokuBreakAdjust } from "./kinsoku.ts";
import { isNoBreakPair, lineBreakOpportunities, needsLineBreakAlgorithm } from "./line-breaks.ts";
import { isBreakAnywhereCharacter } from "./wide-letters.ts";

function cut(text: string, offsets: readonly number[]): string[] {
  // The last start has no offset to match, so its slice runs to the end of the text.
  return [0, ...offsets].map((start, index) => text.slice(start, offsets[index]));
}

test("lines end where the Unicode Consortium's own tests say", () => {
  const file = new URL("fixtures/line-break-test.txt.br", import.meta.url);
  const lines = brotliDecompressSync(readFileSync(file)).toString().split("\n");
  const failures = lines.filter((line) => {
    let text = "";
    const expected: number[] = [];
    for (const [token] of line.matchAll(/÷|[0-9A-F]+/g)) {
      // The sign marks an allowed break at the length read so far, which counts UTF-16 units as
      // the results do.
      if (token === "÷") expected.push(text.length);
      else text += String.fromCodePoint(Number.parseInt(token, 16));
    }
    const own = lineBreakOpportunities(text, { cjk: true });
    // The end of the text is left out, since only offsets strictly inside it are returned.
    return own.join() !== expected.filter((offset) => offset < text.length).join();
  });
  // The exact count keeps a shortened file from passing with few failures.
  expect(lines).toHaveLength(16_672);
  // A tab or wide space before characters that allow no break, a hyphen before Hebrew,
  // one quotation, and two texts of which the dictionary knows the words.
  expect(failures.length, failures.join("\n")).toBeLessThanOrEqual(15);
});

test("Thai breaks between words, Japanese as its rules allow", () => {
  const thai = "ภาษาไทยง่าย";
  expect(needsLineBreakAlgorithm(thai)).toBe(true);
  expect(needsLineBreakAlgorithm("日本語 and English")).toBe(false);
  expect(cut(thai, lineBreakOpportunities(thai))).toEqual(["ภาษา", "ไทย", "ง่าย"]);
  const japanese = "東京、大阪";
  expect(cut(japanese, lineBreakOpportunities(japanese, { cjk: true }))).toEqual([
    "東",
    "京、",
    "大",
    "阪",
  ]);
  expect(lineBreakOpportunities(japanese)).toEqual([]);
});

test.each([
  ["ab", true],
  ["-a", false],
  ["-1", true],
  ["字字", false],
  ["字、", true],
  ["「字", true],
  ["字a", false],
])("%s stays together: %s", (pair, expected) => {
  const [before, after] = Array.from(pair, (character) => character.codePointAt(0)!);
  expect(isNoBreakPair(before!, after!)).toBe(expected);
});

test("wide characters are those of East Asian text", () => {
  const wide = Array.from("字あッ한、ー（😀aя-א", (character) =>
    isBreakAnywhereCharacter(character.codePointAt(0)!),
  );
  // Together the two lines prove that the first eight are wide and the others are not.
  expect(wide.lastIndexOf(true)).toBe(7);
  expect(wide.indexOf(false)).toBe(8);
});

test("a break moves back to where no sign begins or ends a line against the rules", () => {
  const adjust = (text: string, at: number, lowest = 1) =>
    kinsokuBreakAdjust(Array.from(text), at, defaultKinsokuRules, lowest);
  expect(adjust("東京、大阪", 2)).toBe(1);
  expect(adjust("東京「大阪", 3)).toBe(2);
  expect(adjust("東京大阪", 2)).toBe(2);
  // Every place down to the lowest is forbidden here, so the wanted break stays.
  expect(adjust("東。。。", 2)).toBe(2);
  expect(adjust("東京、大阪", 2, 2)).toBe(2);
  // A break at 3 would halve the double sign, so it moves to 2; in the row of four below, 4 lies
  // between two pairs and may stay.
  expect(adjust("東京……大阪", 3)).toBe(2);
  expect(adjust("東京————大阪", 4)).toBe(4);
});

// The Unicode Consortium's own tests, with each class as one letter in the first.

import { readFileSync } from "node:fs";
import { brotliDecompressSync } from "node:zlib";
import { expect, test } from "vitest";
import { bidiClasses } from "../unicode/character-properties.ts";
import { computeLevels, reorderVisual } from "./bidi-engine.ts";
import { REMOVED_LEVEL, resolveBidiLevels } from "./bidi-levels.ts";

function readLines(name: string): string[] {
  const file = new URL(`../fixtures/${name}.txt.br`, import.meta.url);
  return brotliDecompressSync(readFileSync(file)).toString().trimEnd().split("\n");
}

/** "x" stands for a removed character. */
function readLevels(text: string): Uint8Array {
  // An "x" turns into the marker value, so a removed character still takes a place and offsets
  // keep matching the input. Text without any level gives one level of 0 and not an empty array,
  // because splitting an empty string yields one part.
  return Uint8Array.from(text.split(" "), (level) => (level === "x" ? REMOVED_LEVEL : +level));
}

function areEqual(left: Uint8Array, right: Uint8Array): boolean {
  return left.length === right.length && left.every((level, at) => level === right[at]);
}

/** What is left to see, in the order in which it stands. */
function visualOrder(levels: Uint8Array): string {
  // The removed characters are dropped before the reordering, so the result counts only the seen
  // ones and is mapped back. For "x 1 1" the offsets seen are 1 and 2, the order is 1, 0, and the
  // text becomes "2 1".
  const seen = Array.from(levels.keys()).filter((at) => levels[at] !== REMOVED_LEVEL);
  const order = reorderVisual(
    seen.map((at) => levels[at]!),
    0,
    seen.length,
  );
  return order.map((index) => seen[index]!).join(" ");
}

test("every sequence of classes gets its levels", () => {
  const directions = ["auto", "ltr", "rtl"];
  const failures: string[] = [];
  let cases = 0;
  let expected: Uint8Array = new Uint8Array();
  for (const line of readLines("bidi-test")) {
    if (line.startsWith("@")) {
      // Such a line holds for all lines after it until the next one. Its order is checked at once,
      // from the expected levels alone, so a fault in reordering shows apart from a fault in
      // resolving.
      const [levels = "", order] = line.slice(1).split(";");
      expected = readLevels(levels);
      expect(visualOrder(expected)).toBe(order);
      continue;
    }
    // A letter is an index into `bidiClasses`, with "A" for 0 and "B" for 1.
    const classes = Array.from(line.slice(1), (name) => bidiClasses[name.charCodeAt(0) - 65]!);
    // The classes are passed in, so the characters matter only to the search for bracket pairs,
    // and a letter is no bracket.
    const characters = new Uint32Array(classes.length).fill(0x41);
    directions.forEach((direction, bit) => {
      // The leading digit is a mask over `directions`: 5 has bits 0 and 2, so the case runs for
      // "auto" and "rtl" but not for "ltr".
      if (!(Number(line[0]) & (1 << bit))) return;
      cases += 1;
      const { levels } = resolveBidiLevels(characters, direction, classes);
      if (!areEqual(levels, expected))
        failures.push(`${classes.join(" ")} ${direction}: ${levels}`);
    });
  }
  expect(failures.slice(0, 20)).toEqual([]);
  // Without the count, a fixture that was cut short would pass with an empty list of failures.
  expect(cases).toBe(770_241);
});

test("every text gets its levels and its order", () => {
  const lines = readLines("bidi-character-test");
  const failures = lines.filter((line) => {
    const [codes = "", direction, paragraphLevel, levels = "", order] = line.split(";");
    const text = String.fromCodePoint(...codes.split(" ").map((code) => Number.parseInt(code, 16)));
    const result = computeLevels(text, ["ltr", "rtl", "auto"][Number(direction)]);
    // A character beyond the first plane has two offsets, and one level in the test.
    const own = result.levels.filter((_, at) => !/[\udc00-\udfff]/.test(text[at]!));
    // `own` has one level for each code point, so its indices agree with the test's order, which
    // counts characters and not UTF-16 offsets.
    return (
      result.paragraphLevel !== Number(paragraphLevel) ||
      !areEqual(own, readLevels(levels)) ||
      visualOrder(own) !== order
    );
  });
  expect(failures.slice(0, 20)).toEqual([]);
  expect(lines).toHaveLength(91_707);
});

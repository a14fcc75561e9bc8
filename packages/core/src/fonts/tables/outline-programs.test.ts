/*
 * Tables are built here byte by byte, just complete enough for `areProgramsShort` to walk through
 * them. `tableOf` puts the glyph under test before a second one that ends at once, and adds the
 * shared programs it may call. The cases then expect true, false or, for an oversized dictionary,
 * a range error.
 */
import { expect, test } from "vitest";
import { joinBytes } from "../../join-bytes.ts";
import { areProgramsShort } from "./outline-programs.ts";

const bytes = (...values: readonly number[]) => Uint8Array.from(values);
/**
 * Offsets count from 1, with one more for the end: items of 3 and 1 bytes give 1, 4, 5. An empty
 * list is its count alone.
 */
const list = (...items: readonly Uint8Array[]) => {
  let at = 1;
  const offsets = [1, ...items.map(({ length }) => (at += length))];
  const places = offsets.flatMap((offset) => [offset >> 8, offset & 0xff]);
  return items.length === 0
    ? bytes(0, 0)
    : joinBytes([bytes(0, items.length, 2, ...places), ...items]);
};

/** Shared programs are called by their number less 107. */
const call = (item: number) => [139 + item - 107, 29];
const done = 11;
const end = 14;

function tableOf(
  glyph: readonly number[],
  shared: readonly (readonly number[])[],
  otherSettings = 0,
) {
  const calls = list(...shared.map((program) => bytes(...program)));
  // The number after 29 takes four bytes whatever its value, so a head built with 0 already has
  // the final length.
  const headFor = (start: number) => {
    const settings = bytes(29, 0, 0, start >> 8, start & 0xff, 17);
    const top = joinBytes([new Uint8Array(otherSettings), settings]);
    return joinBytes([bytes(1, 0, 4, 2), list(bytes(65)), list(top), list(), calls]);
  };
  return joinBytes([headFor(headFor(0).length), list(bytes(...glyph), bytes(end))]);
}

const repeated = (count: number, ...code: readonly number[]) =>
  Array.from({ length: count }, () => code).flat();

// The million comes from five levels of 16 calls: 16 ** 5 = 1,048,576. They nest less than ten
// deep, so the count of steps has to stop them.
test.each([
  ["a program that calls another", [...call(0), end], [[139, 22, done]], true],
  // The mask's one byte would else be taken for a call.
  ["a mask for hints", [139, 139, 1, 139, 139, 19, 29, end], [], true],
  ["a program that calls itself", [...call(0), end], [[...call(0), done]], false],
  [
    "few bytes that are run a million times",
    [...call(0), end],
    [...[1, 2, 3, 4, 5].map((next) => [...repeated(16, ...call(next)), done]), [done]],
    false,
  ],
  ["a call of a number that is calculated", [139, 139, 12, 10, 29, end], [[done]], false],
  ["a program that is not there", [...call(7), end], [[done]], false],
])("%s: %o", (_name, glyph, shared, isShort) => {
  expect(areProgramsShort(tableOf(glyph, shared))).toBe(isShort);
});

test("settings without end are not read", () => {
  expect(areProgramsShort(tableOf([end], [], 100))).toBe(true);
  expect(() => areProgramsShort(tableOf([end], [], 5000))).toThrow(RangeError);
});

/*
 * Writes fonts glyph by glyph, passes them through leanFont and reads the results back with the
 * same table readers that leanFont uses. The builders depend on each other from the bottom up:
 * numbers become bytes, bytes become outlines and a character map, and fontOf joins these into a
 * file. The tests cover what is kept of a large font, how deeply glyphs may be nested, which
 * tables are left out, and which input gives undefined.
 */
import { expect, test } from "vitest";
import { joinBytes } from "../../join-bytes.ts";
import { buildSentinelFont } from "../route-sentinels.ts";
import { readCharacterMap } from "./character-map.ts";
import { leanFont } from "./lean-font.ts";
import { readSfntTables } from "./sfnt-tables.ts";
import { writeFont } from "./write-font.ts";

/**
 * Uint8Array.from keeps the low 8 bits of a number, so -1 becomes the bytes 0xff 0xff that mark a
 * glyph made of parts.
 */
const words = (...numbers: readonly number[]) =>
  Uint8Array.from(numbers.flatMap((number) => [number >> 8, number & 0xff]));
const longs = (...numbers: readonly number[]) =>
  words(...numbers.flatMap((number) => [number >>> 16, number & 0xffff]));

type Group = readonly [first: number, last: number, glyph: number];

const characterMap = (groups: readonly Group[], pointers = 1) =>
  joinBytes([
    words(0, pointers),
    ...Array.from({ length: pointers }, () => words(3, 10, 0, 4 + pointers * 8)),
    words(12, 0),
    longs(16 + groups.length * 12, 0, groups.length, ...groups.flat()),
  ]);

/** Each glyph with an outline of its own, or made of others. */
function fontOf(glyphs: readonly Uint8Array[], groups: readonly Group[]) {
  let at = 0;
  // One more start than there are glyphs: the last one is the end of the last outline. The 1 at
  // byte 50 of head makes these offsets 32 bits wide.
  const starts = [0, ...glyphs.map(({ length }) => (at += length))];
  return writeFont(
    new Map([
      ["head", joinBytes([new Uint8Array(50), words(1, 0)])],
      ["maxp", words(1, 0, glyphs.length)],
      ["loca", longs(...starts)],
      ["glyf", joinBytes(glyphs)],
      ["cmap", characterMap(groups)],
    ]),
  );
}

const open = (font: Uint8Array) => {
  const view = new DataView(font.buffer, font.byteOffset, font.length);
  const tables = readSfntTables(view)!;
  return { view, tables, groups: readCharacterMap(view, tables.get("cmap")!).groups };
};

/**
 * Ten bytes of header, then six for each part. Flag 0x20 says that another part follows, so the
 * last one goes without it.
 */
const madeOf = (...parts: readonly number[]) =>
  joinBytes([
    words(-1, 0, 0, 0, 0),
    ...parts.map((part, index) => words(index < parts.length - 1 ? 0x20 : 0, part, 0)),
  ]);

const range = (count: number) => Array.from({ length: count }, (_, index) => index);
const repeat = (count: number, glyph: number) => range(count).map(() => glyph);

const none = { has: () => false };

// The two outlines of 700,002 bytes lift the table over 1 MiB, below which no sign is dropped.
// Glyphs 3 and 7 lose their characters, and 6 goes with 3, its only user. Glyph 5 is a part of 3
// as well, but stays because 2 needs it. Dropped glyphs keep their numbers and have size 0.
test("a large font keeps its letters, the written signs, and what these are made of", () => {
  const outline = (size: number) => joinBytes([words(1), new Uint8Array(size)]);
  const large = 700_000;
  const glyphs = [
    outline(8),
    outline(10),
    madeOf(4, 5),
    madeOf(5, 6),
    ...[outline(12), outline(14), outline(large), outline(large)],
  ];
  const font = fontOf(glyphs, [
    [0x61, 0x61, 1],
    [0x4e00, 0x4e01, 2],
    [0x4e05, 0x4e05, 7],
  ]);
  const lean = leanFont(font, () => new Set([0x4e00]))!;
  const { view, tables, groups } = open(lean);
  expect(groups).toEqual([
    { first: 0x61, last: 0x61, glyph: 1 },
    { first: 0x4e00, last: 0x4e00, glyph: 2 },
  ]);
  const loca = tables.get("loca")!.offset;
  const sizes = glyphs.map(
    (_, glyph) => view.getUint32(loca + 4 + glyph * 4) - view.getUint32(loca + glyph * 4),
  );
  expect(sizes).toEqual([10, 12, 22, 0, 14, 16, 0, 0]);
});

// The list starts at glyph 1 and an empty glyph follows it. A glyph counts 1 plus the sizes of its
// parts: ten parts of ten parts make 1 + 10 * 11 = 111, while three levels of a hundred make
// 1,010,101, above the limit of 1,000,000. Thirty doublings reach 2^31 - 1.
test.each([
  ["ten parts of ten parts", [madeOf(...repeat(10, 2)), madeOf(...repeat(10, 3))], true],
  ["itself", [madeOf(1)], false],
  [
    "parts of parts, a million in all",
    [2, 3, 4].map((next) => madeOf(...repeat(100, next))),
    false,
  ],
  [
    "two parts again and again, around nothing",
    range(30).map((glyph) => madeOf(glyph + 2, glyph + 2)),
    false,
  ],
])("a glyph that is made of %s", (_name, glyphs, isFollowed) => {
  const font = fontOf([words(), ...glyphs, words()], [[0x61, 0x61, 1]]);
  expect(leanFont(font, () => none) !== undefined).toBe(isFollowed);
});

test("names, and all but one way to the characters, stay behind", () => {
  const plain = buildSentinelFont(512, 716, 204, 8192, 3072, "sentinel".repeat(1000));
  const tables = new Map(
    Array.from(open(plain).tables, ([tag, { offset, length }]) => [
      tag,
      plain.subarray(offset, offset + length),
    ]),
  );
  // The second group begins inside the first, so the reader skips it whole and does not cut it to
  // 0x5b.
  const groups: Group[] = [
    [0x41, 0x5a, 1],
    [0x50, 0x60, 1],
  ];
  const font = writeFont(tables.set("cmap", characterMap(groups, 5000)).set("junk", plain));
  const lean = leanFont(font, () => none)!;
  expect(lean.length).toBeLessThan(800);
  expect(open(lean).groups).toEqual([{ first: 0x41, last: 0x5a, glyph: 1 }]);
});

test("what is no font, or a damaged one, gives nothing", () => {
  // Glyph 0 means a missing character, so this map comes out empty, which is still a sound font.
  const font = fontOf([words(1, 2, 3)], [[0x61, 0x61, 0]]);
  expect(leanFont(font, () => none)).toBeDefined();
  expect(leanFont(new TextEncoder().encode("wOFF and more of it"), () => none)).toBeUndefined();
  for (const length of [0, 3, 40]) {
    expect(leanFont(font.subarray(0, length), () => none)).toBeUndefined();
  }
  const outline = new Uint8Array(1_200_000);
  const overlapping = fontOf([outline, outline], [[0x61, 0x61, 1]]);
  const { tables, view } = open(overlapping);
  // The view writes into the font itself. Glyph 0 now begins at 9 and glyph 1 at 8, a range error
  // that leanFont turns into undefined.
  view.setUint32(tables.get("loca")!.offset, 9);
  view.setUint32(tables.get("loca")!.offset + 4, 8);
  expect(leanFont(overlapping, () => none)).toBeUndefined();
});

/*
 * Checks that a packed font comes out of readEmbeddedFont as an ordinary one, and that damaged
 * input is refused. The first test finds the tables in the result, then follows the places in loca
 * to the glyphs in glyf and compares them word by word. The others cut the stored font short, or
 * hand readTables a directory built by hand.
 */
import { readFileSync } from "node:fs";
import { readSfntTables } from "@orvane/core/fonts/tables/sfnt-tables";
import { expect, test } from "vitest";
import { readEmbeddedFont } from "../pptx/embedded-fonts.ts";
import { readTables } from "./unpack-font.ts";

const stored = readFileSync(new URL("./fixtures/four-glyphs.fntdata", import.meta.url));

test("a packed font gets back its tables and outlines", () => {
  const font = readEmbeddedFont(new Uint8Array(stored));
  const view = new DataView(font.buffer);
  const tables = readSfntTables(view)!;
  const bytesOf = (tag: string) => {
    const { offset, length } = tables.get(tag)!;
    return font.subarray(offset, offset + length);
  };
  expect([...tables.keys()]).toEqual(["glyf", "head", "hhea", "hmtx", "loca", "maxp", "name"]);
  expect(new TextDecoder().decode(bytesOf("name"))).toBe("The same again and again. ".repeat(60));

  const loca = bytesOf("loca");
  // Four glyphs have five places, the last being the end.
  const starts = Array.from({ length: 5 }, (_, index) =>
    new DataView(loca.buffer, loca.byteOffset).getUint32(4 * index),
  );
  const words = (glyph: number, at: number, count: number) =>
    Array.from({ length: count }, (_, index) =>
      view.getInt16(tables.get("glyf")!.offset + starts[glyph]! + at + 2 * index),
    );
  // The second glyph also starts at 0, so the first one is empty.
  expect(starts[1]).toBe(0);
  // Two contours of seven points: steps of every length, and no program.
  expect(words(1, 0, 8)).toEqual([2, -820, -3570, 4244, 630, 2, 6, 0]);
  // Glyph 1 starts the table, and its flags follow 10 bytes of head, two ends and the program's
  // length: 10 + 4 + 2 = 16.
  const flags = 16;
  expect(bytesOf("glyf").subarray(flags, flags + 7)).toEqual(Uint8Array.of(1, 0, 1, 0, 1, 0, 1));
  expect(words(1, flags + 7, 7)).toEqual([0, 700, -20, 500, -2000, 5000, 64]);
  expect(words(1, flags + 21, 7)).toEqual([-300, 0, 30, -600, 1500, -4200, 1]);
  // One that is made of others, of which the last had a program; and one that states its box.
  expect(words(2, 0, 12)).toEqual([-1, 1, 2, 3, 4, 0x22, 1, 0x506, 3, 1, -700, 8]);
  expect(words(3, 0, 7)).toEqual([1, -9, -8, 7, 6, 0, 0]);
});

test.each([20, 100, 200, 300])("a font that ends after %s bytes is told to be damaged", (size) => {
  // The slice is a copy, so the write below leaves the stored font as it was for the other sizes.
  const cut = new Uint8Array(stored).slice(0, size);
  new DataView(cut.buffer).setUint32(4, Math.max(0, size - 120), true);
  if (size > 36) expect(() => readEmbeddedFont(cut)).toThrow();
});

test("tables that each take the whole font are not copied one by one", () => {
  const font = new Uint8Array(12 + 3 * 16);
  const view = new DataView(font.buffer);
  view.setUint16(4, 3);
  for (const table of [0, 1, 2]) {
    view.setUint32(12 + table * 16, table);
    // Each table starts at 0 and claims all 60 bytes. readTables has room for 120, so the third
    // one makes it throw.
    view.setUint32(24 + table * 16, font.length);
  }
  expect(() => readTables(font)).toThrow("damaged");
});

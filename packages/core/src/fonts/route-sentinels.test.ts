/*
 * Builds fonts in memory and reads them back. The sentinels have to satisfy the checksum
 * arithmetic of TrueType and return the measures they were built from, while copies cut short have
 * to give nothing. For the last two tests fontOfSegments lays out a bare font by hand, with
 * character maps that overlap or run backwards. The final one counts reads through a spy on
 * DataView's prototype, which all readers share, so it has to be taken off again.
 */
import { expect, test, vi } from "vitest";
import { buildSentinelFont, ROUTE_SENTINELS } from "./route-sentinels.ts";
import { readSfntMetrics } from "./tables/sfnt-metrics.ts";
import { readSfntTables } from "./tables/sfnt-tables.ts";

/**
 * Adds big-endian words modulo 2^32. A last word that is only partly used is read whole, with its
 * padding: the 6 bytes of loca count as 8.
 */
function wordSum(view: DataView, start: number, end: number): number {
  let sum = 0;
  for (let at = start; at < end; at += 4) sum = (sum + view.getUint32(at)) >>> 0;
  return sum;
}

test.each(ROUTE_SENTINELS)("$family is a sound font of its measures", (sentinel) => {
  const { advance, ascent, descent, inkUp, inkDown } = sentinel;
  const font = buildSentinelFont(advance, ascent, descent, inkUp, inkDown, "sentinel");
  const view = new DataView(font.buffer);
  // TrueType fixes this total for a whole file; the adjustment in the head table makes up the
  // difference.
  expect(wordSum(view, 0, font.length)).toBe(0xb1b0afba);
  const tables = [...readSfntTables(view)!];
  expect(tables).toHaveLength(10);
  tables.forEach(([tag, { offset, length }], index) => {
    // The head table's sum was taken before the font's own went into it.
    const adjustment = tag === "head" ? view.getUint32(offset + 8) : 0;
    const sum = (wordSum(view, offset, offset + length) - adjustment) >>> 0;
    // Directory records are 16 bytes each after a 12-byte header, with the checksum at +4, so the
    // tables must come in directory order.
    expect(view.getUint32(12 + index * 16 + 4), tag).toBe(sum);
  });
  expect(readSfntMetrics(font)).toMatchObject({
    unitsPerEm: 1024,
    averageCharWidth: advance,
    hheaAscent: ascent,
    hheaDescent: -descent,
    winAscent: ascent,
    useTypoMetrics: true,
    farEastCodePage: false,
    hasEastAsianCmap: true,
    unicodeRanges: [
      [0, 0xd7ff],
      [0xe000, 0x10ffff],
    ],
  });
});

test("a font cut short gives no metrics instead of an error", () => {
  const font = buildSentinelFont(512, 716, 204, 8192, 3072, "sentinel");
  // The directory ends at 12 + 10 * 16 = 172, so that length leaves all records but no table.
  for (const length of [0, 4, 40, 172, 400]) {
    expect(readSfntMetrics(font.slice(0, length))).toBeUndefined();
  }
});

/** The font has a character map of segments alone, each from its first to its last character. */
function fontOfSegments(segments: readonly (readonly [number, number])[]): Uint8Array {
  // The directory takes 12 + 3 * 16 = 60 bytes; head then ends at 154 and hhea at 196, so nothing
  // overlaps.
  const [head, hhea, cmap] = [100, 160, 200];
  // 12 bytes lead to the subtable, 16 are its fixed fields, and each segment has four 2-byte
  // values.
  const view = new DataView(new ArrayBuffer(cmap + 12 + 16 + segments.length * 8));
  view.setUint32(0, 0x00010000);
  view.setUint16(4, 3);
  for (const [index, [tag, offset, length]] of (
    [
      ["head", head, 54],
      ["hhea", hhea, 36],
      ["cmap", cmap, view.byteLength - cmap],
    ] as const
  ).entries()) {
    for (const [at, letter] of [...tag].entries())
      view.setUint8(12 + index * 16 + at, letter.charCodeAt(0));
    view.setUint32(12 + index * 16 + 8, offset);
    view.setUint32(12 + index * 16 + 12, length);
  }
  view.setUint16(head + 18, 1000);
  view.setUint16(cmap + 2, 1);
  view.setUint16(cmap + 4, 3);
  view.setUint16(cmap + 6, 1);
  view.setUint32(cmap + 8, 12);
  const map = cmap + 12;
  const size = segments.length * 2;
  view.setUint16(map, 4);
  view.setUint16(map + 6, size);
  for (const [at, [first, last]] of segments.entries()) {
    view.setUint16(map + 14 + at * 2, last);
    view.setUint16(map + 16 + size + at * 2, first);
    // A delta of 1 maps 0x20 to glyph 0x21; the range offsets stay zero, so the delta alone
    // decides.
    view.setUint16(map + 16 + 2 * size + at * 2, 1);
  }
  return new Uint8Array(view.buffer);
}

test("segments that overlap are refused, since each would be walked anew", () => {
  // The second segment starts inside the first and is dropped whole: even 0x7f to 0x90 is missing
  // from the result.
  const font = fontOfSegments([
    [0x20, 0x7e],
    [0x40, 0x90],
    [0x100, 0x110],
  ]);
  expect(readSfntMetrics(font)?.unicodeRanges).toEqual([
    [0x20, 0x7e],
    [0x100, 0x110],
  ]);
});

test("segments that end before they begin don't let others be walked anew", () => {
  const count = 400;
  const segments = Array.from({ length: count }, (_, index) =>
    index % 2 === 0 ? ([1, 0xfffe] as const) : ([0xffff, 0] as const),
  );
  const sound = fontOfSegments(segments);
  // With a range offset of 2, the last glyph number of a wide segment lies 2 + 2 * 65533 = 131068
  // bytes past that offset, hence the extra room.
  const font = new Uint8Array(sound.length + 0x20000);
  font.set(sound);
  // Each character's glyph has to be read, which makes the steps countable.
  const offsets = sound.length - count * 2;
  for (let at = offsets; at < sound.length; at += 2) font[at + 1] = 2;
  const read = vi.spyOn(DataView.prototype, "getUint16");
  readSfntMetrics(font);
  const steps = read.mock.calls.length;
  // Restored before the expectations, so that a failing one doesn't leave the spy in place.
  read.mockRestore();
  // One walk takes about 65534 reads. The lower bound shows that it took place; two walks would
  // need 131068 before any header is counted.
  expect(steps).toBeGreaterThan(0xfff0);
  expect(steps).toBeLessThan(0x20000);
});

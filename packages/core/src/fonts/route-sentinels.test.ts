import { expect, test } from "vitest";
import { buildSentinelFont, ROUTE_SENTINELS } from "./route-sentinels.ts";
import { readSfntMetrics, readSfntTables } from "./tables/sfnt-metrics.ts";

function wordSum(view: DataView, start: number, end: number): number {
  let sum = 0;
  for (let at = start; at < end; at += 4) sum = (sum + view.getUint32(at)) >>> 0;
  return sum;
}

test.each(ROUTE_SENTINELS)("$family is a sound font of its measures", (sentinel) => {
  const { advance, ascent, descent, inkUp, inkDown } = sentinel;
  const font = buildSentinelFont(advance, ascent, descent, inkUp, inkDown, "sentinel");
  const view = new DataView(font.buffer);
  expect(wordSum(view, 0, font.length)).toBe(0xb1b0afba);
  const tables = [...readSfntTables(view)!];
  expect(tables).toHaveLength(10);
  tables.forEach(([tag, { offset, length }], index) => {
    // The head table's sum was taken before the font's own went into it.
    const adjustment = tag === "head" ? view.getUint32(offset + 8) : 0;
    const sum = (wordSum(view, offset, offset + length) - adjustment) >>> 0;
    expect(view.getUint32(12 + index * 16 + 4), tag).toBe(sum);
  });
  expect(readSfntMetrics(font)).toMatchObject({
    unitsPerEm: 1024,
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
  for (const length of [0, 4, 40, 172, 400]) {
    expect(readSfntMetrics(font.slice(0, length))).toBeUndefined();
  }
});

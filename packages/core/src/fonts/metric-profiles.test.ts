/*
 * Checks name lookup against the real profile table, and the line height that `wordLineMetrics`
 * derives from two different sets of header values.
 */
import { expect, test } from "vitest";
import { wordLineMetrics } from "./line-metrics.ts";
import { findFontMetricProfiles } from "./metric-profiles.ts";

const faces = (...query: Parameters<typeof findFontMetricProfiles>) =>
  findFontMetricProfiles(...query).map(
    ({ family, weight, style }) => `${family} ${weight} ${style}`,
  );

test("faces are found by any of their names, however they are typed", () => {
  expect(faces("  calibri ", { weight: 700 })).toEqual([
    "Calibri 700 normal",
    "Calibri 700 italic",
  ]);
  const mincho = ["MS Mincho 400 normal"];
  // NFKC folds the full-width letters, so the first two spellings share a key; the hyphenated name
  // is an alias of its own.
  expect(["ＭＳ 明朝", "MS 明朝", "MS-Mincho"].map((name) => faces(name))).toEqual([
    mincho,
    mincho,
    mincho,
  ]);
  expect(faces("")).toEqual([]);
  expect(faces("Calibri", { weight: 600 })).toEqual([]);
  expect(faces("Calibri", { source: "macos-system" })).toEqual([]);
});

test("records that only one format has proved stay with that format", () => {
  expect(faces("Noto Sans JP", { format: "docx" })).toHaveLength(2);
  expect(faces("Noto Sans JP", { format: "pptx" })).toEqual([]);
  expect(faces("Noto Sans JP")).toEqual([]);
});

test("a single line of Calibri is 2500 units high, whatever the tables call them", () => {
  const heights = { unitsPerEm: 2048, winAscent: 1950, winDescent: 550, farEastCodePage: false };
  // In the second set the Windows heights exceed the header's 1536 + 512 by 452, which uses up the
  // whole line gap, so both give 2500.
  for (const [hheaAscent, hheaDescent, hheaLineGap] of [
    [1950, -550, 0],
    [1536, -512, 452],
  ] as const) {
    const line = wordLineMetrics({ ...heights, hheaAscent, hheaDescent, hheaLineGap });
    expect(line?.lineHeightRatio).toBeCloseTo(2500 / 2048, 12);
  }
});

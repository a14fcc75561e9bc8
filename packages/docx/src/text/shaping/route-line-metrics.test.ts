/*
 * Checks which source answers for a font's measures: the record of its own file if that covers the
 * text, the built-in table if the real font is installed, or none. Each case of the first test
 * lays its differences over one embedded font and indexes its own records.
 */
import { expect, test } from "vitest";
import { faceLineMetricRecord } from "./face-metric-records.ts";
import { indexFontMetrics, segmentAverageWidth, segmentLineMetric } from "./route-line-metrics.ts";
import type { FontMetricRecord, ResolvedFace } from "./shaping-records.ts";

/**
 * Family, weight, style and identity have to match the font below, or its record isn't found.
 */
const face = { family: "Corporate", weight: 400, style: "normal", sourceIdentity: "file" } as const;
/**
 * Ascent 800, descent 200 and gap 100 make 1100 of 1000 units, the 1.1 of the first case.
 */
const tables = {
  unitsPerEm: 1000,
  hheaAscent: 800,
  hheaDescent: -200,
  hheaLineGap: 100,
  useTypoMetrics: false,
  hasEastAsianCmap: false,
  unicodeRanges: [[0x20, 0x7e]],
} as const;
const font: ResolvedFace = {
  requestedFamily: "Corporate",
  resolvedFamily: "Corporate",
  route: { familyList: "Corporate", scope: "registered", fingerprint: "" },
  source: "embedded",
  resourceIdentity: "file",
  weight: 400,
  style: "normal",
  genericFamily: "serif",
};
const record = faceLineMetricRecord(face, tables)!;

test.each<[string, readonly FontMetricRecord[], Partial<ResolvedFace>, string, number | undefined]>(
  [
    ["its file", [record], {}, "word", 1.1],
    ["nobody for text that its file lacks", [record], {}, "文", undefined],
    [
      "nobody when two of its files disagree",
      [record, { ...record, lineHeightRatio: 2 }],
      {},
      "word",
      undefined,
    ],
    [
      "the built-in table when it is installed",
      [],
      { requestedFamily: "Calibri", source: "native", installedFamily: true },
      "word",
      2500 / 2048,
    ],
    [
      "nobody when another font stands in for it",
      [],
      { requestedFamily: "Calibri", source: "native" },
      "word",
      undefined,
    ],
  ],
)("the line height of a font is known from %s", (_name, records, more, text, ratio) => {
  // Native fonts skip the records, so the last two cases differ by `installedFamily` alone.
  const metric = segmentLineMetric(indexFontMetrics(records), { ...font, ...more }, text);
  if (ratio === undefined) expect(metric).toBeUndefined();
  else expect(metric!.lineHeightRatio).toBeCloseTo(ratio);
});

test.each([
  ["known from its file", { averageCharWidth: 520 }, 0.52],
  ["unknown where the file has none", { averageCharWidth: 0 }, undefined],
])("the average width of a font is %s", (_name, own, width) => {
  const metrics = indexFontMetrics([faceLineMetricRecord(face, { ...tables, ...own })!]);
  // A space is added to the text before the ranges are checked, so they have to include 0x20 as
  // well as the letters.
  expect(segmentAverageWidth(metrics, font, "word")).toBe(width);
});

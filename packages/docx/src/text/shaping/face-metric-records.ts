// The measures of a face whose file is at hand, such as one that a document brought along.

import { wordLineMetrics } from "@orvane/core/fonts/line-metrics";
import type { SfntMetrics } from "@orvane/core/fonts/tables/sfnt-metrics";
import type { FontMetricRecord } from "./shaping-records.ts";

export function faceLineMetricRecord(
  face: Pick<FontMetricRecord, "family" | "weight" | "style" | "sourceIdentity">,
  tables: SfntMetrics,
): FontMetricRecord | undefined {
  const { farEastCodePage = false, hasEastAsianCmap, unicodeRanges } = tables;
  const { averageCharWidth = 0, unitsPerEm } = tables;
  const ratios = wordLineMetrics({ ...tables, farEastCodePage });
  return (
    ratios && {
      ...face,
      ...ratios,
      farEastCodePage: tables.farEastCodePage,
      unicodeRanges,
      eastAsianLineHeightRatio: hasEastAsianCmap ? ratios.lineHeightRatio : undefined,
      averageCharWidthRatio: averageCharWidth > 0 ? averageCharWidth / unitsPerEm : undefined,
    }
  );
}

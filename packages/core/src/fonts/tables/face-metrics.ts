// What the file of a web font says about the height of lines, at the weight and slant that
// are drawn.

import { readMetricVariations, varyMetrics } from "./metric-variations.ts";
import { readSfntMetrics, type SfntMetrics } from "./sfnt-metrics.ts";
import { readSfntTables } from "./sfnt-tables.ts";
import { unpackMetricTables } from "./woff-tables.ts";

export type FaceMetrics = (weight: number, isItalic: boolean) => SfntMetrics | undefined;

/** Undefined where the file does not tell. */
export async function readFaceMetrics(file: ArrayBuffer): Promise<FaceMetrics | undefined> {
  const font = await unpackMetricTables(new Uint8Array(file));
  const metrics = font && readSfntMetrics(font);
  if (!metrics) return undefined;
  const view = new DataView(font.buffer, font.byteOffset, font.byteLength);
  const variations = readMetricVariations(view, readSfntTables(view) ?? new Map());
  if (!variations) return () => metrics;
  return (weight, isItalic) =>
    varyMetrics(metrics, variations, { wght: weight, ital: isItalic ? 1 : 0 });
}

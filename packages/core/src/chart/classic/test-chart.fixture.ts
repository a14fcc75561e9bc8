import type { ChartModel } from "../chart-model.ts";
import type { ChartSeries } from "../series-model.ts";

/** A chart with only what a test is about. */
export function testChart(fields: Partial<ChartModel> = {}): ChartModel {
  return { chartType: "clusteredColumn", categories: [], series: [], ...fields };
}

export function testSeries(values: ChartSeries["values"], fields: Partial<ChartSeries> = {}) {
  return { values, ...fields };
}

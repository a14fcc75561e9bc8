// Which painter a chart goes to. Three-dimensional and extended charts are offered
// to the renderers of the embedding page first; the others are painted here at once.

import type { ChartModel, ChartType } from "../chart-model.ts";

export type ChartPaintRoute = "bar-combo" | "legacy";

const cartesianTypes: ReadonlySet<ChartType> = new Set<ChartType>([
  "clusteredColumn",
  "stackedBar",
  "stackedBarPct",
  "clusteredBarH",
  "stackedBarH",
  "stackedBarHPct",
  "line",
  "stackedLine",
  "stackedLinePct",
  "area",
  "stackedArea",
  "stackedAreaPct",
]);

export function isCartesian({ chartType }: Pick<ChartModel, "chartType">): boolean {
  return cartesianTypes.has(chartType);
}

/** Whether the chart comes from the newer kind of chart part. */
export function isExtendedChart(chart: ChartModel): boolean {
  // The side of an axis is a matter of the older kind as well.
  return Object.keys(chart).some(
    (key) => key.startsWith("chartex") && key !== "chartexPrimaryAxisRight",
  );
}

export function chartPaintRoute(chart: ChartModel): ChartPaintRoute {
  return isCartesian(chart) && !chart.view3D && !isExtendedChart(chart) ? "bar-combo" : "legacy";
}

// A chart without data, such as one whose rows are all hidden, keeps its title and its axes.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import type { ChartModel } from "../chart-model.ts";
import { paintCartesianPlot } from "./cartesian/plot.ts";
import { isXyChart } from "./cartesian/series-roles.ts";
import { isCartesian } from "./chart-route.ts";
import { measureTitleBand, paintChartTitle, placeChartTitle } from "./texts/chart-title.ts";

export function paintEmptyChart(
  context: Context2d,
  chart: ChartModel,
  rect: Rect,
  scale: number,
): void {
  // Files without axes say nothing about them.
  const hasAxes = chart.valAxisHidden !== undefined && (isCartesian(chart) || isXyChart(chart));
  if (hasAxes && !chart.view3D) {
    const unnamed = { ...chart, categories: [""], categoryLevels: undefined, showLegend: false };
    const single = { secondaryValAxis: undefined, secondaryCatAxis: undefined };
    paintCartesianPlot(context, { ...unnamed, ...single, dataTable: undefined }, rect, scale);
    return;
  }
  const band = measureTitleBand(chart, rect.w, scale);
  const { x, top, width } = placeChartTitle(chart, rect, { px0: rect.x, pw: rect.w }, band);
  paintChartTitle(context, chart, x, top, width, band.fontPx);
}

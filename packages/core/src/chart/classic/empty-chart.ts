// A chart without data, such as one whose rows are all hidden, keeps its title and its axes.

import { paintCartesianPlot } from "./cartesian/plot.ts";
import { isXyChart } from "./cartesian/series-roles.ts";
import type { ChartPainting } from "./chart-painting.ts";
import { isCartesian } from "./chart-route.ts";
import { measureTitleBand, paintChartTitle } from "./texts/chart-title.ts";

export function paintEmptyChart(painting: ChartPainting): void {
  const { chart } = painting;
  // Without a value axis there is nothing to draw a plot around, and only the title is painted.
  const hasAxes = chart.valAxis !== undefined && (isCartesian(chart) || isXyChart(chart));
  if (hasAxes && !chart.view3D) {
    // One blank category keeps a place on the category axis without showing a name. The spread
    // makes a copy, so the caller's chart stays as it was.
    const unnamed = { ...chart, categories: [""], categoryLevels: undefined, showLegend: false };
    const single = { secondaryValAxis: undefined, secondaryCatAxis: undefined };
    const axes = { ...unnamed, ...single, dataTable: undefined };
    paintCartesianPlot({ ...painting, chart: axes });
    return;
  }
  paintTitleAlone(painting);
}

/**
 * The title gets the full width of the chart, since no plot narrows it.
 */
export function paintTitleAlone({ context, chart, rect, scale }: ChartPainting): void {
  const band = measureTitleBand(chart, rect, scale);
  paintChartTitle(context, chart, rect, { px0: rect.x, pw: rect.w }, band);
}
